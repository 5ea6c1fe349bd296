/*
 * Writes a model as a COLLADA document with its pictures as files beside it. Distinct materials
 * are numbered first, and that number ties together effects, materials, triangles and the bindings
 * in the scene. The libraries for images, effects, materials and geometries follow one another,
 * and the scene then places each mesh in a node of its own. Pictures are named before the first
 * library, because the list of images is read from the files collected so far.
 */
import type { FileMap } from '../../contracts';
import { GREY, type Model, type ModelMaterial, type ModelMesh } from '../model';
import { encodeEntities, makeIdentifiers, toIdentifier } from '../xml';
import { PictureNames } from './pictureNames';
import { type SharedValues, shareCorners } from './sharedCorners';
import { formatNumber, TextWriter } from './textWriter';

/** A list of numbers with its description: what each of them means, such as X, Y, Z. */
function writeSource(writer: TextWriter, id: string, { values }: SharedValues, names: string, isUv = false): void {
  const width = names.length;
  // Shared values hold three numbers each, whatever the width. Six numbers under "ST" are two
  // texture points, written as four floats without the unused thirds.
  const count = values.length / 3;
  writer.write(`<source id="${id}"><float_array id="${id}-array" count="${count * width}">`);
  for (let at = 0; at < values.length; at += 3) {
    // COLLADA counts the second texture coordinate from the bottom: 0.25 is written as 0.75.
    const second = isUv ? 1 - values[at + 1] : values[at + 1];
    const third = width === 3 ? ` ${formatNumber(values[at + 2])}` : '';
    writer.write(`${formatNumber(values[at])} ${formatNumber(second)}${third} `);
  }
  const parameters = [...names].map((name) => `<param name="${name}" type="float"/>`).join('');
  writer.write(`</float_array><technique_common><accessor source="#${id}-array" count="${count}" stride="${width}">`);
  writer.write(`${parameters}</accessor></technique_common></source>\n`);
}

function writeGeometry(writer: TextWriter, mesh: ModelMesh, id: string, material: string): void {
  const { points, normals, uvs, colors } = shareCorners(mesh);
  writer.write(`<geometry id="${id}" name="${encodeEntities(mesh.name)}"><mesh>\n`);
  writeSource(writer, `${id}-points`, points, 'XYZ');
  if (normals) writeSource(writer, `${id}-normals`, normals, 'XYZ');
  if (uvs) writeSource(writer, `${id}-uvs`, uvs, 'ST', true);
  if (colors) writeSource(writer, `${id}-colors`, colors, 'RGB');
  writer.write(`<vertices id="${id}-vertices"><input semantic="POSITION" source="#${id}-points"/></vertices>\n`);
  writer.write(`<triangles count="${points.ids.length / 3}" material="${material}">`);
  writer.write(`<input semantic="VERTEX" source="#${id}-vertices" offset="0"/>`);
  // The order of this list decides the offsets, with 0 taken by the points. Without normals,
  // texture points get 1 and colours 2.
  const others = [normals, uvs, colors].filter((shared) => shared !== undefined);
  if (normals) writer.write(`<input semantic="NORMAL" source="#${id}-normals" offset="1"/>`);
  if (uvs) writer.write(`<input semantic="TEXCOORD" source="#${id}-uvs" offset="${others.indexOf(uvs) + 1}" set="0"/>`);
  if (colors) writer.write(`<input semantic="COLOR" source="#${id}-colors" offset="${others.length}" set="0"/>`);
  writer.write('<p>');
  // Each corner gives one id for every input, in the order of the offsets: point 5 with normal 2
  // and texture point 7 is written as "5 2 7".
  for (let corner = 0; corner < points.ids.length; corner++) {
    writer.write(`${points.ids[corner]} ${others.map(({ ids }) => `${ids[corner]} `).join('')}`);
  }
  writer.write('</p></triangles></mesh></geometry>\n');
}

/**
 * Effects and the image library both build the identifier here, so that their references meet.
 */
const idOfPicture = (fileName: string) => `${toIdentifier(fileName)}-image`;

function writeEffect(writer: TextWriter, material: ModelMaterial, id: string, pictures: PictureNames): void {
  const { color, emissive = [0, 0, 0], opacity = 1, map } = material;
  const join = (rgb: readonly number[]) => `<color>${rgb.map(formatNumber).join(' ')} 1</color>`;
  writer.write(`<effect id="${id}-effect"><profile_COMMON>`);
  // The picture is reached in steps: the texture names the sampler, the sampler the surface, and
  // the surface the image.
  if (map) {
    const picture = idOfPicture(pictures.nameOf(map));
    writer.write(`<newparam sid="${id}-surface"><surface type="2D"><init_from>${picture}</init_from>`);
    writer.write(`</surface></newparam><newparam sid="${id}-sampler"><sampler2D><source>${id}-surface</source>`);
    writer.write('</sampler2D></newparam>');
  }
  const diffuse = map ? `<texture texture="${id}-sampler" texcoord="UVSET0"/>` : join(color);
  writer.write(`<technique sid="common"><lambert><emission>${join(emissive)}</emission><diffuse>${diffuse}</diffuse>`);
  // With A_ONE and a white colour the number is the opacity itself: 0.25 lets three quarters of
  // the background through. Opaque materials leave this out.
  if (opacity < 1) {
    writer.write('<transparent opaque="A_ONE"><color>1 1 1 1</color></transparent>');
    writer.write(`<transparency><float>${formatNumber(opacity)}</float></transparency>`);
  }
  writer.write('</lambert></technique></profile_COMMON></effect>\n');
}

const HEAD = `<?xml version="1.0" encoding="utf-8"?>
<COLLADA xmlns="http://www.collada.org/2005/11/COLLADASchema" version="1.4.1">
`;

export function writeCollada({ meshes }: Model, baseName: string): FileMap {
  const writer = new TextWriter();
  const pictures = new PictureNames(baseName);
  const fallback: ModelMaterial = { name: 'Material', color: GREY };
  // Materials are told apart as objects, not by content. Meshes without one all get the same
  // fallback object, which lets `idOf` find its number too.
  const materials = [...new Set(meshes.map(({ material = fallback }) => material))];
  const idOf = ({ material = fallback }: ModelMesh) => `material${materials.indexOf(material)}`;
  const time = new Date().toISOString();
  writer.write(`${HEAD}<asset><contributor><authoring_tool>Corvane</authoring_tool></contributor>`);
  writer.write(`<created>${time}</created><modified>${time}</modified>`);
  writer.write('<unit name="millimeter" meter="0.001"/><up_axis>Y_UP</up_axis></asset>\n');
  // Only the entries in `files` matter here; `writeEffect` gets the same names when it asks again.
  for (const { map } of materials) if (map) pictures.nameOf(map);
  writer.write('<library_images>');
  for (const name of Object.keys(pictures.files)) {
    writer.write(`<image id="${idOfPicture(name)}" name="${encodeEntities(name)}">`);
    // The file is referred to by a URI, so blanks and other special characters in its name are
    // escaped.
    writer.write(`<init_from>${encodeURIComponent(name)}</init_from></image>\n`);
  }
  writer.write('</library_images>\n<library_effects>\n');
  for (const [number, material] of materials.entries()) writeEffect(writer, material, `material${number}`, pictures);
  writer.write('</library_effects>\n<library_materials>\n');
  for (const [number, { name }] of materials.entries()) {
    const id = `material${number}`;
    writer.write(
      `<material id="${id}" name="${encodeEntities(name)}"><instance_effect url="#${id}-effect"/></material>\n`,
    );
  }
  writer.write('</library_materials>\n<library_geometries>\n');
  for (const [number, mesh] of meshes.entries()) writeGeometry(writer, mesh, `mesh${number}`, idOf(mesh));
  writer.write('</library_geometries>\n<library_visual_scenes><visual_scene id="scene" name="scene">\n');
  // Many programs show the identifier and not the name.
  const makeId = makeIdentifiers();
  // The results are dropped: these calls claim the identifiers that geometries and materials
  // already use, so that a mesh named "mesh0" gets another one for its node.
  for (const number of meshes.keys()) makeId(`mesh${number}`);
  for (const number of materials.keys()) makeId(`material${number}`);
  for (const [number, mesh] of meshes.entries()) {
    const material = idOf(mesh);
    // A mesh without a name gets an identifier made from the name of the file.
    writer.write(`<node id="${makeId(mesh.name || baseName)}" name="${encodeEntities(mesh.name)}" type="NODE">`);
    writer.write(`<instance_geometry url="#mesh${number}"><bind_material><technique_common>`);
    writer.write(`<instance_material symbol="${material}" target="#${material}">`);
    // UVSET0 is the name that the effects use for their texture coordinates; here it is tied to
    // set 0 of the triangles.
    writer.write('<bind_vertex_input semantic="UVSET0" input_semantic="TEXCOORD" input_set="0"/></instance_material>');
    writer.write('</technique_common></bind_material></instance_geometry></node>\n');
  }
  writer.write('</visual_scene></library_visual_scenes>\n');
  writer.write('<scene><instance_visual_scene url="#scene"/></scene>\n</COLLADA>\n');
  return { [`${baseName}.dae`]: writer.finish(), ...pictures.files };
}
