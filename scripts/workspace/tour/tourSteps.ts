import type { TourScene } from './tourStage';

export interface TourStep extends TourScene {
  /** A shape stands in the scene and is selected. */
  needsShape?: boolean;
  tool?: readonly [type: 'Transformation' | 'Primitives' | 'Rendering', id: string];
  /** In milliseconds: by then, the panels have opened. */
  wait: number;
  /** A list that is held open meanwhile. */
  opens?: string;
  /** What is given up on leaving. */
  ends?: 'tool' | 'selection';
}

const POPUP = '#tour-step-popup .modal-content';
const SIDEBAR = '#left-sidebar';
const OBJECTS = '.second-view-grid-page';
const MOVE = '[data-group-id="transformationMove"]';
const SHAPES = '[data-alias-group-id="3D Shapes"]';
const LOOK = '.scene-option-bar.object-color-opacity';

const FROM_SIDEBAR = {
  from: [SIDEBAR, 'topCenterRight'],
  to: [POPUP, 'topCenterLeft'],
  bend: [0.5, 0, 0.5, 1],
} as const;

/** The steps of the tour in their order, by the last part of their texts' keys. */
export const TOUR_STEPS = {
  toolPanel: {
    wait: 500,
    lit: ['.tool-items', '.tool-search-bar'],
    connectors: [
      { from: ['.tool-items', 'bottomCenter1'], to: [POPUP, 'topCenterLeft'], bend: [0, 0.3, 0.7, 1] },
      { from: [POPUP, 'topCenter'], to: ['.tool-search-bar', 'bottomCenter'], bend: [0, 0.7, 1, 0.3] },
    ],
  },
  toolSettings: {
    needsShape: true,
    tool: ['Transformation', 'move'],
    wait: 700,
    lit: [SIDEBAR, '.help-messages'],
    connectors: [
      FROM_SIDEBAR,
      { from: ['.help-messages', 'bottomCenter2'], to: [POPUP, 'topCenter'], bend: [0, 0.6, 1, 0.4] },
    ],
    ends: 'selection',
  },
  scenePanel: {
    wait: 400,
    lit: [OBJECTS],
    connectors: [{ from: [POPUP, 'topCenterRight'], to: [OBJECTS, 'topCenterLeft'], bend: [0.5, 0, 0.5, 1] }],
  },
  workingWithObjects: {
    wait: 500,
    lit: [OBJECTS, '.quick-menus'],
    opens: '.scene-setting-items',
    connectors: [
      { from: ['.quick-menus', 'bottomCenter'], to: [POPUP, 'topCenterLeft'], bend: [0, 0.3, 0.7, 1] },
      { from: [POPUP, 'topCenterRight'], to: [OBJECTS, 'topCenterLeft'], bend: [0.5, 0, 0.5, 1] },
    ],
  },
  menu: {
    wait: 500,
    lit: ['.top-menu', '.top-right-menus'],
    connectors: [
      { from: ['.top-menu', 'bottomCenter'], to: [POPUP, 'topCenterLeft'], bend: [0, 0.9, 0.5, 1] },
      { from: ['.top-right-menus', 'bottomCenter'], to: [POPUP, 'topCenterRight'], bend: [0, 0.9, 0.5, 1] },
    ],
  },
  addObject: {
    tool: ['Primitives', 'cube'],
    wait: 700,
    lit: [SIDEBAR],
    framed: [SHAPES],
    connectors: [FROM_SIDEBAR, { from: [SHAPES, 'topCenterRight'], to: [POPUP, 'topCenter'], bend: [0.5, 0, 1, 0.3] }],
    ends: 'tool',
  },
  transformations: {
    needsShape: true,
    tool: ['Transformation', 'scale'],
    wait: 1000,
    lit: [SIDEBAR],
    framed: [MOVE, 3],
    connectors: [
      {
        from: ['[data-group-id="transformationRotate"]', 'bottomCenter'],
        to: [POPUP, 'topCenter'],
        bend: [0, 0.6, 1, 0.33],
      },
      FROM_SIDEBAR,
    ],
  },
  selectionTools: {
    wait: 200,
    framed: ['.selection-cube-body'],
    connectors: [
      { from: [POPUP, 'topCenterRight'], to: ['.selection-cube-body', 'topCenterLeft'], bend: [0.5, 0, 0.5, 1] },
    ],
  },
  appearance: {
    needsShape: true,
    tool: ['Rendering', 'material'],
    wait: 700,
    lit: [SIDEBAR],
    framed: [LOOK],
    connectors: [
      { from: [POPUP, 'topCenterRight'], to: [LOOK, 'topCenterLeft'], bend: [0.5, 0, 0.5, 1] },
      FROM_SIDEBAR,
    ],
    ends: 'tool',
  },
  exportSave: {
    needsShape: true,
    wait: 300,
    framed: ['#main-menu'],
    connectors: [{ from: [POPUP, 'topCenter'], to: ['#main-menu', 'bottomCenter'], bend: [0, 0.5, 0, 0.5] }],
  },
} as const satisfies Readonly<Record<string, TourStep>>;

export type TourStepName = keyof typeof TOUR_STEPS;

export const TOUR_ORDER = Object.keys(TOUR_STEPS) as TourStepName[];
