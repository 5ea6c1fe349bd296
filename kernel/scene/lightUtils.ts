/*
 * Creates directional, spot and ambient lights with defaults for omitted arguments, and looks up a
 * scene's default lights by name. Directional and ambient lights also get a snapshot of their
 * initial state and a method that returns to it; spot lights do not. Shadow setup is shared by
 * directional and spot lights and reads its reach from the exported object at creation time, so a
 * later change of that value leaves existing lights as they are.
 */
import {
  AmbientLight,
  type Color,
  type ColorRepresentation,
  DirectionalLight,
  DirectionalLightHelper,
  type Group,
  type Object3D,
  OrthographicCamera,
  PerspectiveCamera,
  SpotLight,
  Vector3,
} from 'three';
import { THREEkv } from '../base/namespace';

declare module '../base/namespace' {
  interface KernelMembers {
    LightUtils: typeof LightUtils;
  }
}

interface Restorable {
  /** What the light was made with. */
  defaultValues: { position: Vector3; color: Color; intensity: number };
  restoreDefaultValues(): void;
}

type SceneLight = DirectionalLight & Restorable;
export type SceneAmbientLight = AmbientLight & Restorable;

const WHITE = 0xffffff;
const SHADOW_MAP_SIZE = 1024;

/**
 * Extends the given light itself rather than a copy. Position and color are cloned so that later
 * edits to the light cannot alter the defaults, which means the light must be fully set up before
 * this call. Name, visibility and shadow settings are not restored.
 */
function makeRestorable<Light extends DirectionalLight | AmbientLight>(light: Light): Light & Restorable {
  const defaultValues = { position: light.position.clone(), color: light.color.clone(), intensity: light.intensity };
  return Object.assign(light, {
    defaultValues,
    restoreDefaultValues() {
      light.position.copy(defaultValues.position);
      light.color.copy(defaultValues.color);
      light.intensity = defaultValues.intensity;
    },
  });
}

function castShadows(light: DirectionalLight | SpotLight): void {
  light.castShadow = true;
  light.shadow.mapSize.set(SHADOW_MAP_SIZE, SHADOW_MAP_SIZE);
  const { camera } = light.shadow;
  const reach = LightUtils.shadowDiameter;
  // Only an orthographic shadow camera, as a directional light has, takes its bounds from the
  // reach: 700 gives a square 1400 units wide, about 1.4 units per shadow map texel.
  if (camera instanceof OrthographicCamera) {
    Object.assign(camera, { left: -reach, right: reach, top: reach, bottom: -reach });
  }
  // New bounds have no effect on a three.js camera until its projection matrix is rebuilt.
  if (camera instanceof PerspectiveCamera || camera instanceof OrthographicCamera) camera.updateProjectionMatrix();
}

export const LightUtils = {
  directionalLightsCount: 0,
  spotLightsCount: 0,
  /** Half the size of what a light's shadows reach. */
  shadowDiameter: 700,

  /** A light that can return to how it was made; with a parent, it gets a hidden helper there. */
  createDirectionaLight(
    position?: Vector3,
    castShadow?: boolean,
    intensity?: number,
    color?: ColorRepresentation,
    name?: string,
    helperParent?: Object3D,
  ): SceneLight {
    // An intensity of 0 counts as omitted and gives 1, whereas a color of 0 stays black.
    const light = new DirectionalLight(color ?? WHITE, intensity || 1);
    // The counter rises for named lights too and before the name is built, so the first unnamed
    // light is directionalLight1, and numbers can be skipped.
    LightUtils.directionalLightsCount++;
    light.position.copy(position ?? new Vector3(0, 1500, 0));
    light.name = name ?? `directionalLight${LightUtils.directionalLightsCount}`;
    if (castShadow) castShadows(light);
    const restorable = makeRestorable(light);
    if (helperParent) {
      const helper = new DirectionalLightHelper(light, 10, 0xff0000);
      helper.name = `${light.name}Helper`;
      helper.visible = false;
      helperParent.add(helper);
    }
    return restorable;
  },

  createSpotLight(
    position?: Vector3,
    castShadow?: boolean,
    targetPosition?: Vector3,
    intensity?: number,
    color?: ColorRepresentation,
    angle?: number,
  ): SpotLight {
    const light = new SpotLight(color ?? WHITE, intensity || 1, 0, angle || 90);
    LightUtils.spotLightsCount++;
    light.position.copy(position ?? new Vector3(0, 500, 0));
    light.target.position.copy(targetPosition ?? new Vector3());
    light.name = `spotLight${LightUtils.spotLightsCount}`;
    if (castShadow) castShadows(light);
    return light;
  },

  createAmbientLight(color: ColorRepresentation, intensity: number): SceneAmbientLight {
    const light = new AmbientLight(color, intensity);
    light.name = 'ambientLight';
    return makeRestorable(light);
  },

  getSceneDefaultLights(scene: Object3D): Group | undefined {
    return scene.getObjectByName('sceneDefaultLights') as Group | undefined;
  },

  getSceneDefaultLightsVisibility(scene: Object3D): boolean {
    return LightUtils.getSceneDefaultLights(scene)?.visible ?? false;
  },

  /** "#" and six hexadecimal digits per light. */
  getSceneDefaultLightsColor(scene: Object3D): string[] {
    const lights = LightUtils.getSceneDefaultLights(scene)?.children ?? [];
    // Children that are not directional lights add no entry, so an index in the result need not
    // match the index in the group. Without the group the list is empty.
    return lights.flatMap((light) => (light instanceof DirectionalLight ? [`#${light.color.getHexString()}`] : []));
  },
};

THREEkv.LightUtils = LightUtils;
