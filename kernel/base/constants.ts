import { Color, ColorManagement } from 'three';
import { THREEkv } from './namespace';

// Colours are stored, packed and shown as the numbers they are written with.
ColorManagement.enabled = false;

/** Lines without a colour of their own, by the background that they stand against. */
export const PLAIN_LINES = { onLight: 0x444444, onDark: 0x888888 };

const GLOBALS = {
  /** Coordinates closer than this count as equal. */
  EPSILON: 1e-6,
  GEOM_TOLERANCE: 1e-5,

  DEFAULT_COLOR: new Color(0xc8cdd3),
  DEFAULT_PROFILE_COLOR: new Color(0x3f7fbf),
  DEFAULT_EMISSIVE_COLOR: new Color(0x000000),
  DEFAULT_SPECULAR_COLOR: new Color(0x222222),
  DEFAULT_LIGHT_AMOUNT: 0.125,
  /** In pixels. */
  WIREFRAME_THICKNESS: 1,

  /** The preferences write into these colours; they are never replaced. */
  SELECTION_COLOR: new Color(0xebd32e),
  HIGHLIGHT_COLOR: new Color(0xe5735a),
  WIREFRAME_COLOR: new Color(0x3790a4),
  BACK_FACE_COLOR: new Color(0xf032e6),
  VERTEX_COLOR: new Color(0x045d71),
  /** That of `PLAIN_LINES` which can be seen now; the scene writes into it. */
  PLAIN_LINE_COLOR: new Color(PLAIN_LINES.onLight),

  /** Marks of what a tutorial asks the user to select, and to take out of the selection. */
  TUTORIAL_HIGHLIGHT_COLOR_SELECT: new Color(0x2fb344),
  TUTORIAL_HIGHLIGHT_COLOR_DESELECT: new Color(0xd63939),

  DIMENSION_POINT_COLOR: '#d97706',
  DIMENSION_LINE_COLOR: '#d97706',
  DIMENSION_TEXT_COLOR: '#d97706',
  DIMENSION_ARC_COLOR: '#d97706',
};

/** How the whole editor draws; the scene writes these, materials and geometries read them when they are made. */
interface ViewFlags {
  RENDERING_MODE: RenderingMode;
  SMOOTH_RENDERING: boolean;
  BACK_FACE_CULLING: boolean;
  BACK_FACE_COLORING: boolean;
  IS_WEBGL_2: boolean;
}

const viewFlags: ViewFlags = {
  RENDERING_MODE: 'mesh',
  SMOOTH_RENDERING: false,
  BACK_FACE_CULLING: false,
  BACK_FACE_COLORING: false,
  IS_WEBGL_2: true,
};

type Globals = typeof GLOBALS & ViewFlags;

declare module './namespace' {
  interface KernelMembers extends Globals {}
}

Object.assign(THREEkv, GLOBALS, viewFlags);

export const {
  EPSILON,
  GEOM_TOLERANCE,
  DEFAULT_COLOR,
  DEFAULT_PROFILE_COLOR,
  DEFAULT_EMISSIVE_COLOR,
  DEFAULT_SPECULAR_COLOR,
  DEFAULT_LIGHT_AMOUNT,
  WIREFRAME_THICKNESS,
  SELECTION_COLOR,
  HIGHLIGHT_COLOR,
  WIREFRAME_COLOR,
  BACK_FACE_COLOR,
  VERTEX_COLOR,
  PLAIN_LINE_COLOR,
  TUTORIAL_HIGHLIGHT_COLOR_SELECT,
  TUTORIAL_HIGHLIGHT_COLOR_DESELECT,
} = GLOBALS;

export type RenderingMode = 'mesh' | 'wireframe' | 'combined';
