import { Vector3 } from 'three';
import type { SceneObject } from '../../kernel/geometry/contracts';
import type { IntersectionPlane } from '../../kernel/geometry/intersectionPlane';
import { Services } from '../core/services';
import { text } from '../core/texts';
import { FLAT_SHAPE } from '../drawing/engine/flatShapeAnswers';
import type { DragDescription } from '../ui/toolbars/definitions';

/** What a tutorial needs to know of the plane that was dropped on. */
const describePlane = ({ _center, _dx, _dy, _normal, _constant }: IntersectionPlane) => ({
  planeData: { center: _center, dx: _dx, dy: _dy, normal: _normal, constant: _constant },
});

/** A shape that becomes a flat outline in the drawing that is being made. */
export class DrawingDrop {
  readonly shape: SceneObject;
  readonly #position = new Vector3();
  #isConverted = false;

  constructor(shape: SceneObject) {
    this.shape = shape;
    shape.position.set(0, 0, 0);
    shape.updateMatrix();
  }

  convert(plane?: IntersectionPlane, quiet?: boolean): void {
    const { drawingService, notificationsManager } = Services;
    drawingService.newDNDStarted();
    const answer = drawingService.convertToFlatShape(this.shape, plane);
    this.#isConverted = answer === FLAT_SHAPE.started;
    if (!this.#isConverted) drawingService.canceledDND();
    if (quiet) return;
    if (this.#isConverted) notificationsManager.info(text('messages/dragAndDropAlerts/convertingShape'));
    else if (answer === FLAT_SHAPE.earlierDropRuns)
      notificationsManager.error(text('messages/dragAndDropAlerts/drawingAlert'));
    else
      notificationsManager.warning(
        text(
          answer === FLAT_SHAPE.tooComplex
            ? 'messages/dragAndDropAlerts/simplerShape'
            : 'messages/dragAndDropAlerts/wrongPlane',
        ),
      );
  }

  async convertFully(plane?: IntersectionPlane): Promise<void> {
    const { drawingService } = Services;
    drawingService.newDNDStarted();
    await new Promise<void>((resolve) => void drawingService.convertToFlatShape(this.shape, plane, resolve));
    this.#isConverted = true;
  }

  /** The drawing measures its outlines itself. */
  measure(): void {}

  moveTo(point: Vector3, skipSnap?: boolean): void {
    if (this.#isConverted) Services.drawingService.updateShapePosition(point, skipSnap);
    this.#position.copy(point);
  }

  /** A shape that was refused drops nothing: the user has been told. */
  async release({ type, uuid = '' }: DragDescription, plane?: IntersectionPlane): Promise<void> {
    if (!this.#isConverted) return;
    const { drawingService, tutorialRecordService } = Services;
    if (tutorialRecordService.getTutorialRecordingStatus()) {
      const kind = type === 'scene' ? 'scene' : 'primitives';
      tutorialRecordService.recordDragToScene(kind, uuid, this.#position, plane && describePlane(plane), true);
    }
    await drawingService.mouseReleased();
    drawingService.dndCompleted();
    Services.tutorialModeService.validateDragObjectToScene(this.#position);
  }

  cancel(): void {
    Services.drawingService.canceledDND();
  }
}
