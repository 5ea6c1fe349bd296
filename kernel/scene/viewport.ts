import type { ViewCamera } from './viewCamera';

/** One view: its rectangle as fractions of the drawing area, measured from the top left corner. */
export interface View {
  left: number;
  top: number;
  width: number;
  height: number;
  camera: ViewCamera;
  active: boolean;
}

/** The one to four views that share the canvas. */
export interface Viewport {
  amount: number;
  views: View[];
  /** Size of the whole drawing area, in pixels of the drawing buffer. */
  width: number;
  height: number;
  activeView: View;
  highlightedView: number;
  workspaceSize: number;
  setSize(width: number, height: number): void;
  setWorkspaceSize(size: number): void;
  setAmount(amount: number): void;
  populateFromAmount(): void;
  updateCameras(): void;
  setActiveView(x: number, y: number): true;
  setActiveViewIndex(index: number): void;
  /** Without a point, the camera of the active view. */
  getActiveCamera(x?: number, y?: number): ViewCamera;
  getVieportIndexFromMouseClick(x: number, y: number): number;
  /** The point stretched from the view under it to the whole area. */
  calculateOffset(x: number, y: number): { x: number; y: number };
  clampWithActiveView(point: { x: number; y: number }): { x: number; y: number };
  setTopDivider(fraction: number): void;
  setSideDividers(left: number, middle: number, right: number): void;
  highlightView(index: number): void;
}
