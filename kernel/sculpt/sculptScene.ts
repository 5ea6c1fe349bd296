import { MathUtils } from 'three';
import { THREEkv } from '../base/namespace';
import type { Ids, Mesh } from '../geometry/contracts';
import type { View, Viewport } from '../scene/viewport';
import { BrushManager } from './brushManager';
import type { BrushVisuals } from './brushVisuals';
import { Picking } from './picking';

/** In pixels. */
const MOTION_THRESHOLD = 5;
/** In pixels: on its very border a point may count for the neighbouring view. */
const VIEW_MARGIN = 0.5;

/** Gathers the changes of one stroke. */
interface SculptGesture {
  movedVertices(vertices: Ids, before: Float64Array, after: Float64Array, subActionId: string): unknown;
  rememberVerticesColors(
    vertices: Ids,
    oldColors: Float64Array,
    oldMaterials: Float64Array,
    oldRgbMap: null,
    colors: Float64Array,
    materials: Float64Array,
    rgbMap: null,
  ): unknown;
  gestureCompleted(): void;
}

/** The steps that can be undone while the tool is open. */
export interface SculptHistory {
  beginGestureStroke(mesh: Mesh): SculptGesture;
  /** Copies the whole mesh; the answer records the step from there to how it is then. */
  beginGeometryReplacement(mesh: Mesh): () => void;
}

/** What the brushes work in: the meshes, the pointer in its view, the pickings and the record of the stroke. */
export class SculptScene {
  _mesh: Mesh | undefined;
  _meshes: Mesh[] = [];
  readonly _picking: Picking = new Picking(this);
  readonly _pickingSym: Picking = new Picking(this, true);
  readonly _sculpt: BrushManager = new BrushManager(this);
  /** The one under the pointer; during a stroke, the one in which it began. */
  _view: View;
  /** In pixels of the whole drawing area. */
  _mouseX = 0;
  _mouseY = 0;
  _pixelRatio = 1;
  _currentToolGesture: SculptGesture | undefined;

  constructor(
    readonly _viewport: Viewport,
    readonly _visuals: BrushVisuals,
    public _toolStrokesHistory: SculptHistory | undefined,
  ) {
    this._view = _viewport.activeView;
  }

  getMesh = (): Mesh | undefined => this._mesh;
  getPixelRatio = (): number => this._pixelRatio;
  getMotionTreshold = (): number => MOTION_THRESHOLD;

  addMesh(mesh: Mesh): void {
    this._meshes.push(mesh);
    this.setMesh(mesh);
  }

  setMesh(mesh: Mesh | undefined): void {
    this._mesh = mesh;
  }

  /** The mesh to stroke. */
  setOrUnsetMesh(mesh: Mesh | undefined): Mesh | undefined {
    if (mesh) this.setMesh(mesh);
    return mesh;
  }

  clear(): void {
    this._meshes = [];
    this._mesh = undefined;
    this._currentToolGesture = undefined;
    for (const picking of [this._picking, this._pickingSym]) picking.intersectionMouseMeshes();
    this._visuals.visible = false;
  }

  replaceStrokesHistory(history: SculptHistory): void {
    this._toolStrokesHistory = history;
  }

  detachStrokesHistory(): void {
    this._toolStrokesHistory = undefined;
  }

  getCurrentUndoGesture(): SculptGesture | undefined {
    if (this._mesh) this._currentToolGesture ??= this._toolStrokesHistory?.beginGestureStroke(this._mesh);
    return this._currentToolGesture;
  }

  /** Looks again what lies under the pointer, and shows the brush there. */
  updateSelectionVisuals(): void {
    this._sculpt.getCurrentTool().preUpdate();
    this.showBrush();
  }

  protected showBrush(): void {
    const mirrored = this._sculpt.getSymmetry() ? this._pickingSym : undefined;
    this._visuals.displaySelectionCircle(this._view.camera, this._picking, mirrored);
  }

  /** The pointer may be in any view. */
  protected pointAt(x: number, y: number): void {
    const { views, activeView } = this._viewport;
    this._view = views[this._viewport.getVieportIndexFromMouseClick(x, y)] ?? activeView;
    this._mouseX = x;
    this._mouseY = y;
  }

  /** The pointer stays within its view. */
  protected dragTo(x: number, y: number): void {
    const { left, top, width, height } = this._view;
    const within = (value: number, from: number, share: number, size: number) =>
      MathUtils.clamp(value, from * size + VIEW_MARGIN, (from + share) * size - VIEW_MARGIN);
    this._mouseX = within(x, left, width, this._viewport.width);
    this._mouseY = within(y, top, height, this._viewport.height);
  }
}

declare module '../base/namespace' {
  interface KernelMembers {
    SculptScene: typeof SculptScene;
  }
}

THREEkv.SculptScene = SculptScene;
