import type { PlainPoint, PolygonPositions } from '../../kernel/geometry/contracts';
import type { UndoRedoGeometryPackage } from '../../kernel/geometry/packages/contracts';
import type { UserMediaIds } from '../../kernel/materials/userMediaPlaces';
import type { PartFlags } from '../../kernel/scene/partTree';
import type { LightState } from '../materials/lightSource';
import type { SnapSettings } from '../measure/snap/snapOrigin';

/** A matrix as sixteen numbers, in the library's order. */
export interface MatrixContainer {
  matrix: number[];
}

/** The region selection of one object. */
export interface RegionSelectionIds {
  parts?: readonly number[];
  vertices?: readonly number[];
  polygons?: readonly number[];
  materials?: readonly number[];
  faces?: readonly number[];
  edges?: readonly number[];
  arcs?: readonly number[];
  splines?: readonly number[];
}

/** A dimension as fourteen values, its uuid first. */
export type PackedDimension = readonly unknown[];

export interface DimensionEntry {
  dimensionId: string;
  dimensionName: string;
  package?: PackedDimension;
}

/** The materials of a mesh, or the colour and the opacity of a profile. */
export interface MaterialValues {
  materialMaps?: Uint8Array;
  userMediaIds?: UserMediaIds;
  materialColors?: Float32Array;
  materialParameters?: Float32Array;
  light?: LightState;
  /** Six hexadecimal digits. */
  globalColor?: string;
  opacity?: number;
}

/** Everything that brings an object back. */
export interface ObjectState extends MaterialValues {
  name: string;
  matrix: MatrixContainer;
  visible: boolean;
  geometry: UndoRedoGeometryPackage;
  groupMode: boolean;
  dimensionsData: readonly unknown[];
  partFlags: PartFlags;
}

/** What a change holds; each kind fills its own fields. */
export interface AtomValues extends Omit<Partial<ObjectState>, 'matrix'> {
  objectVersionId?: number;
  geometryVersionId?: number;
  /** Sixteen numbers in a transformation, a container in an object's state. */
  matrix?: number[] | MatrixContainer;
  vBuffer?: Float64Array;
  transformedPolygons?: PolygonPositions;
  lock?: boolean;
  /** Whether the object was locked when it was hidden or shown. */
  locked?: boolean;
  skipSnap?: boolean | string;
  objects?: string[];
  namesMap?: Record<string, string>;
  selectionIds?: RegionSelectionIds | null;
  workspaceSize?: number;
  textureColors?: number[];
  dimensionPackage?: PackedDimension;
  dimensionPackages?: Record<string, DimensionEntry>;
  toolSettings?: SnapSettings;
}

/** Values that have moved to the browser's database. */
export interface OffloadedValues {
  offloaded: true;
  dataReference: string;
}

/** A transformation as a gizmo or panel made it, in this order. */
export type TransformationParameters = readonly [
  transformationType: string,
  selectionMode: string,
  delta: PlainPoint,
  manualGizmo: unknown,
  manualDirection: unknown,
  size: PlainPoint,
  origin: PlainPoint,
  offset: PlainPoint,
  pivot: PlainPoint,
  direction: unknown,
  symmetry: unknown,
  proportion: unknown,
  localTransformation: unknown,
  individualTransformation: unknown,
  xAxis: PlainPoint,
  yAxis: PlainPoint,
  zAxis: PlainPoint,
];
