/*
 * Builds the plain object that the selection widget shows and sets its tutorial highlights.
 * createWidgetModel fills in texts, hot keys and starting flags once, and its icons run their
 * commands through the commands manager. markForTutorial then works on that same object in place:
 * it compares the step of the playing tutorial with the active picking mode and writes the result
 * into the highlight flags. It has to be called again whenever the step, the active mode or the
 * chosen face kind changes, as nothing here listens for that.
 */
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { FacePickingKind } from '../regionSelectionService';
import { withHotKey } from './widgetModes';

/**
 * The command name serves twice: it is what the click runs and the id under which the hot key for
 * the tooltip is looked up.
 */
function createIcon(command: string, tooltip: string, hoverText: string) {
  return {
    onClick: () => Services.commandsManager.tryUseCommand(command, 'selectionCube'),
    tooltip: withHotKey(tooltip, command),
    hoverText,
    isActive: false,
    isEnabled: true,
    isHightlightedByTutorial: false,
  };
}

/**
 * 'face' starts as the chosen option, so exactly one of the three entries built below is marked
 * from the outset.
 */
const createOption = (kind: FacePickingKind, name: string, id: string) => ({
  kind,
  name,
  id,
  isChosen: kind === 'face',
  tutorialHightlight: false,
});

/**
 * Texts and hot keys are resolved during this call and kept as strings, so a later change of
 * either shows only in a new model or when someone overwrites the fields.
 */
export function createWidgetModel(openSettings: () => void) {
  const { hintsManager } = Services;
  return {
    modeName: '',
    isEnabled: true,
    isDropdownOpen: false,
    /** `top` is the top face alone, without its label. */
    marks: { face: false, top: false, edge: false, vertex: false },
    values: { polygons: '0', edges: '0', vertices: '0' },
    hoverValues: { polygons: '0', edges: '0', vertices: '0' },
    tooltips: {
      vertexSelection: { hover: withHotKey(text('tooltips/selectionCube/verticesHover'), 'vertexSelection') },
      polygonSelection: { hover: withHotKey(text('tooltips/selectionCube/polygonsHover'), 'polygonSelection') },
      edgeSelection: { hover: withHotKey(text('tooltips/selectionCube/edgesHover'), 'edgeSelection') },
      settingsSelection: text('tooltips/selectionCube/emptyModeSettingsHover'),
    },
    tutorialHightlight: {
      material: false,
      polygon: false,
      face: false,
      edge: false,
      vertex: false,
      openDropdown: false,
      topCubeDiv: false,
    },
    isAnythingHighlighted: false,
    settings: {
      onClick: openSettings,
      tooltip: text('tooltips/selectionCube/settings'),
      isActive: false,
      isEnabled: false,
      isHightlightedByTutorial: false,
    },
    cubeSelection: createIcon(
      'cubeSelection',
      text('toolbars/topToolbar/regionSelection/cubeSelection'),
      hintsManager.getToolHint({ typeId: 'selection', id: 'cubeSelection' }, 'hover'),
    ),
    inverseSelection: createIcon(
      'inverseSelection',
      text('toolbars/topToolbar/regionSelection/inverseSelection'),
      hintsManager.getFeatureHint('global:selection:inverseSelection', 'hover'),
    ),
    marqueeSelection: createIcon(
      'toggleMarqueeSelection',
      text('tooltips/selectionCube/marqueeSelectionHover'),
      text('tooltips/selectionCube/marqueeSelection'),
    ),
    lassoSelection: createIcon(
      'toggleLassoSelection',
      text('tooltips/selectionCube/lassoSelectionHover'),
      text('tooltips/selectionCube/lassoSelection'),
    ),
    polygonFace: [
      createOption('face', text('selection/cube/face'), 'dropdownFace'),
      createOption('polygon', text('selection/cube/polygon'), 'dropdownPolygon'),
      createOption('material', text('selection/cube/material'), 'dropdownMaterial'),
    ],
  };
}

type WidgetModel = ReturnType<typeof createWidgetModel>;

/** Marks what the step of a playing tutorial asks for. */
export function markForTutorial(model: WidgetModel): void {
  // Every flag is assigned anew on each call, to false as well as true, so marks of an earlier
  // step go away, also when no tutorial is playing.
  const { tutorialModeService: player, regionSelectionService: regions, toolsAPI } = Services;
  const isPlaying = player.isTutorialMode();
  const asksForMode = isPlaying && player.getActiveStepType() === 'pickingModeChanged';
  const active = regions.getActivePickingModeName();
  // The part of the active mode leads back to objects.
  const leavesActive = asksForMode && player.isPickingModeChangeAvailable('findObject');
  // When the step leads back to objects, the active mode itself is the one to click: with
  // 'findEdge' active only the edge lights up. Otherwise each mode that the tutorial allows counts
  // as asked for.
  const isAsked = (mode: string) =>
    leavesActive ? mode === active : asksForMode && player.isPickingModeChangeAvailable(mode);
  const kinds = { face: isAsked('findFace'), polygon: isAsked('findPolygon'), material: isAsked('findMaterial') };
  const chosen = regions.getActiveMaterialPolygonFaceMode();
  // The three face kinds share one part of the cube, so a request for any of them concerns that
  // part.
  const asksForTop = Object.values(kinds).includes(true);
  // The top can be clicked directly only for the kind chosen in the list. If 'face' is chosen and
  // the step asks for 'findPolygon', kinds.polygon is true and kinds.face false, so openDropdown
  // becomes true and topCubeDiv false. Once 'polygon' is chosen the two swap.
  Object.assign(model.tutorialHightlight, kinds, {
    edge: isAsked('findEdge'),
    vertex: isAsked('findVertex'),
    openDropdown: asksForTop && !kinds[chosen],
    topCubeDiv: leavesActive ? asksForTop : kinds[chosen],
  });
  for (const option of model.polygonFace) option.tutorialHightlight = kinds[option.kind];
  const { cubeSelection, inverseSelection, settings } = model;
  cubeSelection.isHightlightedByTutorial = isPlaying && toolsAPI.getExpectedByTutorialToolId() === 'cubeSelection';
  inverseSelection.isHightlightedByTutorial = isPlaying && player.isButtonPressAvailable('inverseSelection');
  settings.isHightlightedByTutorial = isPlaying && player.isButtonPressAvailable('selectionSettings');
  // Computed last, because it sums up the flags set above.
  model.isAnythingHighlighted =
    Object.values(model.tutorialHightlight).includes(true) ||
    [cubeSelection, inverseSelection, settings].some((icon) => icon.isHightlightedByTutorial);
}
