/*
 * Turns the polygons of an FBX geometry into triangles as soon as one of them has more than four
 * corners, and carries along what hangs on corners and polygons. The file, binary or text, becomes
 * a tree of nodes, whose geometries under Objects are changed in place; the same tree is then
 * written in the form it came in. A division, worked out from the old outlines, first guides the
 * rewriting of the layers and then that of the outlines. If no geometry changes, the given bytes
 * come back.
 */
import type { Bytes } from '../../../native/messages';
import { triangulate } from '../readers/polygons';
import { readText } from '../textForm';
import { encodeFbx, type FbxNode } from '../writers/fbxNodes';
import { isBinaryFbx, readBinaryFbx } from './fbxBinary';
import { printTextFbx, readTextFbx } from './fbxText';

type Numbers = Int32Array | Float64Array;

const find = ({ children }: FbxNode, name: string) => children.find((child) => child.name === name);

function numbersOf(parent: FbxNode, name: string): Numbers | undefined {
  const value = find(parent, name)?.values[0];
  return value instanceof Int32Array || value instanceof Float64Array ? value : undefined;
}

/** For each new corner, or each new triangle, the old one that it comes from. */
interface Division {
  corners: number[];
  polygons: number[];
  oldCorners: number;
}

/** The last corner of a polygon is marked by a negative number. */
function divide(points: Numbers, outlines: Numbers): Division | undefined {
  const division: Division = { corners: [], polygons: [], oldCorners: outlines.length };
  let [start, polygon, hasLarge] = [0, 0, false];
  for (let at = 0; at < outlines.length; at++) {
    if (outlines[at] >= 0) continue;
    // In 0, 1, 2, 3, -5 the last corner is point 5 - 1 = 4.
    const outline = Array.from(outlines.subarray(start, at + 1), (point) => (point < 0 ? -point - 1 : point));
    hasLarge ||= outline.length > 4;
    // The places count from the start of this outline, so start makes them places in the whole
    // list. Polygons of four corners are split too, and those of fewer than three leave nothing.
    for (const place of outline.length > 2 ? triangulate(points, outline) : []) division.corners.push(start + place);
    while (division.polygons.length * 3 < division.corners.length) division.polygons.push(polygon);
    start = at + 1;
    // Counted even if the polygon gave no triangles, because layers go by the old numbers.
    polygon++;
  }
  return hasLarge ? division : undefined;
}

function pick(values: Numbers, places: readonly number[], width: number): Numbers {
  const picked = new (values instanceof Int32Array ? Int32Array : Float64Array)(places.length * width);
  // With places 2 and 0 and a width of 2, this takes the values at 4, 5, 0 and 1.
  for (let at = 0; at < picked.length; at++) picked[at] = values[places[Math.floor(at / width)] * width + (at % width)];
  return picked;
}

/** What a layer says of corners or polygons follows them; false for what hangs on edges, which are numbered anew. */
function divideLayer(layer: FbxNode, { corners, polygons, oldCorners }: Division): boolean {
  const mapping = String(find(layer, 'MappingInformationType')?.values[0] ?? '');
  if (mapping.includes('ByEdge')) return false;
  // The longer name contains the shorter one, so it is tested first. Layers mapped in other ways
  // stay as they are, since points keep their numbers.
  const isByCorner = mapping.includes('ByPolygonVertex');
  if (!isByCorner && !mapping.includes('ByPolygon')) return true;
  const lists = layer.children.filter(({ values }) => ArrayBuffer.isView(values[0]));
  // Where there is an index list, only that is rewritten; the values it points to stay in place.
  const indexed = lists.filter(({ name }) => name.endsWith('Index') || name === 'Materials');
  for (const list of indexed.length > 0 ? indexed : lists) {
    const values = list.values[0] as Numbers;
    // 48 numbers for 24 old corners make 2 for each corner.
    const width = isByCorner ? Math.round(values.length / oldCorners) : 1;
    list.values = [pick(values, isByCorner ? corners : polygons, Math.max(1, width))];
  }
  return true;
}

function divideShape(shape: FbxNode): boolean {
  const [points, outlines] = [numbersOf(shape, 'Vertices'), numbersOf(shape, 'PolygonVertexIndex')];
  const division = points && outlines && divide(points, outlines);
  if (!division) return false;
  // This filter also does the work: divideLayer rewrites the lists of the layers it keeps.
  shape.children = shape.children.filter(
    (child) => child.name !== 'Edges' && (!child.name.startsWith('LayerElement') || divideLayer(child, division)),
  );
  const point = (corner: number) => (outlines[corner] < 0 ? -outlines[corner] - 1 : outlines[corner]);
  // Points 4, 5, 6 become 4, 5, -7, so that each triangle ends with a mark again.
  const triangles = division.corners.map((corner, at) => (at % 3 === 2 ? -point(corner) - 1 : point(corner)));
  const list = find(shape, 'PolygonVertexIndex');
  if (list) list.values = [Int32Array.from(triangles)];
  return true;
}

/** The file itself when it has no larger polygons. */
export function divideFbxPolygons(bytes: Bytes): Bytes {
  const isBinary = isBinaryFbx(bytes);
  const nodes = isBinary ? readBinaryFbx(bytes) : readTextFbx(readText(bytes));
  const shapes = nodes.flatMap(({ name, children }) => (name === 'Objects' ? children : []));
  const divided = shapes.filter((shape) => shape.name === 'Geometry' && divideShape(shape));
  if (divided.length === 0) return bytes;
  return isBinary ? encodeFbx(nodes) : new TextEncoder().encode(printTextFbx(nodes));
}
