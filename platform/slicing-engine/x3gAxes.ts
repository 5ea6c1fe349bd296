import { AXES, type GcodeReader, Word } from './gcodeReader';
import type { PrintSettings } from './printSettings';
import { X3g, type X3gWriter } from './x3gWriter';

/** In the order of their bits; A feeds the filament, B is a second feeder and stands still. */
export const X3G_AXES = [...AXES, Word.A, Word.B];
const FEEDER = 3;
const FEEDER_BITS = 0b11000;
const HOMING_TIMEOUT_SECONDS = 20;
/** Millimetres a minute, until the G-code gives a speed. */
const FIRST_FEED_RATE = 600;
const MICROSECONDS = 1e6;

/** The axes that a line names, as bits. */
export const namedAxes = (line: GcodeReader): number =>
  X3G_AXES.reduce((bits, word, axis) => (line.has(word) ? bits | (1 << axis) : bits), 0);

const axesOf = (bits: number) => [0, 1, 2].filter((axis) => bits & (1 << axis));

/** Turns millimetres into the steps of the motors. */
export class X3gAxes {
  readonly #file: X3gWriter;
  readonly #line: GcodeReader;
  readonly #stepsAMillimetre: number[];
  readonly #topSpeeds: number[];
  readonly #homesToMaximum: boolean[];
  /** What has been fed so far, not rounded, so that no rounding adds up. */
  #feederSteps = 0;

  constructor(file: X3gWriter, line: GcodeReader, settings: PrintSettings) {
    this.#file = file;
    this.#line = line;
    this.#stepsAMillimetre = [...'xyze'].map((axis) => settings.number(`machine_steps_per_mm_${axis}`));
    this.#topSpeeds = [...'xyze'].map((axis) => settings.number(`machine_max_feedrate_${axis}`));
    this.#homesToMaximum = [...'xyz'].map((axis) => settings.flag(`machine_endstop_positive_direction_${axis}`));
    if (![...this.#stepsAMillimetre, ...this.#topSpeeds].every((value) => value > 0)) {
      throw new Error("X3G needs steps per millimetre and greatest speeds above 0. Correct the printer's profile.");
    }
  }

  move(): void {
    const { from, to, fed, movesAreRelative } = this.#line;
    // Where the way is not known, because the axis was homed or recalled, it is counted from zero.
    const ways = AXES.map((word, axis) => (to[axis] - from[axis] || 0) + this.#unknownWay(word, axis));
    ways.push(fed);
    const fedBefore = Math.round(this.#feederSteps);
    // The feeder pushes when it counts down.
    this.#feederSteps -= fed * this.#stepsAMillimetre[FEEDER];
    const distance = Math.hypot(ways[0], ways[1], ways[2]) || Math.abs(fed);
    const startIsKnown = !from.some(Number.isNaN);
    if (!startIsKnown && !to.some(Number.isNaN)) this.#moveFromAnywhere();
    else if (distance > 0) {
      const seconds = this.#secondsFor(ways, distance);
      const steps = Math.max(...ways.map((way, axis) => Math.abs(way) * this.#stepsAMillimetre[axis]));
      const isRelative = (axis: number) => movesAreRelative || Number.isNaN(to[axis]);
      this.#file.u8(X3g.MoveAccelerated);
      for (const axis of [0, 1, 2])
        this.#file.i32((isRelative(axis) ? ways[axis] : to[axis]) * this.#stepsAMillimetre[axis]);
      this.#file
        .i32(Math.round(this.#feederSteps) - fedBefore)
        .i32(0)
        .i32(Math.max(1, steps / seconds))
        .u8([0, 1, 2].reduce((bits, axis) => (isRelative(axis) ? bits | (1 << axis) : bits), FEEDER_BITS))
        .f32(distance)
        .u16((distance / seconds) * 64);
    }
  }

  /** A line that only renames the filament's position needs no command: the feeder's steps are relative. */
  setPosition(): void {
    if (!AXES.some((word) => this.#line.has(word))) return;
    const { to } = this.#line;
    to.set(to.map((value) => value || 0));
    this.#feederSteps = 0;
    this.#writePosition(X3g.SetPosition);
  }

  home(direction: X3g.HomeToMinimum | X3g.HomeToMaximum, bits: number): void {
    const axes = axesOf(bits);
    if (axes.length === 0) return;
    const asked = (this.#line.value(Word.F, this.#line.feedRate) || FIRST_FEED_RATE) / 60 / Math.sqrt(axes.length);
    const speed = Math.min(asked, ...axes.map((axis) => this.#topSpeeds[axis]));
    const stepsASecond = speed * Math.max(...axes.map((axis) => this.#stepsAMillimetre[axis]));
    this.#file
      .u8(direction)
      .u8(bits)
      .i32(MICROSECONDS / stepsASecond)
      .u16(HOMING_TIMEOUT_SECONDS);
    this.forget(bits);
  }

  /** Each axis goes to the side of its endstop. */
  homeToEndstops(): void {
    const bits = namedAxes(this.#line) & ~FEEDER_BITS || 0b111;
    const toMaximum = this.#homesToMaximum.reduce((sum, positive, axis) => (positive ? sum | (1 << axis) : sum), 0);
    this.home(X3g.HomeToMaximum, bits & toMaximum);
    this.home(X3g.HomeToMinimum, bits & ~toMaximum);
  }

  /** From now on only the printer knows where these axes stand. */
  forget(bits: number): void {
    for (const axis of axesOf(bits)) this.#line.to[axis] = Number.NaN;
    if (bits & (1 << FEEDER)) this.#feederSteps = 0;
  }

  #unknownWay(word: number, axis: number): number {
    return Number.isNaN(this.#line.from[axis]) && this.#line.has(word) ? this.#line.value(word) || 1e-3 : 0;
  }

  get #speed(): number {
    return (this.#line.feedRate || FIRST_FEED_RATE) / 60;
  }

  #secondsFor(ways: readonly number[], distance: number): number {
    return Math.max(distance / this.#speed, ...ways.map((way, axis) => Math.abs(way) / this.#topSpeeds[axis]));
  }

  /** Without acceleration, at a rate of steps that is safe whichever axis has the longest way. */
  #moveFromAnywhere(): void {
    const rates = [0, 1, 2].map((axis) => Math.min(this.#speed, this.#topSpeeds[axis]) * this.#stepsAMillimetre[axis]);
    this.#writePosition(X3g.MoveTo);
    this.#file.i32(MICROSECONDS / Math.min(...rates));
  }

  #writePosition(command: X3g): void {
    this.#file.u8(command);
    for (const axis of [0, 1, 2]) this.#file.i32(this.#line.to[axis] * this.#stepsAMillimetre[axis]);
    this.#file.i32(this.#feederSteps).i32(0);
  }
}
