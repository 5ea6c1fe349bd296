import { bendMesh, type Matrix, type ModelMesh } from '../model';

/** Up to four bones of every vertex, and how much it follows each; what hangs on more has several of these. */
export interface BoneSet {
  bones: ArrayLike<number>;
  weights: ArrayLike<number>;
}

/** The mesh as its bones hold it. */
export function followBones(mesh: ModelMesh, sets: readonly BoneSet[], matrices: readonly Matrix[]): ModelMesh {
  return bendMesh(mesh, (vertex) => {
    const blend = new Array<number>(16).fill(0);
    let total = 0;
    const follow = (bone: number, weight: number) => {
      const matrix = matrices[bone];
      if (!matrix) throw new Error('The glTF file names bones that it does not hold.');
      for (const [at, value] of matrix.entries()) blend[at] += value * weight;
      total += weight;
    };
    for (const { bones, weights } of sets) {
      for (let at = vertex * 4; at < vertex * 4 + 4; at++) if (weights[at] > 0) follow(bones[at], weights[at]);
    }
    if (total === 0) follow(sets[0].bones[vertex * 4], 1);
    return blend.map((value) => value / total);
  });
}
