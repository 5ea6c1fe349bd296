/*
 * Ties the moving of freehand points to lessons. While a tutorial plays, the tutorial mode service
 * decides which points may be selected or deselected and whether a drag is accepted. Otherwise
 * each choice is allowed, and a finished drag goes to the recorder if a recording runs.
 */
import type { Vector3 } from 'three';
import type { PointsTutorial } from '../../../kernel/drawing/freehand/updateDrawing';
import { Services } from '../../core/services';
import type { PointerLike } from '../../scene/pointer/interactionService';
import { findTaughtCube } from '../../selection/pointPicking/snappedPoint';
import { isTutorialPlaying } from '../../tools/tutorialGate';

const CATEGORY = 'objectCreate';

/** Moving points in lessons: they are asked for by their numbers, and dragged to the tutorial's cube. */
export const pointsTutorial: PointsTutorial = {
  canSelect: (id) => !isTutorialPlaying() || Services.tutorialModeService.canUpdateDrawingVertexBeSelected(id),
  canDeselect: (id) => !isTutorialPlaying() || Services.tutorialModeService.canUpdateDrawingVertexBeDeselected(id),
  selected(ids) {
    if (isTutorialPlaying()) Services.tutorialModeService.validateUpdateDrawingSelection(ids);
  },
  dragBegan(from) {
    // False outside a lesson and possibly empty within one, so the check below covers both.
    const delta = isTutorialPlaying() && Services.tutorialModeService.getUpdateDrawingDelta();
    if (delta) Services.tutorialVisualizationHelperService.showPreviewCube(delta.add(from));
  },
  findTarget: (place) => findTaughtCube(place as PointerLike),
  moved(before, ids, delta: Vector3) {
    const { tutorialRecordService: recorder, tutorialModeService: player, toolsAPI } = Services;
    // The player's verdict is the answer here, and a drag made in a lesson never reaches the
    // recorder.
    if (isTutorialPlaying()) return player.validateUpdateDrawingDelta(delta);
    const tool = toolsAPI.activeTool();
    if (tool && recorder.getTutorialRecordingStatus())
      recorder.recordUpdateDrawingDrag(tool.id, tool.getName(), CATEGORY, before, ids, delta);
    return true;
  },
};
