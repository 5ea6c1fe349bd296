import { Color, type ColorRepresentation, DirectionalLight, DirectionalLightHelper, type Object3D } from 'three';
import { LightUtils } from '../../../kernel/scene/lightUtils';
import type { SceneGraph } from '../sceneGraph';

/** How the scene is lit, as its settings panel shows it. */
export interface LightSettings {
  show: { lights: boolean };
  lights: {
    sceneLights: Object3D[];
    /** "#" and six hexadecimal digits per light. */
    colors: string[];
    sceneLightsDocked: boolean;
  };
}

function lightsOf({ defaultLights }: SceneGraph, name?: string): DirectionalLight[] {
  return defaultLights.children.filter(
    (light): light is DirectionalLight =>
      light instanceof DirectionalLight && (name === undefined || light.name === name),
  );
}

export function readLightSettings({ main, defaultLights, helpers }: SceneGraph): LightSettings {
  return {
    show: { lights: LightUtils.getSceneDefaultLightsVisibility(main) },
    lights: {
      sceneLights: defaultLights.children,
      colors: LightUtils.getSceneDefaultLightsColor(main),
      sceneLightsDocked: helpers.sceneLightsDocked,
    },
  };
}

export function setLightsDocked(graph: SceneGraph, docked: boolean): void {
  graph.helpers.sceneLightsDocked = docked;
  if (!docked) graph.defaultLights.lookAt(graph.viewport.getActiveCamera().position);
}

export function setLightsIntensity(graph: SceneGraph, intensity: number, name?: string): void {
  const lights = lightsOf(graph, name);
  for (const light of name === undefined ? lights.slice(0, 1) : lights) light.intensity = intensity;
}

export function setLightsColor(graph: SceneGraph, color: ColorRepresentation, name?: string): void {
  const lights = lightsOf(graph, name);
  for (const light of name === undefined ? lights : lights.slice(0, 1)) light.color = new Color(color);
}

export function setLightsCoordinate(graph: SceneGraph, value: number, name: string | undefined, axis: 'x' | 'y' | 'z') {
  for (const child of graph.scene.children) if (child instanceof DirectionalLightHelper) child.update();
  const lights = lightsOf(graph, name);
  for (const light of name === undefined ? lights.slice(0, 1) : lights) light.position[axis] = value;
}

export function setLightsPosition(graph: SceneGraph, x: number, y: number, z: number): void {
  for (const light of lightsOf(graph)) light.position.set(x, y, z);
}
