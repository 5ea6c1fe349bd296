/*
 * Runs one sculpting session on a mesh, from the backup taken at its start to either a finished
 * mesh or a complete rollback. enableSculpting prepares the geometry, creates the SculptApp and
 * connects the input; the setters then pass brush options on to the app, and deActivate takes
 * everything down again. Steps that replace or convert the whole geometry are wrapped in a mesh
 * record, begun before the change and closed after it, and undo brings such records back through
 * #replay. While long work or a replay is under way, a counter keeps the pointer from sculpting on
 * geometry that is about to change.
 */
import type { Geometry, Mesh } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import type { SymmetryAxis } from '../../../kernel/geometry/tables/transformData';
import { centerObject } from '../../../kernel/mesh/placement/baking';
import type { SculptBaseBrush } from '../../../kernel/sculpt/baseBrush';
import type { BrushManager, BrushName } from '../../../kernel/sculpt/brushManager';
import { BrushVisuals } from '../../../kernel/sculpt/brushVisuals';
import { SculptApp } from '../../../kernel/sculpt/sculptApp';
import { buildForSculpting, finishSculpted, makeDynamic } from '../../../kernel/sculpt/sculptedMesh';
import {
  countEdges,
  paintOf,
  redrawAround,
  refreshAround,
  renewBounds,
  scatterTriples,
} from '../../../kernel/sculpt/vertexLists';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { restoreRegionSelection } from '../../history/sceneHandlers';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import { longWork, tellFailure } from '../../tools/longWork';
import { readObjectState, writeObjectState } from '../../tools/objectState';
import { followChangedObjects, ToolBackup, type UntriedObjects } from '../../tools/toolBackup';
import { prepareForSculpting, rememberPickedParts, remeshEvenly } from './sculptedObject';
import { attachSculptInput } from './sculptInput';
import { beginMeshRecord, type MaskRecord, type MeshRecord, type MoveRecord } from './sculptRecords';

declare module '../../core/services' {
  interface ServiceMap {
    sculptingService: SculptingService;
  }
}

const DEFAULT_DETAIL_LEVEL = 7;
/** A cube has 393,216 faces then. */
export const HIGHEST_DETAIL_LEVEL = 8;

/**
 * Exists from a successful enableSculpting until deActivate. The mesh stays the same object
 * throughout, but its geometry is exchanged by a remesh or an undo, so read it from the mesh each
 * time and don't hold on to it.
 */
interface Session {
  readonly mesh: Mesh;
  readonly backup: ToolBackup;
  /** Object and selection become as they were before the session. */
  readonly rollbackGeometry: () => void;
  readonly app: SculptApp;
  readonly detachInput: () => void;
  /** The vertex colours are the object's own, and outlast the session. */
  keepsColors: boolean;
}

/** What Apply lets its caller do, once the finished mesh is in place. */
export interface Completion {
  /** The mesh still lies in the frame in which it was sculpted. */
  beforeCentering(): void;
  undoUsage: UndoRedoOperation;
}

/** One session of sculpting on the selected solid. The setters do nothing while none is open. */
class SculptingService {
  readonly #visuals = new BrushVisuals();
  #session: Session | undefined;
  /**
   * Kept outside the session because the axes are stored in the transform data of a geometry, and
   * a replaced geometry needs them set again. #takeUp does that, also for axes that were chosen
   * before a session was open.
   */
  #symmetry: [axes: readonly SymmetryAxis[], orientation: string] | undefined;
  /** Work that replaces the geometry is under way: the pointer has to wait. */
  #runningWork = 0;

  constructor() {
    Services.mainService.addToSceneHelpers(this.#visuals);
  }

  /**
   * An arrow property, so that it can be handed over as a bare function without losing its
   * instance, as SculptingToolService does when it registers the undo acts.
   */
  getActiveObject = (): Mesh | undefined => this.#session?.mesh;
  isEnabled = (): boolean => !!this.#session;
  findUntried = (): UntriedObjects | undefined => this.#session?.backup;

  /** After a failure the object is as it was, and the user has been told. */
  async enableSculpting(addsDetail: boolean, segments?: number): Promise<void> {
    const [mesh] = Services.threejsService.getSelectedObjects();
    if (!mesh || !isMesh(mesh)) throw new Error('Sculpting needs a selected solid.');
    // The backup and the picked parts are both taken before the geometry is prepared. The rollback
    // restores the object first and picks the parts after that, since the selection refers to the
    // restored geometry.
    const backup = await ToolBackup.take([mesh]);
    const pickPartsAgain = rememberPickedParts(mesh);
    const rollbackGeometry = () => {
      backup.restore();
      pickPartsAgain();
    };
    const keepsColors = mesh.areVertexColorsUsed();
    // Without added detail the level is 0. Otherwise a missing or zero segments gives 7, while 5
    // stays 5 and 12 is cut to 8.
    const detailLevel = addsDetail ? Math.min(segments || DEFAULT_DETAIL_LEVEL, HIGHEST_DETAIL_LEVEL) : 0;
    await longWork({
      text: 'messages/sculpting/preparingGeometry',
      failureText: 'messages/sculpting/failedToPrepare',
      cancellable: false,
      run: () => prepareForSculpting(mesh, backup.objects[0], detailLevel),
      restore: rollbackGeometry,
    });
    const app = this.#createApp();
    const detachInput = attachSculptInput(app, () => this.#runningWork === 0);
    // Set only after the preparation has succeeded, so a failure leaves no session behind. It must
    // also come before #takeUp, because setSymmetryAxes reaches the mesh through this field.
    this.#session = { mesh, backup, rollbackGeometry, app, detachInput, keepsColors };
    Services.mainService.getSurroundingBox().visible = false;
    this.#takeUp(this.#session);
  }

  /** Without a completion the backup comes back. When finishing fails, the session stays open as it was. */
  async deActivate(completion?: Completion): Promise<void> {
    const session = this.#session;
    if (!session) return;
    // Ends a stroke that is still being drawn, before the mesh is finished or rolled back beneath
    // it.
    session.app.onDeviceUp();
    if (completion) await this.#holdingPointer(() => this.#finish(session, completion));
    // Reached only if finishing did not throw, which is what keeps the session open after a
    // failure. From here on getActiveObject returns undefined, so a caller that needs the mesh
    // later has to fetch it beforehand.
    this.#session = undefined;
    session.detachInput();
    session.app.clear();
    session.app.detachStrokesHistory();
    if (completion) session.backup.release();
    else session.rollbackGeometry();
    Services.mainService.getSurroundingBox().visible = true;
    followChangedObjects();
    Services.eventManagerService.animationsAmountChanged();
    Services.eventManagerService.refreshSceneGraph();
  }

  /**
   * This setter and those below name their parameters after the fields of the brush manager, so
   * that the shorthand objects can be assigned to it directly. Renaming a parameter would set a
   * different field.
   */
  setActiveBrush = (name: BrushName): void => this.#setOptions({ _tool: name });
  setCulling = (_culling: boolean): void => this.#setOptions({ _culling });
  setLockPosition = (_lockPosition: boolean): void => this.#setOptions({ _lockPosition });
  setClay = (_clay: boolean): void => this.#setOptions({ _clay });
  setAccumulate = (_accumulate: boolean): void => this.#setOptions({ _accumulate });
  setContinuous = (_continuous: boolean): void => this.#setOptions({ _continuous });
  setAlpha = (_alpha: { id: string }): void => this.#setOptions({ _alpha });
  getAlpha = (): { id: string } | undefined => this.#session?.app._sculpt._alpha;
  /**
   * The panel side counts in per cent, the brush in fractions: 75 becomes 0.75.
   */
  setIntensity = (percentage: number): void => this.#setOfBrush({ _intensity: percentage / 100 });
  setSize = (_radius: number): void => this.#setOfBrush({ _radius });

  togglePositiveNegative(isPositive: boolean): void {
    if (this.#session?.app._sculpt._tool !== 'FLATTEN') this.#setOfBrush({ _negative: !isPositive });
  }

  setSymmetry(_symmetry: boolean): void {
    this.#setOptions({ _symmetry });
    if (!_symmetry) this.#visuals._symSelectionCube.visible = false;
  }

  setSymmetryAxes(axes: readonly SymmetryAxis[], orientation: string): void {
    this.#symmetry = [axes, orientation];
    this.#session?.mesh.geometry._transformData.setSymmetryAxes(axes, orientation);
  }

  /** Only a brush that is in sight: the pointer may be over the panel. */
  refreshBrushVisuals(): void {
    if (this.#visuals.visible) this.#session?.app.updateSelectionVisuals();
  }

  setDynamic(isDynamic: boolean): void {
    const session = this.#session;
    // Returning when the state already matches makes repeated calls harmless and keeps them from
    // adding empty undo records. The call is also ignored while other work is replacing the
    // geometry.
    if (!session || this.#runningWork > 0 || session.mesh.geometry.isDynamic() === isDynamic) return;
    session.app.onDeviceUp();
    const record = this.#beginMeshRecord();
    if (isDynamic) makeDynamic(session.mesh.geometry);
    else session.mesh.geometry.convertToStatic();
    record();
  }

  /** With the intensity of the current brush. */
  async smoothAll(): Promise<void> {
    if (!this.#session) return;
    const { app, mesh } = this.#session;
    if (mesh.geometry.getVertexAmount() === 0) return warn('tools/toolkit/magicFix/noResult');
    // Read from the brush in use, before the smoothing brush takes over for the stroke; the
    // smoothing brush's own intensity plays no part.
    const { _intensity } = app._sculpt.getCurrentTool();
    const run = () => app.runAsStroke(app._sculpt.getTool('SMOOTH'), (brush) => brush.smoothAll(_intensity));
    await this.#tryLongWork({ text: 'messages/sculpting/smoothingAll', cancellable: false, run });
  }

  clearMasking(): void {
    this.#session?.app.runAsStroke(this.#session.app._sculpt.getTool('MASKING'), (brush) => brush.clear());
  }

  inverseMasking(): void {
    this.#session?.app.runAsStroke(this.#session.app._sculpt.getTool('MASKING'), (brush) => brush.invert());
  }

  async remeshSculpting(resolution: number): Promise<void> {
    const session = this.#session;
    if (!session) return;
    const outcome = await this.#tryLongWork({
      text: 'tools/remeshing/sculpting/process',
      cancelText: 'tools/remeshing/canceled',
      // The geometry is wrapped in an object to tell two outcomes apart: no outcome at all means
      // failure or cancellation, which has been reported already, while an outcome without
      // geometry means the remesh produced nothing and still needs a warning.
      run: async (progress) => ({ geometry: await remeshEvenly(session.mesh, resolution, progress) }),
    });
    if (!outcome) return;
    if (!outcome.geometry) return warn('tools/toolkit/magicFix/noResult');
    // Begun only now, so that a failed, cancelled or empty remesh leaves no record. The flag for
    // the colours is changed before record() is called, because the record reads it through a
    // callback.
    const record = this.#beginMeshRecord();
    this.#replaceGeometry(session, outcome.geometry);
    session.mesh.switchToSingleMaterial();
    session.keepsColors = false;
    record();
    Services.notificationsManager.success(text('tools/remeshing/complete'));
  }

  applyGeometryReplacementFromUndo(record: MeshRecord): Promise<void> {
    return this.#replay(async (session) => {
      // The current geometry goes into the rebuilding, so this has to be finished before
      // #replaceGeometry disposes of it.
      const geometry = await buildForSculpting(record, session.mesh.geometry);
      this.#replaceGeometry(session, geometry);
      // The state is read after the replacement and therefore already holds the new geometry; only
      // the slots are taken from the record.
      writeObjectState(session.mesh, { ...readObjectState(session.mesh), slots: record.slots });
      session.keepsColors = record.keepsColors;
    });
  }

  applyGeometryFragmentFromUndo({ indexes, positions }: MoveRecord): Promise<void> {
    return this.#replay(({ mesh: { geometry } }) => {
      // Writes the recorded positions back to the listed vertices. What is derived from positions
      // follows: first the surroundings of those vertices, then the octree, then the bounds.
      scatterTriples(positions, indexes, geometry.getVertices());
      refreshAround(geometry, indexes);
      geometry._octree.checkLeavesUpdate();
      renewBounds(geometry);
    });
  }

  applyMaskUpdateFromUndo({ indexes, colors, materials }: MaskRecord): Promise<void> {
    // A mask changes paint and not positions, so redrawing is enough and neither the octree nor
    // the bounds are touched.
    return this.#replay(({ mesh: { geometry } }) => {
      const paint = paintOf(geometry);
      scatterTriples(colors, indexes, paint.colors);
      scatterTriples(materials, indexes, paint.materials);
      redrawAround(geometry, indexes);
    });
  }

  #createApp(): SculptApp {
    const { mainService, undoRedoLogService, hotKeysService, viewportService } = Services;
    const strokes = undoRedoLogService.getToolStrokes();
    const history = strokes && {
      beginGestureStroke: strokes.beginGestureStroke,
      // Wrapped in a function because the session is not set yet when the app is created;
      // #beginMeshRecord looks it up when a replacement really begins.
      beginGeometryReplacement: () => this.#beginMeshRecord(),
    };
    return new SculptApp(mainService.getViewport(), this.#visuals, history, {
      isPlatformModifierDown: () => hotKeysService.isPlatformModifierDown(),
      requestDrawing: () => viewportService.keepDrawing(),
      reportFailure(error) {
        globalThis.reportAppError(error);
        tellFailure(error, { failureText: 'messages/sculpting/strokeFailed' });
      },
    });
  }

  #setOptions(options: Partial<BrushManager>): void {
    if (this.#session) Object.assign(this.#session.app._sculpt, options);
  }

  /** Of the chosen brush; a stroke that is under way may be another's. */
  #setOfBrush(values: Partial<SculptBaseBrush>): void {
    const manager = this.#session?.app._sculpt;
    if (manager) Object.assign(manager.getTool(manager._tool), values);
  }

  #beginMeshRecord(): () => void {
    const [session, history] = [this.#session, Services.undoRedoLogService.getToolStrokes()];
    // Without a session or a stroke history the caller gets an empty function, so it can call the
    // result without checking.
    if (!session || !history) return () => {};
    const record = beginMeshRecord(history, session.mesh, () => session.keepsColors);
    return () => {
      record();
      announceStatistics(session.mesh);
    };
  }

  #replaceGeometry(session: Session, geometry: Geometry): void {
    session.mesh.geometry.dispose();
    session.mesh.geometry = geometry;
    this.#takeUp(session);
  }

  /**
   * Makes the app work on the mesh's present geometry. It is needed at the start of a session and
   * after each replacement, as the app would otherwise go on with the old one.
   */
  #takeUp({ app, mesh }: Session): void {
    app.clear();
    app.addMesh(mesh);
    if (this.#symmetry) this.setSymmetryAxes(...this.#symmetry);
    announceStatistics(mesh);
  }

  async #replay(apply: (session: Session) => void | Promise<void>): Promise<void> {
    const session = this.#session;
    if (!session) return;
    // An unfinished stroke is taken back first, because the records describe the geometry as it
    // was between strokes.
    session.app.takeBackStroke();
    await this.#holdingPointer(async () => apply(session));
    this.refreshBrushVisuals();
  }

  /**
   * Counts instead of setting a flag, so that overlapping pieces of work release the pointer only
   * when the last has ended. The finally lowers the count after a failure too; otherwise the
   * pointer would stay blocked.
   */
  async #holdingPointer<Result>(work: () => Promise<Result>): Promise<Result> {
    this.#runningWork++;
    try {
      return await work();
    } finally {
      this.#runningWork--;
    }
  }

  /** Nothing when it failed or was cancelled; the user has been told. */
  #tryLongWork<Result>(work: Parameters<typeof longWork<Result>>[0]): Promise<Result | undefined> {
    return this.#holdingPointer(() => longWork(work)).catch(() => undefined);
  }

  async #finish({ mesh, backup, keepsColors }: Session, { beforeCentering, undoUsage }: Completion): Promise<void> {
    // Remembered for the catch below, which puts the sculpted state back when a later step throws.
    // That is also why the sculpted geometry is disposed of only at the very end, after everything
    // has succeeded.
    const sculpted = readObjectState(mesh);
    const freeFaces = mesh.geometry.convertMaskingIntoSelection();
    const finished = await finishSculpted(mesh.geometry, mesh.getMaterialParameters());
    try {
      mesh.geometry = finished;
      if (!keepsColors) mesh.disableVertexColorRendering();
      // Has to run before centerObject moves the vertices into another frame: animation keys are
      // compared with a snapshot from the frame of the sculpting.
      beforeCentering();
      centerObject(mesh);
      followChangedObjects();
      backup.recordIn(undoUsage);
      backup.dropDimensions();
      if (Services.snapService.performAutoSnapIfEnabled('sculpting', true, undoUsage)) Services.cameraService.zoomOut();
      selectFaces(mesh, freeFaces);
      undoUsage.operationCompleted();
    } catch (error) {
      writeObjectState(mesh, sculpted);
      Services.mainService.getSurroundingBox().visible = false;
      throw error;
    }
    sculpted.geometry.dispose();
  }
}

function announceStatistics(mesh: Mesh): void {
  const [vertices, allVertices, listedEdges, allEdges, ...rest] = Services.threejsService.getPreviewStatisticData(mesh);
  const edges = countEdges(mesh.geometry);
  // The listed edge number of this mesh is replaced by a fresh count, and the total is corrected
  // by the difference: with 300 listed, 290 counted and a total of 1000, the total becomes 990.
  const statistics = [vertices, allVertices, edges, allEdges - listedEdges + edges, ...rest];
  Services.eventManagerService.ApplicationTools.ManualStatisticUpdateHappened.broadcast(statistics);
}

function selectFaces(mesh: Mesh, faces: readonly number[]): void {
  // Nothing masked means nothing to select, and the selection mode is left as it is.
  if (faces.length === 0) return;
  Services.regionSelectionService.setActiveMaterialPolygonFaceMode('face');
  restoreRegionSelection(mesh, { faces });
}

Services.addFactory('sculptingService', () => new SculptingService());
