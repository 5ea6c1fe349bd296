import type { SceneObject } from '../../../kernel/geometry/contracts';
import type { SweepBuilder } from '../../../kernel/region/extrusion/sweep';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import type { WorkProgress } from '../../tools/longWork';
import { ObjectBackup } from '../../tools/objectBackup';
import { hasAmount, hasAnyEffect, type Operation, type PackedMacro, type PackedStep } from './macro';
import type { ExtrusionSettings } from './options';
import { applyTransformationStep } from './transformationStep';

/** One extrusion or inset of what is picked. */
export interface Extrusion {
  settings: ExtrusionSettings;
  isInset: boolean;
  distance: number;
  sweep?: SweepBuilder;
}

export interface Run {
  object: SceneObject;
  progress: WorkProgress;
  /** The tool goes on afterwards. */
  keepSelection: boolean;
  undoUsage?: UndoRedoOperation;
}

export async function showExtrusion({ settings, isInset, distance, sweep }: Extrusion): Promise<void> {
  const { regionTransformationService: regions } = Services;
  const { useVertexNormals, useSideExtrusion, isIndividual, isJoined, isDuplicated, isCutIntersection } = settings;
  const { isCreateMesh, isFillTop, isFillBottom, isFillHoles, useFaceNormals, holesExtrusionAmount } = settings;
  regions.establishExtrusionMode();
  await regions.updateExtrusionFlags(
    useVertexNormals,
    useSideExtrusion && !sweep,
    isIndividual,
    isJoined,
    isDuplicated && !sweep,
    isCutIntersection,
    isInset,
    !!sweep,
    isCreateMesh,
    isFillTop,
    isFillBottom,
    isFillHoles,
    true,
    false,
    sweep,
    useFaceNormals,
  );
  regions.setCombinedDistance(distance);
  regions.setCombinedHolesDistance(holesExtrusionAmount);
  await regions.enableInteractiveExtrusion(false, sweep);
  if (sweep) return;
  regions.updateInteractiveExtrusion(distance);
  regions.updateHolesExtrusion(holesExtrusionAmount);
}

/** Makes the extrusion that is shown real; false when there was nothing to apply. */
export const applyShown = ({ keepSelection, progress, undoUsage }: Run, skipCut = false): Promise<boolean> =>
  Services.regionTransformationService.finalizeInteractiveExtrusion(keepSelection, progress, skipCut, undoUsage);

async function extrudeStep(step: PackedStep, { settings }: Extrusion, run: Run): Promise<boolean> {
  await showExtrusion({ settings, isInset: step.operation === 'inset', distance: step.amount });
  return applyShown({ ...run, keepSelection: true }, true);
}

/** Repeats the extrusion that is shown, with the steps after each. False as soon as one fails, or when nothing changes. */
export async function runExtrusionMacro(
  { steps, repeat }: PackedMacro,
  extrusion: Extrusion,
  run: Run,
): Promise<boolean> {
  const { object, progress } = run;
  // One that was added and left as it came must not undo the others.
  const effectiveSteps = steps.filter(hasAnyEffect);
  // Each is told once, however often it is repeated.
  const idle = new Set<Operation>();
  let hasChanged = false;
  for (let repetition = 0; repetition < repeat; repetition++) {
    const isLast = repetition === repeat - 1;
    // What is cut away entirely leaves nothing to go on from.
    if (repetition > 0 && !Services.regionSelectionService.hasSelection()) return true;
    if (repetition > 0) await showExtrusion(extrusion);
    const isApplied = await applyShown(
      { ...run, keepSelection: run.keepSelection || !isLast },
      repetition === 0 && !isLast,
    );
    if (progress.aborting || (!isApplied && effectiveSteps.length === 0)) return false;
    // Transformations write in place, and the geometry is still the one that the way back holds.
    if (!isApplied) new ObjectBackup(object, true).editableGeometry();
    hasChanged ||= isApplied;
    for (const step of effectiveSteps) {
      if (!Services.regionSelectionService.hasSelection()) return true;
      const isExtruded = hasAmount(step.operation);
      const isStepApplied = isExtruded ? await extrudeStep(step, extrusion, run) : applyTransformationStep(step);
      if (progress.aborting || (isExtruded && !isStepApplied)) return false;
      if (isStepApplied) hasChanged = true;
      else if (!idle.has(step.operation)) {
        idle.add(step.operation);
        warn('messages/extrusion/stepWithoutEffect', { step: text(`extrusion/operations/${step.operation}`) });
      }
    }
  }
  return hasChanged;
}
