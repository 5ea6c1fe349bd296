/*
 * Adds copying, edge-line switching and colour formatting to the shared `MaterialUtils` object;
 * the functions exist there only once this module has been loaded.
 */
import type { Material, ShaderMaterial } from 'three';
import type { KernelMaterial } from './contracts';
import { MaterialUtils } from './materialUtils';

declare module './materialUtils' {
  interface MaterialUtilsMembers {
    /** Independent materials for another object. */
    createCopy<M extends Material | Material[]>(material: M): M;
    /** Shows (1) or hides (0) the edge lines. */
    updateWireframe(material: ShaderMaterial | KernelMaterial[], on: 0 | 1 | boolean): void;
    /** Six hexadecimal digits without "#"; the components run from 0 to 1. */
    RGB2HexString(red: number, green: number, blue: number): string;
  }
}

// An array yields a new array in the same order, so the material indices of render groups still
// fit.
MaterialUtils.createCopy = <M extends Material | Material[]>(material: M): M =>
  (Array.isArray(material) ? material.map((one) => one.clone()) : material.clone()) as M;

MaterialUtils.updateWireframe = (material, on) => {
  for (const one of Array.isArray(material) ? material : [material]) {
    // Materials without this uniform are passed over, but are still marked for an update below.
    if (one.uniforms.wireframe) one.uniforms.wireframe.value = on ? 1 : 0;
    one.needsUpdate = true;
  }
};

/**
 * Clamping first keeps each component within two digits: 1.2 gives 255, and 0.5 gives 127.5,
 * rounded to 128.
 */
const toByte = (component: number) => Math.round(Math.min(1, Math.max(0, component)) * 255);

// Small values need the padding: 5 must become "05". (1, 0.5, 0) gives "ff8000".
MaterialUtils.RGB2HexString = (red, green, blue) =>
  [red, green, blue].map((component) => toByte(component).toString(16).padStart(2, '0')).join('');
