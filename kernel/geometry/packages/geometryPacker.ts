import { THREEkv } from '../../base/namespace';
import type { SceneObject } from '../contracts';
import type { ObjectPackage } from './contracts';
import { GeometryPackerBase, PROPERTIES_ENTRY } from './geometryPackerBase';
import { type AnyGeometry, GeometryPackerV5 } from './geometryPackerV5';
import { GeometryPackerV6 } from './geometryPackerV6';
import { copyArrays, type LoadedObjectPackage, readNumber, type TakeBytes } from './objectPackage';
import {
  GeometryPackerOldProfiles,
  GeometryPackerOldVersion,
  GeometryPackerV3,
  GeometryPackerV4,
} from './oldGeometryPackers';

/** The readers by the version of the package. */
const READERS = [
  GeometryPackerOldVersion,
  GeometryPackerOldProfiles,
  GeometryPackerOldProfiles,
  GeometryPackerV3,
  GeometryPackerV4,
  GeometryPackerV5,
  GeometryPackerV6,
];

/** Writes the geometry of an object into a package, and reads packages of every version. */
export class GeometryPacker extends GeometryPackerBase {
  currentPacker: GeometryPackerV5 | null = null;

  pack(object: SceneObject, takeBytes?: TakeBytes): ObjectPackage {
    return new GeometryPackerV6(takeBytes).pack(object);
  }

  unpack(source: LoadedObjectPackage): AnyGeometry {
    return this.takeOver(copyArrays(source));
  }

  /** Copies nothing: the geometry keeps the arrays of the package, which nobody may use again. */
  takeOver(source: LoadedObjectPackage): AnyGeometry {
    const { CURRENT_GEOMETRY_PACKER_VERSION: stored } = this.readProperties(source, PROPERTIES_ENTRY);
    const version = Math.max(0, stored || (readNumber(source, 'packageStructureVersion') ?? 0));
    const Reader = READERS[version];
    if (!Reader) throw new Error('Unknown package structure version');
    this.currentPacker = new Reader();
    return this.currentPacker.unpack(source);
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    GeometryPacker: typeof GeometryPacker;
  }
}

THREEkv.GeometryPacker = GeometryPacker;
