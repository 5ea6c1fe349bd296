import type { Box3, Mesh, Object3D, Vector3 } from 'three';
import type { PlaneName } from './planes';
import type { ViewCamera } from './viewCamera';

export type CartesianPlanes = Object3D & Record<PlaneName, Mesh & { planeName: PlaneName }>;

/** The workspace: a cube standing on the floor, shown by its floor and two walls. */
export interface GridXYZ3 extends Object3D {
  size: number;
  step: number;
  /** Half the size. */
  offset: number;
  viewports: number;
  readonly gridNames: readonly PlaneName[];
  readonly gridOffsets: Record<PlaneName, Vector3>;
  /** Invisible surfaces of the workspace's size. */
  readonly intersectionPlanes: CartesianPlanes;
  /** The same surfaces grown to cover the whole view. */
  readonly auxIntersectionPlanes: CartesianPlanes;
  readonly worldBoundingBox: Box3;
  /** True would mean a workspace that begins at the origin instead of standing around it. */
  setFromOrigin?: boolean;
  setGrid(size: number, step: number): void;
  updateToCamera(camera: ViewCamera, resize?: boolean): void;
  updateWorldBoundingBox(): void;
  getSize(): number;
  getStep(): number;
  getThemeMode(): string;
  getPlaneVisibility(plane: PlaneName): boolean;
  setPlaneVisibility(visible: boolean, plane: PlaneName): void;
  setGridVisibility(visible: boolean): void;
  isIntersectionPlane(object: Object3D): boolean;
}
