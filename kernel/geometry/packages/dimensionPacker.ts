import { THREEkv } from '../../base/namespace';
import { readDimensions, writeDimensions } from '../../dimension/dimensionUtils';
import type { SceneObject } from '../contracts';
import type { ObjectPackage } from './contracts';
import { type LoadedObjectPackage, readText } from './objectPackage';
import { Packer, property } from './packer';

const PROPERTIES_ENTRY = 'dimensionProperties';

abstract class DimensionPackerBase extends Packer {
  readonly name = 'DimensionPacker';
  readonly CURRENT_DIMENSION_PACKER_VERSION = 1;
  readonly PROPERTIES = { PACKER_VERSION: property(0, 'CURRENT_DIMENSION_PACKER_VERSION') };
}

export class DimensionPackerV1 extends DimensionPackerBase {
  override currentPackerName = 'DimensionPackerV1';

  pack(object: SceneObject): ObjectPackage {
    return this.writeHeader().writeProperties().writeDimension(object).finish().resultRoot;
  }

  writeProperties(): this {
    const block = new Uint8Array(this.getPropertyArrayLength());
    block[0] = this.CURRENT_DIMENSION_PACKER_VERSION;
    this.createEntry(PROPERTIES_ENTRY, block.buffer);
    return this;
  }

  writeDimension(object: SceneObject): this {
    this.createEntry('dimensions', writeDimensions(object));
    return this;
  }

  unpackDimension(source: LoadedObjectPackage, object: SceneObject): this {
    this.checkForHeader();
    readDimensions(readText(source, 'dimensions') ?? '', object);
    return this;
  }
}

/** Writes the dimensions of an object into a package and reads them back. */
export class DimensionPacker extends DimensionPackerBase {
  currentPacker: DimensionPackerV1 | null = null;

  pack(object: SceneObject): ObjectPackage {
    return new DimensionPackerV1().pack(object);
  }

  unpack(source: LoadedObjectPackage, object: SceneObject): void {
    const { CURRENT_DIMENSION_PACKER_VERSION: version } = this.readProperties(source, PROPERTIES_ENTRY);
    if (version === undefined) return;
    if (Math.max(1, version) !== 1) throw new Error('Unknown package structure version');
    this.currentPacker = new DimensionPackerV1();
    this.currentPacker.startUnpacking(source);
    this.currentPacker.unpackDimension(source, object);
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    DimensionPacker: typeof DimensionPacker;
  }
}

THREEkv.DimensionPacker = DimensionPacker;
