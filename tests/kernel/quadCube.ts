import { SphereGeometry } from 'three';
import { extractFromVerticesAndFaces } from '../../kernel/geometry/drawn/renderBuffers';
import { Geometry } from '../../kernel/geometry/geometry';
import { Mesh } from '../../kernel/geometry/mesh';
import type { PhongMaterial } from '../../kernel/materials/meshMaterials';

/** Corners of a box by their bits: 1 is x, 2 is y, 4 is z. The faces look to -x, +x, -y, +y, -z, +z. */
const FACES = [0, 4, 6, 2, 1, 3, 7, 5, 0, 1, 5, 4, 2, 6, 7, 3, 0, 2, 3, 1, 4, 5, 7, 6];

export interface CubeOptions {
  size?: number;
  /** Part of each face. */
  parts?: number[];
  /** Material slot of each face. */
  slots?: number[];
}

/** Brings everything that follows from the topology up to date. */
export async function prepareGeometry(geometry: Geometry): Promise<Geometry> {
  await extractFromVerticesAndFaces(geometry);
  geometry.allocateArrays();
  geometry.initFaceRings();
  geometry.updateFacesAabbAndNormal();
  geometry.computeFaceNormals();
  await geometry.populateEdges();
  return geometry;
}

/** A cube of six quads around the origin. */
export function makeQuadCube({ size = 10, parts, slots }: CubeOptions = {}): Promise<Geometry> {
  const geometry = new Geometry();
  const corners = Array.from({ length: 8 }, (_, corner) => [corner & 1, (corner >> 1) & 1, corner >> 2]);
  geometry.setVertices(Float64Array.from(corners.flat(), (side) => (side - 0.5) * size));
  geometry.setFaces(Int32Array.from(FACES));
  const partOf = (face: number) => parts?.[face] ?? 0;
  geometry.setFacePolygonsAndGroups(Uint32Array.from({ length: 12 }, (_, at) => (at % 2 ? partOf(at >> 1) : at >> 1)));
  if (slots) {
    geometry.setFaceTextures(Uint8Array.from(slots));
    geometry.setFaceTexturesUsed(true);
  }
  return prepareGeometry(geometry);
}

/** Builds the material of every slot, as the editor does after a change of the slots. */
export function populateMaterials(mesh: Mesh): Mesh {
  mesh.disablePartRendering();
  const materials = Array.from({ length: mesh.getMaterialCount() }, (_, slot) => mesh.generateMaterialFromData(slot));
  mesh.material.splice(0, mesh.material.length, ...materials);
  mesh.drawParts();
  return mesh;
}

/** A smooth ball. */
export async function makeBallObject(material: PhongMaterial, radius = 5): Promise<Mesh> {
  const geometry = new Geometry();
  geometry.convertFromBufferGeometry(new SphereGeometry(radius, 32, 16));
  await geometry.mergeVerticesAndPopulateFaces();
  geometry._smoothRendering = true;
  return populateMaterials(new Mesh(await prepareGeometry(geometry), material));
}

export async function makeCubeObject(material: PhongMaterial, options?: CubeOptions): Promise<Mesh> {
  const mesh = new Mesh(await makeQuadCube(options), material);
  mesh.name = 'Cube';
  return populateMaterials(mesh);
}
