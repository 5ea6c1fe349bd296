/*
 * Keeps one slot per mode with the last value, the last change, its settings and whether it can be
 * repeated. A caller sets a starting value, later has the delta computed against it, and reads
 * delta and settings back when repeating. The slots live in the factory's closure and stay until
 * all are forgotten together.
 */
import { Vector3 } from 'three';
import type { PlainPoint } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { createSettings, type TransformationSettings } from './transformationSettings';

/** Remembers, per mode, what the last transformation changed and how. */
interface RepeatTransformationService {
  /** The live vector. */
  getLastTransformationDelta(mode: string): Vector3;
  /** The value that the next change is measured from. */
  setLastTransformationValue(mode: string, value: PlainPoint): void;
  /** Keeps the direction, which is set on its own. */
  setLastTransformationSettings(mode: string, settings: TransformationSettings): void;
  /** The live record. */
  getLastTransformationSettings(mode: string): TransformationSettings;
  setLastTransformationFlag(mode: string, manualGizmo: boolean): void;
  setLastTransformationDirection(mode: string, direction: string): void;
  /** False when the value has not changed. */
  computeLastTransformationDelta(mode: string, value: PlainPoint): boolean;
  enableRepeatLastTransformation(mode: string): void;
  isRepeatLastTransformationAvailableByMode(mode: string): boolean;
  forgetTransformations(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    repeatTransformationService: RepeatTransformationService;
  }
}

const UNCHANGED = 1e-5;

interface Slot {
  readonly value: Vector3;
  readonly delta: Vector3;
  readonly settings: TransformationSettings;
  isAvailable: boolean;
}

const createSlot = (): Slot => ({
  value: new Vector3(),
  delta: new Vector3(),
  settings: createSettings(),
  isAvailable: false,
});

function copySettings(target: TransformationSettings, source: TransformationSettings): void {
  // The vectors are taken out so that Object.assign cannot put the caller's own instances into the
  // slot; they are copied by value below. The direction and the last two axes are taken out as
  // well and not copied, so the target keeps its own. A new vector setting has to be added here,
  // or both records would share it.
  const { size, origin, offset, pivot, xAxis, yAxis, zAxis, direction, xpzpAxis, xpzmAxis, ...plain } = source;
  Object.assign(target, plain);
  target.size.copy(size);
  target.origin.copy(origin);
  target.offset.copy(offset);
  target.pivot.copy(pivot);
  target.xAxis.copy(xAxis);
  target.yAxis.copy(yAxis);
  target.zAxis.copy(zAxis);
}

Services.addFactory('repeatTransformationService', (): RepeatTransformationService => {
  const slots = new Map<string, Slot>();
  // A slot is created on first access, even by a getter, so callers get a usable record for a mode
  // that was never set.
  const slotOf = (mode: string) => {
    const slot = slots.get(mode) ?? createSlot();
    slots.set(mode, slot);
    return slot;
  };
  return {
    getLastTransformationDelta: (mode) => slotOf(mode).delta,
    setLastTransformationValue: (mode, { x, y, z }) => void slotOf(mode).value.set(x, y, z),
    setLastTransformationSettings: (mode, settings) => copySettings(slotOf(mode).settings, settings),
    getLastTransformationSettings: (mode) => slotOf(mode).settings,
    setLastTransformationFlag(mode, manualGizmo) {
      slotOf(mode).settings.manualGizmo = manualGizmo;
    },
    setLastTransformationDirection(mode, direction) {
      slotOf(mode).settings.direction = direction;
    },
    computeLastTransformationDelta(mode, { x, y, z }) {
      const slot = slotOf(mode);
      // With (1, 2, 3) as the stored value, (1, 2, 5) gives the delta (0, 0, 2). The stored value
      // itself stays, so a further call measures from the same start until a new value is set.
      const delta = new Vector3(x, y, z).sub(slot.value);
      // All three axes must be below the limit to count as unchanged; the earlier delta then
      // remains and can still be repeated.
      if (Math.max(Math.abs(delta.x), Math.abs(delta.y), Math.abs(delta.z)) < UNCHANGED) return false;
      slot.delta.copy(delta);
      return true;
    },
    enableRepeatLastTransformation(mode) {
      slotOf(mode).isAvailable = true;
    },
    isRepeatLastTransformationAvailableByMode: (mode) => slotOf(mode).isAvailable,
    // Vectors and settings handed out before this are cut off from the service: the next access
    // creates new ones.
    forgetTransformations: () => slots.clear(),
  };
});
