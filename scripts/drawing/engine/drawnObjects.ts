import { Color } from 'three';
import type { FinishedGeometry } from '../../../kernel/drawing/freehand/finishing';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import type { Geometry } from '../../../kernel/geometry/geometry';
import { Mesh } from '../../../kernel/geometry/mesh';
import { Profile } from '../../../kernel/geometry/profile';
import type { ProfileGeometry } from '../../../kernel/geometry/sketch/profileGeometry';
import { Services } from '../../core/services';
import { takeContent } from '../../edit/objectContent';
import { readSketchColors } from './sketchColors';

function makeMesh(geometry: Geometry): Mesh {
  const mesh = new Mesh(geometry, []);
  Services.materialService.populateMaterialsFromMaterialData(mesh);
  return mesh;
}

function makeSketch(geometry: ProfileGeometry): Profile {
  geometry.setColor(new Color(readSketchColors().lines));
  return new Profile(geometry, Services.materialService.prepareShaderMaterialForProfile());
}

async function build(geometry: FinishedGeometry): Promise<SceneObject> {
  const { objectInitializationService: names } = Services;
  const object = geometry.isMesh() ? makeMesh(geometry) : makeSketch(geometry);
  object.name = geometry.isMesh()
    ? names.getObjectNameByType({ type: 'drawing' })
    : names.generateObjectNameByType('profile');
  await takeContent(object, geometry);
  return object;
}

/** Makes objects of what was drawn. All are built before the first one enters the scene, and either all stay or none. */
export async function addDrawnObjects(geometries: readonly FinishedGeometry[]): Promise<SceneObject[]> {
  const { threejsService, snapService } = Services;
  const objects: SceneObject[] = [];
  for (const geometry of geometries) objects.push(await build(geometry));
  const added: SceneObject[] = [];
  try {
    for (const object of objects) {
      const options = { skipSnap: true, skipUndo: true, forceSceneUpdateNotification: true };
      const own = await threejsService.addToScene(object, options);
      if (!own) throw new Error(`The scene did not take "${object.name}".`);
      added.push(own);
      snapService.adjustObjectPositionToGridSize(own);
    }
  } catch (error) {
    threejsService.deleteObjects(added);
    throw error;
  }
  return added;
}
