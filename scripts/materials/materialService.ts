import { Color, type Object3D, type ShaderMaterial } from 'three';
import type { Mesh } from '../../kernel/geometry/contracts';
import { MaterialUtils } from '../../kernel/materials/materialUtils';
import '../../kernel/materials/profileMaterial';
import '../../kernel/scene/sceneMaterials';
import { Services } from '../core/services';
import { changeEdgeColors, changeProfileEdgeColors } from './edgeMarks';
import { toggleObjectAsLightSource } from './lightSource';
import { type SlotWriters, slotWriters } from './slotWriters';

/** The one place where the look of objects is written: slot by slot, edge by edge. */
interface MaterialService extends SlotWriters {
  /** Builds one material per slot anew; call it after slots were added, removed or restored. */
  populateMaterialsFromMaterialData(mesh: Mesh): void;
  prepareShaderMaterialForGeometry(geometry?: unknown, color?: unknown): ShaderMaterial;
  prepareShaderMaterialForProfile(): ShaderMaterial;
  changeEdgeColors: typeof changeEdgeColors;
  changeProfileEdgeColors: typeof changeProfileEdgeColors;
  /** The lamp points at the target, or at the middle of the floor. */
  toggleObjectAsLightSource(mesh: Mesh, on: boolean, target?: Object3D | null): Object3D | undefined;
}

declare module '../core/services' {
  interface ServiceMap {
    materialService: MaterialService;
  }
}

const WHITE = 0xffffff;

function populateMaterialsFromMaterialData(mesh: Mesh): void {
  mesh.disablePartRendering();
  MaterialUtils.disposeMaterial(mesh.material);
  mesh.material.length = mesh.getMaterialCount();
  for (let slot = 0; slot < mesh.material.length; slot++) mesh.material[slot] = mesh.generateMaterialFromData(slot);
  mesh.drawParts();
}

Services.addFactory(
  'materialService',
  (): MaterialService => ({
    ...slotWriters,
    populateMaterialsFromMaterialData,
    prepareShaderMaterialForGeometry: (_geometry, color) =>
      MaterialUtils.shaderMaterial(color instanceof Color ? color : new Color(WHITE)),
    prepareShaderMaterialForProfile() {
      const { width, height } = Services.rendererService.canvas;
      return MaterialUtils.profileMaterial(width, height);
    },
    changeEdgeColors,
    changeProfileEdgeColors,
    toggleObjectAsLightSource,
  }),
);
