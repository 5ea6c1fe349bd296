import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import type { Ids, ProfileGeometry as ProfileContract, ProfileEdge } from '../geometry/contracts';
import { ProfileGeometry } from '../geometry/sketch/profileGeometry';
import { append, appendEdge, type Curve, cellsPerUnit, copyParts, type ToCell, VertexWelder } from './profileBuilder';
import './utilities';

/** The picked elements of a sketch. */
export interface ProfileSelection {
  readonly _selectedEdgeIds: Ids;
  readonly _selectedSplineIds: Ids;
  readonly _selectedArcIds: Ids;
}

const point = new Vector3();

/** Four decimals first, halves away from zero, then hundredths with halves upwards. */
export const toRawCell: ToCell = (value) =>
  Math.round(((Math.sign(value) * Math.round(Math.abs(value) * 10_000)) / 10_000) * 100);

/** Collects straight edges; points that fall into one cell of 0.01 become one vertex. */
class RawProfileBuilder {
  readonly raw: ProfileContract = new ProfileGeometry();
  /** For each new edge what it was made of. */
  readonly origins: (ProfileEdge | Curve)[] = [];
  readonly #source: ProfileContract;
  readonly #welder: VertexWelder;

  constructor(source: ProfileContract, toCell = toRawCell) {
    this.#source = source;
    this.#welder = new VertexWelder(this.raw.getVertices(), toCell);
  }

  addEdge(edge: ProfileEdge): void {
    const a = this.#weldVertex(edge.a);
    this.#join(a, this.#weldVertex(edge.b), edge);
  }

  /** As it is drawn: the start of every segment, then the end of the last. */
  addCurve(curve: Curve): void {
    const positions = this.#source.getPositions();
    const starts = curve._bufferIndexes.map((segment) => segment * 6);
    const last = starts.at(-1);
    if (last === undefined) return;
    let previous = -1;
    for (const at of [...starts, last + 3]) {
      const vertex = this.#welder.weld(point.fromArray(positions, at));
      if (previous >= 0) this.#join(previous, vertex, curve);
      previous = vertex;
    }
  }

  keepCurve<Kind extends Curve>(copy: Kind, curves: Kind[]): void {
    copy.vertexIds = copy.vertexIds.map((vertex) => this.#weldVertex(vertex));
    append(curves, copy);
  }

  finish(): ProfileContract {
    this.raw.drawGeometry();
    this.raw.computeVertexRings();
    return copyParts(this.#source, this.raw);
  }

  #weldVertex(id: number): number {
    return this.#welder.weld(this.#source.getVertices()[id]);
  }

  #join(a: number, b: number, origin: ProfileEdge | Curve): void {
    if (a === b) return;
    appendEdge(this.raw.getEdges(), a, b, origin._groupID);
    this.origins.push(origin);
  }
}

/** A copy of straight edges only; the profile must have been drawn since its last change. */
export function createRawProfileGeometry(
  profile: ProfileContract,
  selectedOnly = false,
  keepSelection = false,
): ProfileContract {
  const builder = new RawProfileBuilder(profile);
  const vertices = profile.getVertices();
  for (const edge of profile.getEdges()) {
    const areEndsSelected = vertices[edge.a]._selected && vertices[edge.b]._selected;
    if (!selectedOnly || edge._selected || areEndsSelected) builder.addEdge(edge);
  }
  for (const curve of [...profile.getSplines(), ...profile.getArcs()]) {
    if (!selectedOnly || curve._selected) builder.addCurve(curve);
  }
  if (keepSelection) for (const edge of builder.raw.getEdges()) edge._selected = builder.origins[edge._ID]._selected;
  return builder.finish();
}

/** The same of exactly the listed elements, in the order in which they were picked. */
export function createRawProfileGeometryFromSelection(
  profile: ProfileContract,
  selection: ProfileSelection,
): ProfileContract {
  const builder = new RawProfileBuilder(profile);
  for (const id of Array.from(selection._selectedEdgeIds)) builder.addEdge(profile.getEdges()[id]);
  for (const id of Array.from(selection._selectedSplineIds)) builder.addCurve(profile.getSplines()[id]);
  for (const id of Array.from(selection._selectedArcIds)) builder.addCurve(profile.getArcs()[id]);
  return builder.finish();
}

/**
 * A copy in which the curves that are meant (all, or the selected ones) have become edges while the others stay.
 * `markedEdges` receives the edges that stem from what is meant.
 */
export function createSemiRawProfileGeometry(
  profile: ProfileContract,
  selectedOnly = false,
  markedEdges?: Set<number> | null,
): ProfileContract {
  const builder = new RawProfileBuilder(profile, cellsPerUnit(100));
  const isMeant = ({ _selected }: ProfileEdge | Curve) => !selectedOnly || _selected;
  for (const edge of profile.getEdges()) builder.addEdge(edge);
  for (const spline of profile.getSplines()) {
    if (isMeant(spline)) builder.addCurve(spline);
    else builder.keepCurve(spline.clone(), builder.raw.getSplines());
  }
  for (const arc of profile.getArcs()) {
    if (isMeant(arc)) builder.addCurve(arc);
    else builder.keepCurve(arc.clone(), builder.raw.getArcs());
  }
  for (const [edge, origin] of builder.origins.entries()) if (isMeant(origin)) markedEdges?.add(edge);
  return builder.finish();
}

const members = { createRawProfileGeometry, createRawProfileGeometryFromSelection, createSemiRawProfileGeometry };

declare module './utilities' {
  interface ProfileGeometryUtilsMembers extends Readonly<typeof members> {}
}

publish(THREEkv.ProfileGeometryUtils, members);
