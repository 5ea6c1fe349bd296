/** A pass over a number of elements, which can be made in slices. */
export interface Pass {
  count: number;
  run: (first: number, end: number) => void;
}

/** The faces around every vertex, the last face first. */
export interface FaceRings {
  startCount: Uint32Array;
  faceIds: Uint32Array;
}

export function startFaceRings(faces: Int32Array, vertexAmount: number): { passes: Pass[]; finish: () => FaceRings } {
  const startCount = new Uint32Array(vertexAmount * 2);
  /** Where the next face goes: lists are written from their ends. */
  const places = new Uint32Array(vertexAmount);
  let total = 0;
  let faceIds: Uint32Array | undefined;
  const countFaces = (from: number, to: number) => {
    for (let at = from; at < to; at++) if (faces[at] >= 0) startCount[faces[at] * 2 + 1]++;
  };
  const makeRoom = (from: number, to: number) => {
    for (let vertex = from; vertex < to; vertex++) {
      startCount[vertex * 2] = total;
      total += startCount[vertex * 2 + 1];
      places[vertex] = total;
    }
  };
  const listFaces = (from: number, to: number) => {
    faceIds ??= new Uint32Array(total);
    for (let at = from; at < to; at++) if (faces[at] >= 0) faceIds[--places[faces[at]]] = at >> 2;
  };
  const passes = [
    { count: faces.length, run: countFaces },
    { count: places.length, run: makeRoom },
    { count: faces.length, run: listFaces },
  ];
  return { passes, finish: () => ({ startCount, faceIds: faceIds ?? new Uint32Array(0) }) };
}
