import { GrowingNumbers } from '../../kernel/base/growingNumbers';
import { PairTable } from '../../kernel/base/pairTable';

/** Faces with any number of corners. */
export interface PolygonMesh {
  positions: Float64Array;
  /** Where the corners of each face begin, and behind the last face where they end. */
  starts: Uint32Array;
  corners: Uint32Array;
  /** Per face: the face of the input that it stems from. */
  sources: Int32Array;
  /** Per face: 1 when it is to be subdivided. */
  isWanted: Uint8Array;
}

/** Collects faces corner by corner. */
export class FaceList {
  readonly #starts = new GrowingNumbers(new Uint32Array(1024));
  readonly #corners = new GrowingNumbers(new Uint32Array(4096));
  readonly #sources = new GrowingNumbers(new Int32Array(1024));
  readonly #isWanted = new GrowingNumbers(new Uint8Array(1024));

  constructor() {
    this.#starts.push(0);
  }

  addCorner(vertex: number): void {
    this.#corners.push(vertex);
  }

  /** Makes a face of the corners since the last one. */
  endFace(source: number, isWanted = true): void {
    this.#starts.push(this.#corners.length);
    this.#sources.push(source);
    this.#isWanted.push(Number(isWanted));
  }

  addTriangle(a: number, b: number, c: number, source: number, isWanted = true): void {
    this.addCorner(a);
    this.addCorner(b);
    this.addCorner(c);
    this.endFace(source, isWanted);
  }

  addQuad(a: number, b: number, c: number, d: number, source: number): void {
    this.addCorner(a);
    this.addCorner(b);
    this.addCorner(c);
    this.addCorner(d);
    this.endFace(source);
  }

  finish(positions: Float64Array): PolygonMesh {
    return {
      positions,
      starts: this.#starts.finish(),
      corners: this.#corners.finish(),
      sources: this.#sources.finish(),
      isWanted: this.#isWanted.finish(),
    };
  }
}

/** Corners that follow each other at one vertex count once; what has fewer than three left is no face. */
export function readFaces(vertices: Float64Array, quads: Int32Array, selected: Uint32Array): PolygonMesh {
  const wanted = new Uint8Array(quads.length / 4).fill(selected.length > 0 ? 0 : 1);
  for (const face of selected) wanted[face] = 1;
  const faces = new FaceList();
  for (let face = 0; face < wanted.length; face++) {
    const corners = [...quads.subarray(face * 4, face * 4 + (quads[face * 4 + 3] < 0 ? 3 : 4))];
    const distinct = corners.filter((vertex, corner) => vertex !== corners[(corner + 1) % corners.length]);
    if (distinct.length < 3) continue;
    for (const vertex of distinct) faces.addCorner(vertex);
    faces.endFace(face, wanted[face] === 1);
  }
  return faces.finish(vertices);
}

export function checkIndices(quads: Int32Array, vertexCount: number): void {
  for (let at = 0; at < quads.length; at++) {
    const isAbsent = at % 4 === 3 && quads[at] === -1;
    if (isAbsent || (quads[at] >= 0 && quads[at] < vertexCount)) continue;
    throw new Error(`Face ${at >> 2} names vertex ${quads[at]}, but the mesh has ${vertexCount} vertices.`);
  }
}

/** How the sides of the faces meet; each side goes by the corner where it begins. */
export class Sides {
  readonly edgeCount: number;
  /** Per side: its edge. */
  readonly edges: Uint32Array;
  /** Per side: the one that runs back along the same edge, or -1 at an open border. */
  readonly twins: Int32Array;
  /** Per side: its face. */
  readonly faces: Uint32Array;
  readonly #mesh: PolygonMesh;

  constructor(mesh: PolygonMesh) {
    const { corners, starts, sources } = mesh;
    this.#mesh = mesh;
    this.edges = new Uint32Array(corners.length);
    this.twins = new Int32Array(corners.length).fill(-1);
    this.faces = new Uint32Array(corners.length);
    for (let face = 0; face < sources.length; face++) this.faces.fill(face, starts[face], starts[face + 1]);
    const table = new PairTable(corners.length / 2);
    const firstSides = new Int32Array(corners.length).fill(-1);
    for (let side = 0; side < corners.length; side++) {
      const edge = table.add(corners[side], corners[this.next(side)]);
      this.edges[side] = edge;
      const first = firstSides[edge];
      if (first < 0) {
        firstSides[edge] = side;
        continue;
      }
      if (this.twins[first] >= 0) throw new Error('An edge of the mesh has more than two faces.');
      if (corners[first] === corners[side])
        throw new Error('Two neighbouring faces of the mesh look to opposite sides.');
      this.twins[first] = side;
      this.twins[side] = first;
    }
    this.edgeCount = table.size;
  }

  next(side: number): number {
    const { starts } = this.#mesh;
    const face = this.faces[side];
    return side + 1 === starts[face + 1] ? starts[face] : side + 1;
  }

  previous(side: number): number {
    const { starts } = this.#mesh;
    const face = this.faces[side];
    return side === starts[face] ? starts[face + 1] - 1 : side - 1;
  }

  /** True where the wanted faces end: at an open border or at a face that stays. */
  isRim(side: number): boolean {
    return this.twins[side] < 0 || this.#mesh.isWanted[this.faces[this.twins[side]]] === 0;
  }
}

/** Per vertex 1 when a face that stays as it is holds it. */
export function findHeldVertices({ positions, corners, starts, isWanted }: PolygonMesh): Uint8Array {
  const isHeld = new Uint8Array(positions.length / 3);
  for (let face = 0; face < isWanted.length; face++) {
    if (isWanted[face]) continue;
    for (let side = starts[face]; side < starts[face + 1]; side++) isHeld[corners[side]] = 1;
  }
  return isHeld;
}

/** Writes the faces that stay, with the new points that a wanted neighbour has put on their sides. */
export function addStayingFaces(
  { corners, starts, sources, isWanted }: PolygonMesh,
  faces: FaceList,
  addPointsOf: (side: number) => void,
): void {
  for (let face = 0; face < sources.length; face++) {
    if (isWanted[face]) continue;
    for (let side = starts[face]; side < starts[face + 1]; side++) {
      faces.addCorner(corners[side]);
      addPointsOf(side);
    }
    faces.endFace(sources[face], false);
  }
}
