import type { Dimension, SceneObject, UndoRedoGeometryPackage } from '../../kernel/geometry/contracts';
import type { PackedDimension } from './capturedValues';

/** The kernel's ways of turning what an object is made of into data that can be kept. */
export interface ObjectSnapshots {
  packGeometry(object: SceneObject): UndoRedoGeometryPackage;
  packDimensions(object: SceneObject): readonly unknown[];
  packDimension(dimension: Dimension): PackedDimension;
}

const kernelTools = (name: string): ObjectSnapshots => Reflect.get(globalThis.THREEkv, name);

export const objectSnapshots: ObjectSnapshots = {
  packGeometry: (object) => kernelTools('GeometryUtils').packGeometry(object),
  packDimensions: (object) => kernelTools('DimensionUtils').packDimensions(object),
  packDimension: (dimension) => kernelTools('DimensionUtils').packDimension(dimension),
};
