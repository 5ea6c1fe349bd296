import { THREEkv } from '../../base/namespace';
import { yieldWhenDue } from '../../base/slices';
import { publish } from '../../base/utilities';
import type { Geometry } from '../contracts';
import { NUMBERS_PER_FACE, polygonsAndGroupsOf } from '../layout';
import {
  areDrawnInOrder,
  type DrawnTriangles,
  drawFaces,
  type FaceSource,
  makeOnePart,
  type PolygonTables,
  TriangleWriter,
  type VertexOrder,
  vertexOrderOf,
} from '../passes/drawFaces';
import { RenderAttribute } from './renderAttribute';

/** While sculpting the array has spare room. */
const facesInUse = (geometry: Geometry) => geometry.getFaces().subarray(0, geometry.getFaceAmount() * NUMBERS_PER_FACE);

function hasSlotPerFace(geometry: Geometry): boolean {
  return geometry.areFaceTexturesUsed() && (geometry.getFaceTextures()?.length ?? 0) >= geometry.getFaceAmount();
}

function describeFaces(geometry: Geometry): FaceSource {
  const polygonsAndGroups = polygonsAndGroupsOf(geometry);
  return {
    vertices: geometry.getVertices(),
    faces: facesInUse(geometry),
    vertexColors: geometry.getVertexColors(),
    faceUVs: geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null,
    slots: hasSlotPerFace(geometry) ? geometry.getFaceTextures() : null,
    polygonsAndGroups: polygonsAndGroups.length === geometry.getFaceAmount() * 2 ? polygonsAndGroups : null,
  };
}

function writeTriangles(geometry: Geometry, drawn: DrawnTriangles): void {
  const corners = drawn.positions.length / 3;
  geometry.dispose();
  geometry.setAttribute('position', new RenderAttribute(drawn.positions, 3));
  geometry.setAttribute('normal', new RenderAttribute(new Float32Array(corners * 3), 3));
  geometry.setAttribute('color', new RenderAttribute(drawn.colors, 3));
  geometry.setAttribute('uv', new RenderAttribute(drawn.uvs, 2));
  geometry.setAttribute('barycentric', new RenderAttribute(drawn.barycentric, 3));
  geometry.setAttribute('edgestates', new RenderAttribute(new Uint8Array(corners * 3), 3));
  geometry.setAttribute('selection', new RenderAttribute(new Uint8Array(corners), 1));
  geometry.setFaceTriangles(drawn.faceTriangles);
  geometry.groups = drawn.groups;
}

/** Without tables every face is a polygon. */
function writePolygons(geometry: Geometry, tables: PolygonTables | null, order: VertexOrder): void {
  if (tables) geometry._polygonData.setTables(tables);
  else geometry._polygonData.makeOnePerFace(facesInUse(geometry), order);
  const count = geometry.getPolygonAmount();
  geometry.setPolygonNormals(new Float32Array(count * 3));
  geometry.setPolygonSelectionFlags(new Uint8Array(count));
}

function clearNormalsAndSelection(geometry: Geometry): void {
  const vertices = geometry.getVertexAmount();
  const faces = geometry.getFaceAmount();
  if (geometry.getFaceNormals().length !== faces * 3) geometry.setFaceNormals(new Float64Array(faces * 3));
  if (geometry.getVertexNormals().length !== vertices * 3) geometry.setVertexNormals(new Float64Array(vertices * 3));
  geometry.setVertexSelectionFlags(new Uint8Array(vertices));
  geometry.setFaceSelectionFlags(new Uint8Array(faces));
}

/**
 * Derives from the vertices and faces what is drawn: triangles, draw groups and polygon tables. The geometry must
 * not change meanwhile. False when there is nothing to draw.
 */
export async function extractFromVerticesAndFaces(geometry: Geometry): Promise<boolean> {
  const faceAmount = geometry.getFaceAmount();
  if (geometry.getVertexAmount() === 0 || faceAmount === 0) {
    geometry.computeBoundingBox();
    geometry.computeBoundingSphere();
    return false;
  }
  const source = describeFaces(geometry);
  const drawn = await drawFaces(source);
  await yieldWhenDue();
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();

  // What is drawn and the tables that explain it change in one turn, so that nobody ever finds them apart.
  await yieldWhenDue();
  writeTriangles(geometry, drawn);
  writePolygons(geometry, drawn.polygons, vertexOrderOf(source));
  clearNormalsAndSelection(geometry);
  geometry.setFacePolygonsAndGroups(drawn.polygonsAndGroups);
  return true;
}

/**
 * The same for a new geometry, which until then tells its polygons where they are clear beforehand: what follows from
 * the faces of a scan need not wait for its triangles.
 */
export function beginDrawing(geometry: Geometry): Promise<boolean> {
  const source = describeFaces(geometry);
  if (areDrawnInOrder(source)) geometry._polygonData.makeOnePerFace(source.faces, vertexOrderOf(source));
  return extractFromVerticesAndFaces(geometry);
}

/** The same in one go, for a geometry of one part and one material whose every face is a polygon. */
export function drawPlainFaces(geometry: Geometry): void {
  const polygonsAndGroups = new Uint32Array(geometry.getFaceAmount() * 2);
  for (let face = 0; face < polygonsAndGroups.length / 2; face++) polygonsAndGroups[face * 2] = face;
  drawFacesAtOnce(geometry, null);
  geometry.setFacePolygonsAndGroups(polygonsAndGroups);
}

/** The same at once, for a generator that knows its polygons and has one part and one material. */
export function drawFacesAtOnce(geometry: Geometry, tables: PolygonTables | null): void {
  const faceAmount = geometry.getFaceAmount();
  const writer = new TriangleWriter({ ...describeFaces(geometry), slots: null }, makeOnePart(faceAmount));
  for (let face = 0; face < faceAmount; face++) writer.addFace(face);
  writeTriangles(geometry, writer.drawn);
  writePolygons(geometry, tables, 'corners');
  clearNormalsAndSelection(geometry);
  geometry.computeBoundingBox();
  geometry.computeBoundingSphere();
}

const functions = { extractFromVerticesAndFaces };

declare module '../../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
