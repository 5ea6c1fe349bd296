/*
 * Reads the lighting and finish of the scene into plain values and writes such a record back. Both
 * directions go through the same list of directional lights, whose order ties each light to its
 * entries in the record. Writing checks the light values one by one, taking the fallback's where
 * one is unusable, and switches passes and environment map only if they differ from the present
 * state.
 */
import { Color, DirectionalLight } from 'three';
import type { EnvironmentMapSettings } from '../grid/gridSettings';
import type { MainService } from '../mainService';

interface LightRecord {
  /** Six hexadecimal digits. */
  color: string;
  intensity: number;
}

/** How the scene is lit and finished, in plain values that are stored with the project. */
export interface EnvironmentSettings {
  /** By the order of the lights in the scene. */
  lights: {
    /**
     * The three lists run in parallel: the entries at one index describe the same light.
     */
    colors: string[];
    intensities: number[];
    positions: [x: number, y: number, z: number][];
    sceneLightsDocked: boolean;
    /** Of docked lights, how they stand: a quaternion. */
    turn?: number[];
  };
  ambientLight: LightRecord;
  vignettePassUsed: boolean;
  vignettePass: LightRecord;
  smaaPassUsed: boolean;
  environmentMaps: EnvironmentMapSettings;
}

type Scene = Pick<
  MainService,
  | 'getAmbientLight'
  | 'getSceneDefaultLights'
  | 'getSceneHelpers'
  | 'getVignettePass'
  | 'setSceneLightsDocked'
  | 'toggleEnvironmentMaps'
  | 'toggleSmaaPass'
  | 'toggleVignettePass'
>;

/**
 * Other children of the group are left out before counting, so they do not shift the places used
 * in the lists.
 */
const listLights = (scene: Scene): DirectionalLight[] =>
  scene.getSceneDefaultLights().children.filter((light) => light instanceof DirectionalLight);

export function readEnvironment(scene: Scene): EnvironmentSettings {
  const lights = listLights(scene);
  const helpers = scene.getSceneHelpers();
  // Taken in any case, but stored only for docked lights; otherwise the record has no `turn` at
  // all.
  const turn = scene.getSceneDefaultLights().quaternion.toArray();
  const ambient = scene.getAmbientLight();
  const { lightColor, lightIntensity } = scene.getVignettePass().uniforms;
  return {
    lights: {
      colors: lights.map(({ color }) => color.getHexString()),
      intensities: lights.map(({ intensity }) => intensity),
      positions: lights.map(({ position: { x, y, z } }) => [x, y, z]),
      sceneLightsDocked: helpers.sceneLightsDocked,
      ...(helpers.sceneLightsDocked && { turn }),
    },
    ambientLight: { color: ambient.color.getHexString(), intensity: ambient.intensity },
    vignettePassUsed: helpers.vignettePassUsed,
    vignettePass: { color: new Color(lightColor.value).getHexString(), intensity: Number(lightIntensity.value) },
    smaaPassUsed: helpers.smaaPassUsed,
    environmentMaps: {
      environmentMapUsed: helpers.environmentMapEnabled,
      currentEnvironmentMapName: helpers.currentEnvironmentMapName,
    },
  };
}

/**
 * Takes six digits in either case, with or without "#"; the short form "#fff" is refused.
 */
const isColor = (value: unknown): value is string => typeof value === 'string' && /^#?[\da-f]{6}$/i.test(value);
/**
 * A number kept as text, such as "0.5", is not finite by this test and gives the fallback, as do
 * null and NaN.
 */
const readNumber = (value: unknown, fallback: number): number => (Number.isFinite(value) ? Number(value) : fallback);
const toColor = (value: unknown, fallback: string): string =>
  `#${(isColor(value) ? value : fallback).replace('#', '')}`;

const readLight = (stored: Partial<LightRecord> | undefined, fallback: LightRecord): LightRecord => ({
  color: toColor(stored?.color, fallback.color),
  intensity: readNumber(stored?.intensity, fallback.intensity),
});

/** What is missing or damaged in the record is as in `fallback`. */
export function writeEnvironment(
  scene: Scene,
  record: Partial<EnvironmentSettings>,
  fallback: EnvironmentSettings,
  warnWhenHidden = false,
): void {
  const helpers = scene.getSceneHelpers();
  // The fallback must have an entry for every directional light in the scene, since its position
  // is read without a check. The record may be shorter or lack the lists.
  for (const [place, light] of listLights(scene).entries()) {
    const { colors, intensities, positions } = fallback.lights;
    const position = record.lights?.positions?.[place];
    light.color.set(toColor(record.lights?.colors?.[place], colors[place]));
    light.intensity = readNumber(record.lights?.intensities?.[place], intensities[place]);
    // Each axis falls back alone: a stored 1, NaN, 3 over 0, 5, 0 gives 1, 5, 3.
    light.position.fromArray(positions[place].map((value, axis) => readNumber(position?.[axis], value)));
  }
  scene.setSceneLightsDocked(record.lights?.sceneLightsDocked ?? fallback.lights.sceneLightsDocked);
  const { turn } = record.lights ?? {};
  // Written after the docking call, so a valid stored rotation has the last word. With a missing
  // or damaged one, the group stays as that call left it.
  if (turn?.length === 4 && turn.every(Number.isFinite)) scene.getSceneDefaultLights().quaternion.fromArray(turn);
  const ambient = readLight(record.ambientLight, fallback.ambientLight);
  scene.getAmbientLight().color.set(ambient.color);
  scene.getAmbientLight().intensity = ambient.intensity;
  const vignette = readLight(record.vignettePass, fallback.vignettePass);
  const { lightColor, lightIntensity } = scene.getVignettePass().uniforms;
  lightColor.value = new Color(vignette.color);
  lightIntensity.value = vignette.intensity;
  const { vignettePassUsed = fallback.vignettePassUsed, smaaPassUsed = fallback.smaaPassUsed } = record;
  // Called only on a difference, so writing the same record again toggles nothing.
  if (vignettePassUsed !== helpers.vignettePassUsed) scene.toggleVignettePass({ vignettePassUsed });
  if (smaaPassUsed !== helpers.smaaPassUsed) scene.toggleSmaaPass({ smaaPassUsed });
  // A record that names only one of the two map values takes the other from the fallback.
  const maps = { ...fallback.environmentMaps, ...record.environmentMaps };
  const isSameMap =
    maps.environmentMapUsed === helpers.environmentMapEnabled &&
    maps.currentEnvironmentMapName === helpers.currentEnvironmentMapName;
  // Skipped when use and name both match the scene, so the present map is not set up anew.
  if (!isSameMap) scene.toggleEnvironmentMaps(maps, warnWhenHidden);
}

/** Of a stored record, the part that says how the scene is lit. */
export const pickEnvironment = ({
  lights,
  ambientLight,
  vignettePassUsed,
  vignettePass,
  smaaPassUsed,
  environmentMaps,
}: Partial<EnvironmentSettings>): Partial<EnvironmentSettings> => ({
  lights,
  ambientLight,
  vignettePassUsed,
  vignettePass,
  smaaPassUsed,
  environmentMaps,
});
