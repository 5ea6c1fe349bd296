import { isSameData } from '../../../kernel/base/isSameData';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { buildPathSweep, type SweepBuilder } from '../../../kernel/region/extrusion/sweep';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import type { PickedPath } from '../../selection/pickedPath';
import type { HeldSettings } from '../../tools/heldSettings';
import { longWork, type WorkProgress } from '../../tools/longWork';
import type { Tool } from '../../tools/tool';
import { followChangedObjects, ToolBackup } from '../../tools/toolBackup';
import type { PendingWork } from '../../tools/toolImplementation';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { applyShown, type Extrusion, type Run, runExtrusionMacro, showExtrusion } from './extrusionRuns';
import { ExtrusionMacro, type PackedMacro } from './macro';
import type { ExtrusionSettings } from './options';
import { type AppliedUse, recordUses } from './recording';

/** The object between two strokes, and the Applies that led there. Geometries are never written into, only replaced. */
interface ExtrusionSnapshot {
  backup: ToolBackup;
  uses: readonly AppliedUse[];
}

/** The preview follows the distance, or the object itself carries the result of the macro or of the path. */
type Showing = 'interactive' | 'macro' | 'path';

const MOST_ELEMENTS = 150_000;
const QUIET_TIME = 300;

function isTooComplex({ geometry }: SceneObject): boolean {
  const { polygons = [], faces = [], edges = [] } = Services.regionSelectionService.getAllSelectionIds();
  const whole = geometry.isMesh() ? geometry.getFaceAmount() : geometry.getEdgeAmount();
  const isTooMuch = (polygons.length || faces.length || edges.length || whole) > MOST_ELEMENTS;
  if (isTooMuch) warn('messages/tooComplexGeometryMayBeProduced');
  return isTooMuch;
}

function tellIfCompleted(isCompleted: boolean): boolean {
  if (isCompleted) Services.notificationsManager.success(text('messages/extrusion/completed'));
  return isCompleted;
}

/** One use of the tool. Its operations run one after the other and never reject: what went wrong has been told. */
export class ExtrusionSession {
  readonly isInset: boolean;
  readonly object: SceneObject;
  /** Polygons or faces are picked: there are steps and paths. */
  readonly areOptionsAvailable: boolean;
  showing: Showing = 'interactive';
  path: PickedPath | undefined;
  /** The panel's, once there is one. */
  readMacro = (): ExtrusionMacro => new ExtrusionMacro();
  /** An operation has ended. */
  onSettled = (): void => {};
  readonly #defaults: ExtrusionSettings;
  readonly #snapshots: ExtrusionSnapshot[];
  #current = 0;
  #queue: Promise<unknown> = Promise.resolve();
  #waiting = 0;
  #isOver = false;

  constructor(
    readonly tool: Tool,
    readonly settings: HeldSettings<ExtrusionSettings>,
    readonly backup: ToolBackup,
  ) {
    const { polygons = [], faces = [] } = Services.regionSelectionService.getAllSelectionIds();
    this.isInset = tool.id === 'inset';
    this.object = backup.objects[0].object;
    this.areOptionsAvailable = polygons.length + faces.length > 0;
    this.#defaults = settings.read();
    backup.objects[0].bakeTurnAndScale();
    this.#snapshots = [{ backup: new ToolBackup([this.object]), uses: [] }];
  }

  get amountName() {
    return this.isInset ? 'insetAmount' : 'extrusionAmount';
  }

  isDynamicApplyUsed = (): boolean => this.#uses().length > 0;
  packMacro = (): PackedMacro => this.readMacro().packScenario(this.settings.read()[this.amountName]);

  pendingWork(): PendingWork {
    const { steps, repeat } = this.packMacro();
    const settings = this.settings.read();
    if (this.path || steps.length > 0 || repeat !== 1 || !isSameData(settings, this.#defaults)) return 'changed';
    return settings[this.amountName] === 0 ? 'nothing' : 'shown';
  }

  /** Shows anew what was shown, with the settings as they are now. */
  refresh(): Promise<boolean> {
    return this.#work((progress) => this.#showAs(this.showing, progress));
  }

  showMacroPreview(): Promise<boolean> {
    return this.#work((progress) => this.#showAs('macro', progress)).then(tellIfCompleted);
  }

  /** Without a path, the plain extrusion shows again. */
  async setPath(path: PickedPath | undefined): Promise<boolean> {
    const isDone = await this.#work((progress) => {
      this.path = path;
      return this.#showAs(path ? 'path' : 'interactive', progress);
    }, path && 'messages/extrusion/processingPath');
    return path ? tellIfCompleted(isDone) : isDone;
  }

  applyInteractiveAmounts(): void {
    if (this.showing === 'path') return;
    if (this.showing === 'macro' || this.#waiting > 0) void this.refresh();
    else if (!isTooComplex(this.object)) this.#moveToAmounts();
  }

  /** Keeps the result as a stroke, and shows the next extrusion on it. */
  async dynamicApply(): Promise<boolean> {
    const isDone = await this.#work(async (progress) => {
      const { showing } = this;
      const use = this.#describeUse();
      if (!(await this.#run({ progress, keepSelection: true }))) throw false;
      const before = this.#current;
      this.#current = this.#snapshots.push({ backup: new ToolBackup([this.object]), uses: [...this.#uses(), use] }) - 1;
      Services.undoRedoLogService
        .getToolStrokes()
        ?.rememberToolAction({ snapshot: this.#current }, { snapshot: before });
      Services.eventManagerService.refreshSceneGraph();
      this.settings.write({ isJoined: false });
      await this.#showAs(showing, progress);
    });
    return this.areOptionsAvailable ? tellIfCompleted(isDone) : isDone;
  }

  goToStroke(data: unknown, textKey: string): Promise<boolean> {
    return this.#work((progress) => {
      this.#current = Number(Object(data).snapshot);
      this.settings.write({ isJoined: false });
      this.#restoreSnapshot();
      return this.#showAs(this.showing, progress);
    }, textKey);
  }

  /** What was applied before stays and is one step of the history, whatever becomes of the last extrusion. */
  async save(): Promise<void> {
    const { undoRedoLogService: history } = Services;
    const use = this.#describeUse();
    let usage: UndoRedoOperation | undefined;
    const isDone = await this.#work(async (progress) => {
      const undoUsage = history.beginToolUsageForUndo(this.tool);
      if (await this.#run({ progress, keepSelection: false, undoUsage })) usage = undoUsage;
      else if (!this.isDynamicApplyUsed()) throw false;
    }, 'messages/extrusion/finalizing');
    const completed = isDone ? usage : undefined;
    if (!completed && !this.isDynamicApplyUsed()) return this.cancel();
    this.#isOver = true;
    if (!completed) this.#restoreSnapshot();
    this.#complete(completed ?? history.beginToolUsageForUndo(this.tool));
    recordUses(this.tool, this.#defaults, [...this.#uses(), use]);
    tellIfCompleted(!!completed);
  }

  async cancel(): Promise<void> {
    this.#isOver = true;
    await this.#queue;
    Services.regionTransformationService.cleanGeometryHolder();
    this.backup.restore();
    Services.regionTransformationService.cancelExtrusion();
    Services.eventManagerService.refreshSceneGraph();
  }

  #uses = (): readonly AppliedUse[] => this.#snapshots[this.#current].uses;
  #describeUse = (): AppliedUse => ({ settings: this.settings.read(), macro: this.packMacro(), path: this.path?.pick });

  #describeExtrusion(): Extrusion {
    const settings = this.settings.read();
    return { settings, isInset: this.isInset, distance: settings[this.amountName] };
  }

  /** Picks that were cut away entirely leave nothing to go on from: without any, all of the object would move. */
  #canGoOn(): boolean {
    const isUsedUp = this.areOptionsAvailable && !Services.regionSelectionService.hasSelection();
    return !isUsedUp && !isTooComplex(this.object);
  }

  #complete(usage: UndoRedoOperation): void {
    const { usageMonitor, snapService, eventManagerService: events, threejsService } = Services;
    const [start] = this.backup.objects;
    usageMonitor.transformationToolUsed(this.tool, { byToolUI: true });
    // A sketch that a solid was made of does not keep its baked form.
    if (!threejsService.getSelectedObjects().includes(this.object) && !this.isDynamicApplyUsed()) start.restore();
    snapService.performAutoSnapIfEnabled('extrusion', true, usage);
    this.backup.recordIn(usage);
    this.backup.dropDimensions();
    usage.operationCompleted();
    if (start.isChanged() && start.original.hasAnimationsRecorded()) {
      this.object.geometry.removeAnimations();
      events.animationsAmountChanged();
    }
    this.backup.release();
    followChangedObjects();
    events.refreshSceneGraph();
  }

  #moveToAmounts(): void {
    const { distance, settings } = this.#describeExtrusion();
    Services.regionTransformationService.updateInteractiveExtrusion(distance, true);
    Services.regionTransformationService.updateHolesExtrusion(settings.holesExtrusionAmount, true);
  }

  #restoreSnapshot(): void {
    Services.regionTransformationService.cleanGeometryHolder();
    this.#snapshots[this.#current].backup.restore();
    Services.regionTransformationService.resetExtrusionDirection();
    Services.mainService.updateHolder();
  }

  async #showInteractive(): Promise<void> {
    if (this.object.geometry !== this.#snapshots[this.#current].backup.objects[0].original) this.#restoreSnapshot();
    this.showing = 'interactive';
    this.#updateArrow();
    if (this.#canGoOn()) await showExtrusion(this.#describeExtrusion());
  }

  async #showAs(showing: Showing, progress: WorkProgress): Promise<void> {
    if (showing === 'interactive') return this.#showInteractive();
    if (this.showing === 'interactive' && this.object.visible) await this.#showInteractive();
    if (!(await this.#run({ progress, keepSelection: true }))) throw false;
    this.object.position.add(Services.snapService.findWayInside(this.object));
    this.object.updateMatrixWorld();
    this.showing = showing;
    this.#updateArrow();
  }

  /** A result that the object itself carries cannot be dragged. */
  #updateArrow(): void {
    const controller = Services.mainService.getTransformations();
    if (this.showing === 'interactive') controller._extrusionTransformation.updateVisibility();
    else controller._extrusionTransformation.hideGizmo();
    controller.updateGizmosVisibility();
  }

  /** Puts the result of the present settings into the object, starting from the current snapshot. */
  async #run(given: Omit<Run, 'object'>): Promise<boolean> {
    const { object, path } = this;
    const run = { ...given, object };
    if (this.showing !== 'interactive') await this.#showInteractive();
    if (!this.#canGoOn()) return false;
    if (path) {
      const points = path.initPoints.map((point) => object.worldToLocal(point.clone()));
      const sweep: SweepBuilder = (...contour) => buildPathSweep(points, ...contour);
      await showExtrusion({ ...this.#describeExtrusion(), sweep });
      return applyShown(run);
    }
    this.#moveToAmounts();
    return this.areOptionsAvailable
      ? runExtrusionMacro(this.packMacro(), this.#describeExtrusion(), run)
      : applyShown(run);
  }

  #work(run: (progress: WorkProgress) => Promise<void>, textKey = 'messages/extrusion/processing'): Promise<boolean> {
    const work = async () => {
      if (this.#isOver) throw false;
      await longWork({
        text: textKey,
        values: { toolName: this.tool.getName(), operation: this.tool.id },
        cancelText: 'messages/extrusion/canceled',
        cancellable: !isTutorialAtWork(),
        quietTime: QUIET_TIME,
        run,
        restoreText: 'messages/extrusion/restoring',
        restore: () => {
          this.path = undefined;
          this.#restoreSnapshot();
          return this.#showInteractive();
        },
      });
    };
    const settle = (isDone: boolean) => {
      this.#waiting--;
      if (!this.#isOver) this.onSettled();
      return isDone;
    };
    this.#waiting++;
    const outcome = this.#queue.then(work).then(
      () => settle(true),
      () => settle(false),
    );
    this.#queue = outcome;
    return outcome;
  }
}
