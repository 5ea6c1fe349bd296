import type { TextureMode } from './contracts';

/** The endings of files that can be converted, in the order in which file pickers list them. */
export const CONVERTIBLE_ENDINGS: readonly string[] = `
  .3d .3ds .3mf .a3d .ac .ac3d .acc .amf .ase .ask .b3d .blend .bsp .bvh .cob .csm .dae .dxf .enff .fbx .glb .gltf .hmp
  .iqm .irr .irrmesh .lwo .lws .lxo .m3d .md2 .md3 .md5anim .md5camera .md5mesh .mdc .mdl .mesh .mesh.xml .mot .ms3d
  .ndo .nff .obj .off .pk3 .ply .pmx .prj .q3o .q3s .raw .scn .sib .smd .stl .ter .uc .vta .x .x3d .x3db .xgl .xml .zae
  .zgl .stp .step
`
  .trim()
  .split(/\s+/);

export const isConvertible = (name: string): boolean =>
  CONVERTIBLE_ENDINGS.some((ending) => name.toLowerCase().endsWith(ending));

/** The ending of each exporter's files. It takes more to write a format: see the writers in `core/exportFiles.ts`. */
export const EXPORT_ENDINGS: Readonly<Record<string, string | undefined>> = {
  collada: 'dae',
  x: 'x',
  stp: 'stp',
  obj: 'obj',
  objnomtl: 'obj',
  stl: 'stl',
  stlb: 'stl',
  ply: 'ply',
  plyb: 'ply',
  '3ds': '3ds',
  gltf2: 'gltf',
  glb2: 'glb',
  gltf: 'gltf',
  glb: 'glb',
  x3d: 'x3d',
  fbx: 'fbx',
  fbxa: 'fbx',
  m3d: 'm3d',
  m3da: 'a3d',
  '3mf': '3mf',
  pbrt: 'pbrt',
  assjson: 'json',
};

const EMBEDDING = ['collada', 'gltf', 'glb', 'gltf2', 'glb2', 'fbxa', 'fbx'];
const WITH_FILES = ['obj', 'ply', 'plyb'];

export function textureModeOf(format: string): TextureMode {
  if (EMBEDDING.includes(format)) return 'embed';
  return WITH_FILES.includes(format) ? 'external' : 'ignore';
}

/** Formats that hold one mesh: several meshes become several files. */
export const isSingleMeshFormat = (format: string): boolean => ['stl', 'stlb', 'ply', 'plyb'].includes(format);

/** Characters that no file system or archive stumbles over. */
export const sanitizeFileName = (name: string): string => name.replace(/[/\\*:"'<>{}?%,.]/g, '_');
