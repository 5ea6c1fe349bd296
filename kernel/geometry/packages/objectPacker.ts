import { splitIntoBlobs } from '../../base/arrays';
import { BlobPieces } from '../../base/blobPieces';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import { watchChanges } from '../changeWatch';
import type { SceneObject } from '../contracts';
import { Mesh } from '../mesh';
import { LARGE_BLOCK } from './container';
import type { ObjectPackages } from './contracts';
import { DimensionPacker } from './dimensionPacker';
import { GeometryPacker } from './geometryPacker';
import type { AnyGeometry } from './geometryPackerV5';
import { MaterialPacker } from './materialPacker';
import { copyBytes, type LoadedObjectPackage, type TakeBytes } from './objectPackage';
import { replaceMissingSlots } from './readTopology';

const pieces = new BlobPieces();

/** Stands for an entry that is still to be made. */
const PENDING = new ArrayBuffer(0);

const packAll = (object: SceneObject, takeBytes?: TakeBytes) => ({
  geometryPackage: new GeometryPacker().pack(object, takeBytes),
  materialPackage: new MaterialPacker().pack(object),
  dimensioPackage: new DimensionPacker().pack(object),
});

/** Runs a reading of an object, which it may show in another state meanwhile. */
export type Reading = <Result>(read: () => Result) => Result;

/** Packs whole objects of the scene, and makes objects of what was stored. */
export class ObjectPacker {
  /** The object as `reading` shows it; the entries of a large one become files while the page stays responsive. */
  async pack(object: SceneObject, reading: Reading = (read) => read()): Promise<ObjectPackages> {
    const hasChanged = reading(() => watchChanges(object.geometry));
    const large: [place: number, bytes: Uint8Array<ArrayBuffer>][] = [];
    const takeBytes: TakeBytes = (bytes, place) => {
      if (bytes.length <= LARGE_BLOCK) return copyBytes(bytes, place);
      large.push([place, bytes]);
      return PENDING;
    };
    const packages = reading(() => packAll(object, takeBytes));
    const { take, keep } = pieces.begin(object);
    for (const [place, bytes] of large) {
      packages.geometryPackage.buffers[place] = new Blob(await splitIntoBlobs(bytes, take));
    }
    keep();
    // One half would be from before the change.
    return hasChanged() ? reading(() => packAll(object)) : packages;
  }

  /**
   * A mesh object, also around the geometry of a sketch, which then carries its colour. What is drawn of it is the
   * caller's to build.
   */
  unpack(source: LoadedObjectPackage): SceneObject {
    return this.#complete(new GeometryPacker().unpack(source), source);
  }

  /** Like `unpack`, for a package that is read only once: large objects keep its arrays and open sooner. */
  takeOver(source: LoadedObjectPackage): SceneObject {
    return this.#complete(new GeometryPacker().takeOver(source), source);
  }

  #complete(geometry: AnyGeometry, source: LoadedObjectPackage): SceneObject {
    const object = new Mesh(geometry);
    new MaterialPacker().unpack(source, object);
    if (geometry.isMesh()) replaceMissingSlots(geometry, object.getMaterialCount());
    new DimensionPacker().unpack(source, object);
    return object;
  }
}

const extract = (object: SceneObject): Promise<ObjectPackages> => new ObjectPacker().pack(object);

const geometryFunctions = { extractGeometryData: extract };
const objectFunctions = { extractObjectData: extract };

declare module '../../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof geometryFunctions> {}
  interface ObjectUtilsMembers extends Readonly<typeof objectFunctions> {}
}

declare module '../../base/namespace' {
  interface KernelMembers {
    ObjectPacker: typeof ObjectPacker;
  }
}

THREEkv.ObjectPacker = ObjectPacker;
publish(THREEkv.GeometryUtils, geometryFunctions);
publish(THREEkv.ObjectUtils, objectFunctions);
