/*
 * Turns a run of small acts into one gesture by way of handlers that are registered per act type.
 * A handler has to be registered before the first act of its type is created, as the act's
 * constructor already looks the type up. Acts then pass through addGestureAct, which initializes a
 * type at its first act and merges each act into the state on the gesture. gestureCompleted ends
 * it: the types that occurred are finalized, and from then on new acts are refused.
 */
import type { SceneObject } from '../../kernel/geometry/contracts';

type ActValues = Record<string, unknown>;
type Indexes = ArrayLike<number>;

/** One small change within a press of the pointer. */
export class UndoRedoGestureAct {
  readonly affectedIndexes: Indexes;
  readonly action: string;
  readonly subActionId: string;
  readonly oldValues: unknown;
  readonly newValues: unknown;
  readonly newDefaultValue: unknown;

  constructor(
    affectedIndexes: Indexes,
    action: string,
    subActionId = '',
    oldValues: unknown = {},
    newValues: unknown = {},
    newDefaultValue: unknown = null,
  ) {
    if (!actTypes.has(action)) throw new Error(`merger is not implemented for gesture acts of type ${action}`);
    // The act gets its own copy of the indexes, so a caller may reuse its list; the old and new
    // values are kept by reference. Conversion is to unsigned 32-bit integers, so an index of -1
    // would turn into 4294967295.
    this.affectedIndexes = Uint32Array.from(affectedIndexes);
    this.action = action;
    this.subActionId = subActionId;
    this.oldValues = oldValues;
    this.newValues = newValues;
    this.newDefaultValue = newDefaultValue;
  }
}

type GestureStep = (gesture: UndoRedoToolGesture) => void;
type GestureMerger = (gesture: UndoRedoToolGesture, act: UndoRedoGestureAct, affectedMap: ActValues) => void;

/** How acts of one type add up to a gesture and end as a stroke. */
export class UndoRedoGestureActsType {
  readonly typeId: string;
  readonly #initializer?: GestureStep;
  readonly #merger?: GestureMerger;
  readonly #finalizer?: GestureStep;

  constructor(typeId: string, initializer?: GestureStep, merger?: GestureMerger, finalizer?: GestureStep) {
    this.typeId = typeId;
    this.#initializer = initializer;
    this.#merger = merger;
    this.#finalizer = finalizer;
  }

  initializeGesture = (gesture: UndoRedoToolGesture): void => this.#initializer?.(gesture);
  mergeActToGesture = (gesture: UndoRedoToolGesture, act: UndoRedoGestureAct): void =>
    this.#merger?.(gesture, act, gesture.context.affectedMap);
  finalizeGesture = (gesture: UndoRedoToolGesture): void => this.#finalizer?.(gesture);
}

const actTypes = new Map<string, UndoRedoGestureActsType>();

export function registerGestureActsType(
  typeId: string,
  initializer?: GestureStep,
  merger?: GestureMerger,
  finalizer?: GestureStep,
): void {
  if (actTypes.has(typeId)) throw new Error(`gesture acts handler ${typeId} already registered`);
  actTypes.set(typeId, new UndoRedoGestureActsType(typeId, initializer, merger, finalizer));
}

function resolveActsType(typeId: string): UndoRedoGestureActsType {
  const type = actTypes.get(typeId);
  if (!type) throw new Error(`Unknown gesture acts type ${typeId}`);
  return type;
}

/** Everything between one press of the pointer and its release, gathered into one stroke per kind of change. */
export class UndoRedoToolGesture {
  readonly _target: SceneObject | undefined;
  readonly targetId: string;
  /** One map for all types; whatever the types keep per vertex belongs into typed arrays of their own. */
  readonly context: { firstActType: string; affectedMap: ActValues; [state: string]: unknown } = {
    firstActType: '',
    affectedMap: {},
  };
  oldValues: ActValues = {};
  newValues: ActValues = {};
  readonly gestureTypeMap: Record<string, true> = {};
  /**
   * Grows by one entry per merged act, repeats included, while gestureTypeMap only marks
   * initialized types: acts a, a, b leave [a, a, b] here and the keys a and b there.
   */
  readonly gestureTypesList: string[] = [];
  #memorized = false;

  constructor(target?: SceneObject) {
    this._target = target;
    this.targetId = target?.uuid ?? 'SCENE';
  }

  memorized = (): boolean => this.#memorized;

  ensureNotMemorized(): void {
    if (!this.#memorized) return;
    throw new Error("Gesture was memorized already! You can't append acts to gesture after gesture was memorized");
  }

  addGestureAct(act: UndoRedoGestureAct): this {
    this.ensureNotMemorized();
    const type = resolveActsType(act.action);
    if (!this.gestureTypeMap[type.typeId]) {
      // The mark is set after the initializer has run, so if that throws, the next act of this
      // type tries again.
      type.initializeGesture(this);
      this.gestureTypeMap[type.typeId] = true;
    }
    type.mergeActToGesture(this, act);
    this.gestureTypesList.push(type.typeId);
    return this;
  }

  movedVertices(indexes: Indexes, oldPositions: unknown, newPositions: unknown, subActionId?: string): this {
    return this.addGestureAct(new UndoRedoGestureAct(indexes, 'moveVertices', subActionId, oldPositions, newPositions));
  }

  rememberVerticesColors(
    indexes: Indexes,
    oldColors: unknown,
    oldMaterials: unknown,
    oldRgbMap: unknown,
    newColors: unknown,
    newMaterials: unknown,
    newRgbMap: unknown,
  ): this {
    const oldValues = { colors: oldColors, materials: oldMaterials, rgbMap: oldRgbMap };
    const newValues = { colors: newColors, materials: newMaterials, rgbMap: newRgbMap };
    return this.addGestureAct(new UndoRedoGestureAct(indexes, 'sculpting_paint', '', oldValues, newValues));
  }

  selectFaces(indexes: Indexes, selectionMap: Readonly<Record<number, unknown>>, selected: boolean): this {
    // Reads the selection as it is now, so the map must not have been changed yet. Indexes 4 and 7
    // with a map { 4: true } give { 4: true, 7: undefined }.
    const oldValues = Object.fromEntries(Array.from(indexes, (index) => [index, selectionMap[index]]));
    return this.addGestureAct(new UndoRedoGestureAct(indexes, 'selectFaces', '', oldValues, [], !selected));
  }

  gestureCompleted(): void {
    this.ensureNotMemorized();
    // The set removes repeats and keeps the order of first appearance, so a, b, a finalizes a and
    // then b, once each. The gesture is closed after the loop: finalizers still find memorized()
    // false, and one that throws leaves the gesture open.
    for (const typeId of new Set(this.gestureTypesList)) resolveActsType(typeId).finalizeGesture(this);
    this.#memorized = true;
  }
}
