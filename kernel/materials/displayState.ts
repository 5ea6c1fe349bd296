import { Color, ColorManagement } from 'three';
import { THREEkv } from '../base/namespace';
import type { RenderingMode } from '../geometry/contracts';

// Colours are stored, compared and shown as their hexadecimal numbers say, without conversion.
ColorManagement.enabled = false;

declare module '../base/namespace' {
  interface KernelMembers {
    /** The colour of a new mesh. */
    DEFAULT_COLOR: Color;
    DEFAULT_EMISSIVE_COLOR: Color;
    DEFAULT_SPECULAR_COLOR: Color;
    DEFAULT_PROFILE_COLOR: Color;
    /** Width of edge lines in pixels. */
    WIREFRAME_THICKNESS: number;
    /** Brightness of an object that is not selected. */
    DEFAULT_LIGHT_AMOUNT: number;
    /** The preference colours: materials and helpers hold on to them, so they are written into, never replaced. */
    SELECTION_COLOR: Color;
    HIGHLIGHT_COLOR: Color;
    WIREFRAME_COLOR: Color;
    BACK_FACE_COLOR: Color;
    VERTEX_COLOR: Color;
    /** What a tutorial asks the user to select, and to take out of the selection. */
    TUTORIAL_HIGHLIGHT_COLOR_SELECT: Color;
    TUTORIAL_HIGHLIGHT_COLOR_DESELECT: Color;
    RENDERING_MODE: RenderingMode;
    SMOOTH_RENDERING: boolean;
    BACK_FACE_CULLING: boolean;
    BACK_FACE_COLORING: boolean;
    IS_WEBGL_2: boolean;
  }
}

THREEkv.DEFAULT_COLOR = new Color(0xc8cdd3);
THREEkv.DEFAULT_EMISSIVE_COLOR = new Color(0x000000);
THREEkv.DEFAULT_SPECULAR_COLOR = new Color(0x222222);
THREEkv.DEFAULT_PROFILE_COLOR = new Color(0x3f7fbf);
THREEkv.WIREFRAME_THICKNESS = 1;
THREEkv.DEFAULT_LIGHT_AMOUNT = 0.125;

THREEkv.SELECTION_COLOR = new Color(0xebd32e);
THREEkv.HIGHLIGHT_COLOR = new Color(0xe5735a);
THREEkv.WIREFRAME_COLOR = new Color(0x3790a4);
THREEkv.BACK_FACE_COLOR = new Color(0xf032e6);
THREEkv.VERTEX_COLOR = new Color(0x045d71);
THREEkv.TUTORIAL_HIGHLIGHT_COLOR_SELECT = new Color(0x2fb344);
THREEkv.TUTORIAL_HIGHLIGHT_COLOR_DESELECT = new Color(0xd63939);

THREEkv.RENDERING_MODE = 'combined';
THREEkv.SMOOTH_RENDERING = false;
THREEkv.BACK_FACE_CULLING = false;
THREEkv.BACK_FACE_COLORING = false;
THREEkv.IS_WEBGL_2 = true;
