import { Vector3 } from 'three';
import type {
  DrawingModeId,
  DrawingParameters,
  DrawingSnapSettings,
  DrawingSymmetrySettings,
} from '../../kernel/drawing/contracts';
import type { Drawing } from '../../kernel/drawing/drawing';
import { LABEL_IDS } from '../../kernel/drawing/drawingLabels';
import type { DrawingPlane, DrawingPlaneType } from '../../kernel/drawing/drawingPlane';
import type { ParsedFont } from '../../kernel/drawing/typeface';
import type { SceneObject } from '../../kernel/geometry/contracts';
import type { IntersectionPlane } from '../../kernel/geometry/intersectionPlane';
import type { Profile } from '../../kernel/geometry/profile';
import type { StepData } from '../../kernel/tutorial/steps';
import { Services } from '../core/services';
import { warn } from '../core/texts';
import { getLabelsTooltips, type LabelsTooltips } from './engine/drawingHost';
import type { FlatShapeAnswer } from './engine/flatShapeAnswers';
import { FlatShapeDrop } from './engine/flatShapeDrop';
import { findChosenSketch, SketchEngine } from './engine/sketchEngine';
import { clickTaughtPlanePoint } from './planePicking';
import { PlaneRegistry } from './planeRegistry';
import type { PlaneTargets } from './planeSnapping';

export type DrawingKey = 'tab' | 'esc' | 'return';

/** The planes that the two sketch tools draw on; each tool has a list of its own. */
interface DrawingPlanesMembers {
  getPlaneRegistry(isFreehand: boolean): PlaneRegistry;
  /** The live list. */
  getDrawingPlanes(): DrawingPlane[];
  getSortedDrawingPlanes(): DrawingPlane[];
  getBasicDrawingPlanes(): DrawingPlane[];
  getSortedBasicDrawingPlanes(): DrawingPlane[];
  /** After any change of the list: the drawing takes the new planes, and panels refresh. */
  updateDrawingPlanes(isFreehand?: boolean): void;
  updatePlanesVisibility(isFreehand?: boolean): void;
  addCustomPlane(first: Vector3, second: Vector3, third: Vector3, isFreehand?: boolean): void;
  addPlane(isFreehand: boolean, position: number): void;
  removePlane(position: number, isFreehand?: boolean): void;
  changePlaneType(position: number, type: DrawingPlaneType, isFreehand?: boolean): void;
  updatePlaneRotation(isFreehand: boolean, id: string): void;
  updatePlanesOffset(isFreehand: boolean, id: string): void;
  isAnyPlaneVisible(isFreehand?: boolean): boolean;
  /** What planes can be laid through beside the objects that show. */
  listPlaneTargets(isFreehand?: boolean): PlaneTargets | undefined;
  resetDrawingPlanes(): void;
}

/** What both sketch tools ask of their drawing; without one, nothing happens. */
interface RunningDrawingMembers {
  pressedButtonHandler(key: DrawingKey, isFreehand?: boolean): boolean;
  cancelCurrentStroke(isFreehand?: boolean): void;
  /** An undo takes back the stroke in progress, as Esc does. */
  undoCurrentStroke(isFreehand?: boolean): void;
  /** The stroke goes on from where the history has left it. */
  undoRedoUsed(isFreehand?: boolean): void;
  /** Reads the visible objects, which are drawn on and snapped to. */
  setIntersectionArray(isFreehand?: boolean): void;
  setSnapSettings(isFreehand: boolean, settings: DrawingSnapSettings): void;
  setSymmetrySettings(isFreehand: boolean, settings: DrawingSymmetrySettings): void;
  setFont(isFreehand: boolean, id: string): void;
  getLastUsedFont(isFreehand: boolean): string;
  setShiftButtonStatus(isPressed: boolean, isFreehand?: boolean): void;
  /** Takes over the size and the grid of the workspace, its units and which way is up. */
  updateSettings(): void;
  updateDrawingDefaultColor(isFreehand?: boolean): void;
  updateCamera(isFreehand?: boolean): void;
  /** Another step of the tutorial asks for other values. */
  openAwaitedLabels(isFreehand?: boolean): void;
  /** They do the active step of a tutorial for the learner. */
  invokeMouseClickFromTutorialAutoPlaying(isFreehand?: boolean): void;
  invokeMeasureValueTypeInFromTutorialAutoPlaying(isFreehand?: boolean): void;
  /** One record for as long as the page lives; it changes in place. */
  getLabelsTooltips(): LabelsTooltips;
}

/** The sketch in space, which writes each stroke into an object of the scene. */
interface SketchMembers {
  startDrawing(
    parameters: DrawingParameters,
    snapSettings: DrawingSnapSettings,
    symmetrySettings: DrawingSymmetrySettings,
  ): void;
  stopDrawing(): void;
  pauseDrawing(): void;
  resumeDrawing(): void;
  /** It goes on from its last point. */
  isStrokeOpen(): boolean;
  setDrawingMode(mode: DrawingModeId): void;
  setParameters(parameters: DrawingParameters, keepsStroke?: boolean): void;
  /** Strokes are laid onto the surfaces of objects. */
  setDrawOnObjectMode(isOn: boolean): void;
  changeColor(color: unknown): void;
  /** The selected sketch, which is drawn on; without one, the next stroke begins a new one. */
  getActiveProfile(): Profile | null;
  /** After the selection has changed. */
  activeProfileNeedsUdpate(): void;
  updateVertexVisualization(): void;
}

/** The flat drawing, whose outlines become objects when it is applied. */
interface FreehandMembers {
  /** Selects the points of the drawing that lie inside all the planes. */
  pickPoints(planes: readonly IntersectionPlane[]): void;
  getBasicDrawingVisiblePlanes(): IntersectionPlane[];
  /** Remembers the drawing as it is before a drop. */
  newDNDStarted(): void;
  canceledDND(): void;
  /** Makes the drop one step of the drawing. */
  dndCompleted(): void;
  convertToFlatShape(shape: SceneObject, plane?: IntersectionPlane, onDone?: () => void): FlatShapeAnswer;
  /** Snaps the point, keeps the outline inside the grid, and moves it there. */
  updateShapePosition(position: Vector3, skipSnap?: boolean): void;
  mouseReleased(): Promise<void>;
  /** They do the active step of a tutorial for the learner. */
  invokeMovePointsSelectFromTutorialAutoPlaying(isFreehand: boolean, data: StepData<'updateDrawingSelect'>): void;
  invokeMovePointsDragFromTutorialAutoPlaying(isFreehand: boolean, data: StepData<'updateDrawingDrag'>): void;
}

interface DrawingFontsMembers {
  /** The new font's id, false when it is there already. */
  addCustomFont(font: ParsedFont): Promise<string | false>;
  removeCustomFont(id: string): Promise<void>;
}

/** The engine behind the two sketch tools. */
interface DrawingService
  extends DrawingPlanesMembers,
    RunningDrawingMembers,
    SketchMembers,
    FreehandMembers,
    DrawingFontsMembers {}

declare module '../core/services' {
  interface ServiceMap {
    drawingService: DrawingService;
  }
}

function drawFreehand(): FreehandMembers {
  const findDrawing = () => Services.freehandEngine.drawing;
  const drop = new FlatShapeDrop(findDrawing);
  return {
    pickPoints: (planes) => findDrawing()?.pickPoints(planes),
    getBasicDrawingVisiblePlanes: () => [...(findDrawing()?._planesArray ?? [])],
    newDNDStarted: () => drop.newDNDStarted(),
    canceledDND: () => drop.canceledDND(),
    dndCompleted: () => drop.dndCompleted(),
    convertToFlatShape: (shape, plane, onDone) => drop.convertToFlatShape(shape, plane, onDone),
    updateShapePosition: (position, skipSnap) => drop.updateShapePosition(position, skipSnap),
    mouseReleased: () => drop.mouseReleased(),
    invokeMovePointsSelectFromTutorialAutoPlaying: (_, { vertices, type }) =>
      findDrawing()?.update.replaySelection(vertices, type === 'select'),
    invokeMovePointsDragFromTutorialAutoPlaying: (_, { delta }) =>
      findDrawing()?.update.replayDrag(new Vector3(delta.x, delta.y, delta.z)),
  };
}

function keepPlanes(sketch: PlaneRegistry, freehand: PlaneRegistry, engine: SketchEngine): DrawingPlanesMembers {
  const of = (isFreehand = false) => (isFreehand ? freehand : sketch);
  const findDrawing = (isFreehand = false): Drawing | undefined =>
    isFreehand ? Services.freehandEngine.drawing : engine.drawing;
  const refresh = (isFreehand = false) => {
    findDrawing(isFreehand)?.updateDrawingPlanes();
    Services.eventManagerService.drawingPlanesChanged();
  };
  const move = (isFreehand: boolean, id: string, change: (plane: DrawingPlane) => void) => {
    const plane = of(isFreehand).find(id);
    if (!plane) return;
    const { width, height } = Services.rendererService.canvas;
    change(plane);
    plane.updateCenterLinesMaterialResolutions(width, height);
  };
  return {
    getPlaneRegistry: of,
    getDrawingPlanes: () => sketch.planes,
    getSortedDrawingPlanes: () => sketch.getSorted(),
    getBasicDrawingPlanes: () => freehand.planes,
    getSortedBasicDrawingPlanes: () => freehand.getSorted(),
    updateDrawingPlanes: refresh,
    updatePlanesVisibility: refresh,
    addCustomPlane(first, second, third, isFreehand) {
      of(isFreehand).addThrough(first, second, third);
      refresh(isFreehand);
    },
    addPlane(isFreehand, position) {
      if (of(isFreehand).addCopy(position)) refresh(isFreehand);
    },
    removePlane(position, isFreehand) {
      of(isFreehand).planes.splice(position, 1);
      refresh(isFreehand);
    },
    changePlaneType: (position, type, isFreehand) => void of(isFreehand).planes[position]?.setType(type),
    updatePlaneRotation: (isFreehand, id) => move(isFreehand, id, (plane) => plane.updatePlaneRotation()),
    updatePlanesOffset: (isFreehand, id) => move(isFreehand, id, (plane) => plane.updateOffset()),
    isAnyPlaneVisible: (isFreehand) => of(isFreehand).isAnyVisible(),
    listPlaneTargets(isFreehand) {
      const drawing = findDrawing(isFreehand);
      if (!drawing) return undefined;
      const { lines, _planeHolder, _drawingTools } = drawing;
      return { lines, planes: _planeHolder.children, color: _drawingTools._pathColor };
    },
    resetDrawingPlanes: () => sketch.reset(),
  };
}

const FIELD_NAMES = ['label1', 'label2', 'x', 'y', 'z'] as const;

/** Esc is a step of its own in tutorials. */
function endStrokeByKey(drawing: Drawing): void {
  const { tutorialModeService: player } = Services;
  const isPlaying = player.isTutorialMode();
  if (isPlaying && !player.canHotKeyBeUsed('esc')) {
    warn('messages/tutorials/optionBlockedByTutorial');
    return;
  }
  drawing.pressEscape();
  if (isPlaying) player.validateHotKeyPress('esc');
}

function runSketch(engine: SketchEngine): RunningDrawingMembers & SketchMembers {
  const of = (isFreehand = false): Drawing | undefined =>
    isFreehand ? Services.freehandEngine.drawing : engine.drawing;
  return {
    startDrawing: (parameters, snap, symmetry) => engine.start(parameters, snap, symmetry),
    stopDrawing: () => engine.stop(),
    pauseDrawing: () => engine.pause(),
    resumeDrawing: () => engine.resume(),
    isStrokeOpen: () => !!engine.drawing?.mode?._lastPoint,
    setDrawingMode: (mode) => engine.activateMode(mode),
    setParameters(parameters, keepsStroke) {
      const { drawing } = engine;
      drawing?.setParameters(parameters);
      if (!keepsStroke) drawing?.mode?.cancelCurrentStroke();
      else drawing?.mode?.refreshLabels();
    },
    setDrawOnObjectMode: (isOn) => engine.drawing?.setDrawOnObject(isOn),
    changeColor: (color) => engine.changeColor(color),
    getActiveProfile: findChosenSketch,
    activeProfileNeedsUdpate: () => engine.followSelection(),
    updateVertexVisualization: () => engine.showVertices(),
    pressedButtonHandler(key, isFreehand) {
      const drawing = of(isFreehand);
      if (!drawing) return false;
      if (key === 'tab') return drawing.pressTab();
      if (key === 'return') drawing.pressEnter();
      else endStrokeByKey(drawing);
      return true;
    },
    cancelCurrentStroke: (isFreehand) => of(isFreehand)?.cancelStroke(),
    undoCurrentStroke: (isFreehand) => of(isFreehand)?.pressEscape(),
    undoRedoUsed: (isFreehand) => void (isFreehand || engine.continueAfterUndo()),
    setIntersectionArray: (isFreehand) => void (isFreehand || engine.updateTargets()),
    setSnapSettings(isFreehand, settings) {
      const drawing = of(isFreehand);
      if (!drawing) return;
      drawing.snapSettings = settings;
      if (!isFreehand) engine.showVertices();
    },
    setSymmetrySettings: (isFreehand, settings) => of(isFreehand)?.setSymmetry(settings),
    setFont(isFreehand, id) {
      Services.fontStore.setLastUsedFont(isFreehand, id);
      const drawing = of(isFreehand);
      if (drawing) drawing._font = id;
      drawing?.mode?.showPreview();
    },
    getLastUsedFont: (isFreehand) => Services.fontStore.getLastUsedFont(isFreehand),
    setShiftButtonStatus(isPressed, isFreehand) {
      const drawing = of(isFreehand);
      if (drawing) drawing.isShiftPressed = isPressed;
    },
    updateSettings: () => engine.updateSettings(),
    updateDrawingDefaultColor: (isFreehand) => void (isFreehand || engine.updateDefaultColor()),
    updateCamera: () => engine.drawing?.updateCamera(Services.cameraService.getCamera()),
    openAwaitedLabels: (isFreehand) => of(isFreehand)?.mode?.refreshLabels(),
    invokeMouseClickFromTutorialAutoPlaying(isFreehand) {
      if (!clickTaughtPlanePoint()) of(isFreehand)?.replayClick();
    },
    invokeMeasureValueTypeInFromTutorialAutoPlaying(isFreehand) {
      const step = Services.tutorialModeService.getActiveStepData('typeInMeasureValue');
      const field = FIELD_NAMES.find((name) => LABEL_IDS[name] === step?.measurementLabelId);
      if (step && field) of(isFreehand)?.replayTyping(field, Number(step.value));
    },
    getLabelsTooltips,
  };
}

Services.addFactory('drawingService', [
  'mainService',
  (): DrawingService => {
    const [sketchPlanes, freehandPlanes] = [new PlaneRegistry(), new PlaneRegistry()];
    const engine = new SketchEngine(sketchPlanes);
    sketchPlanes.reset();
    return {
      ...keepPlanes(sketchPlanes, freehandPlanes, engine),
      ...runSketch(engine),
      ...drawFreehand(),
      addCustomFont: (font) => Services.fontStore.addCustomFont(font),
      removeCustomFont: (id) => Services.fontStore.removeCustomFont(id),
    };
  },
]);
