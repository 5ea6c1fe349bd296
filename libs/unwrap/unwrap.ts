import { triangleOf } from '../../kernel/base/solids/triangles';
import { countHandles, cutClosed, cutHandles, cutHole } from './cutting';
import { Flattener, findStart, measureStretch } from './flattening';
import { packIslands } from './packing';
import { findPathsFromBorder, tracePath } from './paths';
import { turnToSmallestBox } from './smallestBox';
import {
  buildSurface,
  cutSides,
  extractPart,
  findBorders,
  findVertices,
  type Surface,
  splitIntoParts,
  triangleCount,
  type Vertices,
} from './surface';
import { readUnwrapInput, type UnwrapInput, type UnwrapOutput, writeUnwrapResult } from './texts';

/** A surface that was closed is cut on while its mean stretch is above this. */
const CLOSED_STRETCH = 1.3;
/** A hole stays a hole below this. */
const HOLE_STRETCH = 1.1;
const MOST_CUTS = 12;
/** Between two cuts the layout need not be exact. */
const ROUGH_GAIN = 1e-3;
const MARGIN = 0.02;

/** A surface that lies flat: u and v for each of its vertices. */
interface FlatPiece {
  surface: Surface;
  vertices: Vertices;
  uvs: Float64Array;
  mean: number;
}

/** Where the corners lay before a cut, their vertices lie after it. */
function carryOver({ vertices, uvs }: FlatPiece, cut: Vertices): Float64Array {
  const carried = new Float64Array(cut.count * 2);
  for (const [corner, vertex] of cut.ofCorner.entries()) {
    carried[vertex * 2] = uvs[vertices.ofCorner[corner] * 2];
    carried[vertex * 2 + 1] = uvs[vertices.ofCorner[corner] * 2 + 1];
  }
  return carried;
}

function flatten(surface: Surface, vertices: Vertices, start: Float64Array, gain?: number): FlatPiece {
  const uvs = new Flattener(surface, vertices).flatten(start, gain);
  return { surface, vertices, uvs, mean: measureStretch(surface, vertices, uvs).mean };
}

function flattenOn(piece: FlatPiece, cut: (surface: Surface) => void): FlatPiece {
  const surface = { ...piece.surface, opposite: piece.surface.opposite.slice() };
  cut(surface);
  const vertices = findVertices(surface);
  return flatten(surface, vertices, carryOver(piece, vertices), ROUGH_GAIN);
}

/** Cuts to the place where most would be won: far from the border, and stretched. */
function cutWhereStretched(first: FlatPiece): FlatPiece {
  let piece = first;
  for (let cut = 0; cut < MOST_CUTS && piece.mean > CLOSED_STRETCH; cut++) {
    const { surface, vertices, uvs } = piece;
    const { stretches } = measureStretch(surface, vertices, uvs);
    const paths = findPathsFromBorder(surface, vertices);
    let [worst, most] = [-1, 0];
    for (let vertex = 0; vertex < vertices.count; vertex++) {
      const triangle = triangleOf(vertices.corners[vertices.starts[vertex]]);
      const need = (stretches[triangle] - 1) * paths.distances[vertex];
      if (need > most) [worst, most] = [vertex, need];
    }
    if (worst < 0) break;
    piece = flattenOn(piece, (copy) => cutSides(copy, tracePath(vertices, paths, worst)));
  }
  return piece;
}

/** On a tube the second border is no hole: a cut between both lets the surface lie flat. */
function openHoles(first: FlatPiece): FlatPiece {
  let piece = first;
  const [, ...holes] = findBorders(first.surface, first.vertices);
  for (const hole of holes) {
    if (piece.mean <= HOLE_STRETCH) break;
    const opened = flattenOn(piece, (surface) => cutHole(surface, hole));
    if (opened.mean < piece.mean) piece = opened;
  }
  return piece;
}

/** For surfaces whose first layout fails: parted often enough, every surface lies flat. */
function halve(surface: Surface): Surface[] {
  const count = triangleCount(surface);
  const order = [0];
  const partOf = new Int32Array(count).fill(-1);
  partOf[0] = 1;
  for (let at = 0; at < order.length; at++) {
    for (let side = order[at] * 3; side < order[at] * 3 + 3; side++) {
      const next = surface.opposite[side] < 0 ? -1 : triangleOf(surface.opposite[side]);
      if (next < 0 || partOf[next] >= 0) continue;
      partOf[next] = 1;
      order.push(next);
    }
  }
  for (const triangle of order.slice(0, count >> 1)) partOf[triangle] = 0;
  for (let side = 0; side < surface.opposite.length; side++) {
    if (surface.isDiagonal[side]) partOf[triangleOf(surface.opposite[side])] = partOf[triangleOf(side)];
  }
  const halves = [0, 1].map((part) => order.filter((triangle) => partOf[triangle] === part));
  return halves.flatMap((half) => (half.length > 0 ? splitIntoParts(extractPart(surface, half, partOf)) : []));
}

/** Lays a surface that hangs together flat, in several pieces when it must be. */
function flattenSurface(surface: Surface, wasClosed = false): FlatPiece[] {
  const vertices = findVertices(surface);
  const borders = findBorders(surface, vertices);
  const isClosed = borders.length === 0;
  if (countHandles(surface, vertices, borders.length) > 0) {
    cutHandles(surface, vertices, borders);
    return splitIntoParts(surface).flatMap((part) => flattenSurface(part, isClosed || wasClosed));
  }
  if (isClosed) {
    cutClosed(surface, vertices);
    return flattenSurface(surface, true);
  }
  const start = findStart(surface, vertices);
  if (!start) return halve(surface).flatMap((half) => flattenSurface(half, wasClosed));
  const isFinal = !wasClosed && borders.length === 1;
  const piece = flatten(surface, vertices, start, isFinal ? undefined : ROUGH_GAIN);
  if (isFinal) return [piece];
  const opened = openHoles(piece);
  const cut = wasClosed ? cutWhereStretched(opened) : opened;
  return [flatten(cut.surface, cut.vertices, cut.uvs)];
}

/** Every piece in its smallest box; several lie beside each other. */
function arrange(pieces: readonly FlatPiece[]): Float64Array[] {
  const layouts = pieces.map(({ uvs }) => uvs);
  return layouts.length > 1 ? packIslands(layouts, MARGIN) : layouts.map(turnToSmallestBox);
}

/** Triangles that name a vertex twice have no surface to lay out. */
const isPoor = (triangles: Uint32Array, at: number): boolean =>
  triangles[at] === triangles[at + 1] || triangles[at + 1] === triangles[at + 2] || triangles[at + 2] === triangles[at];

export function unwrap(input: UnwrapInput): UnwrapOutput {
  const whole = buildSurface(input);
  const full: number[] = [];
  const partOf = new Int32Array(triangleCount(whole));
  for (let triangle = 0; triangle < partOf.length; triangle++) {
    if (isPoor(input.triangles, triangle * 3)) partOf[triangle] = 1;
    else full.push(triangle);
  }
  const surface = full.length === partOf.length ? whole : extractPart(whole, full, partOf);
  const pieces = full.length > 0 ? splitIntoParts(surface).flatMap((part) => flattenSurface(part)) : [];
  return join(input, pieces, arrange(pieces));
}

function join(
  { triangles }: UnwrapInput,
  pieces: readonly FlatPiece[],
  layouts: readonly Float64Array[],
): UnwrapOutput {
  const sources: number[] = [];
  const uvs: number[] = [];
  const corners = new Int32Array(triangles.length).fill(-1);
  for (const [index, { surface, vertices }] of pieces.entries()) {
    const first = sources.length;
    for (let vertex = 0; vertex < vertices.count; vertex++) {
      sources.push(surface.corners[vertices.corners[vertices.starts[vertex]]]);
      uvs.push(layouts[index][vertex * 2], layouts[index][vertex * 2 + 1]);
    }
    for (const [corner, vertex] of vertices.ofCorner.entries())
      corners[surface.triangleIds[triangleOf(corner)] * 3 + (corner % 3)] = first + vertex;
  }
  // What has no surface lies where its vertices lie in the triangles beside it.
  const known = new Map(sources.map((source, vertex) => [source, vertex]));
  for (const [corner, vertex] of corners.entries()) {
    if (vertex >= 0) continue;
    const source = triangles[corner];
    if (!known.has(source)) {
      known.set(source, sources.length);
      sources.push(source);
      uvs.push(0, 0);
    }
    corners[corner] = known.get(source) ?? 0;
  }
  return { sources: Uint32Array.from(sources), uvs: Float64Array.from(uvs), triangles: new Uint32Array(corners) };
}

export function unwrapText(mesh: string, selection?: string): string {
  const input = readUnwrapInput(mesh, selection);
  const output = unwrap(input);
  if (!output.uvs.every(Number.isFinite)) throw new Error('The faces could not be laid flat.');
  return writeUnwrapResult(input, output);
}
