import { Vector3 } from 'three';
import { unitOf } from '../../../kernel/base/units';
import { Services } from '../../core/services';
import { borrowOptions } from '../../transform/exactTransformation';
import { hasLengths, type PackedStep } from './macro';

function readChange({ operation, x, y, z }: PackedStep): Vector3 {
  const { mainService } = Services;
  const change = mainService.getOrientation() === 'XZY' ? new Vector3(x, y, z) : new Vector3(x, z, y);
  const axes = mainService.getTransformations().determineAvailableAxis(operation);
  change.multiply({ x: Number(axes.x), y: Number(axes.y), z: Number(axes.z) });
  return hasLengths(operation) ? change.multiplyScalar(unitOf(mainService.getUnits()).millimetres) : change;
}

/**
 * Changes the picked region in place, as if the values were added in the panel of that transformation. False when they
 * have no effect on it.
 */
export function applyTransformationStep(step: PackedStep): boolean {
  const { mainService, threejsService, regionSelectionService } = Services;
  const controller = mainService.getTransformations();
  const { operation } = step;
  const objects = [...threejsService.getSelectedObjects()];
  const set = controller._modeMap.get(operation);
  if (!set) return false;
  controller.setMode(operation, objects);
  const giveBack = borrowOptions(controller, operation === 'scale' ? 'scale' : 'move');
  try {
    controller.offsetPivotPosition(new Vector3());
    controller.storeParameters(objects, operation, true);
    const change = readChange(step);
    // A flat side has no height to be skewed over: that must not undo the extrusion.
    if (change.lengthSq() === 0) return false;
    const delta = controller.prepareDeltaModeWise(change.add(set._dimensions), operation, new Vector3());
    if (!delta) return false;
    set.applyDelta(delta, new Vector3());
    controller.updateMatrices();
    controller.updateGeometry();
    return true;
  } finally {
    controller.clear(true);
    giveBack();
    controller.setMode('extrusion', objects);
    regionSelectionService.updateSelection();
    mainService.updateHolder();
  }
}
