import { Color } from 'three';
import { PLAIN_LINE_COLOR } from '../../kernel/base/constants';
import type { Profile, ProfileGeometry } from '../../kernel/geometry/contracts';
import type { IntersectionPlane } from '../../kernel/geometry/intersectionPlane';
import { isMesh } from '../../kernel/geometry/isMesh';
import { mergeProfiles } from '../../kernel/profile/editing/profileGroups';
import { toPathPoint } from '../../kernel/profile/outlines/paths';
import { findConvexHull } from '../../kernel/profile/pathSimplifying';
import {
  flagAllLines,
  type LineFlags,
  type PlaneSplit,
  splitProfileByPlane,
} from '../../kernel/profile/planes/planeSplit';
import { type LineIds, listLines, mapLineKinds, segmentsOfLine } from '../../kernel/region/elements';
import { copyLines, copyWithoutLines } from '../../kernel/region/subsets';
import { createWireGeometry } from '../../kernel/scene/wireGeometry';
import { Services } from '../core/services';
import { giveLines, makeSketchOf } from '../edit/regionObjects';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import { tellFailure } from '../tools/longWork';
import { ToolPreview } from '../tools/toolPreview';
import { type BoxSplitService, commitCut, cutInTurn, listBoxPlanes } from './cutting/planes';

/**
 * Cuts sketches with the box of the cube selection, or with planes of the scene. The cut by planes reports new objects
 * to the operation; the change of the cut object, and the dialog, are the caller's. After a failure nothing has changed.
 */
interface ProfileSplitService extends BoxSplitService {
  /** Answers how many pieces were split off. */
  cutBasedOnPlanes(
    profile: Profile,
    planes: readonly IntersectionPlane[],
    undo?: UndoRedoOperation,
    splitObjects?: boolean,
    fillCuts?: boolean,
  ): Promise<number>;
}

declare module '../core/services' {
  interface ServiceMap {
    profileSplitService: ProfileSplitService;
  }
}

const INSIDE_COLOR = new Color(0xe6d22b);
const HULL_SCALE = 100;

const listFlagged = (flags: LineFlags): LineIds =>
  mapLineKinds((_, at) => flags[at].flatMap((isFlagged, id) => (isFlagged ? id : [])));

/** The outline around the points where the lines pass the plane. */
function outlineCut({ geometry, onPlane }: PlaneSplit, plane: IntersectionPlane): ProfileGeometry {
  const points = onPlane.map((vertex) => geometry.getVertices()[vertex]);
  const flat = points.map((point) => toPathPoint(...plane.projectPoint(point.clone()).toArray(), HULL_SCALE));
  const hull = findConvexHull(flat).map((place) => points[place]);
  const sides = hull.map((_, at) => [at, (at + 1) % hull.length] as const);
  return createWireGeometry(hull, hull.length > 2 ? sides : sides.slice(0, hull.length - 1));
}

/** The sketch itself is not touched. What lies in front of a plane, or in it, is split off. */
function cutSketch(profile: Profile, planes: readonly IntersectionPlane[], splits: boolean, fills: boolean) {
  return cutInTurn<ProfileGeometry>(profile, profile.geometry.topologyClone(), planes, async (lines, plane) => {
    const split = splitProfileByPlane(lines, plane, true);
    const flags = split.flags.flat();
    if (!splits || !flags.includes(true) || !flags.includes(false)) return [split.geometry];
    const front = listFlagged(split.flags);
    const pieces: [ProfileGeometry, ProfileGeometry] = [
      copyWithoutLines(split.geometry, front),
      copyLines(split.geometry, front),
    ];
    for (const piece of pieces) {
      if (fills && split.onPlane.length > 1) await mergeProfiles(piece, outlineCut(split, plane), true);
      piece.drawGeometry();
    }
    return pieces;
  });
}

function paintInside(geometry: ProfileGeometry, inside: LineIds): void {
  geometry.computeVertexColors(PLAIN_LINE_COLOR);
  for (const segment of listLines(geometry, inside).flatMap(segmentsOfLine)) {
    INSIDE_COLOR.toArray(geometry.getColors(), segment * 6);
    INSIDE_COLOR.toArray(geometry.getColors(), segment * 6 + 3);
  }
}

class SketchSplit implements ProfileSplitService {
  readonly #preview = new ToolPreview();
  #source: Profile | undefined;
  #isExact = true;

  populateStoredGeometry(): void {
    const [object] = Services.threejsService.getSelectedObjects();
    this.#source = object && !isMesh(object) ? object : undefined;
  }

  getGeometrySource(): Profile | undefined {
    return this.#source;
  }

  setExactSelectionValue(on: boolean): void {
    this.#isExact = on;
  }

  /** Lines hide nothing. */
  setTransparencyValue(): void {}
  updateOpacity(): void {}

  async cutBasedOnOffsets(): Promise<void> {
    const source = this.#source;
    if (!source) return;
    try {
      const { geometry, inside } = this.#cut(source);
      const copy = makeSketchOf(geometry, source);
      paintInside(geometry, inside);
      this.#preview.show([copy], [source]);
    } catch (error) {
      globalThis.reportAppError(error);
      tellFailure(error);
    }
  }

  async finalizeCubeSelection(): Promise<void> {
    const profile = this.#source;
    if (!profile) return;
    const { geometry, inside } = this.#cut(profile);
    this.rollbackGeometry();
    giveLines(profile, geometry);
    Services.regionSelectionService.setPickingMode('findEdge');
    Services.edgeSelectionService.selectEdges(profile, ...inside);
  }

  rollbackGeometry(): void {
    this.#preview.clear();
    this.#source = undefined;
    Services.mainService.updateHolder();
  }

  async cutBasedOnPlanes(
    profile: Profile,
    planes: readonly IntersectionPlane[],
    undo?: UndoRedoOperation,
    splitObjects = false,
    fillCuts = false,
  ): Promise<number> {
    const [kept, ...splitOff] = await cutSketch(profile, planes, splitObjects, fillCuts);
    const added = splitOff.map(({ name, content }) => Object.assign(makeSketchOf(content, profile), { name }));
    await commitCut(profile, added, undo, () => giveLines(profile, kept.content));
    return added.length;
  }

  #cut(profile: Profile): { geometry: ProfileGeometry; inside: LineIds } {
    const whole = { geometry: profile.geometry.topologyClone(), flags: flagAllLines(profile.geometry) };
    const { geometry, flags } = listBoxPlanes(profile).reduce(
      (before, plane) => splitProfileByPlane(before.geometry, plane, this.#isExact, before.flags),
      whole,
    );
    return { geometry, inside: listFlagged(flags) };
  }
}

Services.addFactory('profileSplitService', (): ProfileSplitService => new SketchSplit());
