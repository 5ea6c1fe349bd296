import type { Triple } from './properties';

export interface CameraDescription {
  origin: Triple;
  target: Triple;
  up: Triple;
  /** In radians, from -1 to 1 of the screen window. */
  fieldOfView: number;
  lensRadius: number;
  focalDistance: number;
  /** Left, right, bottom, top; the film's own shape when missing. */
  screenWindow: number[] | undefined;
}

export interface MapLightDescription {
  file: string;
  /** Turns the map into the scene; column by column. */
  matrix: number[];
  gamma: number;
  gain: Triple;
  isUpperHalfOnly: boolean;
}

export interface SunDescription {
  direction: Triple;
  turbidity: number;
  gain: Triple;
}

export interface SkyDescription extends SunDescription {
  ground: Triple | undefined;
}

export interface LampDescription {
  position: Triple;
  gain: Triple;
  /** 0 for a point or a spot. */
  radius: number;
  /** The cosines of the angles from the axis up to which the light is full, and from which it is dark. */
  spot: { target: Triple; fullCosine: number; darkCosine: number } | undefined;
}

interface PaintLobe {
  color: Triple;
  reflectance: number;
  roughness: number;
}

export type MetalName = 'silver' | 'aluminium' | 'copper' | 'gold' | 'amorphous carbon';

export interface TextureUse {
  file: string;
  /** How often it fits into 0 to 1 of s and of t. */
  repeat: readonly number[];
}

/** All colours are linear. */
export interface MaterialDescription {
  type: 'matte' | 'glossy2' | 'metal2' | 'glass' | 'carpaint' | 'mirror';
  color: Triple;
  colorMap: TextureUse | undefined;
  wireframe: { width: number; color: Triple } | undefined;
  coat: { color: Triple; roughnessU: number; roughnessV: number; absorption: number; multibounce: boolean };
  metal: MetalName;
  ior: number;
  /** In square micrometres; 0 without dispersion. */
  cauchy: number;
  paintLobes: PaintLobe[];
  normalMap: TextureUse | undefined;
  bumpMap: TextureUse | undefined;
  opacity: number;
  catchesShadows: boolean;
  emission: Triple;
  /** Of the widest angle from the normal at which the emission lights others. */
  emissionCosine: number;
}

export interface Placement {
  file: string;
  matrix: number[];
}

/** A scene with every name looked up. */
export interface SceneDescription {
  camera: CameraDescription;
  map: MapLightDescription | undefined;
  sun: SunDescription | undefined;
  sky: SkyDescription | undefined;
  lamps: LampDescription[];
  objects: Placement[];
  /** One for each object. */
  materials: MaterialDescription[];
}
