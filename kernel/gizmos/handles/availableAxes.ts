/*
 * Works out along which axes a mode can change the current selection. The selection is measured
 * into a module-wide vector, from which most rules read, so it has to be filled before they run.
 * The rule for the mode then writes its answer into one shared object, which is handed to the
 * caller.
 */
import { Vector3 } from 'three';
import { LEAST_LENGTH } from '../../base/numbers';
import type { Transformations } from '../transformations';
import type { AvailableAxes, HandleSet } from './handleSet';

const size = new Vector3();
const axes: AvailableAxes = { x: true, y: true, z: true };

function setAll(x: boolean, y: boolean, z: boolean): void {
  axes.x = x;
  axes.y = y;
  axes.z = z;
}

const setWhereLonger = ({ x, y, z }: Vector3, least: number) => setAll(x > least, y > least, z > least);

/**
 * The first flag that is set decides, so a local frame goes before a manual direction, and both
 * before individual transformation.
 */
function findForScale(controller: Transformations, set: HandleSet): void {
  if (set._localTransformation) setWhereLonger(controller.getLocalDimensions(), 1);
  else if (set._manualTransformationDirection) setWhereLonger(controller.getDirectionalDimensions(), 1);
  else if (set._individualTransformation) setWhereLonger(controller._surroundingBox.size(), LEAST_LENGTH);
  else setWhereLonger(size, 0);
}

/** Skewing and tapering move points within the plane, and need a height above it. */
function findWithinPlane({ _bendingPlane: plane }: HandleSet): void {
  // With a size of (4, 2, 0) only x is offered; with (4, 0, 6) there is no height, so nothing is.
  if (plane === 'xz') setAll(size.y > 0 && size.x > 0, false, size.y > 0 && size.z > 0);
  else if (plane === 'xy') setAll(size.z > 0 && size.x > 0, size.z > 0 && size.y > 0, false);
  else setAll(false, size.x > 0 && size.y > 0, size.x > 0 && size.z > 0);
}

function findForBend({ _bendingPlane: plane }: HandleSet): void {
  // Only the height counts here: a size of (0, 5, 0) can still be bent towards x and z.
  if (plane === 'xz') setAll(size.y > 0, false, size.y > 0);
  else if (plane === 'xy') setAll(size.z > 0, size.z > 0, false);
  else setAll(false, size.x > 0, size.x > 0);
}

/** Along which axes the mode can change the selection; the next call writes over the answer. */
export function findAvailableAxes(controller: Transformations, mode: string): AvailableAxes {
  size.copy(controller.measureSelectionSize());
  // The rules compare with zero, so rounding noise in a flat selection would otherwise pass for an
  // extent.
  for (const axis of ['x', 'y', 'z'] as const) if (size[axis] < LEAST_LENGTH) size[axis] = 0;
  const set = controller._modeMap.get(mode);
  if (!set) return axes;
  if (mode === 'scale') findForScale(controller, set);
  else if (mode === 'twist' || mode === 'cubeSelection') setWhereLonger(size, 0);
  else if (mode === 'skew' || mode === 'taper') findWithinPlane(set);
  else if (mode === 'bend') findForBend(set);
  else if (mode === 'inflate') {
    const hasFrame = set._localTransformation || set._manualTransformationDirection;
    setAll(!hasFrame, true, !hasFrame);
  } else if (mode !== 'extrusion') setAll(true, true, true);
  return axes;
}
