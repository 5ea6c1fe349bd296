import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import { PointTable } from '../base/weld';
import type { ProfileArc, ProfileGeometry as ProfileContract, ProfileSpline } from '../geometry/contracts';
import { ProfileEdge, ProfileVertex } from '../geometry/profileElements';
import { ProfileGeometry } from '../geometry/profileGeometry';
import './utilities';

const point = new Vector3();

/** Four decimals first, halves away from zero, then hundredths with halves upwards. */
const toCell = (value: number) =>
  Math.round(((Math.sign(value) * Math.round(Math.abs(value) * 10_000)) / 10_000) * 100);

/** Collects straight edges; points that fall into one cell of 0.01 become one vertex. */
class RawProfileBuilder {
  readonly #cells = new PointTable();
  readonly #vertices: ProfileVertex[] = [];
  readonly #edges: ProfileEdge[] = [];
  readonly #source: ProfileContract;
  readonly #keepSelection: boolean;

  constructor(source: ProfileContract, keepSelection: boolean) {
    this.#source = source;
    this.#keepSelection = keepSelection;
  }

  addEdge(edge: { a: number; b: number; _groupID: number; _selected: boolean }): void {
    const vertices = this.#source.getVertices();
    const a = this.#weld(vertices[edge.a]);
    this.#join(a, this.#weld(vertices[edge.b]), edge);
  }

  /** As it is drawn: the start of every segment, then the end of the last. */
  addCurve(curve: ProfileSpline | ProfileArc): void {
    const positions = this.#source.getPositions();
    const starts = curve._bufferIndexes.map((segment) => segment * 6);
    const last = starts.at(-1);
    if (last === undefined) return;
    let previous = -1;
    for (const at of [...starts, last + 3]) {
      const vertex = this.#weld(point.fromArray(positions, at));
      if (previous >= 0) this.#join(previous, vertex, curve);
      previous = vertex;
    }
  }

  finish(): ProfileContract {
    const raw: ProfileContract = new ProfileGeometry();
    raw.setVertices(this.#vertices);
    raw.setEdges(this.#edges);
    raw.drawGeometry();
    raw.computeVertexRings();
    raw._groupIndex = this.#source._groupIndex;
    raw._groupObject = this.#source._groupObject.clone();
    return raw;
  }

  #weld({ x, y, z }: Vector3): number {
    const id = this.#cells.add(toCell(x), toCell(y), toCell(z));
    if (id === this.#vertices.length) {
      this.#vertices.push(Object.assign(new ProfileVertex(x, y, z), { _ID: id }));
    }
    return id;
  }

  #join(a: number, b: number, { _groupID, _selected }: { _groupID: number; _selected: boolean }): void {
    if (a === b) return;
    const edge = new ProfileEdge(a, b);
    edge._ID = this.#edges.length;
    edge._groupID = _groupID;
    if (this.#keepSelection) edge._selected = _selected;
    this.#edges.push(edge);
  }
}

/** A copy of straight edges only; the profile must have been drawn since its last change. */
export function createRawProfileGeometry(
  profile: ProfileContract,
  selectedOnly = false,
  keepSelection = false,
): ProfileContract {
  const builder = new RawProfileBuilder(profile, keepSelection);
  const vertices = profile.getVertices();
  for (const edge of profile.getEdges()) {
    const areEndsSelected = vertices[edge.a]._selected && vertices[edge.b]._selected;
    if (!selectedOnly || edge._selected || areEndsSelected) builder.addEdge(edge);
  }
  for (const curve of [...profile.getSplines(), ...profile.getArcs()]) {
    if (!selectedOnly || curve._selected) builder.addCurve(curve);
  }
  return builder.finish();
}

const members = { createRawProfileGeometry };

declare module './utilities' {
  interface ProfileGeometryUtilsMembers extends Readonly<typeof members> {}
}

publish(THREEkv.ProfileGeometryUtils, members);
