import { Camera, MathUtils, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three';

/** What dragging in a view does. */
export type CameraDragMode = 'Rotate' | 'Pan' | 'Zoom' | 'Focus' | 'Lock';

/** Half the height that an unzoomed parallel view shows, per millimetre of workspace: what perspective shows after a reset. */
const HALF_HEIGHT_PER_SIZE = Math.sqrt(3) * Math.tan(MathUtils.degToRad(17.5));
const DISTANCE_PER_SIZE = Math.sqrt(3);

interface ViewCameraPlanes {
  /** Near plane in perspective. */
  near: number;
  /** Far plane in perspective. */
  far: number;
  orthographicNear: number;
  orthographicFar: number;
}

/** The camera of one view, with a perspective and a parallel projection. */
export class ViewCamera extends Camera {
  readonly cameraP: PerspectiveCamera;
  readonly cameraO: OrthographicCamera;
  /** The point the camera aims at; whoever changes it aims the camera at it again. */
  readonly _lookAt = new Vector3();
  _mode: CameraDragMode = 'Rotate';
  /** Edge of the workspace cube. */
  _workspaceSize = 700;
  /** Index of the view. */
  _ID = 0;
  inPerspectiveMode = true;
  inOrthographicMode = false;
  isPerspectiveCamera = true;
  isOrthographicCamera = false;
  /** 1 is unzoomed. */
  zoom = 1;
  fov: number;
  /** No part of a wider picture is drawn alone. */
  view = null;
  near = 1;
  far = 1;
  readonly #planes: ViewCameraPlanes;

  constructor(width: number, height: number, fov: number, planes: ViewCameraPlanes) {
    super();
    this.#planes = planes;
    this.fov = fov;
    this.cameraP = new PerspectiveCamera(fov, width / height, planes.near, planes.far);
    // The very same pose, and no copy: whoever holds the perspective camera sees it move.
    const { position, quaternion, rotation, up, matrixWorld, matrixWorldInverse } = this;
    for (const [name, value] of Object.entries({
      position,
      quaternion,
      rotation,
      up,
      matrixWorld,
      matrixWorldInverse,
    })) {
      Object.defineProperty(this.cameraP, name, { value });
    }
    this.cameraO = new OrthographicCamera(-1, 1, 1, -1, planes.orthographicNear, planes.orthographicFar);
    this.setSize(width, height);
    this.updateProjectionMatrix();
  }

  get aspect(): number {
    return this.cameraP.aspect;
  }

  /** Half extents of the unzoomed parallel picture, in world units. */
  get right(): number {
    return this.cameraO.right;
  }
  get left(): number {
    return this.cameraO.left;
  }
  get top(): number {
    return this.cameraO.top;
  }
  get bottom(): number {
    return this.cameraO.bottom;
  }

  getID(): number {
    return this._ID;
  }

  setSize(width: number, height: number): void {
    this.cameraP.aspect = width > 0 && height > 0 ? width / height : 1;
  }

  setFov(fov: number): void {
    this.fov = fov;
    this.updateProjectionMatrix();
  }

  setZoom(zoom: number): void {
    this.zoom = zoom;
    this.updateProjectionMatrix();
  }

  toPerspective(): void {
    this.#switchTo(true);
  }

  toOrthographic(): void {
    this.#switchTo(false);
  }

  /** Gives the parallel picture the size that things at the aim point have now. */
  normalizePositionAndZoom(): void {
    const distance = this.position.distanceTo(this._lookAt);
    if (distance > 0) this.zoom = (DISTANCE_PER_SIZE * this._workspaceSize) / distance;
  }

  /** How much larger things at the aim point are than perspective shows them from the same place. */
  get magnification(): number {
    if (this.inPerspectiveMode) return 1;
    return (this.zoom * this.position.distanceTo(this._lookAt)) / (DISTANCE_PER_SIZE * this._workspaceSize) || 1;
  }

  updateProjectionMatrix(): void {
    const { cameraP, cameraO } = this;
    const halfHeight = HALF_HEIGHT_PER_SIZE * this._workspaceSize;
    cameraO.top = halfHeight;
    cameraO.bottom = -halfHeight;
    cameraO.right = halfHeight * cameraP.aspect;
    cameraO.left = -cameraO.right;
    cameraO.zoom = this.zoom;
    cameraP.fov = this.fov;
    cameraP.zoom = this.zoom;
    const active = this.inPerspectiveMode ? cameraP : cameraO;
    active.updateProjectionMatrix();
    this.near = active.near;
    this.far = active.far;
    this.projectionMatrix.copy(active.projectionMatrix);
    this.projectionMatrixInverse.copy(active.projectionMatrixInverse);
  }

  /** An independent camera with the same picture, for a drawing area of that size. */
  makeExactCopy(width: number, height: number): ViewCamera {
    const copy = new ViewCamera(width, height, this.fov, this.#planes);
    copy.position.copy(this.position);
    copy.quaternion.copy(this.quaternion);
    copy._lookAt.copy(this._lookAt);
    copy._mode = this._mode;
    copy._workspaceSize = this._workspaceSize;
    copy._ID = this._ID;
    copy.zoom = this.zoom;
    copy.#switchTo(this.inPerspectiveMode);
    copy.updateMatrixWorld();
    return copy;
  }

  #switchTo(perspective: boolean): void {
    this.inPerspectiveMode = perspective;
    this.inOrthographicMode = !perspective;
    this.isPerspectiveCamera = perspective;
    this.isOrthographicCamera = !perspective;
    this.updateProjectionMatrix();
  }
}
