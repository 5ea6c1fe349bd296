/*
 * Connects the brush tools with the sculpting session, the panel and the undo log. The first brush
 * to be activated opens the session in #enter; a later one merely changes the shared BrushChoice,
 * which is then applied and shown in the panel. Saving and cancelling both end the session through
 * deActivate and clean up in #leave. During animation recording, a snapshot of the vertices is
 * kept as well, and each new key is made from the difference to it.
 */
import type { Mesh } from '../../../kernel/geometry/contracts';
import { keepStartingState } from '../../animation/startingState';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import type { UndoRedoToolStroke } from '../../history/toolStroke';
import { longWork } from '../../tools/longWork';
import type { Tool } from '../../tools/tool';
import { TransformationsBlockModes } from '../../tools/toolEnumerations';
import type { SaveCallback, ToolImplementation } from '../../tools/toolImplementation';
import type { ModifiersState } from '../../ui/keys/hotKeysService';
import { loadOwnAlphaBrushes } from './alphaBrushList';
import { BrushChoice } from './brushChoice';
import { askToAddDetail } from './detailDialog';
import { SculptingPanel } from './sculptingPanel';
import { type MaskRecord, type MeshRecord, type MoveRecord, registerSculptingActs } from './sculptRecords';

declare module '../../core/services' {
  interface ServiceMap {
    sculptingToolService: SculptingToolService;
  }
}

/**
 * Takes three numbers per vertex and leaves out whatever the array holds beyond the vertices in
 * use: 100 vertices give 300 numbers. The slice is a copy, so later strokes don't alter the
 * snapshot.
 */
const copyVertices = ({ geometry }: Mesh) => geometry.getVertices().slice(0, geometry.getVertexAmount() * 3);

/** Carries out every brush: the first one opens a session, and the others take it over. */
class SculptingToolService implements ToolImplementation {
  readonly activeTransformationsBlockMode = TransformationsBlockModes.All;
  /**
   * Outlives the sessions, unlike the panel, which #leave drops. The next session therefore starts
   * from the choice as it was left, apart from the dynamic state and the held keys that #enter
   * sets.
   */
  readonly #choice = new BrushChoice();
  #panel: SculptingPanel | undefined;
  /** The vertices at the last animation key. */
  #animationSnapshot: Float64Array | undefined;

  constructor() {
    registerSculptingActs(Services.sculptingService.getActiveObject);
  }

  isActive = (): boolean => Services.toolsAPI.Sculpting.isActive();

  /** The Sculpt button. */
  toggleLastUsedBrush(source?: string): Promise<unknown> {
    const { Sculpting } = Services.toolsAPI;
    return Sculpting.toggle(Sculpting.getLastUsedTool() ?? 'brush', source);
  }

  async activate(tool: Tool): Promise<unknown> {
    if (!Services.sculptingService.isEnabled() && !(await this.#enter(tool))) return tool.ToolActivationDeclined;
    // Must come before the switch, while the markup of the previous brush is still in the document
    // to be read.
    this.#panel?.rememberArrangement();
    this.#choice.choose(tool);
    this.parametersUpdated();
    return tool;
  }

  findUntried = () => Services.sculptingService.findUntried();

  createUIModel(): SculptingPanel {
    // The same model is returned until #leave clears it, so a switch of brush keeps the panel's
    // state.
    this.#panel ??= new SculptingPanel(this.#choice, () => this.#registerAnimation());
    return this.#panel;
  }

  parametersUpdated(): void {
    this.#choice.apply();
    this.#panel?.refresh();
  }

  performIncreaseOrDecreaseCommand(_tool: Tool, step: number): void {
    this.#choice.writeSettings({ size: this.#choice.readSettings().size + step });
    this.parametersUpdated();
  }

  async saveChanges(tool: Tool, callback: SaveCallback): Promise<void> {
    const { sculptingService: session, undoRedoLogService, eventManagerService, usageMonitor } = Services;
    // Fetched in advance, because the session no longer knows its mesh once deActivate has
    // succeeded.
    const mesh = session.getActiveObject();
    const beforeCentering = () => {
      // A last key is needed when something was edited since the previous one, or when the number
      // of vertices has changed.
      if (mesh?.geometry.getAnimationData()._editedByTool || this.#hasOtherVertices()) this.#registerAnimation();
    };
    // A failure is passed on as a rejection with false. The cleanup below is then skipped, which
    // fits the session staying open so that the user can carry on.
    await longWork({
      text: 'messages/sculpting/startedToFinalize',
      failureText: 'messages/sculpting/failedToFinalize',
      cancellable: false,
      run: () => session.deActivate({ beforeCentering, undoUsage: undoRedoLogService.beginToolUsageForUndo(tool) }),
    }).catch(() => Promise.reject(false));
    this.#leave();
    if (mesh) {
      usageMonitor.toolUsedWithInput(tool, [mesh], [mesh]);
      eventManagerService.Transformation.ObjectTransformationCompleted.broadcast(mesh.uuid);
    }
    tool.invokeCallback(callback);
  }

  async cancelChanges(): Promise<boolean> {
    const run = () => Services.sculptingService.deActivate();
    const texts = { text: 'messages/sculpting/startedCancellation', failureText: 'messages/sculpting/failedToCancel' };
    const isCancelled = await longWork({ ...texts, cancellable: false, run }).then(
      () => true,
      () => false,
    );
    // Runs whether or not the cancellation succeeded, in contrast to saveChanges; the result tells
    // the caller which it was.
    this.#leave();
    return isCancelled;
  }

  /**
   * Undo and redo share one path, since the data already holds the state to be put in place. The
   * direction appears only in the error text.
   */
  makeUndoForStroke = (_tool: Tool, stroke: UndoRedoToolStroke, data: unknown) => this.#replay('undo', stroke, data);
  makeRedoForStroke = (_tool: Tool, stroke: UndoRedoToolStroke, data: unknown) => this.#replay('redo', stroke, data);

  async #replay(direction: string, { actionId }: UndoRedoToolStroke, data: unknown): Promise<void> {
    const { sculptingService: session } = Services;
    if (actionId === 'verticesMove') return session.applyGeometryFragmentFromUndo(data as MoveRecord);
    if (actionId === 'masking') return session.applyMaskUpdateFromUndo(data as MaskRecord);
    if (actionId !== 'remesh') throw new Error(`${direction} for sculpting action ${actionId} is not implemented`);
    await session.applyGeometryReplacementFromUndo(data as MeshRecord);
    // A mesh record can lead back across a switch between static and dynamic, so the choice takes
    // its value from the geometry that has come back.
    this.#choice.dynamic = !!session.getActiveObject()?.geometry.isDynamic();
    this.#panel?.refresh();
  }

  /** False when the session could not be opened; the user has been told. */
  async #enter(tool: Tool): Promise<boolean> {
    const { sculptingService: session, hotKeysService, mainService, objectTransformationsService } = Services;
    const { addsDetail, segments } = await askToAddDetail();
    // The error is dropped here because the user has been told; whether the session opened is
    // judged by the mesh that follows.
    await session.enableSculpting(addsDetail, segments).catch(() => {});
    const mesh = session.getActiveObject();
    if (!mesh) return false;
    if (!mesh.geometry.hasCorrectEdgeStructure()) warn('messages/nonManifoldEdges', { toolName: tool.getName() });
    this.#choice.dynamic = mesh.geometry.isDynamic();
    // The subscription reports changes only, so keys that are already down have to be read once by
    // hand.
    this.#choice.holdKeys(hotKeysService.getModifiersState());
    hotKeysService.subscribeForModifiersChanges(this.#onModifiers);
    objectTransformationsService.setMode('sculpting');
    if (mainService.getAnimationRecordingStatus()) this.#startAnimation(mesh);
    await loadOwnAlphaBrushes();
    return true;
  }

  #leave(): void {
    const { hotKeysService, objectTransformationsService, undoRedoLogService } = Services;
    // Works because #onModifiers is an arrow property: the very same function was subscribed in
    // #enter.
    hotKeysService.unsubscribeFromModifiersChanges(this.#onModifiers);
    objectTransformationsService.setMode('transformation');
    undoRedoLogService.discardToolStrokes();
    this.#panel = undefined;
    this.#animationSnapshot = undefined;
  }

  readonly #onModifiers = (modifiers: ModifiersState): void => {
    this.#choice.holdKeys(modifiers);
    this.parametersUpdated();
  };

  #startAnimation(mesh: Mesh): void {
    mesh.geometry.removeAnimations();
    keepStartingState(mesh);
    this.#animationSnapshot = copyVertices(mesh);
  }

  /** A remesh or a refinement has come since the last key. */
  #hasOtherVertices(): boolean {
    const [mesh, before] = [Services.sculptingService.getActiveObject(), this.#animationSnapshot];
    // A snapshot of 1000 vertices has 3000 numbers; after a remesh to 1200 the mesh has 3600, and
    // the two can't be compared any more.
    return !!mesh && !!before && before.length !== mesh.geometry.getVertexAmount() * 3;
  }

  #registerAnimation(): void {
    const [mesh, before] = [Services.sculptingService.getActiveObject(), this.#animationSnapshot];
    // There is a snapshot only if recording was on when the session opened, so outside of
    // recording this does nothing.
    if (!mesh || !before) return;
    mesh.geometry.getAnimationData()._editedByTool = false;
    if (this.#hasOtherVertices()) {
      // The earlier keys and the state before them describe vertices that are gone.
      this.#startAnimation(mesh);
      warn('messages/sculpting/noKeyAfterRemesh');
    } else {
      // The new snapshot is the end of this key and at the same time the start of the next, while
      // before still holds the previous one.
      this.#animationSnapshot = copyVertices(mesh);
      mesh.geometry.registerMorphTargetDataForAnimation(before, this.#animationSnapshot, mesh.name, 'sculpting');
      Services.notificationsManager.info(text('messages/animationAdded'));
    }
    Services.eventManagerService.animationsAmountChanged();
  }
}

Services.addFactory('sculptingToolService', () => new SculptingToolService());
