import { packAnimationData, packAnimationGeometryData, type RecordLayout } from '../../animation/animationPacking';
import type { Geometry, ProfileGeometry, SceneObject } from '../contracts';
import type { ObjectPackage } from './contracts';
import { PROPERTIES_ENTRY } from './geometryPackerBase';
import { GeometryPackerV5 } from './geometryPackerV5';
import { GEOMETRY_TYPES } from './oldPackages';

/** The group index is stored as a signed byte; readers go by the groups in use. */
const HIGHEST_STORED_GROUP = 127;

/** The flat lists in which the lines of a sketch are kept, in files and in the undo log. */
export function packProfileElements(geometry: ProfileGeometry) {
  const [edges, splines, arcs] = [geometry.getEdges(), geometry.getSplines(), geometry.getArcs()];
  const ranges = new Uint32Array(splines.length * 2);
  let start = 0;
  for (const [index, { vertexIds }] of splines.entries()) {
    ranges.set([start, vertexIds.length], index * 2);
    start += vertexIds.length;
  }
  const vertices = new Float64Array(geometry.getVertexAmount() * 3);
  for (const [id, vertex] of geometry.getVertices().entries()) vertex.toArray(vertices, id * 3);
  const ends = new Uint32Array(edges.length * 2);
  for (const [id, { a, b }] of edges.entries()) {
    ends[id * 2] = a;
    ends[id * 2 + 1] = b;
  }
  return {
    vertices,
    edges: ends,
    edgeGroups: Uint32Array.from(edges, ({ _groupID }) => _groupID),
    splines: Float32Array.from(splines, ({ smoothness }) => smoothness),
    splineVertexStartCount: ranges,
    splineVertexIds: Uint32Array.from(splines.flatMap(({ vertexIds }) => vertexIds)),
    splineGroups: Uint32Array.from(splines, ({ _groupID }) => _groupID),
    arcs: Float32Array.from(arcs.flatMap(({ smoothness, vertexIds }) => [smoothness, ...vertexIds.slice(0, 3)])),
    arcGroups: Uint32Array.from(arcs, ({ _groupID }) => _groupID),
  };
}

/** Writes and reads geometries as they are stored today. */
export class GeometryPackerV6 extends GeometryPackerV5 {
  override currentPackerName = 'GeometryPackerV6';
  protected override readonly recordLayout: RecordLayout = 'current';

  pack({ geometry }: SceneObject): ObjectPackage {
    this.writeHeader().writeProperties(geometry);
    if (geometry.isMesh()) this.writeVertices(geometry).writeFaceData(geometry).writeUvs(geometry);
    else this.writeElements(geometry);
    return this.writeAnimations(geometry).finish().resultRoot;
  }

  writeProperties(geometry: Geometry | ProfileGeometry): this {
    const block = new DataView(new ArrayBuffer(this.getPropertyArrayLength()));
    block.setUint8(0, this.CURRENT_GEOMETRY_PACKER_VERSION);
    block.setUint8(1, geometry.isMesh() ? GEOMETRY_TYPES.mesh : GEOMETRY_TYPES.profile);
    block.setInt8(2, Math.min(geometry._groupIndex, HIGHEST_STORED_GROUP));
    this.createEntry(PROPERTIES_ENTRY, block.buffer);
    this.createEntry('groupObject', geometry._groupObject.pack());
    return this;
  }

  writeVertices(geometry: Geometry): this {
    const length = geometry.getVertexAmount() * 3;
    this.createEntry('vertices', geometry.getVertices().subarray(0, length));
    const colors = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
    if (colors) this.createEntry('vertexColors', colors.subarray(0, length));
    return this;
  }

  writeFaceData(geometry: Geometry): this {
    const count = geometry.getFaceAmount();
    this.createEntry('faces', geometry.getFaces().subarray(0, count * 4));
    this.createEntry('facePolygonsAndGroups', geometry._faceData.polygonsAndGroups());
    const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
    if (slots) this.createEntry('faceTextures', slots.subarray(0, count));
    return this;
  }

  writeUvs(geometry: Geometry): this {
    const uvs = geometry.areFaceUVsUsed() ? geometry.getFaceUVs() : null;
    if (uvs) this.createEntry('faceUVs', uvs.subarray(0, geometry.getFaceAmount() * 8));
    return this;
  }

  writeElements(geometry: ProfileGeometry): this {
    const { vertices, ...lines } = packProfileElements(geometry);
    this.createEntry('vertices', Float32Array.from(vertices));
    for (const [name, values] of Object.entries(lines)) this.createEntry(name, values);
    return this;
  }

  writeAnimations(geometry: Geometry | ProfileGeometry): this {
    const state = Float32Array.from(packAnimationGeometryData(geometry));
    this.createEntry('storedGeometryDataForAnimations', state);
    this.createEntry('animations', packAnimationData(geometry).join(','));
    return this;
  }
}
