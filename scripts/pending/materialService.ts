/*
 * Rebuilds a mesh's materials from its own data and supplies the shader material for profiles,
 * sized to the renderer's canvas. Switching an object to a light source has no effect.
 */
import type { ShaderMaterial } from 'three';
import type { Mesh, SceneObject } from '../../kernel/geometry/contracts';
import { MaterialUtils } from '../../kernel/materials/materialUtils';
import '../../kernel/materials/profileMaterial';
import { Services } from '../core/services';
import { standIn } from './standIn';

/** The materials of objects. */
interface PendingMaterials {
  /** Builds one material per slot anew. */
  populateMaterialsFromMaterialData(mesh: Mesh): void;
  prepareShaderMaterialForProfile(): ShaderMaterial;
  toggleObjectAsLightSource(object: SceneObject, on: boolean, target?: SceneObject): void;
}

declare module '../core/services' {
  interface ServiceMap {
    materialService: PendingMaterials;
  }
}

Services.addFactory('materialService', () =>
  standIn<PendingMaterials>('materialService', {
    populateMaterialsFromMaterialData(mesh) {
      // Disposal comes first because the assignment below drops the mesh's reference to the old
      // materials, and three.js does not free GPU resources through garbage collection.
      MaterialUtils.disposeMaterial(mesh.material);
      // A count of 3 generates slots 0, 1 and 2 in that order; a count of 0 leaves the mesh with
      // an empty array.
      const slots = Array.from({ length: mesh.getMaterialCount() }, (_, slot) => mesh.generateMaterialFromData(slot));
      mesh.material = slots;
    },
    prepareShaderMaterialForProfile() {
      // The canvas is looked up at call time, so a call after a resize passes the new width and
      // height.
      const { canvas } = Services.rendererService;
      return MaterialUtils.profileMaterial(canvas.width, canvas.height);
    },
    toggleObjectAsLightSource: () => {},
  }),
);
