import type { Geometry } from '../../geometry/contracts';

/** The other corners of the faces around a vertex; most of them come twice. */
export function* neighboursOf(source: Geometry, vertex: number): Generator<number> {
  const [ranges, faceIds, faces] = [source.getVertexFaceStartCount(), source.getVertexFaceIds(), source.getFaces()];
  const end = ranges[vertex * 2] + ranges[vertex * 2 + 1];
  for (let at = ranges[vertex * 2]; at < end; at++)
    for (let corner = faceIds[at] * 4; corner < faceIds[at] * 4 + 4; corner++)
      if (faces[corner] >= 0 && faces[corner] !== vertex) yield faces[corner];
}
