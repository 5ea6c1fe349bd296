import type {
  DrawingModeId,
  DrawingParameters,
  DrawingSnapSettings,
  DrawingSymmetrySettings,
} from '../../../kernel/drawing/contracts';
import { createGeometries, type FillSettings, type FinishedGeometry } from '../../../kernel/drawing/freehand/finishing';
import { FreehandDrawing } from '../../../kernel/drawing/freehand/freehandDrawing';
import type { DrawingSnapshot } from '../../../kernel/drawing/freehand/snapshot';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { UndoRedoStrokesHistory } from '../../history/strokesHistory';
import { tellFailure } from '../../tools/longWork';
import type { TutorialSnapshot } from '../../tutorials/tutorialRecordService';
import { NO_PATTERN } from '../patternStore';
import { createDrawingHost } from './drawingHost';
import { attachDrawingPointer } from './drawingPointer';
import { createDrawingTutorial } from './drawingTutorial';
import { addDrawnObjects } from './drawnObjects';

export type FinishedDrawing = 'allShapesCreated' | 'notClosedShapes' | 'noShape';

export interface FreehandSettings {
  fill: FillSettings;
  snap: DrawingSnapSettings;
  symmetry: DrawingSymmetrySettings;
}

declare module '../../core/services' {
  interface ServiceMap {
    freehandEngine: FreehandEngine;
  }
}

/** Keeps the freehand drawing from its first stroke until it becomes objects. */
class FreehandEngine {
  drawing: FreehandDrawing | undefined;
  /** What a recording was like, kept with each stroke. */
  readTutorialData: () => unknown = () => null;
  patternName = NO_PATTERN;
  /** Settles when the latest shape that was dropped has landed. */
  landing: Promise<void> = Promise.resolve();
  #fill: FillSettings | undefined;
  #strokes: UndoRedoStrokesHistory | undefined;
  #detachPointer: (() => void) | undefined;

  start(strokes: UndoRedoStrokesHistory, settings: FreehandSettings): void {
    this.#strokes = strokes;
    this.#registry.reset();
    const drawing = this.#create();
    this.drawing = drawing;
    drawing.readTutorialData = () => this.readTutorialData();
    this.updateSettings();
    this.applySettings(settings);
    Services.mainService.addToSceneHelpers(drawing);
    drawing.start();
    this.#detachPointer = attachDrawingPointer(drawing, this.#registry.planes);
  }

  stop(): void {
    const { drawing } = this;
    if (!drawing) return;
    this.#detachPointer?.();
    this.#detachPointer = undefined;
    // What is still pending goes with the drawing.
    drawing.mode?.clear();
    drawing.stop();
    Services.mainService.removeFromSceneHelpers(drawing);
    drawing.target.dispose();
    this.drawing = undefined;
    this.#strokes = undefined;
    this.patternName = NO_PATTERN;
    this.#registry.reset();
    Services.undoRedoService.setCancelToolPreviewOnUndo(false);
  }

  applySettings({ fill, snap, symmetry }: FreehandSettings): void {
    this.#fill = fill;
    const { drawing } = this;
    if (!drawing) return;
    drawing.snapSettings = snap;
    drawing.setSymmetry(symmetry);
    drawing.target.updateEraserShapeOpacity(fill.holes);
  }

  /** The stroke in progress ends. */
  setParameters(parameters: DrawingParameters): void {
    const { drawing } = this;
    if (!drawing) return;
    drawing.setParameters(parameters);
    this.updatePattern();
    drawing.mode?.cancelCurrentStroke();
    drawing.mode?.showPreview();
  }

  updatePattern(): void {
    const { drawing } = this;
    if (!drawing) return;
    drawing.pattern = Services.patternStore.make(this.patternName, drawing.parameters.svgScale ?? 1, drawing._gridSize);
  }

  activateMode(mode: DrawingModeId): void {
    this.drawing?.activateMode(mode);
  }

  /** Takes over the size, the grid and the units of the workspace. */
  updateSettings(): void {
    const { mainService } = Services;
    const [size, step] = [mainService.getGridSize(), mainService.getGridStep()];
    this.#registry.followWorkspace();
    const { drawing } = this;
    if (!drawing) return;
    drawing.labels.orientation = mainService.getOrientation() === 'XYZ' ? 'XYZ' : 'XZY';
    drawing.updatePlanesDimensions(size, step);
    drawing.mode?.refreshLabels();
    this.updatePattern();
  }

  applySnapshot(snapshot: DrawingSnapshot): void {
    this.drawing?.restoreSnapshot(snapshot);
  }

  /** Makes the drop of a shape one step of the drawing, as a stroke is. */
  remember(before: DrawingSnapshot, after: DrawingSnapshot, actionId: string, subActionId?: string): void {
    this.#strokes?.rememberToolAction(after, before, actionId, subActionId);
  }

  /** The drawing stays as it is, and can be painted on when this fails. Undo puts a recording back to its start. */
  async finalize(recordingAtStart?: TutorialSnapshot): Promise<FinishedDrawing> {
    // A shape that was let go belongs to the drawing. Whoever dropped it hears of a failure.
    await Promise.allSettled([this.landing]);
    const [drawing, fill] = [this.drawing, this.#fill];
    if (!drawing || !fill) return 'noShape';
    const mode = drawing._mode;
    drawing.mode?.deactivate();
    const before = drawing.collectUndoRedoSnapshot();
    try {
      const geometries = createGeometries(drawing.target, fill);
      const made = geometries.filter((geometry): geometry is FinishedGeometry => geometry !== undefined);
      if (made.length === 0) return 'noShape';
      await this.#addObjects(made, recordingAtStart);
      const lacksOne = geometries.some((geometry, index) => !geometry && drawing.target.isDrawnOn(index));
      return lacksOne ? 'notClosedShapes' : 'allShapesCreated';
    } catch (error) {
      drawing.activateMode(mode);
      drawing.restoreSnapshot(before);
      throw error;
    }
  }

  async #addObjects(geometries: readonly FinishedGeometry[], recordingAtStart?: TutorialSnapshot): Promise<void> {
    const { undoRedoLogService, regionSelectionService: regions, threejsService } = Services;
    const added = await addDrawnObjects(geometries);
    const operation = undoRedoLogService.beginActionForUndo('drawing').captureCurrentSelection();
    if (regions.hasSelection()) regions.deselectRegions();
    threejsService.deselectAllObjects(true);
    operation.objectsAdded(added, true);
    threejsService.selectObjects(added);
    operation.operationCompleted(true, recordingAtStart);
  }

  get #registry() {
    return Services.drawingService.getPlaneRegistry(true);
  }

  #create(): FreehandDrawing {
    const { undoRedoService, drawingLabelFields, cameraService, eventManagerService } = Services;
    const listener = {
      strokeStarted: () => undoRedoService.setCancelToolPreviewOnUndo(true),
      strokeCompleted: () => {
        undoRedoService.setCancelToolPreviewOnUndo(false);
        const stroke = this.drawing?.takeStroke();
        if (stroke) this.remember(stroke.before, stroke.after, stroke.after.mode);
        eventManagerService.drawingStrokeAdded();
      },
      strokeDropped: () => undoRedoService.setCancelToolPreviewOnUndo(false),
      strokeFailed: (error: unknown) => {
        undoRedoService.setCancelToolPreviewOnUndo(false);
        this.drawing?.revertStroke();
        globalThis.reportAppError(error);
        tellFailure(error, { failureText: 'messages/basicDrawing/strokeFailed' });
      },
      optionBlockedByTutorial: () => warn('messages/tutorials/optionBlockedByTutorial'),
      snappedToComplexObject: () => {},
    };
    const host = createDrawingHost(createDrawingTutorial('basicDrawing'));
    const fields = drawingLabelFields.getFields();
    const planes = this.#registry.planes;
    return new FreehandDrawing(host, listener, fields, planes, () => cameraService.getCamera());
  }
}

Services.addFactory('freehandEngine', () => new FreehandEngine());
