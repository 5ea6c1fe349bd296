import type { BufferGeometry, Mesh, PerspectiveCamera, Texture } from 'three';
import type { KernelMaterial } from '../../kernel/materials/contracts';
import type { ViewCamera } from '../../kernel/scene/viewCamera';
import type { RendererError, RendererState } from '../../libs/backendRenderer/contracts';
import type { Emitter } from './emitter';
import type { HdriCatalogue } from './hdriCatalogue';
import type { ProfilesStorage } from './profilesStorage';

/** Channels from 0 to 1. */
export interface Rgb {
  r: number;
  g: number;
  b: number;
}

export interface Point {
  x: number;
  y: number;
  z: number;
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export type CarPaintPreset = Record<'kd' | `ks${1 | 2 | 3}`, Rgb> & Record<`${'r' | 'm'}${1 | 2 | 3}`, number>;

/** What follows from the scene's own material, or is the same for all. */
export interface MaterialDefaults {
  color: Rgb;
  /** The opacity: 1 is opaque. */
  transparency: number;
  glossy_settings: { ks: Rgb; uroughness: number; vroughness: number; ka: number; d: number; multibounce: boolean };
  glass_ior: number;
  glass_enable_cauchyc: boolean;
  glass_cauchyc: number;
  emission_color: Rgb;
  emission_gain: number;
  emission_theta: number;
  shadow_catcher: boolean;
  wireframe_supported: boolean;
  wireframe_enable: boolean;
  wireframe_color: Rgb;
  wireframe_width: number;
}

export interface RenderMaterialProps extends MaterialDefaults {
  uuid: string;
  type: 'matte' | 'glossy' | 'metal' | 'glass' | 'carpaint' | 'mirror';
  metal_type: 'aluminium' | 'silver' | 'copper' | 'gold' | 'amorphous carbon';
  carpaint_preset: string;
  carpaint_settings: CarPaintPreset;
  carpaint_presets: Readonly<Record<string, CarPaintPreset>>;
  emission_enable: boolean;
  defaults: MaterialDefaults;
}

export const TEXTURE_SLOTS = ['map', 'normalMap', 'bumpMap'] as const;
export type TexturedMaterial = KernelMaterial & Partial<Record<(typeof TEXTURE_SLOTS)[number], Texture | null>>;
/** Its world matrix is in the renderer's space, where Z is up. */
export type RenderMesh = Mesh<BufferGeometry, TexturedMaterial>;

export interface RenderMeshEntry {
  mesh: RenderMesh;
  /** The scene object's material slot that the mesh shows. */
  slot: number;
  material_uuid: string;
  materialProps: RenderMaterialProps;
}

export interface RenderObjectEntry {
  uuid: string;
  baking_width: number;
  baking_height: number;
  /** One for each render group. */
  meshes: RenderMeshEntry[];
}

interface LightValues {
  color: Rgb;
  gain: number;
  sphere_radius: number;
  spot_coneangle: number;
  spot_conedeltaangle: number;
}

/** Places are in the editor's coordinates. */
export interface RenderLightEntry extends LightValues {
  uuid: string;
  name: string;
  type: 'point' | 'sphere' | 'spot';
  position: Point;
  spot_target: Point;
  defaults: LightValues;
}

export interface CameraSettings {
  camera_fov: number;
  camera_optic_blur: boolean;
  camera_focaldistance: number;
  camera_lensradius: number;
}

/** These change the picture without new samples. */
export interface FilmSettings {
  brightness: number;
  gamma_correction: number;
  vignetting: number;
  transparent_background: 'original' | 'transparent' | 'color';
  background_color: Rgb;
  use_gpu: boolean;
}

export interface DaylightSettings {
  sun_altitude: number;
  sun_azimuth: number;
  sun_turbidity: number;
  sky_turbidity: number;
  sun_gain: number;
  sun_ground_enable: boolean;
  sun_ground_color: Rgb;
}

export interface HdriSettings {
  hdri_rotation: number;
  hdri_gamma_correction: number;
  hdri_gain: number;
  hdri_upper_hemisphere_only: boolean;
}

export interface WorldLighting extends DaylightSettings, HdriSettings {
  world_lighting: 'sun' | 'hdri' | 'none';
  /** An installed name such as "sunset_4k"; empty when none is chosen. */
  hdri_id: string;
}

export type RenderDefaults = CameraSettings & FilmSettings & DaylightSettings & HdriSettings;

/** What is kept between the openings of the tool. */
export interface RenderSettings extends CameraSettings, FilmSettings, WorldLighting {
  enable_plate: boolean;
  plate_material_props: RenderMaterialProps;
  lights: RenderLightEntry[];
}

export type RenderProgressState = 'idle' | 'rendering' | 'denoising' | 'denoised' | 'done';
export type RenderMode = 'render' | 'baking';

export interface ElementReference {
  current: HTMLDivElement | null;
}

export interface RenderCommands {
  onChange(change: Partial<RenderPanelProps>): void;
  start_final(): void;
  discard_final(): void;
  denoise(): void;
  render_more(): void;
  try_again(): void;
  save_image(): void;
}

/** All settings and all state of the open tool: the panel shows it, the scene text is written from it. */
export interface RenderPanelProps extends RenderSettings, RenderCommands {
  defaults: RenderDefaults;
  profilesStorage: ProfilesStorage;
  hdriDataSource: HdriCatalogue;
  state: RendererState;
  state2: RenderProgressState;
  state3: 'preview' | 'final';
  state4: RenderMode;
  initialized: boolean;
  startupProgress: number;
  startupFailed: boolean;
  /** The widest atlas that can be baked, while the chosen sizes ask for more. */
  exceededAtlasWidth: number | null;
  /** The open tab; "rendering" is that of the picture. */
  ui_state: 'rendering' | 'materials' | 'lights' | 'camera';
  /** Whose material the materials tab edits: the selection's or the plate's. */
  ui_state2: 'materials' | 'plate';
  renderer_error: RendererError | null;
  renderer_exception: string | null;
  camera: PerspectiveCamera;
  preview_placeholder: ElementReference;
  preview_canvas_container: ElementReference;
  finalRenderCanvasContainer: ElementReference;
  finalRenderContainer: HTMLElement;
  progress: Emitter<{ progress: number }>;
  /** Over the preview, in CSS pixels from its top left corner. */
  crop: Rectangle & { unit: 'px' };
  crop_aspect: number;
  preview_width: number;
  preview_height: number;
  preview_css_width: number;
  preview_css_height: number;
  final_size: string;
  final_width: number;
  final_height: number;
  objects: RenderObjectEntry[];
  plate: RenderMesh;
  selected_objects: readonly string[];
}

export interface RenderSceneInput
  extends RenderSettings,
    Pick<RenderPanelProps, 'objects' | 'plate' | 'preview_width' | 'preview_height'> {
  camera: ViewCamera;
  /** The part of the preview to render, in shares from its bottom left corner. */
  screenwindow: Rectangle;
}

export interface RenderFilmInput extends FilmSettings, Pick<RenderPanelProps, 'state4'> {
  film_width: number;
  film_height: number;
  /** The noise at which the render is done. */
  halt: number;
  /** The workspace's size, by which the lamps are as bright in a small scene as in a large one. */
  grid_size: number;
}
