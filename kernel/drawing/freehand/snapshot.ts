import { Vector3 } from 'three';
import { IntersectionPlane } from '../../geometry/intersectionPlane';
import { ProfileEdge, ProfileSpline, ProfileVertex } from '../../geometry/sketch/profileElements';
import type { DrawingModeId } from '../contracts';
import type { Axis } from '../symmetry';
import { type Lines, makeSheet, type Sheet } from './sheets';

type Numbers = Float64Array | Int32Array | Uint32Array;

/** The content of a drawing as flat lists: each begins with the number of planes and has a block for each. */
export interface SheetLists {
  /** The axes, the centre and the normal. */
  planes: Float64Array;
  shapes: Int32Array;
  vertices: Float64Array;
  eraserVertices: Float64Array;
  edges: Uint32Array;
  eraserEdges: Uint32Array;
  splines: Uint32Array;
  eraserSplines: Uint32Array;
}

/** An end of the stroke that the next point goes on from; a stored vertex has its number in the list of its kind. */
export interface ChainPoint {
  at: [number, number, number];
  id?: number;
}

/** Where a path of points goes on. Planes and curves are named by their place, -1 for none. */
export interface ChainState {
  plane: number;
  mirroredPlane: number;
  last: ChainPoint | null;
  previous: ChainPoint | null;
  mirrored: ChainPoint | null;
  spline: number;
  mirroredSpline: number;
}

/** The open strokes of the brush, with all their points in the coordinates of the plane. */
export interface BrushState {
  plane: number;
  strokes: { points: [number, number][]; offset: number }[];
  strokePointCount: number;
  drawsLine: boolean;
  last: [number, number, number] | null;
  previous: [number, number, number] | null;
}

export interface DrawingSnapshot extends SheetLists {
  mode: DrawingModeId;
  isErasing: boolean;
  /** Of the symmetry, while it is on. */
  mirrorAxis: Axis | undefined;
  prevPointData: ChainState | BrushState | null;
  /** Numbers of the points that are selected to be moved. */
  selection: readonly number[];
  /** The same as a recording knows it. */
  toldSelection: readonly number[];
  /** What a recording was like, as the recorder gives it. */
  tutorialData: unknown;
}

const NUMBERS_PER_PLANE = 12;

export const LISTS: { [Name in keyof SheetLists]: (sheets: readonly Sheet[]) => SheetLists[Name] } = {
  planes: (sheets) =>
    Float64Array.from([
      sheets.length,
      ...sheets.flatMap(({ plane }) =>
        [plane._dx, plane._dy, plane._center, plane._normal].flatMap((vector) => vector.toArray()),
      ),
    ]),
  shapes: (sheets) => packPaths(sheets),
  vertices: (sheets) => packVertices(sheets.map(({ drawn }) => drawn)),
  eraserVertices: (sheets) => packVertices(sheets.map(({ erasing }) => erasing)),
  edges: (sheets) => packEdges(sheets.map(({ drawn }) => drawn)),
  eraserEdges: (sheets) => packEdges(sheets.map(({ erasing }) => erasing)),
  splines: (sheets) => packSplines(sheets.map(({ drawn }) => drawn)),
  eraserSplines: (sheets) => packSplines(sheets.map(({ erasing }) => erasing)),
};

function packPaths(sheets: readonly Sheet[]): Int32Array {
  const size = sheets.reduce((sum, { paths }) => paths.reduce((all, { length }) => all + 1 + length * 2, sum + 1), 1);
  const packed = new Int32Array(size);
  let at = 0;
  packed[at++] = sheets.length;
  for (const { paths } of sheets) {
    packed[at++] = paths.length;
    for (const path of paths) {
      packed[at++] = path.length;
      for (const { X, Y } of path) {
        packed[at++] = X;
        packed[at++] = Y;
      }
    }
  }
  return packed;
}

function packVertices(lists: readonly Lines[]): Float64Array {
  const packed = new Float64Array(lists.reduce((sum, { vertices }) => sum + 1 + vertices.length * 3, 1));
  let at = 0;
  packed[at++] = lists.length;
  for (const { vertices } of lists) {
    packed[at++] = vertices.length;
    for (const vertex of vertices) {
      vertex.toArray(packed, at);
      at += 3;
    }
  }
  return packed;
}

const packEdges = (lists: readonly Lines[]): Uint32Array =>
  Uint32Array.from([
    lists.length,
    ...lists.flatMap(({ edges }) => [edges.length, ...edges.flatMap(({ a, b }) => [a, b])]),
  ]);

const packSplines = (lists: readonly Lines[]): Uint32Array =>
  Uint32Array.from([
    lists.length,
    ...lists.flatMap(({ splines }) => [
      splines.length,
      ...splines.flatMap(({ smoothness, vertexIds }) => [smoothness, vertexIds.length, ...vertexIds]),
    ]),
  ]);

/** Reads a list from front to back. */
class Reader {
  #at = 1;

  constructor(private readonly numbers: Numbers) {}

  next(): number {
    return this.numbers[this.#at++];
  }

  list<Item>(read: (id: number) => Item): Item[] {
    return Array.from({ length: this.next() }, (_, id) => read(id));
  }
}

const withId = <Element extends { _ID: number }>(element: Element, id: number): Element =>
  Object.assign(element, { _ID: id });

function unpackPlanes(packed: Float64Array): IntersectionPlane[] {
  return Array.from({ length: packed[0] }, (_, index) => {
    const plane = new IntersectionPlane(false);
    const at = 1 + index * NUMBERS_PER_PLANE;
    plane._dx.fromArray(packed, at);
    plane._dy.fromArray(packed, at + 3);
    plane._normal.fromArray(packed, at + 9);
    plane.updateCenter(new Vector3().fromArray(packed, at + 6));
    return plane;
  });
}

/** New elements for all that the lists hold. */
export function unpackSheets(lists: SheetLists): Sheet[] {
  const readVertices = (reader: Reader) =>
    reader.list((id) => withId(new ProfileVertex(reader.next(), reader.next(), reader.next()), id));
  const readEdges = (reader: Reader) => reader.list((id) => withId(new ProfileEdge(reader.next(), reader.next()), id));
  const readSplines = (reader: Reader) =>
    reader.list((id) => {
      const spline = withId(new ProfileSpline(), id);
      spline.smoothness = reader.next();
      spline.vertexIds = reader.list(() => reader.next());
      return spline;
    });
  const shapes = new Reader(lists.shapes);
  const drawn = [lists.vertices, lists.edges, lists.splines].map((list) => new Reader(list));
  const erasing = [lists.eraserVertices, lists.eraserEdges, lists.eraserSplines].map((list) => new Reader(list));
  const fill = (lines: Lines, [vertices, edges, splines]: readonly Reader[]) => {
    lines.vertices = readVertices(vertices);
    lines.edges = readEdges(edges);
    lines.splines = readSplines(splines);
  };
  return unpackPlanes(lists.planes).map((plane) => {
    const sheet = makeSheet(plane);
    sheet.paths = shapes.list(() => shapes.list(() => ({ X: shapes.next(), Y: shapes.next() })));
    fill(sheet.drawn, drawn);
    fill(sheet.erasing, erasing);
    return sheet;
  });
}
