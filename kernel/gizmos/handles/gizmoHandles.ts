/*
 * Marks the chosen handle of the active set, sizes the gizmo for a camera and hides the handles
 * that this camera looks along. A handle carries two flags: userData.visible holds what the
 * selection allows, visible what is shown now. updateGizmosVisibility first returns hidden handles
 * to the former, then hides anew, then refills the list of visible handles. Hidden handles are
 * remembered by their place among the active set's children. Sizes and view directions are
 * measured from _origin, so it has to be current before a camera is fitted.
 */
import { type Object3D, Vector3 } from 'three';
import { HiddenObject3D } from '../../geometry/hiddenObject3D';
import type { ViewCamera } from '../../scene/viewCamera';
import type { GizmoAxes } from '../gizmoFrame';
import { GizmoMarkers, type HelperSize } from '../markers/gizmoMarkers';
import type { GizmoHandle, HandleSet, TransformationMode } from './handleSet';
import { LocalAxes } from './localAxes';

/** Handles that hide together when the camera looks along their axis. */
const DIRECTIONS = {
  X: ['X', 'X+', 'X-', 'X+Z+', 'X+Z-', 'XZfree', 'X-Z+', 'X-Z-'],
  Y: ['Y', 'Y+', 'Y-'],
  Z: ['Z', 'Z+', 'Z-', 'X+Z+', 'X+Z-', 'XZfree', 'X-Z+', 'X-Z-'],
  'X+Z+ X+Z-': ['X+Z+', 'X+Z-', 'XZfree', 'X-Z+', 'X-Z-'],
} as const satisfies Record<string, readonly string[]>;

/** These are handled whatever the camera looks at. */
const ALWAYS_VISIBLE: readonly TransformationMode[] = ['rotate', 'twist', 'extrusion'];

const view = new Vector3();

/** Which handles the user can take, and how large they are in the picture. */
export abstract class GizmoHandles extends GizmoMarkers {
  /** The visible handles of the active set. */
  readonly _intersectables: Object3D[] = [];
  _activeTransformation: HandleSet | undefined;
  readonly _origin = new Vector3();
  readonly _gizmoAxisDirections: GizmoAxes = {
    _xAxis: new Vector3(1, 0, 0),
    _yAxis: new Vector3(0, 1, 0),
    _zAxis: new Vector3(0, 0, 1),
    _xpzpAxis: new Vector3(),
    _xpzmAxis: new Vector3(),
  };
  readonly _directionsMap = DIRECTIONS;
  /** Places of the handles hidden because the camera looks along their axis. */
  _temporarilyHidenGizmos: number[] = [];
  readonly _gizmoHolder = new HiddenObject3D();
  readonly _localAxes = new LocalAxes();
  /** Under the pointer, or being dragged. */
  _selectedGizmo: GizmoHandle | undefined;
  _highlightedGizmoUUID: string | undefined;
  _gizmoSize: HelperSize = 'medium';

  /**
   * Switching clears the marks of the whole set first, so the previous handle does not stay
   * yellow. Taking the same handle again skips that, and mark(true) also undoes an enlargement by
   * pointOut.
   */
  selectGizmo(handle: GizmoHandle): void {
    if (this._selectedGizmo !== handle) this.unhighlightGizmo();
    this._selectedGizmo = handle;
    this._highlightedGizmoUUID = handle.uuid;
    handle.mark(true);
  }

  /**
   * Without a selected handle this returns early, so a handle that was merely pointed out keeps
   * its highlight.
   */
  unselectGizmos(): void {
    if (!this._selectedGizmo) return;
    this._selectedGizmo = undefined;
    this.unhighlightGizmo();
  }

  unhighlightGizmo(): void {
    for (const handle of this._activeTransformation?.children ?? []) handle.mark(false);
    this._highlightedGizmoUUID = undefined;
  }

  updateIntersectablesArray(): void {
    if (!this._activeTransformation) return;
    this._intersectables.length = 0;
    for (const handle of this._activeTransformation.children) if (handle.visible) this._intersectables.push(handle);
  }

  setGizmoSize(size: HelperSize): void {
    this._gizmoSize = size;
  }

  scaleGizmo(camera = this._viewport.getActiveCamera()): void {
    this.#scaleToCamera(this._gizmoHolder, camera);
  }

  scaleLocalAxes(camera = this._viewport.getActiveCamera()): void {
    this.#scaleToCamera(this._localAxes, camera);
  }

  /** As the user of that view needs them: each of several views shows its own. */
  fitHandlesTo(camera: ViewCamera): void {
    this.scaleGizmo(camera);
    this.scaleLocalAxes(camera);
    this.updateGizmosVisibility(camera);
  }

  /** Hides the handles whose axis the camera looks along: they could only be dragged wildly. */
  updateGizmosVisibility(camera = this._viewport.getActiveCamera()): void {
    const set = this._activeTransformation;
    if (set && !ALWAYS_VISIBLE.includes(set._name)) {
      const { _xAxis, _yAxis, _zAxis, _xpzpAxis, _xpzmAxis } = this._gizmoAxisDirections;
      view.subVectors(camera.position, this._origin);
      // The view is not normalised, so the limit grows with distance: 50 at a distance of 500, at
      // least 1 and at most 250. A camera at (500, 20, 30) from the origin has a limit of about
      // 50.1; its y and z parts lie below it, so it looks along X.
      const threshold = Math.max(1, Math.min(250, view.length() / 10));
      const isAcross = (axis: Vector3) => Math.abs(view.dot(axis)) < threshold;
      // This must precede the hiding, which empties the list of places and skips handles that are
      // already invisible; otherwise those hidden last time would be forgotten and stay hidden.
      this.restoreTemporarilyHidenGizmoVisibility();
      if (isAcross(_yAxis) && isAcross(_zAxis)) this.temporarilyHideGizmoByAxis('X');
      else if (isAcross(_xAxis) && isAcross(_zAxis)) this.temporarilyHideGizmoByAxis('Y');
      else if (isAcross(_xAxis) && isAcross(_yAxis)) this.temporarilyHideGizmoByAxis('Z');
      else if (isAcross(_yAxis) && (isAcross(_xpzpAxis) || isAcross(_xpzmAxis))) {
        this.temporarilyHideGizmoByAxis('X+Z+ X+Z-');
      }
    }
    this.updateIntersectablesArray();
  }

  temporarilyHideGizmoByAxis(key: keyof typeof DIRECTIONS): void {
    const codes: readonly string[] = DIRECTIONS[key];
    this._temporarilyHidenGizmos.length = 0;
    for (const [index, handle] of (this._activeTransformation?.children ?? []).entries()) {
      // A handle that the selection does not offer is skipped, so the list holds just what was
      // hidden here.
      if (!handle.visible || !codes.includes(handle.userData.direction)) continue;
      handle.visible = false;
      this._temporarilyHidenGizmos.push(index);
    }
  }

  restoreTemporarilyHidenGizmoVisibility(): void {
    const handles = this._activeTransformation?.children ?? [];
    // The selection may have lost the handle's axis meanwhile.
    for (const index of this._temporarilyHidenGizmos) handles[index]?.offer(handles[index].userData.visible);
    this._temporarilyHidenGizmos.length = 0;
  }

  /** Points out the handle that a tutorial asks for. */
  highlightGizmoByDirection(direction: string): void {
    for (const handle of this._activeTransformation?.children ?? []) {
      const isAsked = handle.direction === direction;
      // Handles at both ends can share a direction. Then both are enlarged, and the uuid kept is
      // that of the later one.
      if (isAsked) handle.pointOut();
      else handle.mark(false);
      if (isAsked) this._highlightedGizmoUUID = handle.uuid;
    }
  }

  #scaleToCamera(node: Object3D, camera: ViewCamera): void {
    const workspace = camera._workspaceSize;
    const cap = workspace / 80 + 3;
    // With a workspace of 700 the cap is 11.75. A perspective camera 1100 away gives 5, and from
    // 2585 on the cap holds. Without perspective the zoom decides: 5 at zoom 1, 1.25 at zoom 2, at
    // most 47.
    const scale = camera.inPerspectiveMode
      ? Math.min(camera.position.distanceTo(this._origin) / 220, cap)
      : Math.min(((workspace / 700) * 400) / (camera.zoom ** 2 * 80), 4 * cap);
    const size = scale * ({ small: 0.5, medium: 1 }[this._gizmoSize] ?? 1.5);
    // A negative y scale mirrors the node; its sign is carried over so that resizing does not flip
    // it back.
    node.scale.set(size, node.scale.y < 0 ? -size : size, size);
    // Picking reads world matrices, so they are brought up to date here instead of at the next
    // render.
    node.updateMatrixWorld();
  }
}
