import { Box3, Vector3 } from 'three';
import { BoxGrid } from '../../base/boxGrid';
import { hooks } from '../../base/hooks';
import { THREEkv } from '../../base/namespace';
import { cancelOnly, type LongOperation, runInSlices } from '../../base/slices';
import { publish } from '../../base/utilities';
import type { Geometry, Mesh, Profile, ProfileGeometry } from '../../geometry/contracts';
import { hiddenPartsOf } from '../../geometry/group';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import {
  cornersOfFace,
  edgeIdsOfFace,
  endsOfEdge,
  faceIdsOfPolygon,
  rangeOf,
  readVertex,
} from '../../geometry/meshElements';
import { boxOfEdge, NEAR } from '../crossings/edgeCrossings';
import { cutIntersectingEdges } from '../crossings/edgeNetwork';
import { copyEdges } from '../edgeStructure';
import { FaceList, facesOfRegion, nameCorners } from '../fill/regionFaces';
import { type IndexTriple, triangulateRegion } from '../fill/triangulate';
import { distanceFromPointToLine } from '../pathSimplifying';
import { flatten } from '../planes/planeFrames';
import '../utilities';
import { CutVertices } from './cutVertices';
import { FacePatch } from './facePatch';
import { middleOf, PolygonCut } from './polygonCut';

const SLICE = 100;
const box = new Box3();
const point = new Vector3();
const size = new Vector3();

/** The lines of a sketch in the coordinates of a mesh, cut where they cross each other. */
class SketchLines {
  readonly #grid = new BoxGrid();

  private constructor(private readonly sketch: ProfileGeometry) {
    for (const edge of sketch.getEdges()) this.#grid.add(boxOfEdge(edge, sketch.getVertices(), box));
  }

  static async on(
    mesh: Pick<Mesh, 'matrix'>,
    profile: Pick<Profile, 'matrix'>,
    raw: ProfileGeometry,
  ): Promise<SketchLines> {
    const sketch = copyEdges(raw, raw.getEdges().keys());
    for (const vertex of sketch.getVertices()) vertex.applyMatrix4(profile.matrix);
    await cutIntersectingEdges(sketch);
    const toMesh = mesh.matrix.clone().invert();
    for (const vertex of sketch.getVertices()) vertex.applyMatrix4(toMesh);
    return new SketchLines(sketch);
  }

  /** The lines that may pass through the box. */
  near(reach: Box3): [from: Vector3, to: Vector3][] {
    const [vertices, edges] = [this.sketch.getVertices(), this.sketch.getEdges()];
    const radius = reach.getSize(size).length() / 2;
    reach.getCenter(point);
    return this.#grid
      .find(reach)
      .filter((id) => distanceFromPointToLine(point, vertices[edges[id].a], vertices[edges[id].b]) <= radius)
      .map((id) => [vertices[edges[id].a], vertices[edges[id].b]]);
  }
}

function layOnPolygon(polygon: number, vertices: CutVertices, lines: SketchLines): PolygonCut | undefined {
  const { geometry, near } = vertices;
  box.makeEmpty();
  for (const vertex of rangeOf(geometry.getPolygonVertexStartCount(), geometry.getPolygonVertexIds(), polygon)) {
    box.expandByPoint(readVertex(geometry, vertex, point));
  }
  const nearby = lines.near(box.expandByScalar(near));
  if (nearby.length === 0) return undefined;
  const faceIds = [...faceIdsOfPolygon(geometry, polygon)];
  const patch = new FacePatch(geometry, faceIds);
  const onPlane = nearby.filter((ends) => ends.every((end) => patch.holds(end, near)));
  if (onPlane.length === 0 || !patch.isFlat(near)) return undefined;
  const cut = new PolygonCut(vertices, patch, faceIds);
  for (const [from, to] of onPlane) cut.addLine(from, to);
  return cut;
}

/** Writes the polygons of the cut mesh, one after the other. */
class PolygonWriter {
  readonly faces: FaceList;
  hasDivided = false;
  #polygons = 0;

  constructor(private readonly vertices: CutVertices) {
    this.faces = new FaceList(vertices.geometry);
  }

  write(polygon: number, cut: PolygonCut | undefined): void {
    const faceIds = faceIdsOfPolygon(this.vertices.geometry, polygon);
    const parts = cut?.findParts() ?? [];
    if (cut && parts.length > 0) {
      this.hasDivided = true;
      for (const triangles of parts) {
        this.#addPieces(triangles, cut.patch, faceIds[0]);
        this.#polygons++;
      }
      return;
    }
    for (const face of faceIds) this.#keepFace(face);
    this.#polygons++;
  }

  /** Takes a face over, with the vertices that cuts beside it have put on its sides. */
  #keepFace(face: number): void {
    const { vertices } = this;
    const divided = [...edgeIdsOfFace(vertices.geometry, face)].filter((edge) => vertices.isDivided(edge));
    if (divided.length === 0) {
      this.faces.keep(face, this.#polygons, this.#groupOf(face));
      return;
    }
    const corners = [...cornersOfFace(vertices.geometry, face)];
    const loop = corners.flatMap((from, at) => {
      const side = [from, corners[(at + 1) % corners.length]];
      const edge = divided.find((id) => endsOfEdge(vertices.geometry, id).every((end) => side.includes(end)));
      const stops = edge === undefined ? side : vertices.along(edge);
      return (stops[0] === from ? stops : stops.reverse()).slice(0, -1);
    });
    const patch = new FacePatch(vertices.geometry, [face]);
    const triangles = triangulateRegion([loop.map((vertex) => flatten(vertices.positionOf(vertex), patch.plane))]);
    // A face without area has no triangulation, yet its sides must stay joined.
    const fan = loop.slice(2).map((_, at): IndexTriple => [at + 2, at + 1, 0]);
    this.#addPieces(nameCorners(triangles.length === fan.length ? triangles : fan, [loop]), patch, face);
  }

  #addPieces(triangles: IndexTriple[], patch: FacePatch, likeFace: number): void {
    const { faces, vertices } = this;
    const { sourceUVs } = faces;
    for (const corners of facesOfRegion(triangles, vertices.positionOf)) {
      const points = sourceUVs ? corners.map((vertex) => flatten(vertices.positionOf(vertex), patch.plane)) : [];
      const half = sourceUVs && patch.halfAt(middleOf(points));
      const uvs = half ? points.flatMap((corner) => half.uvAt(corner, sourceUVs)) : undefined;
      faces.add(corners, this.#polygons, this.#groupOf(likeFace), faces.slotOf(likeFace), uvs);
    }
  }

  #groupOf(face: number): number {
    return polygonsAndGroupsOf(this.vertices.geometry)[face * 2 + 1] ?? 0;
  }
}

/**
 * Writes into `out` the vertices and faces of the mesh with its flat polygons divided along the edges of a raw profile
 * that lie on them; hidden parts stay as they are. True when one was divided; false also when the operation was cancelled, and `out` is not whole.
 */
export async function cutUsingProfile(
  mesh: Pick<Mesh, 'geometry' | 'matrix'>,
  profile: Pick<Profile, 'matrix'>,
  raw: ProfileGeometry,
  out: Geometry,
  operation: LongOperation,
): Promise<boolean> {
  const action = hooks.startAction('Cut Using profile');
  const vertices = new CutVertices(mesh.geometry, NEAR / mesh.matrix.getMaxScaleOnAxis());
  const lines = await SketchLines.on(mesh, profile, raw);
  const amount = mesh.geometry.getPolygonAmount();
  const cuts = new Map<number, PolygonCut | undefined>();
  const hidden = new Set(hiddenPartsOf(mesh.geometry));
  const partsOfFaces = polygonsAndGroupsOf(mesh.geometry);
  const isHidden = (polygon: number) => hidden.has(partsOfFaces[faceIdsOfPolygon(mesh.geometry, polygon)[0] * 2 + 1]);
  const lay = (from: number, to: number) => {
    for (let polygon = from; polygon < to; polygon++)
      if (!isHidden(polygon)) cuts.set(polygon, layOnPolygon(polygon, vertices, lines));
    operation.updateFiniteProgress?.(to, amount * 2);
  };
  const writer = new PolygonWriter(vertices);
  const write = (from: number, to: number) => {
    for (let polygon = from; polygon < to; polygon++) writer.write(polygon, cuts.get(polygon));
    operation.updateFiniteProgress?.(amount + to, amount * 2);
  };
  await runInSlices(amount, SLICE, lay, cancelOnly(operation));
  const isWhole = await runInSlices(amount, SLICE, write, cancelOnly(operation));
  writer.faces.writeInto(out);
  vertices.writeInto(out);
  action.done();
  return isWhole && writer.hasDivided;
}

const functions = { cutUsingProfile };

declare module '../utilities' {
  interface PolygonUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.PolygonUtils, functions);
