import type { Vector3 } from 'three';
import type { PlainPoint, SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { InteractionFilterContext, PointerLike } from '../scene/pointer/interactionService';
import { Alignment, AlignPoint, AlignReference } from './alignment';
import { bendingPlaneNames } from './bendingPlaneNames';
import { findConstraints, type TransformationConstraints } from './constraints';
import { ExactTransformation, type StepOptions } from './exactTransformation';
import { GizmoInteraction } from './gizmoInteraction';
import { type OriginPoint, OriginPoints } from './originPoints';
import { TransformationEngine } from './transformationEngine';
import { restoreObjects, VERTEX_COPY_MODES } from './transformationHistory';
import type { TransformationSettings } from './transformationSettings';

interface TransformationModes {
  addMouseEventListeners(): void;
  removeMouseEventListeners(): void;
  onMouseDown(event: PointerLike, context: InteractionFilterContext): void;
  /** A label that only its callers read. */
  getMode(): string;
  setMode(mode: string): void;
  getCurrentTransformationMode(): string;
  /** Without a selection only the modes that mean none are taken. */
  setCurrentTransformationMode(mode?: string, source?: unknown): Promise<void>;
  setIfNoObjectSelectedThanSelectMode(on: boolean): void;
  getIfNoObjectSelectedThanSelectMode(): boolean;
  getBendingPlaneName(plane: string): string;
  getBendingPlaneValue(name: string): string;
}

interface TransformationUndo {
  /** Call it before a transformation, and the next one after it: together they make one step of the history. */
  rememberBeforeStateForUndoRedo(mode?: string): void;
  rememberAfterStateForUndoRedo(mode?: string): void;
  /** Nothing has changed: the step is forgotten. */
  discardBeforeState(): void;
  transformFromUndoRedo(
    mode: string,
    delta: PlainPoint,
    settings: object,
    objectsData: readonly unknown[],
  ): Promise<void>;
}

interface ExactTransformations {
  /** False for a mode without handles. */
  transformObject(
    values: PlainPoint,
    mode?: string,
    skipSceneUpdate?: boolean,
    undoUsage?: UndoRedoOperation,
    noCompletionBroadcast?: boolean,
    noAutoSnap?: boolean,
  ): false | undefined;
  transformObjectWithSettings(
    values: PlainPoint,
    mode?: string,
    skipSceneUpdate?: boolean,
    undoUsage?: UndoRedoOperation,
    noCompletionBroadcast?: boolean,
    noAutoSnap?: boolean,
    settings?: TransformationSettings,
    valuesAreDelta?: boolean,
    snapToStep?: boolean,
    direction?: string,
  ): false | undefined;
  /** Applies what the user typed, as one step of the history; answers whether that succeeded. */
  applyTypedValues(values: PlainPoint, mode: string, options?: StepOptions): boolean;
  /** Makes the last transformation of the mode again. */
  repeatLastTransformationByMode(mode: string): Promise<void>;
  /** Call it before a typed transformation: its change is measured from what shows now. */
  startMeasuring(mode: string): void;
  /** True when something was changed, which can be repeated then. */
  updateLastTransformationByMode(mode?: string, isDragged?: boolean): boolean;
  /** The live values, or false for a mode without handles. */
  getCurrentAxisValuesByMode(mode?: string, callback?: (values: Vector3) => void, refresh?: boolean): Vector3 | false;
  getTransformationConstraints(
    mode?: string,
    callback?: (constraints: TransformationConstraints) => void,
  ): TransformationConstraints;
}

interface OriginOperations {
  readonly TransformationOriginPoint: OriginPoints['Point'];
  setTransformationOriginPosition(x?: number, y?: number, z?: number, name?: string): void;
  getOriginPositionsList(): readonly OriginPoint[];
  getOriginPositionDescriptor(): OriginPoint | undefined;
  resolveOriginPosition(id: string): OriginPoint;
  findOriginPosition(layer: string, position: string): OriginPoint;
  applyTransformationOriginPoint(point: OriginPoint | string): void;
  changeOriginSettings(id: string): void;
  changeSemiManualOriginSettings(layer: string, position: string): void;
  applyDefaultOriginPoint(mode: string): void;
  setBeforeDynamicOriginLayer(layer: string): void;
}

interface AlignOperations {
  readonly AlignPoint: typeof AlignPoint;
  readonly AlignReference: typeof AlignReference;
  getAlignPoint(point: AlignPoint | string): AlignPoint;
  resolveAlignPoint(layer: string, position: string): AlignPoint;
  getAllAlignPoints(): readonly AlignPoint[];
  getNoneAlignPoint(): AlignPoint;
  detectClosestAlignPointForSelectedObjects(): AlignPoint;
  getAlignReferenceForGrid(): AlignReference;
  getAlignReferenceForObject(object: SceneObject | string): AlignReference;
  getAlignReference(object?: SceneObject | string): AlignReference;
  getAlignReferences(): AlignReference[];
  computeAlignOffsetForObject(object: SceneObject, reference: AlignReference, point: AlignPoint): Vector3;
  computeAlignOffsetForPosition(position: PlainPoint, reference: AlignReference, point: AlignPoint): Vector3;
  alignSelectedObjects(
    reference: AlignReference,
    point: AlignPoint | string,
    extraOffset?: Vector3,
    separately?: boolean,
  ): boolean;
}

/** Moves, scales, turns and bends the selected objects: by handles, by values, and again by the history. */
interface ObjectTransformationsService
  extends TransformationModes,
    TransformationUndo,
    ExactTransformations,
    OriginOperations,
    AlignOperations {}

declare module '../core/services' {
  interface ServiceMap {
    objectTransformationsService: ObjectTransformationsService;
  }
}

const NO_MODES = ['', 'none', 'NONE'];

function createModes(engine: TransformationEngine, interaction: GizmoInteraction): TransformationModes {
  let label = 'transformation';
  let selectsWhenNothingIs = false;
  const announce = (mode: string | undefined, source: unknown) =>
    Services.eventManagerService.transformationModeChanged(mode, source);
  return {
    addMouseEventListeners: () => interaction.install(),
    removeMouseEventListeners: () => interaction.remove(),
    onMouseDown: (event, context) => interaction.press(event, context),
    getMode: () => label,
    setMode(mode) {
      label = mode;
    },
    getCurrentTransformationMode: () => engine.mode,
    async setCurrentTransformationMode(mode, source) {
      const controller = Services.mainService.getTransformations();
      const set = controller._activeTransformation;
      if (set) {
        set._manualTransformationDirection = false;
        set._localTransformation = false;
        set._individualTransformation = false;
      }
      const isNone = !mode || NO_MODES.includes(mode);
      if (!isNone && !Services.threejsService.isObjectSelected()) return;
      if (isNone) {
        controller.unselectGizmos();
        controller.setMode(mode);
        interaction.remove();
      } else {
        controller.setMode(mode, Services.threejsService.getSelectedObjects());
        controller.updateCamera();
        interaction.install();
      }
      engine.mode = mode ?? 'none';
      announce(mode, source);
    },
    setIfNoObjectSelectedThanSelectMode(on) {
      selectsWhenNothingIs = on;
    },
    getIfNoObjectSelectedThanSelectMode: () => selectsWhenNothingIs,
    getBendingPlaneName: bendingPlaneNames.getName,
    getBendingPlaneValue: bendingPlaneNames.getValue,
  };
}

function createUndo({ history }: TransformationEngine, exact: ExactTransformation): TransformationUndo {
  return {
    rememberBeforeStateForUndoRedo: (mode) => history.rememberBefore(mode),
    rememberAfterStateForUndoRedo: (mode) => history.rememberAfter(mode),
    discardBeforeState: () => history.discard(),
    async transformFromUndoRedo(mode, delta, settings, objectsData) {
      const { mainService, regionSelectionService, eventManagerService } = Services;
      const controller = mainService.getTransformations();
      const set = controller._modeMap.get(mode);
      if (!VERTEX_COPY_MODES.includes(mode) && set) {
        set.updateDimensions();
        const target = set._dimensions.clone().add(delta);
        const options = { noCompletionBroadcast: true, noAutoSnap: true, settings: settings as TransformationSettings };
        exact.transformWithSettings(target, mode, options);
      }
      restoreObjects(objectsData);
      if (controller._regionParameters._verticesToTransform.length > 0) {
        regionSelectionService.updateSelection();
        eventManagerService.regionSelectionChanged();
      }
      mainService.updateHolder(undefined, mode === 'cubeSelection');
      set?.updateDimensions();
      controller.updateVertexVisualization(regionSelectionService.getActivePickingModeName());
    },
  };
}

function createExact(engine: TransformationEngine, exact: ExactTransformation): ExactTransformations {
  return {
    transformObject: (values, mode, skipSceneUpdate, undoUsage, noCompletionBroadcast, noAutoSnap) =>
      exact.transform(values, mode, { skipSceneUpdate, undoUsage, noCompletionBroadcast, noAutoSnap }),
    transformObjectWithSettings(
      values,
      mode,
      skipSceneUpdate,
      undoUsage,
      noCompletionBroadcast,
      noAutoSnap,
      ...replay
    ) {
      const [given, valuesAreDelta, snapToStep, direction] = replay;
      const settings = given && direction !== undefined ? { ...given, direction } : given;
      const options = { skipSceneUpdate, undoUsage, noCompletionBroadcast, noAutoSnap, settings };
      return exact.transformWithSettings(values, mode, { ...options, valuesAreDelta, snapToStep });
    },
    applyTypedValues: (values, mode, options) => exact.applyAsStep(values, mode, options),
    async repeatLastTransformationByMode(mode) {
      const target = exact.repeat(mode);
      if (target) Services.usageMonitor.transformationRepeated(mode, target, { byToolUI: true });
    },
    startMeasuring: (mode) => engine.startMeasuring(mode),
    updateLastTransformationByMode: (mode, isDragged) => engine.registerChange(mode, isDragged),
    getCurrentAxisValuesByMode(mode = engine.mode, callback, refresh) {
      const set = Services.mainService.getTransformations()._modeMap.get(mode);
      if (!set) return false;
      if (refresh) set.updateDimensions();
      callback?.(set._dimensions);
      return set._dimensions;
    },
    getTransformationConstraints(mode = engine.mode, callback) {
      const constraints = findConstraints(mode, Services.mainService.getGridSize());
      callback?.(constraints);
      return constraints;
    },
  };
}

function createOrigins(origins: OriginPoints): OriginOperations {
  return {
    TransformationOriginPoint: origins.Point,
    setTransformationOriginPosition: (x, y, z) => origins.setOffset(x, y, z),
    getOriginPositionsList: () => origins.list,
    getOriginPositionDescriptor: () => origins.current,
    resolveOriginPosition: (id) => origins.find(id),
    findOriginPosition: (layer, position) => origins.find(`${layer}-${position}`),
    applyTransformationOriginPoint: (point) => origins.apply(point),
    changeOriginSettings: (id) => origins.change(id),
    changeSemiManualOriginSettings: (layer, position) => origins.changePartly(layer, position),
    applyDefaultOriginPoint: (mode) => origins.applyDefault(mode),
    setBeforeDynamicOriginLayer: () => {},
  };
}

function createAlignment(alignment: Alignment): AlignOperations {
  return {
    AlignPoint,
    AlignReference,
    getAlignPoint: (point) => alignment.getPoint(point),
    resolveAlignPoint: (layer, position) => alignment.getPoint(`${layer}-${position}`),
    getAllAlignPoints: () => alignment.points,
    getNoneAlignPoint: () => alignment.none,
    detectClosestAlignPointForSelectedObjects: () => alignment.findClosestPoint(),
    getAlignReferenceForGrid: () => alignment.grid,
    getAlignReferenceForObject: (object) => alignment.getReference(object),
    getAlignReference: (object) => alignment.getReference(object),
    getAlignReferences: () => alignment.listReferences(),
    computeAlignOffsetForObject: ({ position }, reference, point) =>
      alignment.computeOffset(position, reference, point),
    computeAlignOffsetForPosition: (position, reference, point) => alignment.computeOffset(position, reference, point),
    alignSelectedObjects: (reference, point, extra, separately) =>
      alignment.alignSelection(reference, point, extra, separately),
  };
}

Services.addFactory('objectTransformationsService', [
  'corvanePluginService',
  'eventManagerService',
  (plugins, events): ObjectTransformationsService => {
    const engine = new TransformationEngine();
    const exact = new ExactTransformation(engine);
    const interaction = new GizmoInteraction(engine);
    interaction.isInverse = plugins.getPanelSettings('preferences').inverseMouseclickBehavior === true;
    const subscriber = events.getSubscriber('services/objectTransformationsService');
    events.Preferences.InverseMouseclickBehaviorChanged.subscribe(subscriber, (isInverse) => {
      interaction.isInverse = isInverse === true;
    });
    events.Central.SelectedObjectsLengthChanged.subscribe(subscriber, () => {
      const regions = Services.regionSelectionService;
      regions.toggleVertexVisibility(regions.getActivePickingModeName());
    });
    return {
      ...createModes(engine, interaction),
      ...createUndo(engine, exact),
      ...createExact(engine, exact),
      ...createOrigins(new OriginPoints()),
      ...createAlignment(new Alignment()),
    };
  },
]);
