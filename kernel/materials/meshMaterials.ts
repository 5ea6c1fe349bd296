/*
 * Defines the mesh materials as thin classes over SurfaceMaterial. A shading model constant says
 * which program a material draws with, which uniforms it starts with and which textures it can
 * take; the constructors hand that constant and the caller's options to the base class. The
 * setters only pass a value on under its uniform or texture name, so each name must also stand in
 * the model. Loading the module puts the finished classes on THREEkv.
 */
import { Color, type Texture, Vector2 } from 'three';
import { THREEkv } from '../base/namespace';
import './shaders';
import { type MaterialOptions, type ShadingModel, SurfaceMaterial } from './surfaceMaterial';

declare module '../base/namespace' {
  interface KernelMembers {
    PhongMaterial: typeof PhongMaterial;
    LambertMaterial: typeof LambertMaterial;
    PhysicalMaterial: typeof PhysicalMaterial;
    ToonMaterial: typeof ToonMaterial;
    MatcapMaterial: typeof MatcapMaterial;
    MetalMaterial: typeof MetalMaterial;
  }
}

/**
 * Each material gets a Color of its own, so that changing one in place cannot reach the shared
 * default or the caller's object.
 */
const emissive = (options: MaterialOptions) => ({
  emissive: new Color(options.emissive ?? THREEkv.DEFAULT_EMISSIVE_COLOR),
});

/**
 * The ?? lets a given shininess of 0 stand; only null or undefined becomes 50.
 */
const specular = (options: MaterialOptions) => ({
  specular: new Color(options.specular ?? THREEkv.DEFAULT_SPECULAR_COLOR),
  shininess: options.shininess ?? 50,
});

/**
 * The caller's vector is cloned, so later changes to it do not move the relief of this material.
 */
const relief = (options: MaterialOptions) => ({
  bumpScale: options.bumpScale ?? 2,
  normalScale: options.normalScale?.clone() ?? new Vector2(1, 1),
});

/**
 * The option is called refractivity, but the program reads it as refractionRatio.
 */
const reflection = (options: MaterialOptions) => ({
  reflectivity: options.reflectivity ?? 0.2,
  refractionRatio: options.refractivity ?? 0.98,
});

/**
 * Holds plain numbers only, so spreading it into several materials shares nothing between them.
 */
const ENVIRONMENT = { envMapIntensity: 1, flipEnvMap: -1 };

const PHONG: ShadingModel = {
  library: ['phong'],
  // A function, so that the program is looked up on THREEkv when it is asked for and not while
  // this constant is made.
  shader: () => THREEkv.PhongShader,
  lit: true,
  uniforms: (options) => ({
    ...emissive(options),
    ...specular(options),
    ...relief(options),
    ...reflection(options),
    ...ENVIRONMENT,
  }),
  textures: ['map', 'bumpMap', 'normalMap', 'envMap'],
};

const LAMBERT: ShadingModel = {
  library: ['lambert'],
  shader: () => THREEkv.LambertShader,
  lit: true,
  // No specular and no relief values here, in step with the texture list below, which has neither
  // bumpMap nor normalMap.
  uniforms: (options) => ({ ...emissive(options), ...reflection(options), ...ENVIRONMENT }),
  textures: ['map', 'envMap'],
};

const PHYSICAL: ShadingModel = {
  library: ['physical'],
  shader: () => THREEkv.PhysicalShader,
  lit: true,
  uniforms: (options) => ({
    ...emissive(options),
    ...relief(options),
    ...reflection(options),
    roughness: options.roughness ?? 0.5,
    metalness: options.metalness ?? 0.5,
    // The renderer fills in its table for rough reflections.
    dfgLUT: null,
  }),
  textures: ['map', 'bumpMap', 'normalMap', 'roughnessMap'],
};

const TOON: ShadingModel = {
  library: ['toon', 'phong'],
  shader: () => THREEkv.ToonShader,
  lit: true,
  // The toon program is made from the phong sources, so it needs specular and shininess as well.
  uniforms: (options) => ({
    ...emissive(options),
    ...specular(options),
    ...relief(options),
    ...reflection(options),
  }),
  textures: ['map', 'bumpMap', 'normalMap'],
};

const MATCAP: ShadingModel = {
  library: ['matcap'],
  shader: () => THREEkv.MatcapShader,
  lit: false,
  // The options add nothing here: the colours of the ball picture already contain the light.
  uniforms: () => ({}),
  textures: ['matcap'],
};

/** A surface that lights fall on: it can glow and carry a picture. */
abstract class LitMaterial extends SurfaceMaterial {
  setEmissive(color: Color): void {
    this.setUniform('emissive', color);
  }
  setMap(texture: Texture | null): void {
    this.setTexture('map', texture);
  }
}

/** A lit surface that pictures can make look uneven. */
abstract class ReliefMaterial extends LitMaterial {
  setBumpMap(texture: Texture | null): void {
    this.setTexture('bumpMap', texture);
  }
  setNormalMap(texture: Texture | null): void {
    this.setTexture('normalMap', texture);
  }
}

export class PhongMaterial extends ReliefMaterial {
  constructor(options: MaterialOptions = {}) {
    super(PHONG, options);
  }
  setSpecular(color: Color): void {
    this.setUniform('specular', color);
  }
  setEnvMap(texture: Texture | null): void {
    this.setTexture('envMap', texture);
  }
}

/**
 * Extends LitMaterial directly and so has no setters for bump and normal maps, which its model
 * does not list.
 */
export class LambertMaterial extends LitMaterial {
  constructor(options: MaterialOptions = {}) {
    super(LAMBERT, options);
  }
  setEnvMap(texture: Texture | null): void {
    this.setTexture('envMap', texture);
  }
}

/**
 * Its model lists a roughnessMap in place of the envMap of the phong one, and the setters follow
 * that.
 */
export class PhysicalMaterial extends ReliefMaterial {
  constructor(options: MaterialOptions = {}) {
    super(PHYSICAL, options);
  }
  setRoughnessMap(texture: Texture | null): void {
    this.setTexture('roughnessMap', texture);
  }
}

export class ToonMaterial extends ReliefMaterial {
  constructor(options: MaterialOptions = {}) {
    super(TOON, options);
  }
  setSpecular(color: Color): void {
    this.setUniform('specular', color);
  }
}

/** Shaded by a picture of a lit ball alone. */
abstract class BallMaterial extends SurfaceMaterial {
  constructor(options: MaterialOptions = {}) {
    super(MATCAP, options);
  }
  setMatcap(texture: Texture | null): void {
    this.setTexture('matcap', texture);
  }
}

export class MatcapMaterial extends BallMaterial {
  readonly isMeshMatcapMaterial = true;
}

/**
 * Draws with the same model and constructor as MatcapMaterial; the class and this flag are all
 * that tell the two apart.
 */
export class MetalMaterial extends BallMaterial {
  readonly isMeshMetalMaterial = true;
}

// Runs on import, so code that reaches these classes through THREEkv needs this module loaded
// before it.
Object.assign(THREEkv, {
  PhongMaterial,
  LambertMaterial,
  PhysicalMaterial,
  ToonMaterial,
  MatcapMaterial,
  MetalMaterial,
});
