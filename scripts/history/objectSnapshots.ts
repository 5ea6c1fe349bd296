/*
 * Hands the work of turning geometry and dimensions into data, and back, to the kernel, behind
 * functions with types of their own. Rebuilding a geometry gives a promise; the dimension calls
 * finish before they return.
 */
import type {
  Dimension,
  Geometry,
  ProfileGeometry,
  SceneObject,
  UndoRedoGeometryPackage,
  Units,
} from '../../kernel/geometry/contracts';
import type { PackedDimension } from './capturedValues';

/** The kernel's ways of turning what an object is made of into data, and back. */
interface KernelPackers {
  GeometryUtils: {
    extractGeometryDataForUndoRedo(object: SceneObject): UndoRedoGeometryPackage;
    rebuildFromExtractedGeometryDataForUndoRedo(data: UndoRedoGeometryPackage): Promise<Geometry | ProfileGeometry>;
  };
  DimensionUtils: {
    extractDimensionsData(object: SceneObject): readonly unknown[];
    rebuildDimensionsFromExtractedData(object: SceneObject, units: Units, data: readonly unknown[]): void;
    packDimension(dimension: Dimension): PackedDimension;
    unpackDimension(data: PackedDimension, object: SceneObject, units: Units): Dimension;
  };
}

/**
 * Reads the global at each call, so the kernel has to be there when a function is used, not yet
 * when this module loads. The cast goes through unknown, so the compiler does not compare
 * KernelPackers with the kernel: a change there has to be followed here by hand.
 */
const packers = () => globalThis.THREEkv as unknown as KernelPackers;

export const objectSnapshots = {
  packGeometry: (object: SceneObject) => packers().GeometryUtils.extractGeometryDataForUndoRedo(object),
  rebuildGeometry: (data: UndoRedoGeometryPackage) =>
    packers().GeometryUtils.rebuildFromExtractedGeometryDataForUndoRedo(data),
  packDimensions: (object: SceneObject) => packers().DimensionUtils.extractDimensionsData(object),
  rebuildDimensions: (object: SceneObject, units: Units, data: readonly unknown[]) =>
    packers().DimensionUtils.rebuildDimensionsFromExtractedData(object, units, data),
  packDimension: (dimension: Dimension) => packers().DimensionUtils.packDimension(dimension),
  unpackDimension: (data: PackedDimension, object: SceneObject, units: Units) =>
    packers().DimensionUtils.unpackDimension(data, object, units),
};
