import { THREEkv } from '../base/namespace';
import { countUp } from '../base/sorting';
import { RenderAttribute } from '../geometry/drawn/renderAttribute';
import { Geometry } from '../geometry/geometry';

declare module '../base/namespace' {
  interface KernelMembers {
    PreviewCubeGeometry: typeof PreviewCubeGeometry;
  }
}

/** The cube that is drawn, and the larger one around it that counts for its bounds. */
const HALF_SIZES = [1.5, 4];
const CORNERS = [1, 1, 1, 1, 1, -1, 1, -1, 1, 1, -1, -1, -1, 1, -1, -1, 1, 1, -1, -1, -1, -1, -1, 1];
const SIDES = [
  [0, 2, 3, 1],
  [4, 6, 7, 5],
  [4, 5, 0, 1],
  [7, 6, 3, 2],
  [5, 7, 2, 0],
  [1, 3, 6, 4],
];
const DRAWN_CORNERS = [0, 1, 2, 0, 2, 3];
const CORNER_UVS = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
];

/** A small cube that is easier to hit than to see. */
export class PreviewCubeGeometry extends Geometry {
  constructor() {
    super();
    this.#writeTopology();
    this.#writeDrawnSides();
    this.allocateArrays();
    this.initFaceRings();
    this.computeFaceNormals();
    this._hasOnlyTriangles = false;
    this.__topologyComplete = true;
    this.computeBoundingBox();
    this.computeBoundingSphere();
  }

  #writeTopology(): void {
    const faces = [...SIDES, ...SIDES.map((side) => side.map((corner) => corner + CORNERS.length / 3))];
    const ranges = (size: number) => Uint32Array.from(faces.flatMap((_, face) => [face * size, size]));
    this.setVertices(Float64Array.from(HALF_SIZES.flatMap((size) => CORNERS.map((sense) => sense * size))));
    this.setVertexSelectionFlags(new Uint8Array(this.getVertexAmount()));
    this.setFaces(Int32Array.from(faces.flat()));
    this.setFaceTriangles(Int32Array.from(countUp(faces.length * 2)));
    this.setFacePolygonsAndGroups(Uint32Array.from(faces.flatMap((_, face) => [face, 0])));
    this.setFaceSelectionFlags(new Uint8Array(faces.length));
    this.setPolygonFaceStartCount(ranges(1));
    this.setPolygonFaceIds(countUp(faces.length));
    this.setPolygonVertexStartCount(ranges(4));
    this.setPolygonVertexIds(Uint32Array.from(faces.flat()));
    this.setPolygonSelectionFlags(new Uint8Array(faces.length));
  }

  #writeDrawnSides(): void {
    const corners = SIDES.flatMap((side) => DRAWN_CORNERS.map((corner) => side[corner]));
    const positions = corners.flatMap((corner) => Array.from(this.getVertices().subarray(corner * 3, corner * 3 + 3)));
    const uvs = SIDES.flatMap(() => DRAWN_CORNERS.flatMap((corner) => CORNER_UVS[corner]));
    const colors = corners.flatMap(() => THREEkv.DEFAULT_COLOR.toArray());
    const barycentric = corners.flatMap((_, at) => [0, 1, 2].map((corner) => Number(at % 3 === corner)));
    this.setAttribute('position', new RenderAttribute(Float32Array.from(positions), 3));
    this.setAttribute('normal', new RenderAttribute(new Float32Array(positions.length), 3));
    this.setAttribute('color', new RenderAttribute(Float32Array.from(colors), 3));
    this.setAttribute('uv', new RenderAttribute(Float32Array.from(uvs), 2));
    this.setAttribute('barycentric', new RenderAttribute(Uint8Array.from(barycentric), 3));
    this.setAttribute('edgestates', new RenderAttribute(new Uint8Array(positions.length), 3));
    this.setAttribute('selection', new RenderAttribute(new Uint8Array(corners.length), 1));
    this.addGroup(0, corners.length, 0);
  }
}

THREEkv.PreviewCubeGeometry = PreviewCubeGeometry;
