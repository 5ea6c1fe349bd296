/*
 * Turns a mesh and its render settings into the text lines that define its material and object
 * under the scene.* keys of the render backend. writeMaterial puts the lines of the material's
 * type first and then those common to all types, while writeObject ties the mesh's geometry to
 * that material. The two share no state and meet only in the encoded uuid of the props, so both
 * need the same props for the object to find its material.
 */
import type { Texture } from 'three';
import { encodeName, meshFileName } from './backendNames';
import type { RenderMaterialProps, RenderMesh, TexturedMaterial } from './contracts';
import { quoted, writeColor, writeGain, writeLines } from './propertyLines';

/**
 * Gives undefined without a texture, which is what lets writeDiffuse fall back to the plain color.
 */
const nameTexture = (texture: Texture | null | undefined) => (texture ? quoted(encodeName(texture.uuid)) : undefined);

function writeDiffuse(name: string, props: RenderMaterialProps, { map }: TexturedMaterial): string {
  const prefix = `scene.materials.${name}`;
  // A width of 0 or a missing color counts as no wires, even with wireframe_enable set.
  const hasWires = props.wireframe_enable && props.wireframe_color && props.wireframe_width;
  // A texture map wins over both wires and color: with a map, kd names the map and props.color
  // goes unused.
  if (map || !hasWires) return writeLines(prefix, { kd: nameTexture(map) ?? writeColor(props.color) });
  const wires = writeLines(`scene.textures.${name}-wireframe`, {
    type: 'wireframe',
    width: props.wireframe_width,
    border: ` ${writeColor(props.wireframe_color)}`,
    inside: writeColor(props.color),
    aovindex: 0,
  });
  // The material's own color is not lost here: it is the inside value of the texture that kd now
  // names.
  return wires + writeLines(prefix, { kd: quoted(`${name}-wireframe`) });
}

function writeType(name: string, props: RenderMaterialProps, material: TexturedMaterial): string {
  const write = (values: Parameters<typeof writeLines>[1]) => writeLines(`scene.materials.${name}`, values);
  switch (props.type) {
    case 'matte':
      return write({ type: '"matte"' }) + writeDiffuse(name, props, material);
    case 'glossy': {
      const { ks, uroughness, vroughness, ka, d, multibounce } = props.glossy_settings;
      // multibounce is a boolean, so true becomes 1 before it is quoted with the other numbers. ks
      // stays out of this list because it is a color.
      const numbers = Object.entries({ uroughness, vroughness, ka, d, multibounce: Number(multibounce) });
      const coat = { ks: writeColor(ks), ...Object.fromEntries(numbers.map(([key, value]) => [key, quoted(value)])) };
      return write({ type: '"glossy2"' }) + writeDiffuse(name, props, material) + write(coat);
    }
    case 'metal':
      return (
        write({ type: '"metal2"' }) +
        writeLines(`scene.textures.${name}-fresnelpreset`, {
          type: '"fresnelpreset"',
          name: quoted(props.metal_type),
        }) +
        write({ fresnel: quoted(`${name}-fresnelpreset`) })
      );
    case 'glass':
      return (
        write({ type: '"glass"' }) +
        writeLines(`scene.volumes.${name}-volume`, { type: '"clear"', ior: props.glass_ior }) +
        write({
          'volume.interior': quoted(`${name}-volume`),
          cauchyc: props.glass_enable_cauchyc && props.glass_cauchyc,
        })
      );
    case 'carpaint': {
      const { r1, r2, r3, m1, m2, m3 } = props.carpaint_settings;
      const [kd, ks1, ks2, ks3] = (['kd', 'ks1', 'ks2', 'ks3'] as const).map((key) =>
        writeColor(props.carpaint_settings[key]),
      );
      return write({ type: '"carpaint"', kd, ks1, ks2, ks3, r1, r2, r3, m1, m2, m3 });
    }
    case 'mirror':
      return write({ type: '"mirror"' });
    // An unknown type adds neither a type nor a kd line, but writeMaterial still appends the
    // common lines.
    default:
      return '';
  }
}

export function writeMaterial(props: RenderMaterialProps, { material }: RenderMesh): string {
  const name = encodeName(props.uuid);
  const common = writeLines(`scene.materials.${name}`, {
    normaltex: nameTexture(material.normalMap),
    bumptex: nameTexture(material.bumpMap),
    transparency: props.transparency,
    'photongi.enable': 1,
    'shadowcatcher.enable': props.shadow_catcher && 1,
    emission: props.emission_enable && writeColor(props.emission_color),
    'emission.gain': props.emission_enable && writeGain(props.emission_gain),
    'emission.theta': props.emission_enable && props.emission_theta,
  });
  return writeType(name, props, material) + common;
}

export function writeObject(props: RenderMaterialProps, mesh: RenderMesh): string {
  const name = encodeName(mesh.uuid);
  const file = quoted(meshFileName(mesh.uuid));
  const object = writeLines(`scene.objects.${name}`, {
    material: quoted(encodeName(props.uuid)),
    ply: props.wireframe_enable ? quoted(`${name}-shape2`) : file,
    transformation: mesh.matrixWorld.elements.join(' '),
  });
  // Without wires the object reads the mesh file directly. With them, shape1 loads the file,
  // shape2 finds the edges of shape1, and the object points to shape2, which uses the same
  // aovindex as the wireframe texture in writeDiffuse.
  if (!props.wireframe_enable) return object;
  return (
    writeLines(`scene.shapes.${name}-shape1`, { type: 'mesh', ply: file }) +
    writeLines(`scene.shapes.${name}-shape2`, {
      type: 'edgedetectoraov',
      aovindex: 0,
      source: quoted(`${name}-shape1`),
    }) +
    object
  );
}
