import { Object3D, SpotLight } from 'three';
import type { Mesh } from '../../kernel/geometry/contracts';

const SHADOW_MAP_SIZE = 1024;
const SHADOW_CAMERA = { near: 50, far: 2000, fov: 30, left: -500, right: 500, top: 500, bottom: -500 };

function castShadows(light: SpotLight): void {
  light.castShadow = true;
  light.shadow.mapSize.set(SHADOW_MAP_SIZE, SHADOW_MAP_SIZE);
  Object.assign(light.shadow.camera, SHADOW_CAMERA);
}

function makeOrigin(): Object3D {
  const origin = new Object3D();
  origin.name = 'Scene origin';
  return origin;
}

/** Gives the object its lamp or takes it away. Answers the target that a new lamp came with. */
export function toggleObjectAsLightSource(mesh: Mesh, on: boolean, target?: Object3D | null): Object3D | undefined {
  mesh.lightSource = on;
  mesh.lightSourceActive = on;
  // Dimensions are children as well.
  for (const child of mesh.children.filter((child) => child instanceof SpotLight)) {
    mesh.remove(child);
    child.dispose();
  }
  if (!on) return undefined;
  const { intensity, angle, penumbra } = mesh.lightParameters;
  const light = new SpotLight(mesh.lightSourceColor, intensity, 0, angle, penumbra);
  castShadows(light);
  const ownTarget = light.target;
  light.target = target ?? makeOrigin();
  mesh.add(light);
  return ownTarget;
}
