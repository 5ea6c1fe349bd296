/*
 * Writes the first mesh of a model as an ASCII PLY file, with its picture beside it. The vertices
 * are collected before anything is written, because the header states their count ahead of the
 * rows. The model must hold at least one mesh.
 */
import type { FileMap } from '../contracts';
import { CornerTable } from './cornerTable';
import type { Model, ModelMesh } from './model';
import { PictureNames } from './pictureNames';
import { shareCorners } from './sharedCorners';
import { formatNumber, TextWriter } from './textWriter';

interface Vertices {
  /** x, y, z, and with a picture u, v. */
  lines: (vertex: number) => string;
  count: number;
  corners: Uint32Array;
}

/** Texture points would part the surface along their seams: they are written only where a picture needs them. */
function collectVertices(mesh: ModelMesh): Vertices {
  const { points, uvs } = shareCorners(mesh);
  const point = (id: number) => [0, 1, 2].map((axis) => formatNumber(points.values[id * 3 + axis])).join(' ');
  if (!uvs || !mesh.material?.map) return { lines: point, count: points.values.length / 3, corners: points.ids };
  const table = new CornerTable(new Int32Array(points.values.length / 3));
  // A point on a seam becomes one vertex for each of its texture points: point 4 with texture
  // points 7 and 9 gives two.
  const corners = points.ids.map((id, corner) => table.add(id, uvs.ids[corner], -1));
  const lines = (vertex: number) => {
    // Shared values take three numbers each, even texture points, whose third is unused.
    const uv = table.uvIds.at(vertex) * 3;
    const [u, v] = [formatNumber(uvs.values[uv]), formatNumber(1 - uvs.values[uv + 1])];
    return `${point(table.positionIds.at(vertex))} ${u} ${v}`;
  };
  return { lines, count: table.positionIds.length, corners };
}

/** One mesh per file: the format knows no parts. */
export function writePly({ meshes: [mesh] }: Model, baseName: string): FileMap {
  const pictures = new PictureNames(baseName);
  const writer = new TextWriter();
  const { lines, count, corners } = collectVertices(mesh);
  writer.write('ply\nformat ascii 1.0\ncomment written by Corvane\n');
  // This has to agree with the condition in `collectVertices`: the header may announce s and t
  // only if each row carries them.
  const picture = mesh.uvs && mesh.material?.map;
  if (picture) writer.write(`comment TextureFile ${pictures.nameOf(picture)}\n`);
  writer.write(`element vertex ${count}\n`);
  for (const name of picture ? ['x', 'y', 'z', 's', 't'] : ['x', 'y', 'z']) writer.write(`property float ${name}\n`);
  writer.write(`element face ${corners.length / 3}\nproperty list uchar int vertex_indices\nend_header\n`);
  for (let vertex = 0; vertex < count; vertex++) writer.write(`${lines(vertex)}\n`);
  for (let at = 0; at < corners.length; at += 3) {
    writer.write(`3 ${corners[at]} ${corners[at + 1]} ${corners[at + 2]}\n`);
  }
  return { [`${baseName}.ply`]: writer.finish(), ...pictures.files };
}
