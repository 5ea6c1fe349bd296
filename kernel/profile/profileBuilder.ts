import { PairTable } from '../base/pairTable';
import { PointTable } from '../base/weld';
import type * as contracts from '../geometry/contracts';
import { ProfileEdge, ProfileVertex } from '../geometry/sketch/profileElements';
import { ProfileGeometry } from '../geometry/sketch/profileGeometry';

export type Curve = contracts.ProfileSpline | contracts.ProfileArc;

/** Turns a coordinate into the whole number by which points are welded. */
export type ToCell = (coordinate: number) => number;

export const cellsPerUnit =
  (scale: number): ToCell =>
  (coordinate) =>
    Math.round(coordinate * scale);

/** Appends an element and tells it its place. */
export function append<Element extends { _ID: number }>(elements: Element[], element: Element): Element {
  element._ID = elements.length;
  elements.push(element);
  return element;
}

export const appendVertex = (vertices: contracts.ProfileVertex[], { x, y, z }: contracts.PlainPoint): number =>
  append(vertices, new ProfileVertex(x, y, z))._ID;

export function appendEdge(edges: contracts.ProfileEdge[], a: number, b: number, group = 0): contracts.ProfileEdge {
  const edge = append(edges, new ProfileEdge(a, b));
  edge._groupID = group;
  return edge;
}

export function renumber<Element extends { _ID: number }>(elements: Element[]): Element[] {
  for (const [id, element] of elements.entries()) element._ID = id;
  return elements;
}

/** Finds the vertex in the cell of a point, or appends one; of two old vertices in one cell the later counts. */
export class VertexWelder {
  readonly #vertices: contracts.ProfileVertex[];
  readonly #toCell: ToCell;
  readonly #cells: PointTable;
  readonly #cellToVertex: number[] = [];

  constructor(vertices: contracts.ProfileVertex[], toCell: ToCell) {
    this.#vertices = vertices;
    this.#toCell = toCell;
    this.#cells = new PointTable(vertices.length);
    for (const [id, vertex] of vertices.entries()) this.#cellToVertex[this.#cellOf(vertex)] = id;
  }

  weld(point: contracts.PlainPoint): number {
    const cell = this.#cellOf(point);
    this.#cellToVertex[cell] ??= appendVertex(this.#vertices, point);
    return this.#cellToVertex[cell];
  }

  #cellOf({ x, y, z }: contracts.PlainPoint): number {
    return this.#cells.add(this.#toCell(x), this.#toCell(y), this.#toCell(z));
  }
}

/** Adds welded points to a profile, and edges that are not there yet and have two ends. */
export class ProfileBuilder {
  readonly geometry: contracts.ProfileGeometry;
  readonly #welder: VertexWelder;
  readonly #pairs: PairTable;

  constructor(toCell: ToCell, geometry: contracts.ProfileGeometry = new ProfileGeometry()) {
    this.geometry = geometry;
    this.#welder = new VertexWelder(geometry.getVertices(), toCell);
    this.#pairs = new PairTable(geometry.getEdgeAmount());
    for (const { a, b } of geometry.getEdges()) this.#pairs.add(a, b);
  }

  weld(point: contracts.PlainPoint): number {
    return this.#welder.weld(point);
  }

  join(a: number, b: number, group = 0): void {
    const known = this.#pairs.size;
    if (a !== b && this.#pairs.add(a, b) === known) appendEdge(this.geometry.getEdges(), a, b, group);
  }
}

/** Numbers the vertices of another geometry in the order of their first use. */
export class UsedVertices {
  readonly newToOld: number[] = [];
  readonly #oldToNew = new Map<number, number>();

  use(old: number): number {
    const known = this.#oldToNew.get(old);
    if (known !== undefined) return known;
    this.#oldToNew.set(old, this.newToOld.length);
    return this.newToOld.push(old) - 1;
  }
}

/** Gives a rebuilt profile a part tree like that of its source. */
export function copyParts(from: contracts.ProfileGeometry, to: contracts.ProfileGeometry): contracts.ProfileGeometry {
  to._groupIndex = from._groupIndex;
  to._groupObject = from._groupObject.clone();
  return to;
}
