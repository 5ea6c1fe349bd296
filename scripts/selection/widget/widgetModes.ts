/*
 * Describes each region picking mode for the selection widget: the cube part that stands for it,
 * the command behind it and the texts shown with it. The tables are constant and keyed by mode
 * name, kind or part, so other modules look a mode up instead of branching on it. Texts are
 * wrapped in functions and hot keys are fetched on request, which leaves the services untouched
 * while the module loads.
 */
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { RegionPickingModeName } from '../../tools/regionPickingModes';
import type { FacePickingKind } from '../regionSelectionService';

/** The parts of the cube that stand for ways of picking. */
export type CubePart = 'face' | 'edge' | 'vertex';

/**
 * Both optional fields carry meaning by their absence: without a part the mode has no place on the
 * cube, and without a command it has no settings panel to open.
 */
interface WidgetMode {
  part?: CubePart;
  /** The id of its hot key; with "Settings" the command that opens its panel. */
  command?: string;
  /**
   * A function, so that the texts are looked up at each call and not when the table is created.
   */
  texts(): { name: string; gear: string; hint?: string; marqueeHint?: string };
}

export const FACE_KINDS: readonly FacePickingKind[] = ['face', 'polygon', 'material'];

/**
 * Kinds and parts share one table. 'face' is both a kind and a part, and either way it leads to
 * 'findFace', not to the kind chosen at the time.
 */
export const MODE_OF: Readonly<Record<FacePickingKind | CubePart, RegionPickingModeName>> = {
  face: 'findFace',
  polygon: 'findPolygon',
  material: 'findMaterial',
  edge: 'findEdge',
  vertex: 'findVertex',
};

/**
 * The Record type covers every mode name, so the compiler asks for an entry here as soon as a mode
 * is added. Three modes share the part 'face' and differ in their command.
 */
export const WIDGET_MODES: Readonly<Record<RegionPickingModeName, WidgetMode>> = {
  findMaterial: {
    part: 'face',
    command: 'materialSelection',
    texts: () => ({
      name: text('selection/modes/material'),
      gear: text('tooltips/selectionCube/materialSettingsHover'),
      hint: text('tooltips/selectionCube/materialSettingsActive'),
      marqueeHint: text('tooltips/selectionCube/marqueeMaterialSelectionHover'),
    }),
  },
  findPolygon: {
    part: 'face',
    command: 'polygonSelection',
    texts: () => ({
      name: text('selection/modes/polygon'),
      gear: text('tooltips/selectionCube/polygonSettingsHover'),
      hint: text('tooltips/selectionCube/polygonSettingsActive'),
      marqueeHint: text('tooltips/selectionCube/marqueePolygonSelectionHover'),
    }),
  },
  findFace: {
    part: 'face',
    command: 'faceSelection',
    texts: () => ({
      name: text('selection/modes/face'),
      gear: text('tooltips/selectionCube/faceSettingsHover'),
      hint: text('tooltips/selectionCube/faceSettingsActive'),
      marqueeHint: text('tooltips/selectionCube/marqueeFaceSelectionHover'),
    }),
  },
  findEdge: {
    part: 'edge',
    command: 'edgeSelection',
    texts: () => ({
      name: text('selection/modes/edge'),
      gear: text('tooltips/selectionCube/edgeSettingsHover'),
      hint: text('tooltips/selectionCube/edgeSettingsActive'),
      marqueeHint: text('tooltips/selectionCube/edgeSettingsHover'),
    }),
  },
  findVertex: {
    part: 'vertex',
    command: 'vertexSelection',
    texts: () => ({
      name: text('selection/modes/vertex'),
      gear: text('tooltips/selectionCube/verticesSettingsHover'),
      hint: text('tooltips/selectionCube/verticesSettingsActive'),
      marqueeHint: text('tooltips/selectionCube/marqueeVertexSelectionHover'),
    }),
  },
  findObject: {
    command: 'objectSelection',
    // There is no hint here, so whoever reads it has to cope with undefined.
    texts: () => ({
      name: text('selection/modes/object'),
      gear: text('tooltips/selectionCube/emptyModeSettingsHover'),
      marqueeHint: text('tooltips/selectionCube/marqueeObjectSelectionHover'),
    }),
  },
  findPart: {
    texts: () => ({ name: text('selection/modes/part'), gear: text('tooltips/selectionCube/emptyModeSettingsHover') }),
  },
};

/**
 * The hot key text is joined on directly, so any space or bracket between the two has to come from
 * that text.
 */
export const withHotKey = (hint: string, hotKeyId = ''): string =>
  hint + Services.hotKeysService.getHotkeyTextById(hotKeyId);
