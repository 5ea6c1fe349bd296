import { Color, Triangle, Vector2, Vector3 } from 'three';
import type { Geometry } from '../../geometry/contracts';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import {
  addFace,
  type CutSource,
  CutState,
  computePlanePoint,
  handleSelection0,
  handleSelection2,
  handleSelection3,
} from '../../mesh/cutting/knifeSupport';
import { type Cut, findCut, isMetTooOften, NO_CORNER, ON_PLANE, P, Q } from './cutTable';

const WHOLE = [0, 1, 2, 3];
const DRAWN_TRIANGLES = [
  [0, 1, 2, -1],
  [0, 2, 3, -1],
];

/** What stays the same for all faces that one plane cuts. */
export interface PlanePass {
  geometry: Geometry;
  source: CutSource;
  plane: IntersectionPlane;
  tolerance: number | undefined;
  /** Per written face 1 when it lies in front of this plane and of all before. */
  flags: number[];
  /** A face that lies in the plane goes with the solid that it bounds, instead of counting as in front. */
  separates: boolean;
}

const colorA = new Color();
const colorB = new Color();
const normal = new Vector3();

/** Writes the pieces of face after face into a geometry whose arrays have the room. */
export class FaceCutter {
  readonly state: CutState;
  readonly #edgesOnPlane: Record<string, boolean>;
  /** Of the four corners and the two cut points. */
  readonly #vertices = [0, 0, 0, 0, 0, 0];
  readonly #uvs = this.#vertices.map(() => new Vector2());
  readonly #points = WHOLE.map(() => new Vector3());
  readonly #sides = [0, 0, 0, 0];
  readonly #pieceVertices: [number, number, number, number] = [0, 0, 0, 0];
  readonly #pieceUvs: (Vector2 | undefined)[] = WHOLE.map(() => undefined);

  constructor(vertexCount: number, edgesOnPlane: Record<string, boolean>) {
    this.state = new CutState(vertexCount);
    this.#edgesOnPlane = edgesOnPlane;
  }

  cut(pass: PlanePass, face: number, isFlagged: boolean): void {
    this.#read(pass, face, WHOLE);
    if (!isMetTooOften(this.#sides)) {
      this.#write(pass, face, isFlagged);
      return;
    }
    for (const corners of DRAWN_TRIANGLES) {
      this.#read(pass, face, corners);
      this.#write(pass, face, isFlagged);
    }
  }

  #read({ geometry, source, plane, tolerance }: PlanePass, face: number, corners: readonly number[]): void {
    for (let place = 0; place < 4; place++) {
      const corner = corners[place];
      const vertex = corner < 0 ? -1 : source.faces[face * 4 + corner];
      this.#vertices[place] = vertex;
      this.#sides[place] = NO_CORNER;
      if (vertex < 0) continue;
      const point = this.#points[place].fromArray(geometry.getVertices(), vertex * 3);
      this.#sides[place] = plane.classifyPointSide(point, tolerance);
      const at = face * 8 + corner * 2;
      this.#uvs[place].set(source.faceUVs?.[at] ?? 0, source.faceUVs?.[at + 1] ?? 0);
    }
  }

  #write(pass: PlanePass, face: number, isFlagged: boolean): void {
    const cut = findCut(this.#sides);
    if (cut) this.#divide(pass, face, isFlagged, cut);
    else this.#copy(pass, face, isFlagged);
  }

  #divide(pass: PlanePass, face: number, isFlagged: boolean, { crossings, pieces, edge, firstSide }: Cut): void {
    for (let point = 0; point < crossings.length; point++) this.#addCutPoint(pass, crossings[point], P + point);
    const flagPieces = pieces.length === 2 ? handleSelection2 : handleSelection3;
    flagPieces(isFlagged, firstSide, pass.flags, this.state.faceCount);
    for (const piece of pieces) {
      const corners = piece.filter((place) => place !== Q || this.#vertices[Q] !== this.#vertices[P]);
      // A needle is crossed at one point: nothing is left of its tip.
      if (corners.length > 2) this.#addPiece(pass, face, corners);
      else pass.flags.splice(this.state.faceCount, 1);
    }
    this.#recordEdge(edge[0], edge[1]);
  }

  #copy(pass: PlanePass, face: number, isFlagged: boolean): void {
    const sides = this.#sides;
    const isInPlane = sides[0] < 0 && sides[1] < 0 && sides[2] < 0 && sides[3] < 0;
    const isBehind = isInPlane && pass.separates && this.#findNormal().dot(pass.plane._normal) >= 0;
    handleSelection0(isFlagged && !isBehind, sides, pass.flags, this.state.faceCount);
    this.#addPiece(pass, face, WHOLE);
    if (isInPlane) return;
    const corners = sides[3] === NO_CORNER ? 3 : 4;
    for (let corner = 0; corner < corners; corner++) {
      const next = (corner + 1) % corners;
      if (sides[corner] === ON_PLANE && sides[next] === ON_PLANE) this.#recordEdge(corner, next);
    }
  }

  #findNormal(): Vector3 {
    const points = this.#points;
    Triangle.getNormal(points[0], points[1], points[2], normal);
    if (normal.lengthSq() > 0 || this.#sides[3] === NO_CORNER) return normal;
    return Triangle.getNormal(points[0], points[2], points[3], normal);
  }

  /** Always from the lower vertex: the neighbour must get the same point to the bit, or the cut cracks. */
  #addCutPoint({ geometry, plane }: PlanePass, ends: readonly [number, number], place: number): void {
    const vertices = this.#vertices;
    const from = vertices[ends[0]] < vertices[ends[1]] ? ends[0] : ends[1];
    const to = ends[0] + ends[1] - from;
    const colors = geometry.areVertexColorsUsed() ? geometry.getVertexColors() : null;
    if (colors) {
      colorA.fromArray(colors, vertices[from] * 3);
      colorB.fromArray(colors, vertices[to] * 3);
    }
    vertices[place] = computePlanePoint(
      this.#points[from],
      this.#points[to],
      colorA,
      colorB,
      this.#uvs[from],
      this.#uvs[to],
      this.#uvs[place],
      plane,
      geometry.getVertices(),
      colors !== null,
      colors,
      this.state,
    );
  }

  #addPiece({ geometry, source }: PlanePass, face: number, places: readonly number[]): void {
    for (let corner = 0; corner < 4; corner++) {
      const vertex = corner < places.length ? this.#vertices[places[corner]] : -1;
      this.#pieceVertices[corner] = vertex;
      this.#pieceUvs[corner] = vertex < 0 ? undefined : this.#uvs[places[corner]];
    }
    addFace(
      this.#pieceVertices,
      this.state.faceCount++,
      geometry.getFaces(),
      geometry.areFaceUVsUsed(),
      geometry.getFaceUVs(),
      this.#pieceUvs,
      geometry.areFaceTexturesUsed(),
      geometry.getFaceTextures(),
      polygonsAndGroupsOf(geometry),
      this.state,
      face,
      source,
    );
  }

  #recordEdge(onePlace: number, otherPlace: number): void {
    const one = this.#vertices[onePlace];
    const other = this.#vertices[otherPlace];
    if (one !== other) this.#edgesOnPlane[`${Math.min(one, other)};${Math.max(one, other)}`] = true;
  }
}
