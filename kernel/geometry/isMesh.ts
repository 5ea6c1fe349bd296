/*
 * Narrows a scene object to a mesh by asking its geometry.
 */
import type { Mesh, SceneObject } from './contracts';

export const isMesh = (object: SceneObject): object is Mesh => object.geometry.isMesh();
