import type { ShaderMaterial } from 'three';
import '../../kernel/materials/materialCopies';
import '../../kernel/materials/profileMaterial';
import type { Mesh } from '../../kernel/geometry/contracts';
import { MaterialUtils } from '../../kernel/materials/materialUtils';
import { Services } from '../core/services';

/** The materials of objects. */
interface PendingMaterials {
  /** Makes the mesh's materials anew from its material data. */
  populateMaterialsFromMaterialData(mesh: Mesh): void;
  prepareShaderMaterialForProfile(): ShaderMaterial;
}

declare module '../core/services' {
  interface ServiceMap {
    materialService: PendingMaterials;
  }
}

Services.addFactory('materialService', [
  'rendererService',
  (rendererService) => ({
    populateMaterialsFromMaterialData(mesh) {
      for (const material of mesh.material) MaterialUtils.disposeMaterial(material);
      mesh.material = Array.from({ length: mesh.getMaterialCount() }, (_, slot) => mesh.generateMaterialFromData(slot));
    },
    prepareShaderMaterialForProfile() {
      const { width, height } = rendererService.canvas;
      return MaterialUtils.profileMaterial(width, height);
    },
  }),
]);
