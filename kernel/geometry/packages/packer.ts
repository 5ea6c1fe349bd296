import type { PackageValue } from './contracts';
import { type LoadedObjectPackage, makeRecord, ObjectPackage, readBytes, type TakeBytes } from './objectPackage';

const TYPE_BYTE_SIZE = {
  Uint8: { size: 1, arrayID: 'Uint8Array' },
  Int8: { size: 1, arrayID: 'Int8Array' },
} as const;

export interface Property {
  /** Its place in the block. */
  index: number;
  /** The name under which it is read back. */
  id: string;
  type: keyof typeof TYPE_BYTE_SIZE;
}

export const JSON_INDICES = { ARRAY_TYPE: 0, BYTE_LENGTH: 1, BUFFER_BYTE_OFFSET: 2 } as const;

/** Names the place, the name and the type of one byte of a property block. */
export const property = (index: number, id: string, type: Property['type'] = 'Uint8'): Property => ({
  index,
  id,
  type,
});

/** What all packers share: one instance writes or reads one package, in steps that can be chained. */
export abstract class Packer {
  abstract readonly name: string;
  abstract readonly PROPERTIES: Readonly<Record<string, Property>>;
  currentPackerName = '';
  /** The package being written. */
  resultRoot: ObjectPackage;
  /** The package being read. */
  source: LoadedObjectPackage | null = null;
  /** Block 0 of the package. */
  readonly #size = new ArrayBuffer(4);
  #hasHeader = false;
  #isFinished = false;

  constructor(takeBytes?: TakeBytes) {
    this.resultRoot = new ObjectPackage(takeBytes);
  }

  get ENUMERATORS() {
    return { PROPERTIES: this.PROPERTIES, JSON_INDICES };
  }

  writeHeader(_object?: unknown): this {
    this.resultRoot.buffers[0] = this.#size;
    this.resultRoot.buffersCount = 1;
    this.resultRoot.currentPackerName = this.currentPackerName;
    this.#hasHeader = true;
    return this;
  }

  finish(): this {
    this.checkNotFinished();
    new DataView(this.#size).setUint32(0, this.resultRoot.buffersByteOffset, true);
    this.#isFinished = true;
    return this;
  }

  startUnpacking(source: LoadedObjectPackage | null): this | Promise<this> {
    this.source = source;
    this.#hasHeader = source !== null;
    return this;
  }

  /** Adds an entry; only between header and finish. */
  protected createEntry(name: string, data: PackageValue | string): void {
    this.checkNotFinished();
    this.resultRoot.createEntry(name, data);
  }

  checkForHeader(): void {
    if (!this.#hasHeader) throw new Error(`${this.currentPackerName || this.name}: there is no package to work on.`);
  }

  checkNotFinished(): void {
    this.checkForHeader();
    if (this.#isFinished) throw new Error(`${this.currentPackerName || this.name}: the package is finished already.`);
  }

  getPropertyArrayLength(): number {
    return Object.values(this.PROPERTIES).reduce((length, { type }) => length + TYPE_BYTE_SIZE[type].size, 0);
  }

  /** The declared properties by their names; none when there is no block. */
  extractProperties(block: Uint8Array | undefined): Record<string, number> {
    const values = makeRecord<number>();
    if (!block) return values;
    for (const { index, id, type } of Object.values(this.PROPERTIES)) {
      const value = block[index] ?? 0;
      values[id] = type === 'Int8' ? (value << 24) >> 24 : value;
    }
    return values;
  }

  protected readProperties(source: LoadedObjectPackage, entry: string): Record<string, number> {
    return this.extractProperties(readBytes(source, entry));
  }
}
