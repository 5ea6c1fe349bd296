import type { Vector3 } from 'three';
import type { HandleSet } from '../../kernel/gizmos/handles/handleSet';
import { Services } from '../core/services';
import { categoryOf, readStepParameters, roundAll, updateRecordedDefaults } from './stepParameters';

/** A tutorial's step that gives no direction still asks for a handle without one. */
const EXACT = ['move', 'scale', 'inflate', 'flatten'];
const DIAGONALS = ['XZfree', 'X+Z+', 'X+Z-', 'X-Z+', 'X-Z-'];

/** Why nothing may be dragged in this step of a tutorial; undefined when it may. */
export function refusesTransformations(): string | undefined {
  const tutorial = Services.tutorialModeService;
  if (!tutorial.isTutorialMode() || tutorial.getActiveStepType() === 'transformation') return undefined;
  return 'messages/tutorials/transformationBlockedByTutorial';
}

/** Why this handle may not be dragged; undefined when it may. */
export function asksForHandle(mode: string, direction: string): string | undefined {
  const tutorial = Services.tutorialModeService;
  if (!tutorial.isTutorialMode()) return undefined;
  const asked = tutorial.getAvailableGizmoDirection() ?? '';
  const isRefused = direction !== asked && (EXACT.includes(mode) || asked !== '');
  return isRefused ? 'messages/tutorials/gizmoBlockedByTutorial' : undefined;
}

/** Tells the tutorial; older ones ask for where it was dragged, also behind a wall. Answers whether that was asked. */
export const reportTutorialValues = (reached: Vector3, dragged: Vector3): boolean =>
  [reached, dragged].some((values) => Services.tutorialModeService.validateParameters({ ...roundAll(values) }, true));

/** Takes a drag back that the step did not ask for. */
export function validateTutorialValues(reached: Vector3, dragged: Vector3): void {
  if (!Services.tutorialModeService.isTutorialMode() || reportTutorialValues(reached, dragged)) return;
  Services.undoRedoService.undo('wrongTutorialParam');
  const picking = Services.regionSelectionService.getActivePickingModeName();
  Services.mainService.getTransformations().updateVertexVisualization(picking);
}

/** The rings and most arrows are told by the values alone. */
function directionToRecord(mode: string, direction: string): string {
  if (EXACT.includes(mode)) return direction;
  return ['skew', 'taper', 'bend'].includes(mode) && DIAGONALS.includes(direction) ? direction : '';
}

/** Records a drag as a step that learners repeat. */
export function recordTutorialStep(set: HandleSet, values: Vector3, direction: string, startOrigin: Vector3): void {
  const { _gizmoAxisDirections: axes, _scaleTransformation } = Services.mainService.getTransformations();
  const mode = set._name;
  const parameters = readStepParameters(set, values, startOrigin);
  const drawnAxes = Object.entries(axes).map(([name, { x, y, z }]) => [name.slice(1), { x, y, z }]);
  Services.tutorialRecordService.recordTransformation(
    mode,
    mode,
    categoryOf(mode),
    parameters,
    directionToRecord(mode, direction),
    set._manualTransformationDirection ? Object.fromEntries(drawnAxes) : undefined,
  );
  const isPercentage = set === _scaleTransformation && _scaleTransformation._scaleMode === 'percentage';
  const { gizmoPosition, ...changed } = parameters;
  updateRecordedDefaults({ ...changed, ...(isPercentage ? { x: 100, y: 100, z: 100 } : roundAll(set._dimensions)) });
}
