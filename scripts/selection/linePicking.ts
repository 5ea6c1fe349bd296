import type { Profile } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { findPrimitivePath, type PrimitiveKind } from '../../kernel/profile/primitivePaths';
import { LINE_KINDS, type LineIds, lineOfHit } from '../../kernel/region/elements';
import { Services } from '../core/services';
import type { LayerFilters, PointerLike } from '../scene/pointer/interactionService';
import { isTutorialPlaying } from '../tools/tutorialGate';

export interface PickedLine {
  profile: Profile;
  kind: PrimitiveKind;
  id: number;
}

const LEFT = 1;

const listSketches = (): Profile[] =>
  Services.threejsService.getAllRealObjects().flatMap((object) => (object.visible && !isMesh(object) ? object : []));

function pickProfilePrimitive(event: PointerLike): PickedLine | undefined {
  const sketches = listSketches();
  const [hit] = Services.threejsService.getIntersects(event, sketches, true);
  const [line, profile] = [hit && lineOfHit(hit), hit?.object];
  return line && profile && { profile, ...line };
}

/** The chain of lines through the picked one, by kind. */
export function findChain({ profile, kind, id }: PickedLine): LineIds {
  const chain: [number[], number[], number[]] = [[], [], []];
  findPrimitivePath(profile.geometry, id, kind, ...chain);
  return chain;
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

/** Clicks change no selection until the function that this answers is called. */
export function startLinePicking(isArmed: () => boolean, take: (line: PickedLine) => void): () => void {
  const { edgeSelectionService: edges, tutorialModeService: player } = Services;
  const filters: LayerFilters = {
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
  };
  const detach = Services.interactionService.attachToolFilters(filters, { takesAnyButton: true });
  return () => {
    detach();
    edges.clearHighlight();
  };
}
