import { Vector3 } from 'three';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import { type AnimationSnapshots, isKeptAsDifference, recordAnimationKeys } from './animationKeys';
import { TransformationHistory } from './transformationHistory';

/** What dragging, typing and repeating share. */
export class TransformationEngine {
  /** One of the gizmo sets' names, a text of another tool, or "none". */
  mode = 'none';
  readonly history = new TransformationHistory();
  /** What a running drag shows, where that is a change and no measurement. */
  readonly runningValue = new Vector3();
  /** The values typed last. */
  readonly typedValue = new Vector3();
  /** What the set showed when the drag began. */
  readonly startDimensions = new Vector3();
  /** Where the gizmo stood then. */
  readonly startOrigin = new Vector3();
  /** How far the last change had to be brought back into the workspace. */
  readonly wayInside = new Vector3();
  /** Of a drag that an animation records. */
  animationSnapshots: AnimationSnapshots | undefined;

  /** Whether the mode shows a change, which counts from nothing, and not a place or a size. */
  showsChange(mode: string): boolean {
    const { _moveTransformation, _scaleTransformation } = Services.mainService.getTransformations();
    if (mode === 'move') return _moveTransformation._mode === 'moveBy' || _moveTransformation.hasFrame;
    if (mode === 'scale') return _scaleTransformation._scaleMode === 'percentage';
    return mode !== 'flatten';
  }

  /** Notes from where the next change of the mode is measured. */
  startMeasuring(mode: string): void {
    const store = Services.repeatTransformationService;
    const set = Services.mainService.getTransformations()._modeMap.get(mode);
    if (!set) return;
    if (!this.showsChange(mode)) store.setLastTransformationValue(mode, set._dimensions);
    else store.setLastTransformationValue(mode, new Vector3().setScalar(mode === 'scale' ? 100 : 0));
  }

  /** Notes what a finished transformation changed, so that it can be repeated. */
  registerChange(mode = this.mode, isDragged = false): boolean {
    const { repeatTransformationService: store, mainService, eventManagerService } = Services;
    if (!mainService.getTransformations()._modeMap.has(mode)) return false;
    const value = this.#readChange(mode, isDragged);
    if (!store.computeLastTransformationDelta(mode, value)) return false;
    if (isDragged && this.#sizesParts(mode)) store.getLastTransformationSettings(mode).scaleMode = 'percentage';
    store.enableRepeatLastTransformation(mode);
    eventManagerService.sceneUpdated();
    if (isDragged) {
      const key = isKeptAsDifference(mode) ? value.clone().sub(this.startDimensions) : value;
      recordAnimationKeys(mode, key, this.animationSnapshots);
    }
    return true;
  }

  /** Whether the open step is worth an entry. An animation shows a full turn too, which ends where it began. */
  hasChanged(mode: string, values: Vector3): boolean {
    const isRecordedTurn = mode === 'rotate' && Services.mainService.getAnimationRecordingStatus();
    return (isRecordedTurn && values.lengthSq() > 0) || this.history.hasChanged();
  }

  /** Ends the open step without an entry. Older entries rely on vertices and matrices being what they were. */
  dropStep(): void {
    const { mainService, regionSelectionService: regions } = Services;
    this.history.putBack();
    regions.updateSelection();
    mainService.updateHolder();
    mainService.getTransformations().updateVertexVisualization(regions.getActivePickingModeName());
  }

  /** Puts everything back as it was before the step, and tells the user. */
  takeBack(error: unknown): void {
    const { mainService, notificationsManager, localizationService, eventManagerService } = Services;
    const controller = mainService.getTransformations();
    globalThis.reportAppError('A transformation failed', error);
    controller._transforming = false;
    controller._moveTransformation.deactivateSnap();
    controller._parameters._tdelta.set(0, 0, 0);
    controller.unselectGizmos();
    controller.removeGuideCubes();
    controller._ruler.hideDrag();
    this.dropStep();
    eventManagerService.updateTransformationValue();
    notificationsManager.error(localizationService.tryResolveString('messages/transformation/failed'));
  }

  /** Moves what sticks out back in, or lets the workspace grow. */
  keepInWorkspace(mode: string, usage: UndoRedoOperation | undefined): void {
    if (mode === 'rotate') this.history.updateAfterMatrices();
    this.bringInside(() => {
      if (Services.snapService.performAutoSnapIfEnabled(mode, false, usage, true)) Services.cameraService.zoomOut();
    });
  }

  /** Notes how far the selection goes. */
  bringInside(bring: () => void): void {
    const [object] = Services.threejsService.getSelectedObjects();
    const before = object?.position.clone();
    bring();
    if (before) this.wayInside.subVectors(object.position, before);
  }

  /** Parts that are scaled each by itself have no size in common: a drag is repeated in percent. */
  #sizesParts(mode: string): boolean {
    const { _scaleTransformation: scale } = Services.mainService.getTransformations();
    return mode === 'scale' && scale._scaleMode === 'size' && scale._individualTransformation;
  }

  /** What the size that shows for all parts doesn't tell. */
  #readChangeOfParts(mode: string, isDragged: boolean): Vector3 | undefined {
    const { _scaleTransformation, _flattenTransformation, _parameters } = Services.mainService.getTransformations();
    if (this.#sizesParts(mode)) {
      return isDragged
        ? _scaleTransformation.factors.clone().subScalar(1).multiplyScalar(100)
        : this.typedValue.clone();
    }
    if (!isDragged || mode !== 'flatten' || !_flattenTransformation._individualTransformation) return undefined;
    const { direction, symmetry } = Services.repeatTransformationService.getLastTransformationSettings(mode);
    const sides = symmetry || direction === '' ? 2 : 1;
    const [x, y, z] = _parameters._tdelta.toArray().map((way) => Math.abs(way) * sides);
    return _flattenTransformation._dimensions.clone().sub(new Vector3(x, y, z));
  }

  #readChange(mode: string, isDragged: boolean): Vector3 {
    const changeOfParts = this.#readChangeOfParts(mode, isDragged);
    if (changeOfParts) return changeOfParts;
    const controller = Services.mainService.getTransformations();
    const { _moveTransformation: move } = controller;
    const shown = controller._modeMap.get(mode)?._dimensions ?? new Vector3();
    if (!this.showsChange(mode)) return shown.clone();
    if (!isDragged) return this.typedValue.clone();
    if (mode === 'move' && move.hasFrame) return move._axisValues.clone();
    return mode === 'rotate' ? this.runningValue.clone() : shown.clone();
  }
}
