import { countUp, sortByKey } from '../sorting';
import { crossingAlong } from './crossing';
import {
  boxesMeet,
  keepTriangles,
  type TracedTriangles,
  type Triangles,
  turnTriangle,
  writeBox,
  writeNormal,
} from './triangles';

/** A shell thinner than this on average, in millimetres, is a sheet or a splinter. */
const LEAST_THICKNESS = 5e-5;
/** A shell lies inside another when most of this many of its points do. */
const SAMPLES = 5;

/** Triangles that hang together. */
export interface Shell {
  triangles: Uint32Array;
  /** Negative when the faces look inward. */
  volume: number;
  area: number;
  box: Float64Array;
}

const normal = new Float64Array(3);
const triangleBox = new Float64Array(6);

/** Numbers the pieces that hang together by common vertices; a face is `corners` places of the list. */
export function labelPieces(faces: Uint32Array | Int32Array, corners: number, vertexAmount: number) {
  const parents = countUp(vertexAmount);
  const rootOf = (start: number) => {
    let vertex = start;
    while (parents[vertex] !== vertex) {
      parents[vertex] = parents[parents[vertex]];
      vertex = parents[vertex];
    }
    return vertex;
  };
  for (let at = 0; at < faces.length; at += corners) {
    for (let corner = 1; corner < corners; corner++) parents[rootOf(faces[at + corner])] = rootOf(faces[at]);
  }
  const rootToPiece = new Int32Array(vertexAmount).fill(-1);
  const faceToPiece = new Uint32Array(faces.length / corners);
  const sizes: number[] = [];
  for (let face = 0; face < faceToPiece.length; face++) {
    const root = rootOf(faces[face * corners]);
    if (rootToPiece[root] < 0) rootToPiece[root] = sizes.push(0) - 1;
    faceToPiece[face] = rootToPiece[root];
    sizes[faceToPiece[face]]++;
  }
  return { faceToPiece, sizes };
}

function measureShell(mesh: Triangles, triangles: Uint32Array): Shell {
  const box = new Float64Array(6);
  writeBox(mesh, triangles[0], box);
  // Measured from a point of its own, a small shell far from the origin keeps its digits.
  const origin = box.slice(0, 3);
  let volume = 0;
  let area = 0;
  for (const triangle of triangles) {
    area += writeNormal(mesh, triangle, normal) / 2;
    writeBox(mesh, triangle, triangleBox);
    for (let axis = 0; axis < 3; axis++) {
      volume += (normal[axis] * (mesh.positions[mesh.triangles[triangle * 3] * 3 + axis] - origin[axis])) / 6;
      box[axis] = Math.min(box[axis], triangleBox[axis]);
      box[axis + 3] = Math.max(box[axis + 3], triangleBox[axis + 3]);
    }
  }
  return { triangles, volume, area, box };
}

export function findShells(mesh: Triangles): Shell[] {
  const { faceToPiece, sizes } = labelPieces(mesh.triangles, 3, mesh.positions.length / 3);
  const sorted = sortByKey(countUp(faceToPiece.length), faceToPiece, sizes.length);
  let end = 0;
  return sizes.map((size) => {
    end += size;
    return measureShell(mesh, sorted.subarray(end - size, end));
  });
}

const hasVolume = ({ volume, area }: Shell) => Math.abs(volume) * 2 > area * LEAST_THICKNESS;

export function keepShells(mesh: TracedTriangles, shells: readonly Shell[]): TracedTriangles {
  const isKept = new Uint8Array(mesh.sources.length);
  for (const shell of shells) for (const triangle of shell.triangles) isKept[triangle] = 1;
  return keepTriangles(mesh, (triangle) => isKept[triangle] === 1);
}

export const dropFlatShells = (mesh: TracedTriangles): TracedTriangles =>
  keepShells(mesh, findShells(mesh).filter(hasVolume));

function holdsPoint({ positions, triangles }: Triangles, shell: Shell, [x, y, z]: number[]): boolean {
  let isInside = false;
  for (const triangle of shell.triangles) {
    if (crossingAlong(positions, triangles, triangle, 0, y, z) > x) isInside = !isInside;
  }
  return isInside;
}

function holdsShell(mesh: Triangles, outer: Shell, inner: Shell): boolean {
  for (let axis = 0; axis < 3; axis++) {
    const overhang = Math.max(outer.box[axis] - inner.box[axis], inner.box[axis + 3] - outer.box[axis + 3]);
    if (overhang > LEAST_THICKNESS) return false;
  }
  let inside = 0;
  for (let sample = 0; sample < SAMPLES; sample++) {
    const first = inner.triangles[Math.floor((sample * inner.triangles.length) / SAMPLES)] * 3;
    const [a, b, c] = mesh.triangles.subarray(first, first + 3);
    const { positions } = mesh;
    const centre = [0, 1, 2].map(
      (axis) => (positions[a * 3 + axis] + positions[b * 3 + axis] + positions[c * 3 + axis]) / 3,
    );
    if (holdsPoint(mesh, outer, centre)) inside++;
  }
  return inside * 2 > SAMPLES;
}

/** An outward shell, then its cavities. */
export type Body = [outer: Shell, ...cavities: Shell[]];

/**
 * Sorts the shells of a closed surface into bodies and turns, in place, those that are inside out. Shells without volume
 * belong to none.
 */
export function sortIntoBodies(mesh: Triangles): Body[] {
  const shells = findShells(mesh).filter(hasVolume);
  if (shells.every(({ volume }) => volume > 0)) return shells.map((shell) => [shell]);
  shells.sort((first, second) => Math.abs(second.volume) - Math.abs(first.volume));
  const bodies = new Map<Shell, Body>();
  const turned = new Set<Shell>();
  for (const [place, shell] of shells.entries()) {
    const around = shells.slice(0, place).findLast((larger) => holdsShell(mesh, larger, shell));
    const body = around && bodies.get(around);
    const isCavity = body !== undefined && shell.volume < 0 !== turned.has(body[0]);
    if (isCavity) body.push(shell);
    else bodies.set(shell, [shell]);
    if (shell.volume < 0 !== isCavity) turned.add(shell);
  }
  for (const shell of turned) for (const triangle of shell.triangles) turnTriangle(mesh.triangles, triangle);
  return [...bodies.values()];
}

/** Deals the bodies out so that those of one layer keep apart by `margin`. */
export function layerBodies(bodies: readonly Body[], margin: number): Body[][] {
  const layers: Body[][] = [];
  for (const body of bodies) {
    const free = layers.find((layer) => layer.every(([outer]) => !boxesMeet(outer.box, body[0].box, margin)));
    if (free) free.push(body);
    else layers.push([body]);
  }
  return layers;
}
