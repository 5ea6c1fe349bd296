import type { Vector3 } from 'three';
import type { KernelHit, Profile } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { readVertex } from '../../../kernel/profile/coplanarPaths';
import { findPrimitivePath, type PrimitiveKind } from '../../../kernel/profile/primitivePaths';
import { LINE_KINDS, type LineIds, lineOfHit } from '../../../kernel/region/elements';
import { listPaths, straightenLines } from '../../../kernel/region/extrusion/lineExtrusion';
import { Services } from '../../core/services';
import type { PointerLike } from '../../scene/interactionService';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { PathPick } from '../../tutorials/record/toolUse';

export interface PickedLine {
  profile: Profile;
  kind: PrimitiveKind;
  id: number;
}

export interface ExtrusionPathObject {
  name: string;
  /** In the scene; a closed chain lists each point once. */
  initPoints: Vector3[];
  pick: PathPick;
}

const LEFT = 1;

const listSketches = (): Profile[] =>
  Services.threejsService.getAllRealObjects().flatMap((object) => (object.visible && !isMesh(object) ? object : []));

function pickProfilePrimitive(event: PointerLike): PickedLine | undefined {
  const sketches = listSketches();
  const [hit] = Services.threejsService.getIntersects(event, sketches, true);
  const [line, profile] = [hit && lineOfHit(hit as KernelHit), sketches.find((sketch) => sketch === hit?.object)];
  return line && profile && { profile, ...line };
}

function findChain({ profile, kind, id }: PickedLine): LineIds {
  const chain: [number[], number[], number[]] = [[], [], []];
  findPrimitivePath(profile.geometry, id, kind, ...chain);
  return chain;
}

export function buildPathObject(line: PickedLine): ExtrusionPathObject {
  const { profile, kind, id } = line;
  const raw = straightenLines(profile.geometry, findChain(line));
  const initPoints = (listPaths(raw)[0]?.ids ?? []).map((vertex) =>
    readVertex(raw, vertex).applyMatrix4(profile.matrix),
  );
  const pick = { uuid: profile.uuid, edgeId: -1, splineId: -1, arcId: -1, [`${kind}Id`]: id };
  return { name: profile.name, initPoints, pick };
}

/** The line that the tutorial's step wants clicked. */
export function findTaughtLine(): PickedLine | undefined {
  const { tutorialModeService: player } = Services;
  const data = player.getActiveStepData('mouseClickOnDetail');
  const kind = LINE_KINDS.find((one) => one === data?.detailType);
  if (!kind) return undefined;
  const id = Number(data?.additionalData?.[`${kind}Id`]);
  const profile = listSketches().find(({ uuid }) => player.isMouseClickOnDetailAvailable(uuid, kind, id));
  return profile && { profile, kind, id };
}

export function stopPathPicking(): void {
  for (const name of ['mousedown', 'mousemove', 'mouseup'] as const)
    Services.interactionService.layers.tool.removeFilter(name);
  Services.edgeSelectionService.clearHighlight();
}

/** Until `stopPathPicking`; clicks change no selection meanwhile. */
export function startPathPicking(isArmed: () => boolean, take: (line: PickedLine) => void): void {
  const { edgeSelectionService: edges, tutorialModeService: player } = Services;
  Services.interactionService.layers.tool.setFilters({
    mousemove(event) {
      edges.clearHighlight();
      const line = isArmed() && pickProfilePrimitive(event);
      if (line) edges.highlightEdges(line.profile, ...findChain(line));
    },
    mousedown(event, context) {
      const line = event.which === LEFT && isArmed() && pickProfilePrimitive(event);
      if (!line) return;
      context.markEventHandled();
      edges.clearHighlight();
      if (!isTutorialPlaying() || player.isMouseClickOnDetailAvailable(line.profile.uuid, line.kind, line.id))
        take(line);
    },
    mouseup: (_event, context) => context.markEventHandled(),
  });
}
