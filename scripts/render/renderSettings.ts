import type { PerspectiveCamera } from 'three';
import { v4 as makeUuid } from 'uuid';
import type {
  DaylightSettings,
  FilmSettings,
  HdriSettings,
  RenderDefaults,
  RenderMesh,
  RenderPanelProps,
  RenderSettings,
} from './contracts';
import { buildMaterialProps } from './materialProps';
import type { Storage } from './settingsStorage';

const FILM_DEFAULTS: FilmSettings = {
  brightness: 1,
  gamma_correction: 2.2,
  vignetting: 0,
  transparent_background: 'original',
  background_color: { r: 1, g: 1, b: 1 },
  use_gpu: true,
};

const DAYLIGHT_DEFAULTS: DaylightSettings = {
  sun_altitude: 30,
  sun_azimuth: 180,
  sun_turbidity: 2.2,
  sky_turbidity: 2.2,
  sun_gain: 1,
  sun_ground_enable: false,
  sun_ground_color: { r: 0, g: 0, b: 0 },
};

const HDRI_DEFAULTS: HdriSettings = {
  hdri_rotation: 0,
  hdri_gamma_correction: 1,
  hdri_gain: 1,
  hdri_upper_hemisphere_only: false,
};

const keysOf = <Values extends object>(values: Values) => Object.keys(values) as (keyof Values)[];

export const FILM_KEYS = keysOf(FILM_DEFAULTS);
export const DAYLIGHT_KEYS = keysOf(DAYLIGHT_DEFAULTS);
export const HDRI_KEYS = keysOf(HDRI_DEFAULTS);
export const CAMERA_KEYS = ['camera_fov', 'camera_optic_blur', 'camera_lensradius', 'camera_focaldistance'] as const;
export const WORLD_KEYS = ['world_lighting', 'hdri_id', ...DAYLIGHT_KEYS, ...HDRI_KEYS] as const;
const STAGE_KEYS = [...CAMERA_KEYS, ...WORLD_KEYS, 'enable_plate', 'plate_material_props'] as const;
/** A change of these starts the render anew; of the lights only when more than a name has changed. */
export const SCENE_KEYS = [...STAGE_KEYS, 'objects'] as const;
export const STORED_KEYS = [...STAGE_KEYS, ...FILM_KEYS, 'lights'] as const;

/** Those of the keys that the record has. */
export function pick<Values extends object, Key extends keyof Values>(
  values: Values,
  keys: readonly Key[],
): Pick<Values, Key> {
  const entries = keys.flatMap((key) => (values[key] === undefined ? [] : [[key, values[key]]]));
  return Object.fromEntries(entries);
}

export function makeDefaults(camera: PerspectiveCamera): RenderDefaults {
  return {
    camera_fov: camera.fov,
    camera_optic_blur: false,
    camera_focaldistance: Math.round(camera.position.length()),
    camera_lensradius: 0,
    ...structuredClone({ ...FILM_DEFAULTS, ...HDRI_DEFAULTS, ...DAYLIGHT_DEFAULTS }),
  };
}

export function readSettings(storage: Storage, defaults: RenderDefaults, plate: RenderMesh): RenderSettings {
  const fresh: RenderSettings = {
    ...defaults,
    world_lighting: 'sun',
    hdri_id: '',
    enable_plate: true,
    plate_material_props: buildMaterialProps(plate.material, undefined, makeUuid()),
    lights: [],
  };
  return { ...fresh, ...Object.fromEntries(STORED_KEYS.map((key) => [key, storage.get(key, fresh[key])])) };
}

export const FINAL_SIZES = ['320x240', '640x480', '800x600', '1024x768', '1280x960', '1600x1200'];

type FinalSize = Pick<RenderPanelProps, 'final_size' | 'final_width' | 'final_height'>;

export function readFinalSize(final_size: string): FinalSize {
  const [final_width, final_height] = final_size.split('x').map(Number);
  return { final_size, final_width, final_height };
}

/** The first size that is higher than four fifths of the view, in device pixels. */
export function chooseFinalSize(viewHeight: number): FinalSize {
  const sizes = FINAL_SIZES.map(readFinalSize);
  return sizes.find(({ final_height }) => viewHeight * 0.8 < final_height) ?? sizes[sizes.length - 1];
}

/** The largest rectangle of the final picture's shape in the middle of the preview. */
export function fitCrop(props: RenderPanelProps): Pick<RenderPanelProps, 'crop' | 'crop_aspect'> {
  const { preview_css_width, preview_css_height, final_width, final_height } = props;
  const scale = Math.min(preview_css_width / final_width, preview_css_height / final_height);
  const [width, height] = [final_width * scale, final_height * scale];
  const crop = {
    unit: 'px' as const,
    x: (preview_css_width - width) / 2,
    y: (preview_css_height - height) / 2,
    width,
    height,
  };
  return { crop, crop_aspect: final_width / final_height };
}
