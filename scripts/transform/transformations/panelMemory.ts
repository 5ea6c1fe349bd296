import type { MoveMode } from '../../../kernel/gizmos/handles/moveGizmos';
import type { ScaleMode } from '../../../kernel/gizmos/handles/scaleGizmos';

interface StepSize {
  readonly min: number;
  readonly max: number;
  value: number;
}

const BY_RINGS = ['rotate', 'twist'];

/** What the panels keep from one use to the next while the program runs. */
export class PanelMemory {
  moveMode: MoveMode = 'moveTo';
  scaleMode: ScaleMode = 'size';
  readonly #steps = new Map<string, StepSize>();

  /** How far one step of a drag goes, in millimetres or degrees. */
  stepOf(mode: string): StepSize {
    const isAngle = BY_RINGS.includes(mode);
    const step = this.#steps.get(mode) ?? { min: isAngle ? 0.1 : 0, max: isAngle ? 180 : 100, value: isAngle ? 5 : 1 };
    this.#steps.set(mode, step);
    return step;
  }

  forget(mode: string): void {
    this.#steps.delete(mode);
    this.moveMode = 'moveTo';
    this.scaleMode = 'size';
  }
}
