/*
 * Writes the first mesh of a model as ASCII PLY, together with its picture if it has one. A PLY
 * vertex carries all its values on one line, so collectVertices merges corners that agree in
 * point, texture point and colour, and answers both the header's properties and the function that
 * prints a vertex. writePly then puts out header, vertices and faces in the order the format asks
 * for.
 */
import type { FileMap } from '../../contracts';
import { CornerTable } from '../cornerTable';
import type { Model, ModelMesh } from '../model';
import { PictureNames } from './pictureNames';
import { type SharedValues, shareCorners } from './sharedCorners';
import { formatNumber, TextWriter } from './textWriter';

interface Vertices {
  /** The header's lines for the numbers of a vertex. */
  properties: string[];
  /**
   * The numbers must come in the same order as the properties, which is all a reader has to tell
   * them apart.
   */
  lines: (vertex: number) => string;
  count: number;
  /**
   * Three entries make a face, each the place of a vertex below count.
   */
  corners: Uint32Array;
}

/**
 * Values outside 0 to 1 are cut first: 1.4 gives 255, and 0.5 gives 128.
 */
const toByte = (part: number) => Math.round(Math.min(1, Math.max(0, part)) * 255);

/** Texture points would part the surface along their seams: they are written only where a picture needs them. */
function collectVertices(mesh: ModelMesh): Vertices {
  const { map, color } = mesh.material ?? {};
  // Normals are removed as well, for they would split vertices along hard edges without being
  // written.
  const { points, uvs, colors } = shareCorners({ ...mesh, normals: undefined, uvs: map && mesh.uvs });
  const table = new CornerTable(new Int32Array(points.values.length / 3));
  // The colour's id uses the table's place for normals, which is free here. A value that the mesh
  // lacks counts as -1 for every corner and so splits nothing.
  const corners = points.ids.map((id, corner) => table.add(id, uvs?.ids[corner] ?? -1, colors?.ids[corner] ?? -1));
  // The format knows no materials: every vertex gets the colour of the whole.
  const plain = color && !map ? ` ${color.map(toByte).join(' ')}` : '';
  const triple = ({ values }: SharedValues, id: number) => [values[id * 3], values[id * 3 + 1], values[id * 3 + 2]];
  const lines = (vertex: number) => {
    const place = triple(points, table.positionIds.at(vertex)).map(formatNumber).join(' ');
    const [u, v] = uvs ? triple(uvs, table.uvIds.at(vertex)) : [];
    // Colours of the mesh itself win over the plain colour of its material.
    const paint = colors ? ` ${triple(colors, table.normalIds.at(vertex)).map(toByte).join(' ')}` : plain;
    return `${place}${uvs ? ` ${formatNumber(u)} ${formatNumber(1 - v)}` : ''}${paint}`;
  };
  // The string is spread into letters, one property each: s and t are the texture point.
  const properties = [...(uvs ? 'xyzst' : 'xyz')].map((name) => `float ${name}`);
  if (colors || plain) properties.push('uchar red', 'uchar green', 'uchar blue');
  return { properties, lines, count: table.positionIds.length, corners };
}

/** One mesh per file: the format knows no parts. */
export function writePly({ meshes: [mesh] }: Model, baseName: string): FileMap {
  const pictures = new PictureNames(baseName);
  const writer = new TextWriter();
  const { properties, lines, count, corners } = collectVertices(mesh);
  writer.write('ply\nformat ascii 1.0\ncomment written by Corvane\n');
  // A picture is named only if texture points exist to place it; otherwise it is not delivered
  // either.
  const picture = mesh.uvs && mesh.material?.map;
  if (picture) writer.write(`comment TextureFile ${pictures.nameOf(picture)}\n`);
  // Readers rely on the announced counts, so they must equal the lines that follow.
  writer.write(`element vertex ${count}\n`);
  for (const property of properties) writer.write(`property ${property}\n`);
  writer.write(`element face ${corners.length / 3}\nproperty list uchar int vertex_indices\nend_header\n`);
  // A vertex is known by the place of its line, counted from 0, so the faces need no offset as
  // they do in OBJ.
  for (let vertex = 0; vertex < count; vertex++) writer.write(`${lines(vertex)}\n`);
  for (let at = 0; at < corners.length; at += 3) {
    writer.write(`3 ${corners[at]} ${corners[at + 1]} ${corners[at + 2]}\n`);
  }
  return { [`${baseName}.ply`]: writer.finish(), ...pictures.files };
}
