import { Vector3 } from 'three';
import { roundToHundredths } from '../../../kernel/base/numbers';
import { ReferenceHandle, type ReferencePlane } from '../../../kernel/scene/referenceImages';
import { Services } from '../../core/services';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import type {
  InteractionExecutionContext,
  InteractionFilterContext,
  PointerLike,
} from '../../scene/pointer/interactionService';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { holdPointer } from '../../transform/heldPointer';
import {
  type HandleName,
  isFacing,
  listHandles,
  listImages,
  nameOfHandle,
  type PlacedImage,
  scaleFromCorner,
} from './placement';

interface Drag {
  image: PlacedImage;
  handle: ReferenceHandle;
  start: { centre: Vector3; corner: Vector3; opposite: Vector3; scale: number };
  /** From what is dragged to where it was taken hold of. */
  grab: Vector3;
  step: UndoRedoOperation;
  hasMoved: boolean;
  letGo(): void;
}

/** What a tutorial says of a drag. */
interface TaughtDrag {
  imageIndex?: number;
  gizmoName?: HandleName;
  planeName?: string;
  position?: { x: number; y: number; z: number };
}

const USAGE = 'referenceImageUpdate';
const TOOL = 'referenceImage';
const references = () => Services.mainService.getReferenceImages();

const readTaught = (): TaughtDrag | undefined => {
  const data = Services.tutorialModeService.getActiveStepData('dragDetail');
  return data?.toolId === TOOL ? ((data.additionalData ?? {}) as TaughtDrag) : undefined;
};

export const beginImageStep = (image: PlacedImage): UndoRedoOperation =>
  Services.undoRedoLogService.beginCurrentToolUsageForUndo(USAGE).referenceImageUpdated(image);

/** What the next step goes back to. */
export function keepPlace({ _data: data }: PlacedImage): void {
  const { scale, x, y, z } = data;
  data.undoRedoData = { opacity: data.undoRedoData?.opacity ?? data.opacity.value, scale, x, y, z };
}

/** Lets the pictures be moved and scaled by their handles while their panel is open. */
export class HandleDrags {
  readonly #isOpen: () => boolean;
  readonly #place: (image: PlacedImage) => void;
  #drag: Drag | undefined;

  constructor(isOpen: () => boolean, place: (image: PlacedImage) => void) {
    this.#isOpen = isOpen;
    this.#place = place;
    Services.interactionService.layers.referenceImage.setFilters({
      mousedown: (event, context) => this.#press(event, context),
      mousemove: (event) => this.#hover(event),
    });
  }

  /** Every handle in its own colour; the one that a tutorial asks for is marked. */
  markForTutorial(): void {
    const taught = isTutorialPlaying() ? readTaught() : undefined;
    for (const image of listImages(references())) {
      for (const handle of listHandles(image)) {
        handle.isHighlightedByTutorial =
          taught?.imageIndex === image._data.index && taught.gizmoName === nameOfHandle(image, handle);
      }
    }
    this.#colorHandles();
  }

  /** Does the drag of the playing tutorial, in the learner's place. */
  playTaughtDrag(): void {
    const taught = readTaught();
    const image = listImages(references()).find(({ _data }) => _data.index === taught?.imageIndex);
    if (!taught?.position || !taught.gizmoName || !image) return;
    const { x, y, z } = taught.position;
    const step = beginImageStep(image);
    if (taught.gizmoName === 'move') this.#moveTo(image, new Vector3(x, y, z), taught.planeName);
    else this.#scaleTo(image, this.#readStart(image, image.gizmos[taught.gizmoName]), new Vector3(x, y, z));
    keepPlace(image);
    step.operationCompleted();
    Services.tutorialModeService.validateDetailGizmoDrag();
  }

  #listGrabbable(): ReferenceHandle[] {
    const free = listImages(references()).filter(({ visible, _data }) => visible && !_data.isLocked);
    return free.flatMap(listHandles);
  }

  #pickHandle(event: PointerLike): ReferenceHandle | undefined {
    const [hit] = Services.threejsService.getIntersects(event, this.#listGrabbable(), false);
    return hit?.object instanceof ReferenceHandle ? hit.object : undefined;
  }

  #colorHandles(chosen?: ReferenceHandle): void {
    for (const handle of this.#listGrabbable()) {
      const own = handle.isHighlightedByTutorial ? handle.tutorialHighlightColor : handle.unselectedColor;
      handle.material.uniforms.diffuse.value.copy(handle === chosen ? handle.selectedColor : own);
    }
  }

  #hover(event: PointerLike): void {
    if (this.#isOpen() && !this.#drag) this.#colorHandles(this.#pickHandle(event));
  }

  #readStart(image: PlacedImage, handle: ReferenceHandle): Drag['start'] {
    const corner = handle.getWorldPosition(new Vector3());
    return {
      centre: image.getWorldPosition(new Vector3()),
      corner,
      opposite: handle.opposite?.getWorldPosition(new Vector3()) ?? corner,
      scale: image._data.scale,
    };
  }

  #press(event: PointerLike, context: InteractionFilterContext): void {
    const handle = this.#isOpen() ? this.#pickHandle(event) : undefined;
    const image = listImages(references()).find((one) => handle && listHandles(one).includes(handle));
    if (!handle || !image) return;
    const taught = readTaught();
    const isAsked = taught?.gizmoName === nameOfHandle(image, handle) && taught.imageIndex === image._data.index;
    if (isTutorialPlaying() && !isAsked) return;
    const plane = references().planes[image._data.plane];
    const [hit] = Services.threejsService.getIntersects(event, plane, false);
    if (!hit) return;
    const start = this.#readStart(image, handle);
    const grab = hit.point.clone().sub(handle.name === 'move' ? start.centre : start.corner);
    this.#drag = {
      image,
      handle,
      start,
      grab,
      step: beginImageStep(image),
      hasMoved: false,
      letGo: holdPointer(event),
    };
    const release = (released: PointerLike, execution: InteractionExecutionContext) =>
      this.#release(released, execution);
    context.startInteractionWithPreparedHandlerUsingEvent(event, 'referenceImageService', {
      mousemove: (moved, execution) => this.#follow(moved, execution),
      mouseup: release,
      mouseout: release,
    });
    if (taught?.position) this.#showTaughtPoint(taught, grab);
  }

  #showTaughtPoint({ position }: TaughtDrag, grab: Vector3): void {
    Services.tutorialVisualizationHelperService.showPreviewCube(grab.clone().add(position ?? { x: 0, y: 0, z: 0 }));
  }

  #isOnTaughtPoint(event: PointerLike): boolean {
    const cube = Services.mainService.getTutorialPreviewHelper()._tutorialPreviewCube;
    const isOver = cube.parent !== null && Services.threejsService.getIntersects(event, cube, false).length > 0;
    const { tutorialVisualizationHelperService: marks } = Services;
    if (isOver) marks.highlightCube();
    else marks.cleanCubeHighlight();
    return isOver;
  }

  #follow(event: PointerLike, context: InteractionExecutionContext): void {
    context.skipLayersFlow();
    const drag = this.#drag;
    if (!drag) return;
    const { image, handle, start, grab } = drag;
    drag.hasMoved = true;
    const { planes } = references();
    const camera = Services.cameraService.getCamera();
    const isMove = handle.name === 'move';
    const targets = isMove
      ? Object.values(planes.children as ReferencePlane[]).filter((plane) => isFacing(plane, camera))
      : [planes[image._data.plane]];
    const [hit] = Services.threejsService.getIntersects(event, targets, false);
    if (!hit) return;
    const taught = isTutorialPlaying() ? readTaught() : undefined;
    const isTaught = taught?.position && this.#isOnTaughtPoint(event);
    const point =
      isTaught && taught.position ? new Vector3().copy(taught.position as Vector3) : hit.point.clone().sub(grab);
    const plane = targets.find((one) => one === hit.object);
    if (isMove) this.#moveTo(image, point, (isTaught && taught.planeName) || plane?._data.name);
    else this.#scaleTo(image, start, point);
  }

  #moveTo(image: PlacedImage, { x, y, z }: Vector3, planeName?: string): void {
    const { planes } = references();
    const plane = (planes.children as ReferencePlane[]).find(({ _data }) => _data.name === planeName);
    Object.assign(image._data, { x, y, z, ...(plane && { plane: plane._data.name }) });
    this.#place(image);
  }

  #scaleTo(image: PlacedImage, start: Drag['start'], point: Vector3): void {
    const { centre, scale } = scaleFromCorner(references().planes[image._data.plane], start, point);
    const { x, y, z } = centre;
    Object.assign(image._data, { x, y, z, scale });
    this.#place(image);
  }

  #release(event: PointerLike, context: InteractionExecutionContext): void {
    context.skipLayersFlow();
    context.completeInteractionAndDetachHandler();
    const drag = this.#drag;
    this.#drag = undefined;
    if (!drag) return;
    const { image, handle, step, hasMoved, letGo } = drag;
    letGo();
    this.#colorHandles();
    keepPlace(image);
    // A mere click changes nothing.
    if (hasMoved) step.operationCompleted();
    const { tutorialRecordService: recorder, tutorialModeService: player } = Services;
    if (hasMoved && recorder.getTutorialRecordingStatus()) {
      const { x, y, z } = handle.getWorldPosition(new Vector3());
      recorder.recordDragDetaileGizmo(
        TOOL,
        'Reference Image',
        {
          gizmoName: nameOfHandle(image, handle),
          imageIndex: image._data.index,
          planeName: image._data.plane,
          position: { x: roundToHundredths(x), y: roundToHundredths(y), z: roundToHundredths(z) },
        },
        handle.name === 'move' ? 'move image' : 'scale image',
      );
    }
    if (!isTutorialPlaying() || !readTaught()) return;
    const isOnPoint = this.#isOnTaughtPoint(event);
    Services.tutorialVisualizationHelperService.hidePreviewCube();
    if (isOnPoint) player.validateDetailGizmoDrag();
  }
}
