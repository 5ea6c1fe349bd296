import { DEFAULT_COLOR } from '../base/constants';
import { THREEkv } from '../base/namespace';
import { cancelOnly, type LongOperation, nextTurn, runSteps, type Steps } from '../base/slices';
import { boxOf, largestExtent, type Triangles } from '../base/solids/triangles';
import { measureBand } from '../base/voxels/band';
import { findInside } from '../base/voxels/flood';
import { findCrossedEdges, type Lattice, toLattice } from '../base/voxels/lattice';
import type { Geometry as AnyGeometry, Mesh as SceneMesh } from '../geometry/contracts';
import { drawPlainFaces } from '../geometry/drawn/renderBuffers';
import { Geometry } from '../geometry/geometry';
import { cornerCountOf } from '../geometry/layout';
import { Mesh } from '../geometry/mesh';
import { MASKED_SHADE, UNTOUCHED } from '../geometry/tables/vertexData';
import { measureVolume } from '../mesh/volume';
import { HoleFilling } from './holeFilling';
import { type Bounds, SurfaceNets } from './surfaceNets';

const LARGEST_CORRECTION = 150;
/** A result that keeps no more than this share of the source's density counts as nothing. */
const LEAST_DENSITY = 0.2;

export interface RemeshTexts {
  canceled: string;
  preparingMeshes: string;
  voxelizingMeshes: string;
  floodFill: string;
  computingSurfaces: string;
  creatingMeshes: string;
}

interface RemeshProgress extends LongOperation {
  updateInfiniteProgress(step: string): unknown;
  markAsCanceled(reason: string): unknown;
}

const trianglesOf = (geometry: AnyGeometry): Triangles => ({
  positions: geometry.getVertices().subarray(0, geometry.getVertexAmount() * 3),
  triangles: geometry._faceData.computeTrianglesFromFaces(),
});

function boxVolume(geometry: AnyGeometry): number {
  const box = boxOf(geometry.getVertices().subarray(0, geometry.getVertexAmount() * 3));
  return (box[3] - box[0]) * (box[4] - box[1]) * (box[5] - box[2]);
}

/** A mesh that fills little of its box gets more voxels. */
function correctResolution(geometry: AnyGeometry): void {
  geometry._density = (Math.abs(measureVolume(geometry)) || 1) / boxVolume(geometry);
  const correction = Math.round(((1 - geometry._density) * Remesh.RESOLUTION) / 2);
  Remesh.RESOLUTION += Math.abs(correction) > LARGEST_CORRECTION ? LARGEST_CORRECTION : correction;
}

function layGrid(box: Float64Array): { lattice: Lattice; bounds: Bounds } {
  const step = Math.ceil((largestExtent(box) / Math.max(Remesh.RESOLUTION, 1)) * 100) / 100;
  const origin = [0, 1, 2].map((axis) => box[axis] - 2.5 * step);
  const upper = [0, 1, 2].map((axis) => box[axis + 3] + 1.5 * step);
  const count = (axis: number) => 1 + Math.ceil((upper[axis] - origin[axis]) / step);
  return {
    lattice: { origin, step, dims: [count(0), count(1), count(2)] },
    bounds: [origin, upper.map((end) => end + 1.5 * step)],
  };
}

/** For each triangle the mean of three numbers at its corners. */
function averageCorners(triangles: Uint32Array, values: Float32Array | null, plain: ArrayLike<number>): Float32Array {
  return new Float32Array(triangles.length).map((_, at) => {
    const part = at % 3;
    const first = at - part;
    if (!values) return plain[part];
    return (
      (values[triangles[first] * 3 + part] +
        values[triangles[first + 1] * 3 + part] +
        values[triangles[first + 2] * 3 + part]) /
      3
    );
  });
}

function* voxelize(geometry: AnyGeometry, mesh: Triangles, lattice: Lattice) {
  const placed = toLattice(mesh, lattice);
  const colors = averageCorners(mesh.triangles, geometry.getVertexColors(), DEFAULT_COLOR.toArray());
  yield;
  const materials = averageCorners(mesh.triangles, geometry._vertexData._materials, UNTOUCHED);
  const distanceField = yield* measureBand(placed, lattice.dims);
  const crossedEdges = yield* findCrossedEdges(placed, lattice.dims);
  return { dims: lattice.dims, colors, materials, distanceField, crossedEdges };
}

/** Nothing when it was cancelled. */
async function rebuild(source: SceneMesh, progress: RemeshProgress, texts: RemeshTexts): Promise<Mesh | undefined> {
  const operation = cancelOnly(progress);
  const runStage = <Result>(text: string, steps: Steps<Result>) => {
    progress.updateInfiniteProgress(text);
    return runSteps(steps, operation);
  };
  correctResolution(source.geometry);
  if (!progress.aborting) await nextTurn();
  if (progress.aborting) return undefined;

  progress.updateInfiniteProgress(texts.preparingMeshes);
  const closed = source.geometry.isDynamic() ? source : HoleFilling.createClosedMesh(source);
  const mesh = trianglesOf(closed.geometry);
  const box = boxOf(mesh.positions);
  if (!(largestExtent(box) > 0)) return createMesh(new Float64Array(0), new Int32Array(0), closed, new Float32Array(0));
  const { lattice, bounds } = layGrid(box);
  const grid = await runStage(texts.voxelizingMeshes, voxelize(closed.geometry, mesh, lattice));
  const inside = grid && (await runStage(texts.floodFill, findInside(grid.crossedEdges)));
  if (!grid || !inside) return undefined;

  progress.updateInfiniteProgress(texts.computingSurfaces);
  SurfaceNets.BLOCK = Remesh.BLOCK;
  const surface = await SurfaceNets.computeSurface({ ...grid, inside }, bounds, operation);
  if (!surface || progress.aborting) return undefined;

  progress.updateInfiniteProgress(texts.creatingMeshes);
  await nextTurn();
  return createMesh(surface.vertices, surface.faces, closed, surface.materials, source.geometry);
}

/** An even surface of quads in place of the mesh's; false when it was cancelled. Density 0 means that nothing came out. */
async function remesh(mesh: SceneMesh, progress: RemeshProgress, texts: RemeshTexts): Promise<Mesh | false> {
  const result = await rebuild(mesh, progress, texts);
  if (!result) progress.markAsCanceled(texts.canceled);
  return result ?? false;
}

/** Masked vertices look darker. */
function shadeByMask(materials: Float32Array): Float32Array {
  const color = DEFAULT_COLOR.toArray();
  return materials.map((_, at) => color[at % 3] * (MASKED_SHADE + (1 - MASKED_SHADE) * materials[at - (at % 3) + 2]));
}

function hasQuad(faces: Int32Array, faceAmount: number): boolean {
  for (let face = 0; face < faceAmount; face++) if (cornerCountOf(faces, face) === 4) return true;
  return false;
}

/** A mesh for sculpting, with the materials of `source`. Its density is measured against `sourceGeometry`, when that is given. */
function createMesh(
  positions: Float64Array,
  faces: Int32Array,
  source: SceneMesh,
  materials: Float32Array,
  sourceGeometry?: AnyGeometry,
): Mesh {
  const geometry = new Geometry();
  geometry.setVertices(positions);
  geometry.setFaces(faces);
  geometry.setVertexColors(shadeByMask(materials));
  geometry.setVertexColorsUsed(true);
  geometry._vertexData._materials = materials;
  drawPlainFaces(geometry);
  geometry.getEdgeStates().fill(1);
  geometry._hasOnlyTriangles = !hasQuad(faces, geometry.getFaceAmount());
  geometry._alpha = 1;
  geometry._groupObject.populateChildrenFromIndex(geometry._groupIndex);
  if (sourceGeometry && positions.length > 0) {
    const density = measureVolume(geometry) / boxVolume(sourceGeometry);
    geometry._smoothRendering = sourceGeometry._smoothRendering;
    geometry._density = density / sourceGeometry._density > LEAST_DENSITY ? density : 0;
  }
  return new Mesh(geometry, source.material);
}

export const Remesh = {
  /** Voxels along the largest extent. A run adds its correction, so the caller sets it before each. */
  RESOLUTION: 90,
  BLOCK: false,
  remesh,
  createMesh,
};

declare module '../base/namespace' {
  interface KernelMembers {
    Remesh: typeof Remesh;
  }
}

THREEkv.Remesh = Remesh;
