import type { FileMap } from '../../contracts';
import { GREY, type Model, type ModelMesh } from '../model';
import { encodeEntities, makeIdentifiers } from '../xml';
import { PictureNames } from './pictureNames';
import { shareCorners } from './sharedCorners';
import { formatNumber, TextWriter } from './textWriter';

const HEAD = `<?xml version="1.0" encoding="UTF-8"?>
<X3D profile="Interchange" version="3.3">
<head><unit category="length" name="millimeter" conversionFactor="0.001"/><meta name="generator" content="Corvane"/></head>
<Scene>
`;

/** The end of an outline is marked by -1. */
function writeTriangles(writer: TextWriter, ids: Uint32Array): void {
  for (let at = 0; at < ids.length; at += 3) writer.write(`${ids[at]} ${ids[at + 1]} ${ids[at + 2]} -1 `);
}

function writeTriples(writer: TextWriter, opening: string, values: Float64Array): void {
  writer.write(`<${opening}="`);
  for (let at = 0; at < values.length; at += 3) {
    writer.write(`${formatNumber(values[at])} ${formatNumber(values[at + 1])} ${formatNumber(values[at + 2])} `);
  }
  writer.write('"/>');
}

function writeAppearance(writer: TextWriter, { material }: ModelMesh, pictures: PictureNames): void {
  const { color, emissive = [0, 0, 0], opacity = 1, map } = material ?? { color: GREY };
  const join = (rgb: readonly number[]) => rgb.map(formatNumber).join(' ');
  writer.write(`<Appearance><Material diffuseColor="${join(color)}" emissiveColor="${join(emissive)}" `);
  writer.write(`transparency="${formatNumber(1 - opacity)}"/>`);
  if (map) {
    // Some programs take the name as it stands, and one that many build on fails on a list of a single address.
    const name = pictures.nameOf(map);
    const addresses = [encodeURIComponent(name), encodeEntities(name)].map((address) => `&quot;${address}&quot;`);
    writer.write(`<ImageTexture url="${addresses.join(' ')}"/>`);
  }
  writer.write('</Appearance>\n');
}

function writeShape(writer: TextWriter, mesh: ModelMesh, pictures: PictureNames): void {
  const { points, uvs, colors } = shareCorners({ ...mesh, normals: undefined });
  writer.write('<Shape>');
  writeAppearance(writer, mesh, pictures);
  writer.write('<IndexedFaceSet coordIndex="');
  writeTriangles(writer, points.ids);
  if (uvs) {
    writer.write('" texCoordIndex="');
    writeTriangles(writer, uvs.ids);
  }
  if (colors) {
    writer.write('" colorIndex="');
    writeTriangles(writer, colors.ids);
  }
  writer.write('">');
  writeTriples(writer, 'Coordinate point', points.values);
  if (colors) writeTriples(writer, 'Color color', colors.values);
  if (uvs) {
    writer.write('<TextureCoordinate point="');
    for (let at = 0; at < uvs.values.length; at += 3) {
      writer.write(`${formatNumber(uvs.values[at])} ${formatNumber(1 - uvs.values[at + 1])} `);
    }
    writer.write('"/>');
  }
  writer.write('</IndexedFaceSet></Shape>');
}

export function writeX3d({ meshes }: Model, baseName: string): FileMap {
  const writer = new TextWriter();
  const makeName = makeIdentifiers();
  const pictures = new PictureNames(baseName);
  writer.write(HEAD);
  for (const mesh of meshes) {
    writer.write(`<Transform DEF="${makeName(mesh.name || baseName)}">`);
    writeShape(writer, mesh, pictures);
    writer.write('</Transform>\n');
  }
  writer.write('</Scene>\n</X3D>\n');
  return { [`${baseName}.x3d`]: writer.finish(), ...pictures.files };
}
