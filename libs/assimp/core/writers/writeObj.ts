/*
 * Writes a model as OBJ text, on request with an MTL file and its pictures. Each mesh becomes one
 * object: its value lists come first, then the faces that refer to them by number. These numbers
 * count through the whole file, so writeObj carries running starts from mesh to mesh. The names
 * from nameMaterials tie the usemtl lines to the entries of the material file.
 */
import type { FileMap } from '../../contracts';
import { CornerTable } from '../cornerTable';
import { GREY, type Model, type ModelMaterial } from '../model';
import { makeUniqueNames } from '../uniqueNames';
import { PictureNames } from './pictureNames';
import { type SharedValues, shareCorners } from './sharedCorners';
import { formatNumber, TextWriter } from './textWriter';

const joinRgb = (color: readonly number[]) => color.map(formatNumber).join(' ');

function writeMaterials(materials: ReadonlyMap<ModelMaterial, string>, pictures: PictureNames): FileMap[string] {
  const writer = new TextWriter();
  // Asking for a picture's name also enters it among the files to deliver, so only pictures
  // mentioned here go along.
  for (const [{ color, emissive, opacity = 1, map, bumpMap, bumpScale = 1, normalMap }, name] of materials) {
    writer.write(`newmtl ${name}\nKd ${joinRgb(color)}\nd ${formatNumber(opacity)}\nillum 2\n`);
    // A black glow is the same as none and gets no line.
    if (emissive?.some((value) => value > 0)) writer.write(`Ke ${joinRgb(emissive)}\n`);
    if (map) writer.write(`map_Kd ${pictures.nameOf(map)}\n`);
    if (bumpMap) writer.write(`map_Bump -bm ${formatNumber(bumpScale)} ${pictures.nameOf(bumpMap)}\n`);
    if (normalMap) writer.write(`norm ${pictures.nameOf(normalMap)}\n`);
    writer.write('\n');
  }
  return writer.finish();
}

/** Names of materials take no blanks, and each may appear once. */
function nameMaterials({ meshes }: Model): Map<ModelMaterial, string> {
  // Each run of blanks becomes one underscore: "Dark  oak" turns into "Dark_oak". An empty name
  // falls back to "Material", and names that coincide are then told apart.
  const names = new Map<ModelMaterial, string>();
  const makeUnique = makeUniqueNames();
  for (const { material = { name: 'Material', color: GREY } } of meshes) {
    if (names.has(material)) continue;
    names.set(material, makeUnique(material.name.replace(/\s+/g, '_') || 'Material'));
  }
  return names;
}

function writeValues(writer: TextWriter, keyword: string, values: Float64Array): void {
  for (let at = 0; at < values.length; at += 3) {
    writer.write(
      `${keyword} ${formatNumber(values[at])} ${formatNumber(values[at + 1])} ${formatNumber(values[at + 2])}\n`,
    );
  }
}

/**
 * Entries hold three numbers, of which the last is dropped. A v of 0.25 is written as 0.75, as the
 * format counts it upwards.
 */
function writeTexturePoints(writer: TextWriter, values: Float64Array): void {
  for (let at = 0; at < values.length; at += 3) {
    writer.write(`vt ${formatNumber(values[at])} ${formatNumber(1 - values[at + 1])}\n`);
  }
}

/** A point is written once for every colour that it has. Answers the number of points, and that of each corner. */
function writePoints(writer: TextWriter, { values, ids }: SharedValues, colors?: SharedValues) {
  if (!colors) {
    writeValues(writer, 'v', values);
    return { count: values.length / 3, ids };
  }
  const table = new CornerTable(new Int32Array(values.length / 3));
  // The colour's id sits in the table's place for texture points, and -1 fills the one for
  // normals. A point with a red and a blue corner thus becomes two entries, and the new ids
  // replace the old ones in the faces.
  const painted = ids.map((id, corner) => table.add(id, colors.ids[corner], -1));
  const count = table.positionIds.length;
  // The lines follow the table's order, because the painted ids are places in it.
  for (let point = 0; point < count; point++) {
    const [place, color] = [table.positionIds.at(point) * 3, table.uvIds.at(point) * 3];
    const numbers = [...values.subarray(place, place + 3), ...colors.values.subarray(color, color + 3)];
    writer.write(`v ${numbers.map(formatNumber).join(' ')}\n`);
  }
  return { count, ids: painted };
}

export function writeObj(model: Model, baseName: string, withMaterials: boolean): FileMap {
  const writer = new TextWriter();
  const names = nameMaterials(model);
  if (withMaterials) writer.write(`mtllib ${baseName}.mtl\n`);
  // Without materials, only the names keep objects apart.
  const nameObject = withMaterials ? (name: string) => name : makeUniqueNames();
  /** Numbers run on through the whole file, from 1. */
  const first = { point: 1, uv: 1, normal: 1 };
  for (const mesh of model.meshes) {
    const { points: places, uvs, normals, colors } = shareCorners(mesh);
    // A mesh without a name takes that of the file.
    writer.write(`o ${nameObject(mesh.name || baseName)}\n`);
    const points = writePoints(writer, places, colors);
    if (uvs) writeTexturePoints(writer, uvs.values);
    if (normals) writeValues(writer, 'vn', normals.values);
    const name = mesh.material && names.get(mesh.material);
    if (withMaterials && name) writer.write(`usemtl ${name}\n`);
    // A missing list yields no text at all, not even a slash.
    const write = (shared: SharedValues | undefined, start: number, corner: number) =>
      shared ? `/${shared.ids[corner] + start}` : '';
    for (let corner = 0; corner < points.ids.length; corner++) {
      // With normals but no texture points the middle stays empty, as in 1//1; the other forms are
      // 1/1/1, 1/1 and 1. With starts of 1 and 5, point id 0 and texture id 2 give 1/7.
      const uv = normals && !uvs ? '/' : write(uvs, first.uv, corner);
      const text = `${points.ids[corner] + first.point}${uv}${write(normals, first.normal, corner)}`;
      // Three corners make one line: the first opens it with f, the third ends it.
      writer.write(corner % 3 === 0 ? `f ${text}` : corner % 3 === 1 ? ` ${text}` : ` ${text}\n`);
    }
    // The starts move only after the faces are written. A first mesh of 8 points lets the next
    // begin at 9. Points advance by the number written, which colours may have raised above the
    // number of places.
    first.point += points.count;
    first.uv += (uvs?.values.length ?? 0) / 3;
    first.normal += (normals?.values.length ?? 0) / 3;
  }
  const files: FileMap = { [`${baseName}.obj`]: writer.finish() };
  if (!withMaterials) return files;
  const pictures = new PictureNames(baseName);
  files[`${baseName}.mtl`] = writeMaterials(names, pictures);
  // The picture files are read last, since they are gathered while the materials are written.
  return { ...files, ...pictures.files };
}
