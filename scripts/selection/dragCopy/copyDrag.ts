import { Vector3 } from 'three';
import { LineMaterial, type LineMaterialParameters } from 'three/addons/lines/LineMaterial.js';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { spanPickMesh } from '../../../kernel/gizmos/gizmoFrame';
import { CopySnapping } from '../../../kernel/gizmos/snapping/copySnapping';
import { WideLine } from '../../../kernel/scene/previewHelper';
import { createWireGeometry } from '../../../kernel/scene/wireGeometry';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type {
  HandlerCallbacks,
  InteractionExecutionContext,
  PointerLike,
} from '../../scene/pointer/interactionService';
import { controller } from '../regions/regionRecord';
import { Copies } from './copies';

/** In pixels: a shorter way is a click with a key held. */
const LEAST_WAY = 20;
const PLANE_SIZE = 500_000;
const UP = new Vector3(0, 1, 0);

class HelperLine extends WideLine {
  constructor(look: LineMaterialParameters) {
    super(createWireGeometry([UP, UP], [[0, 1]]), new LineMaterial({ linewidth: 2, ...look }));
    const { width, height } = Services.rendererService.canvas;
    this.material.resolution.set(width, height);
    Object.assign(this, { renderOrder: 1, visible: false, frustumCulled: false });
    Services.mainService.addToSceneHelpers(this);
  }

  showBetween(ends: readonly Vector3[] | undefined): void {
    this.visible = ends !== undefined;
    for (const [place, end] of ends?.entries() ?? []) this.geometry.getVertices()[place].copy(end);
    this.geometry.updateRenderingBuffers();
  }

  override dispose(): void {
    this.removeFromParent();
    this.geometry.dispose();
    this.material.dispose();
  }
}

/** One drag, from the press to the copies' being selected. */
export class CopyDrag {
  /** Never rejects. */
  readonly ended: Promise<void>;
  /** For the interaction that the press begins: a press that had to wait is followed by the events that waited with it. */
  readonly handlers: HandlerCallbacks = {
    mousemove: (event, context) => {
      context.skipLayersFlow();
      this.#follow(event);
    },
    mouseup: (_event, context) => this.#release(context),
    mouseout: (_event, context) => this.#release(context),
  };
  readonly #held = new AbortController();
  readonly #press: PointerLike;
  readonly #direction: string | undefined;
  readonly #plane: IntersectionPlane;
  readonly #snapping: CopySnapping;
  /** From where the copies are placed to where the hand holds them. */
  readonly #grip = new Vector3();
  readonly #guide = new HelperLine({ color: 0x009933 });
  readonly #marker = new HelperLine({ color: 0x0055ff, transparent: true, depthTest: false });
  readonly #delta = new Vector3();
  #copies: Copies | undefined;
  #wakeKeys: (() => void) | undefined;

  constructor(press: PointerLike, direction?: string, plane?: IntersectionPlane) {
    const box = Services.mainService.getSurroundingBox();
    this.#press = press;
    this.#direction = direction;
    this.#snapping = new CopySnapping(box.center, box.size(), direction);
    this.#plane = plane ?? new IntersectionPlane().setFromPointAndNormal(this.#findPressed(), UP);
    spanPickMesh(this.#plane, PLANE_SIZE);
    const held = this.#findPoint(press);
    if (held) this.#grip.subVectors(held, this.#snapping.start);
    const asked = this.#findAskedPoint();
    if (asked) Services.tutorialVisualizationHelperService.showPreviewCube(asked);
    this.ended = this.#run().catch(globalThis.reportAppError);
  }

  async #run(): Promise<void> {
    try {
      await this.#waitForRelease();
      if (await this.#copies?.waitUntilMade()) this.#finish();
    } finally {
      this.#wakeKeys?.();
      this.#guide.dispose();
      this.#marker.dispose();
      if (Services.tutorialModeService.isTutorialMode()) Services.tutorialVisualizationHelperService.hidePreviewCube();
    }
  }

  /** Nobody tells the page of a release that happens while another window has the focus. */
  #waitForRelease(): Promise<unknown> {
    const { signal } = this.#held;
    window.addEventListener('blur', () => Services.interactionService.callMouseOutFunctions(this.#press), { signal });
    return new Promise((resolve) => signal.addEventListener('abort', resolve));
  }

  /** Without copies it may have been a click. */
  #release(context: InteractionExecutionContext): void {
    context.completeInteractionAndDetachHandler();
    if (this.#copies) context.skipLayersFlow();
    this.#held.abort();
  }

  #follow(event: PointerLike): void {
    const { mainService, hotKeysService, eventManagerService } = Services;
    const way = Math.max(Math.abs(event.clientX - this.#press.clientX), Math.abs(event.clientY - this.#press.clientY));
    if (way <= LEAST_WAY) return;
    // Undoing or deleting in the middle of the drag would break it.
    this.#wakeKeys ??= hotKeysService.enterModalMode();
    this.#copies ??= new Copies();
    const asked = this.#findTutorialPoint(event);
    const wished = asked ?? this.#findPoint(event);
    if (!wished) return;
    const { start } = this.#snapping;
    const reach = asked ? 0 : this.#snapping.reachAt(wished, mainService.getViewport().getActiveCamera());
    const { point, isAligned, marker } = this.#snapping.snap(wished, reach);
    this.#guide.showBetween(isAligned ? [start, point] : undefined);
    this.#marker.showBetween(marker);
    this.#copies.moveBy(this.#delta.subVectors(point, start));
    controller()._moveTransformation.showWay(start, this.#delta);
    eventManagerService.objectTransformationRunning(this.#direction, 'gizmo', 'move');
  }

  #findPressed(): Vector3 {
    const { threejsService } = Services;
    const [hit] = threejsService.getIntersects(this.#press, threejsService.getSelectedObjects(), false);
    return hit?.point ?? this.#snapping.start;
  }

  #findPoint(event: PointerLike): Vector3 | undefined {
    const [hit] = Services.threejsService.getIntersects(event, this.#plane._planeMesh ?? undefined, false);
    return hit && this.#snapping.constrain(hit.point, this.#plane).sub(this.#grip);
  }

  #findAskedPoint(): Vector3 | undefined {
    const player = Services.tutorialModeService;
    const delta = player.isTutorialMode() ? player.getDragCopyDelta() : undefined;
    return delta && this.#snapping.start.clone().add(delta);
  }

  /** The cube of a tutorial draws the copy to where its step wants it. */
  #findTutorialPoint(event: PointerLike): Vector3 | undefined {
    const {
      tutorialModeService: player,
      tutorialVisualizationHelperService: marks,
      threejsService,
      mainService,
    } = Services;
    if (!player.isTutorialMode()) return undefined;
    const isHit =
      threejsService.getIntersects(event, mainService.getTutorialPreviewHelper()._tutorialPreviewCube, false).length >
      0;
    if (isHit) marks.highlightCube();
    else marks.cleanCubeHighlight();
    return isHit ? this.#findAskedPoint() : undefined;
  }

  #finish(): void {
    const {
      tutorialModeService: player,
      tutorialRecordService: recorder,
      notificationsManager,
      usageMonitor,
    } = Services;
    const drag = [this.#delta, this.#direction !== undefined, this.#direction] as const;
    if (player.isTutorialMode() && !player.isDragCopyCorrect(...drag)) {
      this.#copies?.discard();
      return;
    }
    const isRecording = recorder.getTutorialRecordingStatus();
    // Undo takes back the step of the lesson, too.
    const before = isRecording ? recorder.getUndoRedoData(true, true) : undefined;
    if (isRecording) recorder.recordDragCopy(...drag);
    this.#copies?.keep(before);
    notificationsManager.success(text('messages/copied/objects'));
    usageMonitor.appFeatureUsedWithResult('dragCopy', true, null, 'dragCopy');
    if (player.isTutorialMode()) player.stepCompleted();
  }
}
