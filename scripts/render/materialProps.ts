/*
 * Builds the render settings of one material from three layers: fixed starting values, defaults
 * read from the scene's material, and what the user stored earlier. The result carries its own
 * defaults, and the next call compares the stored values with them to tell a choice from a mere
 * copy of the old scene.
 */
import type { Color } from 'three';
import { CAR_PAINT_PRESETS } from './carPaints';
import type { MaterialDefaults, RenderMaterialProps, Rgb, TexturedMaterial } from './contracts';

/** The editor gives every material a faint glow, which is no light. */
const FAINTEST_EMISSION = 0.07;
const USUAL_PAINT = 'polaris silber';

/**
 * The fallback works per channel, so a missing uniform gives a grey of that value: 1 is white and
 * 0 is black.
 */
function readColor({ uniforms }: TexturedMaterial, name: string, fallback: number): Rgb {
  const color: Color | undefined = uniforms[name]?.value;
  return { r: color?.r ?? fallback, g: color?.g ?? fallback, b: color?.b ?? fallback };
}

const isGlowing = (color: Rgb) => Object.values(color).some((channel) => channel >= FAINTEST_EMISSION);

/** Without the values that only repeat the scene's material, which may have changed since they were stored. */
function keepChosen({ defaults: former, ...stored }: Partial<RenderMaterialProps>): Partial<RenderMaterialProps> {
  // Without former defaults there is nothing to compare with, so every stored value counts as
  // chosen.
  if (!former) return stored;
  const repeated = new Map<string, unknown>(Object.entries(former));
  repeated.set('emission_enable', isGlowing(former.emission_color));
  const isChosen = ([name, value]: [string, unknown]) => JSON.stringify(value) !== JSON.stringify(repeated.get(name));
  return Object.fromEntries(Object.entries(stored).filter(isChosen));
}

/** What the user has chosen before holds; the scene's material gives the rest. */
export function buildMaterialProps(
  material: TexturedMaterial,
  stored: Partial<RenderMaterialProps> | undefined,
  uuid: string,
): RenderMaterialProps {
  const emissive = readColor(material, 'emissive', 0);
  const emission_enable = isGlowing(emissive);
  const defaults: MaterialDefaults = {
    glass_ior: 1.45,
    glass_enable_cauchyc: false,
    glass_cauchyc: 0.001,
    transparency: material.opacity,
    emission_color: emission_enable ? emissive : { r: 0, g: 0, b: 0 },
    emission_gain: 1,
    emission_theta: 45,
    color: readColor(material, 'diffuse', 1),
    shadow_catcher: false,
    glossy_settings: {
      ks: { r: 0.5, g: 0.5, b: 0.5 },
      uroughness: 0.1,
      vroughness: 0.1,
      ka: 0,
      d: 0,
      multibounce: false,
    },
    wireframe_supported: !material.map,
    wireframe_enable: !material.map && material.uniforms['wireframe']?.value === 1,
    wireframe_color: readColor(material, 'wireframeLightColor', 1),
    wireframe_width: 1,
  };
  // The order decides which value wins. Stored choices override the defaults, but uuid, defaults
  // and wireframe_supported come after them because they must describe the present material. The
  // defaults are cloned so that a change to a nested value, such as a color, leaves the copy kept
  // for comparison alone.
  return {
    type: 'matte',
    metal_type: 'silver',
    carpaint_preset: USUAL_PAINT,
    carpaint_presets: CAR_PAINT_PRESETS,
    carpaint_settings: structuredClone(CAR_PAINT_PRESETS[USUAL_PAINT]),
    emission_enable,
    ...structuredClone(defaults),
    ...(stored && keepChosen(stored)),
    uuid,
    defaults,
    wireframe_supported: defaults.wireframe_supported,
  };
}
