/*
 * Keeps the state of a loft and translates it into the settings file for a mesher. `init` finds
 * the outlines and clears the rails; rails are then added against those outlines, `cutSegments`
 * may reorder them, and `writeInput` gathers it all. Outlines and rail contacts stay in the order
 * in which they were found, and `_segmentIndices` alone holds the chosen order, so reordering
 * needs no new search for contacts. `readLoftOutput` turns the mesher's answer into a geometry.
 */
import type {
  LoftCurve,
  LoftFiles,
  LoftPoint,
  ParametricLoftSettings,
  ProfileRailContact,
} from '../../base/loftRecords';
import { THREEkv } from '../../base/namespace';
import type { Profile, SceneObject } from '../../geometry/contracts';
import { rebuildFromTopology } from '../../geometry/drawn/completion';
import { Geometry } from '../../geometry/geometry';
import { isMesh } from '../../geometry/isMesh';
import type { PickedRegion } from '../../profile/edgeStructure';
import type { PrimitiveKind } from '../../profile/primitivePaths';
import { chainCurves, listMeshLines, listProfileCurves, type ProfilePathIds } from './loftCurves';
import { canRailBeUsed, findContacts, splitPath } from './loftRails';

export interface LoftParameters {
  /** 1 to 64. */
  smoothness: number;
  closeLoft: boolean;
  fillFirst: boolean;
  fillLast: boolean;
  quads: boolean;
}

interface LoftProfile {
  name: string;
  _ID: number;
  curves: LoftCurve[];
  /** "Sharp corners": they go to those of the neighbour. */
  _interpolate_edges: boolean;
  /** Many curves make a loft slow and uneven. */
  warning: boolean;
}

interface LoftRailRecord {
  name: string;
  _ID: number;
  curves: LoftCurve[];
  /** The picked path, to know it again. */
  id: string;
  /** The contacts with every outline, in the order in which they were found. */
  map: ProfileRailContact[][];
  /**
   * Index into `_railsTutorialData`. Records there are not taken out with their rail, so it stays
   * valid while `_ID` shifts.
   */
  dataIndex: number;
}

/** What a recorded tutorial tells of a rail; it stays when the rail is removed. */
interface LoftRailTutorialData {
  /**
   * Equals the record's own index, not the `_ID` of the rail.
   */
  railID: number;
  removed: boolean;
  /**
   * True for just the first record when one pick adds several rails.
   */
  needToRecord: boolean;
  profileUUID: string;
  type: PrimitiveKind;
  edgeId: number;
  splineId: number;
  arcId: number;
}

type ProfilePick = Pick<LoftRailTutorialData, 'type' | 'edgeId' | 'splineId' | 'arcId'>;
/**
 * "exists" means the same path is already a rail, "intersection" that it does not meet the
 * outlines as needed, and "sharp" that several straight edges were picked and none fitted.
 */
export type RailAnswer = 'success' | 'exists' | 'intersection' | 'sharp';

const MANY_CURVES = 5;
/** An outline of so many pieces is drawn of lines where a curve is meant. */
export const TOO_MANY_CURVES = 20;
/**
 * Distance between the two ends of an outline below which it counts as closed.
 */
const CLOSED_BELOW = 0.0001;

const keyOfPoint = ({ x, y, z }: LoftPoint): string => `${x};${y};${z}`;

const endsOf = (curves: readonly LoftCurve[]): [LoftPoint, LoftPoint] => {
  const last = curves[curves.length - 1].vertices;
  return [curves[0].vertices[0], last[last.length - 1]];
};

function largestExtent(curves: readonly LoftCurve[]): number {
  const points = curves.flatMap(({ vertices }) => vertices);
  // The longest side of the bounding box: 100 by 40 by 10 gives 100.
  return Math.max(
    ...(['x', 'y', 'z'] as const).map((axis) => {
      const values = points.map((point) => point[axis]);
      return Math.max(...values) - Math.min(...values);
    }),
  );
}

/** Found anew, the outlines of few lines would come first. */
function orderLike(before: readonly LoftCurve[][], outlines: readonly LoftCurve[][]): LoftCurve[][] {
  // Joining edges keeps their points, so an outline can be recognised by any point it had before.
  const places = new Map(
    before.flatMap((curves, place) =>
      curves.flatMap(({ vertices }) => vertices.map((point) => [keyOfPoint(point), place] as const)),
    ),
  );
  // An outline whose first point is unknown goes to the end.
  const placeOf = ([{ vertices }]: LoftCurve[]) => places.get(keyOfPoint(vertices[0])) ?? before.length;
  return outlines.toSorted((one, other) => placeOf(one) - placeOf(other));
}

/** The outlines and rails of a loft, and the orders that a mesher gets for them. */
export class ParametricLoft {
  _profiles: LoftProfile[] = [];
  _rails: LoftRailRecord[] = [];
  _railsTutorialData: LoftRailTutorialData[] = [];
  /**
   * Indexes into `_profiles` in the order of the loft.
   */
  _segmentIndices: number[] = [];
  _parameters: LoftParameters = { smoothness: 32, closeLoft: false, fillFirst: true, fillLast: true, quads: true };
  #notify: (notice: string) => void = () => {};

  /** With `convert`, chains of straight edges become splines in outlines of too many curves; others keep their corners. */
  init(objects: readonly SceneObject[], region: PickedRegion | undefined, convert = false, keepsOrder = true): void {
    // Old rails hold contacts indexed by the previous outlines, so they cannot outlive them.
    this._rails = [];
    this._railsTutorialData = [];
    const findOutlines = (isJoined?: (point: LoftPoint) => boolean) =>
      chainCurves(
        objects.flatMap((object) =>
          isMesh(object) ? listMeshLines(object, region) : listProfileCurves(object, undefined, region, isJoined),
        ),
      );
    // The first search leaves edges unjoined, because the number of curves per outline decides
    // what is too fine.
    let outlines = findOutlines();
    if (convert) {
      const tooFine = outlines.filter(({ length }) => length >= TOO_MANY_CURVES).flat();
      const points = new Set(tooFine.flatMap(({ vertices }) => vertices.map(keyOfPoint)));
      // The second search joins just the edges that start at a point of a too fine outline. With a
      // square and a ring of 24 edges, the square stays four lines and the ring becomes one
      // spline.
      const converted = findOutlines((point) => points.has(keyOfPoint(point)));
      outlines = keepsOrder ? orderLike(outlines, converted) : converted;
    }
    this._profiles = outlines.map((chain, _ID) => ({
      name: chain[0].name,
      _ID,
      curves: chain,
      _interpolate_edges: false,
      warning: chain.length >= MANY_CURVES,
    }));
    this._segmentIndices = [...this._profiles.keys()];
  }

  setParameters(parameters: LoftParameters): void {
    // Copied, so later changes to the caller's object have no effect until it is set again.
    this._parameters = { ...parameters };
  }

  getSegments = (): LoftProfile[] => this._profiles;
  getSegmentAmount = (): number => this._profiles.length;
  getRails = (): LoftRailRecord[] => this._rails;
  getRailsTutorialData = (): LoftRailTutorialData[] => this._railsTutorialData;
  showCloseLoftSetting = (): boolean => this._profiles.length > 2;

  /** The outlines are open, so the loft has no ends to fill. */
  isBridging(): boolean {
    // The first outline stands for all of them; without any, the loft counts as bridging.
    const [first] = this._profiles;
    if (!first) return true;
    const [start, end] = endsOf(first.curves);
    return Math.hypot(end.x - start.x, end.y - start.y, end.z - start.z) >= CLOSED_BELOW;
  }

  /** Takes the outlines in this order from now on. */
  cutSegments(order: readonly number[]): void {
    // Rails are not checked here. `writeInput` tests them against the new order and leaves out
    // those that no longer fit.
    this._segmentIndices = [...order];
  }

  /** Gets warnings that leave the loft usable. */
  onNotify(notify: (notice: string) => void): void {
    this.#notify = notify;
  }

  /** Nothing changes unless the answer is "success". */
  tryToAddRail(object: Profile, path: ProfilePathIds, pick: ProfilePick): RailAnswer {
    const pieces = splitPath(path);
    // Every element is tried as a rail of its own, so part of a path can succeed while the rest is
    // refused.
    const answers = pieces.map((piece) => this.#addRail(object, piece, pick));
    const [added, known, refused] = ['success', 'exists', 'intersection'].map(
      (answer) => answers.filter((one) => one === answer).length,
    );
    if (added > 0) {
      // Three rails added after two existing records make five; the slice starts at 3, so records
      // 3 and 4 are switched off and record 2 speaks for the whole pick.
      for (const data of this._railsTutorialData.slice(this._railsTutorialData.length - added + 1))
        data.needToRecord = false;
      if (refused > 0) this.#notify('Some rails cannot be used');
      if (known > 0) this.#notify('Some rails alredy added');
      return 'success';
    }
    if (known > 0) return 'exists';
    // The advice about sharp edges applies just to a path of several straight edges. A single
    // element, or a path with a spline or an arc, simply does not meet the outlines.
    if (pieces.length < 2 || path.splineIds.length + path.arcIds.length > 0) return 'intersection';
    this.#notify('Rail cannot have sharp edges');
    return 'sharp';
  }

  removeRail(index: number): void {
    const [rail] = this._rails.splice(index, 1);
    // An index past the end removes nothing, and then no record is found either.
    const data = this._railsTutorialData[rail?.dataIndex];
    if (data) data.removed = true;
    // Closes the gap, so that `_ID` matches the position in the list again.
    for (const [at, left] of this._rails.entries()) left._ID = at;
  }

  /** The orders for the mesher, as it takes them. */
  writeInput(): LoftFiles {
    const { smoothness, quads } = this._parameters;
    const isClosed = !this.isBridging();
    // Open outlines enclose no area, so the wish to fill the ends is ignored for them.
    const [fillFirst, fillLast] = [this._parameters.fillFirst && isClosed, this._parameters.fillLast && isClosed];
    const profiles = this._segmentIndices.map((index) => this._profiles[index]);
    // A rail was checked when it was added, but the order may have changed since. One that no
    // longer fits is left out of the file yet stays in the list, and can return with another
    // order.
    const rails = this._rails
      .map(({ curves, map }) => ({ curves, map: this.#inOrder(map) }))
      .filter(({ curves, map }) => canRailBeUsed(curves, map));
    if (rails.length < this._rails.length) this.#notify('Some rails cannot be used');
    const extent = largestExtent([...profiles, ...rails].flatMap(({ curves }) => curves));
    // Maps smoothness onto an edge length relative to the size of the loft: 1 gives 0.1 of the
    // extent, 64 gives 0.001. The default 32 gives about 5.1 for an extent of 100.
    const side = extent * ((0.099 / 63) * (64 - smoothness) + 0.001);
    // Lengths such as the sewing tolerance scale with the extent. The loft is closed into a ring
    // only if neither end is filled and there are not exactly two outlines, whatever `closeLoft`
    // says.
    const settings: ParametricLoftSettings = {
      profiles: profiles.map(({ curves, _interpolate_edges }) => ({ curves, smooth: !_interpolate_edges })),
      rails,
      sewing_tolerance: 0.01 * extent,
      uselocalh: 1,
      maxh: side,
      minh: side,
      fineness: 0.5,
      grading: 0.3,
      elementsperedge: 2,
      elementspercurve: 2,
      closeedgeenable: 0,
      closeedgefact: 2,
      minedgelenenable: 0,
      minedgelen: 0.0001,
      second_order: 0,
      quad_dominated: quads ? 1 : 0,
      optsurfmeshenable: 1,
      optvolmeshenable: 1,
      optsteps_2d: 3,
      optsteps_3d: 3,
      invert_tets: 0,
      invert_trigs: 0,
      check_overlap: 1,
      check_overlapping_boundary: 1,
      uniform_refinement: false,
      max_degree: 10,
      max_segments: 10,
      fillFirst,
      fillLast,
      isLoftClosed: this._parameters.closeLoft && profiles.length !== 2 && !fillFirst && !fillLast,
      isProfilesClosed: isClosed,
    };
    return { 'settings.json': new TextEncoder().encode(JSON.stringify(settings)) };
  }

  /**
   * Brings contacts from the order of finding into the chosen one; `canRailBeUsed` depends on
   * neighbours standing side by side.
   */
  #inOrder = (map: ProfileRailContact[][]) => this._segmentIndices.map((index) => map[index]);

  #addRail(object: Profile, path: ProfilePathIds, pick: ProfilePick): RailAnswer {
    // Object and path together identify a rail, so picking the same element again is recognised.
    const id = `${object.uuid}${JSON.stringify(path)}`;
    if (this._rails.some((rail) => rail.id === id)) return 'exists';
    const curves = chainCurves(listProfileCurves(object, path, undefined)).flat();
    // Covers all outlines, also those outside the current order, so that a later `cutSegments`
    // finds their contacts ready.
    const map = this._profiles.map((profile) => findContacts(profile.curves, curves));
    if (curves.length === 0 || !canRailBeUsed(curves, this.#inOrder(map))) return 'intersection';
    // Taken before the push below, so it is the index that the new record will get.
    const dataIndex = this._railsTutorialData.length;
    this._rails.push({ name: object.name, _ID: this._rails.length, curves, id, map, dataIndex });
    const { type, edgeId, splineId, arcId } = pick;
    const data = { railID: dataIndex, removed: false, needToRecord: true, profileUUID: object.uuid };
    this._railsTutorialData.push({ ...data, type, edgeId, splineId, arcId });
    return 'success';
  }
}

/** What the mesher answered, ready for the scene. */
export async function readLoftOutput({ vertices, faces }: LoftFiles): Promise<Geometry> {
  const geometry = new Geometry();
  // Lengths are in bytes, hence the division by 4. The offset matters because the bytes may be
  // part of a larger buffer; it must be a multiple of 4, or the typed array throws. Coordinates
  // are widened into a new array, whereas the faces below stay a view on the answer's memory.
  geometry.setVertices(Float64Array.from(new Float32Array(vertices.buffer, vertices.byteOffset, vertices.length / 4)));
  geometry.setFaces(new Int32Array(faces.buffer, faces.byteOffset, faces.length / 4));
  // Has to be awaited after both arrays are set, since it works from them.
  await rebuildFromTopology(geometry);
  return geometry;
}

declare module '../../base/namespace' {
  interface KernelMembers {
    ParametricLoft: typeof ParametricLoft;
  }
}

// Importing this module is what puts the class on the namespace; the declaration above only tells
// the type checker.
THREEkv.ParametricLoft = ParametricLoft;
