import { Services } from '../core/services';

export interface ExportFormat {
  /** Of a foreign format, the conversion module's name for its exporter. */
  id: string;
  /** Without the dot. */
  ext: string;
  /** Its entry in the list of formats. */
  desc: string;
  /** The text of its button. */
  readonly desc2: string;
}

function format(id: string, ext: string, desc: string, text = ext): ExportFormat {
  return {
    id,
    ext,
    desc,
    get desc2() {
      return Services.localizationService.tryResolveString(`downloads/formats/${text}/buttonText`);
    },
  };
}

export const FURTHER_FORMATS: readonly ExportFormat[] = [
  format('collada', 'dae', '*.dae COLLADA - Digital Asset Exchange Schema'),
  format('obj', 'obj', '*.obj Wavefront OBJ format'),
  format('objnomtl', 'obj', '*.obj Wavefront OBJ format without material file', 'objnomat'),
  format('stl', 'stl', '*.stl Stereolithography (text)'),
  format('ply', 'ply', '*.ply Stanford Polygon Library'),
  format('gltf2', 'gltf', '*.gltf GL TF v.2', 'gltf2'),
  format('x3d', 'x3d', '*.x3d Extensible 3D'),
  format('fbx', 'fbx', '*.fbx Autodesk FBX (binary)', 'fbxbin'),
  format('png', 'png', '.png'),
  format('svg', 'svg', '.svg'),
];

export const MAIN_FORMATS: readonly ExportFormat[] = [
  format('corvane', 'corvane', '*.corvane CORVANE - Complete Topology Data'),
  format('glb2', 'glb', '*.glb GL TF v.2 (binary) (for Facebook Post)', 'glb2'),
  format('stlb', 'stl', '*.stl Stereolithography (binary)', 'stlbin'),
];

export const findFormat = (id: string): ExportFormat | undefined =>
  [...FURTHER_FORMATS, ...MAIN_FORMATS].find((known) => known.id === id);
