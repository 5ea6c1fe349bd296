import type { Vector3 } from 'three';

/** Screen colours are raised to this to become light. */
export const SCREEN_GAMMA = 2.2;

export const luminance = (red: number, green: number, blue: number) => 0.2126 * red + 0.7152 * green + 0.0722 * blue;
export const luminanceOf = (color: Vector3) => luminance(color.x, color.y, color.z);
export const strongestOf = (color: Vector3) => Math.max(color.x, color.y, color.z);
