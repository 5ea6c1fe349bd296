/*
 * Keeps the materials of an object as three flat arrays of numbers in place of material objects.
 * Slot i begins at i times the stride of each array, and the constants give the places within a
 * slot. SlotNumbers hands out its arrays and takes new ones without copying, so a change to a
 * returned array is a change to the slots. Whoever changes the number of slots must set all three
 * arrays to match.
 */
import { THREEkv } from '../base/namespace';
import '../base/constants';

export const MAPS_PER_SLOT = 6;
/**
 * Three colours of three numbers: the slot's own at 0, emissive at 3, specular at 6. The specular
 * colour of slot 2 starts at 2 × 9 + 6 = 24.
 */
export const COLORS_PER_SLOT = 9;
export const PARAMETERS_PER_SLOT = 20;

/** Places of a slot's colours and parameters. */
export const EMISSIVE = 3;
export const SPECULAR = 6;
/**
 * The wireframeColor fills 12 to 14, which is why the thickness follows at 15.
 */
export const PARAMETER = {
  type: 0,
  opacity: 1,
  shininess: 2,
  roughness: 3,
  metalness: 4,
  bumpScale: 5,
  normalScaleX: 6,
  normalScaleY: 7,
  reflectivity: 8,
  refracts: 9,
  refractivity: 10,
  wireframe: 11,
  wireframeColor: 12,
  wireframeThickness: 15,
  smoothShading: 16,
  /** Set while the view alone decides whether a slot has edges, and not its user. */
  wireframeOfView: 17,
} as const;

export const hasEmissive = (type: number) => type !== 4 && type !== 5;
export const hasSpecular = (type: number) => type === 0 || type === 3;

function defaultParameters(): Float32Array {
  const parameters = new Float32Array(PARAMETERS_PER_SLOT);
  // Fills places 0 to 10 in the order of PARAMETER, from type to refractivity: place 2 is the
  // shininess of 50, place 10 the refractivity of 0.98.
  parameters.set([0, 1, 50, 0.5, 0.5, 2, 1, 1, 0.5, 0, 0.98]);
  parameters[PARAMETER.wireframe] = THREEkv.RENDERING_MODE === 'mesh' ? 0 : 1;
  // Marks the edges as the view's choice, so leaveEdgesToView may change them when the mode does.
  parameters[PARAMETER.wireframeOfView] = 1;
  THREEkv.WIREFRAME_COLOR.toArray(parameters, PARAMETER.wireframeColor);
  parameters[PARAMETER.wireframeThickness] = THREEkv.WIREFRAME_THICKNESS;
  return parameters;
}

function defaultColors(): Float32Array {
  const colors = new Float32Array(COLORS_PER_SLOT);
  THREEkv.DEFAULT_COLOR.toArray(colors, 0);
  THREEkv.DEFAULT_EMISSIVE_COLOR.toArray(colors, EMISSIVE);
  THREEkv.DEFAULT_SPECULAR_COLOR.toArray(colors, SPECULAR);
  return colors;
}

/** Materials as plain numbers: one slot to begin with, in the colours of a new object. */
export class SlotNumbers {
  _materialMaps: Uint8Array = new Uint8Array(MAPS_PER_SLOT);
  _materialColors: Float32Array = defaultColors();
  _materialParameters: Float32Array = defaultParameters();

  getMaterialCount(): number {
    // Counts by the maps alone: 18 of them make 3 slots.
    return this._materialMaps.length / MAPS_PER_SLOT;
  }
  getMaterialMaps(): Uint8Array {
    return this._materialMaps;
  }
  setMaterialMaps(maps: Uint8Array): void {
    this._materialMaps = maps;
  }
  getMaterialColors(): Float32Array {
    return this._materialColors;
  }
  setMaterialColors(colors: Float32Array): void {
    this._materialColors = colors;
  }
  getMaterialParameters(): Float32Array {
    return this._materialParameters;
  }
  setMaterialParameters(parameters: Float32Array): void {
    this._materialParameters = parameters;
  }
}
