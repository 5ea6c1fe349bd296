import { Color } from 'three';
import { DEFAULT_PROFILE_COLOR } from '../../base/constants';
import { hooks } from '../../base/hooks';
import { THREEkv } from '../../base/namespace';
import { markStoredEdges } from '../../materials/slotEdges';
import { COLORS_PER_SLOT, MAPS_PER_SLOT, PARAMETERS_PER_SLOT } from '../../materials/slotNumbers';
import type { Mesh, SceneObject } from '../contracts';
import { isMesh } from '../isMesh';
import type { ObjectPackage } from './contracts';
import { type LoadedObjectPackage, readNumber, readNumbers, readText } from './objectPackage';
import { convertOldMaterials, readFirstMaterials, readGlobalColor } from './oldMaterials';
import { Packer, type Property, property } from './packer';

const PROPERTIES_ENTRY = 'materialProperties';
const FLAGS = ['lightSource', 'lightSourceVisible', 'lightSourceActive', 'castShadow', 'receiveShadow'] as const;

abstract class MaterialPackerBase extends Packer {
  readonly name = 'MaterialPacker';
  readonly CURRENT_MATERIAL_PACKER_VERSION = 3;
  readonly PROPERTIES: Readonly<Record<string, Property>> = {
    PACKER_VERSION: property(0, 'CURRENT_MATERIAL_PACKER_VERSION'),
  };
}

/** Reads the materials and the light of an object; the versions differ in how they keep the slots. */
export class MaterialPackerV2 extends MaterialPackerBase {
  override currentPackerName = 'MaterialPackerV2';
  override readonly PROPERTIES: Readonly<Record<string, Property>> = {
    PACKER_VERSION: property(0, 'CURRENT_MATERIAL_PACKER_VERSION'),
    LIGHT_SOURCE: property(1, 'lightSource'),
    LIGHT_SOURCE_VISIBLE: property(2, 'lightSourceVisible'),
    LIGHT_SOURCE_ACTIVE: property(3, 'lightSourceActive'),
    CAST_SHADOW: property(4, 'castShadow'),
    RECEIVE_SHADOW: property(5, 'receiveShadow'),
  };

  unpack(source: LoadedObjectPackage, object: SceneObject): void {
    if (!isMesh(object)) {
      const color = readNumbers(source, 'globalColor');
      const restored = color?.length === 3 ? new Color(color[0], color[1], color[2]) : DEFAULT_PROFILE_COLOR.clone();
      object.geometry.setColor(restored);
      return;
    }
    this.startUnpacking(source);
    this.unpackMaterial(source, object);
    this.unpackProperties(source, object);
  }

  unpackMaterial(source: LoadedObjectPackage, mesh: Mesh): this {
    this.checkForHeader();
    const maps = readNumbers(source, 'materialMaps');
    const colors = readNumbers(source, 'materialColors');
    const parameters = readNumbers(source, 'materialParameters');
    if (!maps || !colors || !parameters || maps.length === 0) return this;
    const slots = maps.length / MAPS_PER_SLOT;
    if (colors.length !== slots * COLORS_PER_SLOT || parameters.length !== slots * PARAMETERS_PER_SLOT) {
      hooks.reportWarning('The materials of a stored object do not fit together and were left out.');
      return this;
    }
    mesh.setMaterialMaps(Uint8Array.from(maps));
    mesh.setMaterialColors(Float32Array.from(colors));
    mesh.setMaterialParameters(markStoredEdges(Float32Array.from(parameters)));
    return this;
  }

  /** An object that is no light reads back as a visible one that would be on. */
  unpackProperties(source: LoadedObjectPackage, mesh: Mesh): this {
    this.checkForHeader();
    const properties = this.readProperties(source, PROPERTIES_ENTRY);
    for (const flag of FLAGS) mesh[flag] = properties[flag] === 1;
    mesh.lightSourceVisible ||= !mesh.lightSource;
    mesh.lightSourceActive ||= !mesh.lightSource;
    mesh.lightSourceColor = readText(source, 'lightSourceColor') ?? mesh.lightSourceColor;
    mesh.lightTargetUUID = readText(source, 'lightTargetUUID') ?? mesh.lightTargetUUID;
    const light = readNumbers(source, 'lightParameters');
    if (light?.length === 3 && Number.isFinite(light[0] + light[1] + light[2])) {
      mesh.setObjectLightSourceParameters({ intensity: light[0], angle: light[1], penumbra: light[2] });
    }
    return this;
  }
}

export class MaterialPackerV1 extends MaterialPackerV2 {
  override currentPackerName = 'MaterialPackerV1';
  override readonly PROPERTIES: Readonly<Record<string, Property>> = {
    PACKER_VERSION: property(0, 'CURRENT_MATERIAL_PACKER_VERSION'),
    OPACITY: property(1, 'opacity'),
    PROJECTION_NAME: property(2, 'projectionName'),
    SHININESS: property(3, 'shininess'),
    LIGHT_SOURCE: property(4, 'lightSource'),
    LIGHT_SOURCE_VISIBLE: property(5, 'lightSourceVisible'),
    LIGHT_SOURCE_ACTIVE: property(6, 'lightSourceActive'),
    CAST_SHADOW: property(7, 'castShadow'),
    RECEIVE_SHADOW: property(8, 'receiveShadow'),
  };

  override unpackMaterial(source: LoadedObjectPackage, mesh: Mesh): this {
    this.checkForHeader();
    readFirstMaterials(source, mesh);
    return this;
  }
}

/** Writes materials as they are stored today. */
export class MaterialPackerV3 extends MaterialPackerV2 {
  override currentPackerName = 'MaterialPackerV3';

  pack(object: SceneObject): ObjectPackage {
    this.writeHeader().writeProperties(object);
    if (isMesh(object)) this.writeMaterial(object);
    return this.finish().resultRoot;
  }

  writeProperties(object: SceneObject): this {
    const block = new Uint8Array(this.getPropertyArrayLength());
    block[0] = this.CURRENT_MATERIAL_PACKER_VERSION;
    if (!isMesh(object)) {
      this.createEntry(PROPERTIES_ENTRY, block.buffer);
      this.createEntry('globalColor', Float32Array.from(object.geometry.getColor().toArray()));
      return this;
    }
    for (const [place, flag] of FLAGS.entries()) block[place + 1] = object[flag] === true ? 1 : 0;
    const { intensity, angle, penumbra } = object.lightParameters;
    this.createEntry(PROPERTIES_ENTRY, block.buffer);
    this.createEntry('lightSourceColor', object.lightSourceColor);
    this.createEntry('lightTargetUUID', object.lightTargetUUID);
    this.createEntry('lightParameters', Float32Array.of(intensity, angle, penumbra));
    return this;
  }

  writeMaterial(mesh: Mesh): this {
    this.createEntry('materialMaps', mesh.getMaterialMaps());
    this.createEntry('materialColors', mesh.getMaterialColors());
    this.createEntry('materialParameters', mesh.getMaterialParameters());
    return this;
  }
}

const READERS = [MaterialPackerV1, MaterialPackerV2];

/** Writes the materials and the light of an object into a package, and reads packages of every version. */
export class MaterialPacker extends MaterialPackerBase {
  currentPacker: MaterialPackerV2 | null = null;

  pack(object: SceneObject): ObjectPackage {
    return new MaterialPackerV3().pack(object);
  }

  unpack(source: LoadedObjectPackage, object: SceneObject): void {
    const { CURRENT_MATERIAL_PACKER_VERSION: version = 0 } = this.readProperties(source, PROPERTIES_ENTRY);
    if (
      version !== this.CURRENT_MATERIAL_PACKER_VERSION &&
      readNumber(source, 'packageStructureVersion') !== undefined
    ) {
      this.#convertOldForm(source, object);
      return;
    }
    const Reader =
      version === this.CURRENT_MATERIAL_PACKER_VERSION ? MaterialPackerV3 : READERS[Math.max(1, version) - 1];
    if (!Reader) throw new Error('Unknown package structure version');
    this.currentPacker = new Reader();
    this.currentPacker.unpack(source, object);
  }

  #convertOldForm(source: LoadedObjectPackage, object: SceneObject): void {
    if (isMesh(object)) convertOldMaterials(source, object);
    else object.geometry.setColor(readGlobalColor(source) ?? DEFAULT_PROFILE_COLOR.clone());
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    MaterialPacker: typeof MaterialPacker;
  }
}

THREEkv.MaterialPacker = MaterialPacker;
