import type { Bytes } from './schema';

/** The commands of an X3G file, by their first byte. */
export enum X3g {
  HomeToMinimum = 131,
  HomeToMaximum = 132,
  Delay = 133,
  ChangeTool = 134,
  WaitForTool = 135,
  ToolAction = 136,
  EnableAxes = 137,
  MoveTo = 139,
  SetPosition = 140,
  WaitForPlatform = 141,
  StoreHome = 143,
  RecallHome = 144,
  SetCurrent = 145,
  ShowMessage = 149,
  SetPercentage = 150,
  PlaySong = 151,
  StartBuild = 153,
  EndBuild = 154,
  MoveAccelerated = 155,
  SetAcceleration = 156,
}

export enum ToolAction {
  NozzleTemperature = 3,
  Fan = 13,
  PlatformTemperature = 31,
}

const LONGEST_FIELD = 4;

/** Writes little-endian fields one after another. */
export class X3gWriter {
  #view = new DataView(new ArrayBuffer(1 << 16));
  #size = 0;

  u8(value: number): this {
    const at = this.#take(1);
    this.#view.setUint8(at, value);
    return this;
  }

  u16(value: number): this {
    const at = this.#take(2);
    this.#view.setUint16(at, Math.min(0xffff, Math.round(value)), true);
    return this;
  }

  i32(value: number): this {
    const at = this.#take(4);
    this.#view.setInt32(at, Math.round(value), true);
    return this;
  }

  f32(value: number): this {
    const at = this.#take(4);
    this.#view.setFloat32(at, value, true);
    return this;
  }

  /** The displays know ASCII only. */
  text(text: string): this {
    for (const character of text.replace(/[^ -~]/g, '?')) this.u8(character.charCodeAt(0));
    return this.u8(0);
  }

  finish(): Bytes {
    return new Uint8Array(this.#view.buffer.slice(0, this.#size));
  }

  #take(length: number): number {
    if (this.#size + LONGEST_FIELD > this.#view.byteLength) {
      const larger = new Uint8Array(this.#view.byteLength * 2);
      larger.set(new Uint8Array(this.#view.buffer));
      this.#view = new DataView(larger.buffer);
    }
    this.#size += length;
    return this.#size - length;
  }
}
