import { Vector3 } from 'three';
import { EPSILON } from '../../base/constants';
import { THREEkv } from '../../base/namespace';
import type { BooleanOperation } from '../../base/solids/booleans';
import { publish } from '../../base/utilities';
import type { Geometry as Solid } from '../../geometry/contracts';
import { Geometry } from '../../geometry/geometry';
import { NO_ID } from '../../geometry/layout';
import { cornersOfFace } from '../../geometry/meshElements';
import { type CutOperand, toOperand } from '../../mesh/cutOperands';
import { FaceList, facesOfRegion } from '../../profile/fill/regionFaces';
import type { IndexTriple } from '../../profile/fill/triangulate';
import { groupOfFace, polygonOfFace } from '../elements';
import { allIds, flagsOf } from '../idLists';
import { buildPrisms, type FaceExtrusionOptions } from './faceExtrusion';
import type { PickedSurface } from './pickedSurface';
import { findSeparateParts } from './separateParts';

export type CombineSolids = (a: CutOperand, b: CutOperand, operation: BooleanOperation) => Promise<CutOperand>;

interface CutResult {
  /** The cut solid, which is not drawn yet. */
  geometry: Solid;
  /** What is left of the moved faces. */
  faceIds: number[];
  statistics: { removedFaces: number; modifiedFaces: number; nonManifold: number };
}

/** Joins solids into one list, without the vertices that no triangle uses. */
function placeSideBySide(operands: readonly CutOperand[]): CutOperand {
  const filled = operands.filter(({ face_indices }) => face_indices.length > 0);
  if (filled.length < 2) return filled[0] ?? operands[0];
  const vertices: number[] = [];
  const face_indices: number[] = [];
  for (const operand of filled) {
    const newIds = new Map<number, number>();
    for (const vertex of operand.face_indices) {
      const known = newIds.get(vertex);
      face_indices.push(known ?? vertices.length / 3);
      if (known !== undefined) continue;
      newIds.set(vertex, vertices.length / 3);
      for (let at = vertex * 3; at < vertex * 3 + 3; at++) vertices.push(operand.vertices[at]);
    }
  }
  const join = (key: 'uv' | 'color') =>
    filled[0][key] && Float32Array.from(filled.flatMap((operand) => Array.from(operand[key] ?? [])));
  return {
    vertices: Float64Array.from(vertices),
    face_indices: Uint32Array.from(face_indices),
    material_index: Int32Array.from(filled.flatMap(({ material_index }) => Array.from(material_index))),
    uv: join('uv'),
    color: join('color'),
  };
}

/** Makes faces of the triangles of a result again, one source face after the other. */
class Reassembly {
  readonly faces: FaceList;
  /** The corners of each face, by the face's name. */
  readonly #corners: (number[] | undefined)[];

  constructor(
    private readonly result: CutOperand,
    body: Solid,
    names: number,
  ) {
    this.faces = new FaceList(body);
    this.#corners = new Array(names);
    for (const [triangle, name] of result.material_index.entries()) {
      this.#corners[name] ??= [];
      this.#corners[name].push(triangle * 3, triangle * 3 + 1, triangle * 3 + 2);
    }
  }

  add(owner: Solid, face: number, name: number, polygon: number): 'removed' | 'modified' | 'kept' {
    const { face_indices, uv } = this.result;
    const corners = this.#corners[name];
    if (!corners) return 'removed';
    const vertices = corners.map((corner) => face_indices[corner]);
    const slot = owner.getFaceTextures()?.[face] ?? 0;
    const write = (ids: number[], uvs?: ArrayLike<number>) =>
      this.faces.add(ids, polygon, groupOfFace(owner, face), slot, uvs);
    const whole = this.#findAgain(owner, face, vertices);
    if (whole) {
      write(whole, owner.getFaceUVs()?.subarray(face * 8, face * 8 + 8));
      return 'kept';
    }
    const cornerAt = new Map(vertices.map((vertex, at) => [vertex, corners[at]]));
    const uvOf = (vertex: number) => [0, 1].map((axis) => uv?.[(cornerAt.get(vertex) ?? 0) * 2 + axis] ?? 0);
    const clockwise = allIds(vertices.length / 3).map(
      (at): IndexTriple => [vertices[at * 3 + 2], vertices[at * 3 + 1], vertices[at * 3]],
    );
    for (const ids of facesOfRegion(clockwise, (id) => new Vector3().fromArray(this.result.vertices, id * 3))) {
      write(ids, ids.flatMap(uvOf));
    }
    return 'modified';
  }

  finish(): Solid {
    const { vertices, face_indices, color } = this.result;
    const geometry = new Geometry();
    this.faces.writeInto(geometry);
    geometry.setVertices(vertices);
    if (!color) return geometry;
    const colors = new Float32Array(vertices.length);
    for (const [corner, vertex] of face_indices.entries())
      colors.set(color.subarray(corner * 3, corner * 3 + 3), vertex * 3);
    geometry.setVertexColorsUsed(true);
    geometry.setVertexColors(colors);
    return geometry;
  }

  /** The corners of a face that the cut has not touched, in their old order. */
  #findAgain(owner: Solid, face: number, vertices: number[]): number[] | undefined {
    const corners = cornersOfFace(owner, face);
    if (vertices.length !== (corners.length - 2) * 3) return undefined;
    const [before, now] = [owner.getVertices(), this.result.vertices];
    const isAt = (old: number, id: number) =>
      before[old * 3] === now[id * 3] &&
      before[old * 3 + 1] === now[id * 3 + 1] &&
      before[old * 3 + 2] === now[id * 3 + 2];
    const found = Array.from(corners).flatMap((old) => vertices.find((id) => isAt(old, id)) ?? []);
    if (new Set(found).size !== corners.length) return undefined;
    // What is subtracted comes back turned over.
    const runsAlong = vertices.some(
      (id, at) => id === found[0] && vertices[at - (at % 3) + ((at + 1) % 3)] === found[1],
    );
    return runsAlong ? found : undefined;
  }
}

/** Whether some neighbours among the picked faces part; where they run into each other there is no gap to bridge. */
function opensGaps({ corners, twinOf, normals, next, pointOf }: PickedSurface, distance: number): boolean {
  const fold = new Vector3();
  return corners.some((corner) => {
    if (twinOf[corner] === NO_ID) return false;
    fold.crossVectors(normals[corner >> 2], normals[twinOf[corner] >> 2]);
    return (fold.dot(pointOf(next(corner))) - fold.dot(pointOf(corner))) * Math.sign(distance) > EPSILON;
  });
}

/**
 * Unites a closed body with what its picked faces sweep through, or takes that away when they are pushed in. In a group
 * each part is cut by its own faces alone.
 */
export async function cutWithExtrusionQuads(
  surface: PickedSurface,
  options: FaceExtrusionOptions,
  distance: number,
  combine: CombineSolids,
): Promise<CutResult> {
  const { source } = surface;
  const prisms = buildPrisms(surface, { ...options, isJoined: options.isJoined && opensGaps(surface, distance) });
  prisms.moveTo(distance);
  const amount = source.getFaceAmount();
  const isGroup = findSeparateParts(source) !== undefined;
  const partOf = (geometry: Solid, face: number) => (isGroup ? groupOfFace(geometry, face) : 0);
  const moved = new Set(Array.from(surface.faceIds, (face) => partOf(source, face)));
  const still = allIds(amount).filter((face) => !moved.has(partOf(source, face)));
  const solids = [toOperand(source, still, 0)];
  for (const part of moved) {
    const own = allIds(amount).filter((face) => partOf(source, face) === part);
    const swept = prisms.movingFaces.filter((face) => partOf(prisms.geometry, face) === part);
    const operands = [toOperand(source, own, 0), toOperand(prisms.geometry, swept, amount)];
    const cut = await combine(operands[0], operands[1], distance > 0 ? 'UNION' : 'A_MINUS_B');
    if (cut.face_indices.length === 0)
      throw new Error(`Nothing would be left of ${isGroup ? 'a part' : 'the object'}.`);
    solids.push(cut);
  }
  const result = placeSideBySide(solids);

  const reassembly = new Reassembly(result, source, amount + prisms.geometry.getFaceAmount());
  const isPicked = flagsOf(surface.faceIds, amount);
  const statistics = { removedFaces: 0, modifiedFaces: 0, nonManifold: 0 };
  for (let face = 0; face < amount; face++) {
    const fate = reassembly.add(source, face, face, polygonOfFace(source, face));
    if (!isPicked[face] && fate !== 'kept') statistics[`${fate}Faces`]++;
  }
  const faceIds: number[] = [];
  for (const face of prisms.movingFaces) {
    const first = reassembly.faces.length;
    reassembly.add(
      prisms.geometry,
      face,
      amount + face,
      source.getPolygonAmount() + polygonOfFace(prisms.geometry, face),
    );
    for (let piece = first; isPicked[face] && piece < reassembly.faces.length; piece++) faceIds.push(piece);
  }
  return { geometry: reassembly.finish(), faceIds, statistics };
}

const functions = { cutWithExtrusionQuads };

declare module '../../base/utilities' {
  interface FaceUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.FaceUtils, functions);
