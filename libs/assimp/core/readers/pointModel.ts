import { GrowingNumbers } from '../../../../kernel/base/growingNumbers';
import type { Bytes } from '../../../native/messages';
import type { Companions } from '../companions';
import { GREY, type Model, type ModelMaterial, makePicture, type Picture, type Rgb } from '../model';
import { buildParts, type Part } from './parts';
import { readPicture } from './readMtl';

const MAPS: Record<string, 'map' | 'bumpMap' | 'normalMap' | 'emissiveMap'> = {
  map_Kd: 'map',
  map_Km: 'bumpMap',
  map_N: 'normalMap',
  map_Ke: 'emissiveMap',
};

/** Red is the lowest byte, how solid the colour is the highest. */
const toRgb = (color: number): Rgb => [(color & 255) / 255, ((color >> 8) & 255) / 255, ((color >> 16) & 255) / 255];

/** A model as M3D and A3D files keep it: one list of points that serve as positions and as normals alike. */
export class PointModel {
  /** What a coordinate of 1 means. */
  scale = 1;
  readonly points = new GrowingNumbers(new Float64Array(1024));
  /** One per point, 0 for none. */
  readonly colors = new GrowingNumbers(new Uint32Array(1024));
  readonly uvs = new GrowingNumbers(new Float32Array(64));
  /** Pictures inside the file. */
  readonly pictures = new Map<string, Bytes>();
  readonly #materials = new Map<string, ModelMaterial>();
  readonly #parts = new Map<string, Part>();
  readonly #companions: Companions;
  readonly #name: string;
  #part: Part | undefined;

  constructor(companions: Companions, name: string) {
    this.#companions = companions;
    this.#name = name;
  }

  addPoint(x: number, y: number, z: number, color: number): void {
    this.points.push(x);
    this.points.push(y);
    this.points.push(z);
    this.colors.push(color);
  }

  addMaterial(name: string): ModelMaterial {
    const material: ModelMaterial = { name, color: GREY };
    this.#materials.set(name, material);
    return material;
  }

  /** Sets what the editor shows of a material, by the name of the property. */
  setProperty(material: ModelMaterial, property: string, value: number): void {
    if (property === 'd') material.opacity = value;
    if (property === 'Ke') material.emissive = toRgb(value);
    if (property !== 'Kd') return;
    material.color = toRgb(value);
    // A colour that nobody could see was written without a word on how solid it is.
    if (value >>> 24 > 0) material.opacity = (value >>> 24) / 255;
  }

  setPicture(material: ModelMaterial, property: string, name: string): void {
    if (MAPS[property]) material[MAPS[property]] = this.#findPicture(name);
  }

  /** The faces that follow have this material. */
  beginPart(name: string): void {
    const known = this.#parts.get(name);
    this.#part = known ?? { name: this.#name, material: name, corners: new GrowingNumbers(new Int32Array(64)) };
    this.#parts.set(name, this.#part);
  }

  /** Three make a face; -1 for no texture point or no normal. */
  addCorner(point: number, uv: number, normal: number): void {
    const count = this.points.length / 3;
    if (!(point >= 0 && point < count && normal < count && uv < this.uvs.length / 2)) {
      throw new Error('The faces of the file name points that it does not hold.');
    }
    if (!this.#part) this.beginPart('');
    this.#part?.corners.push(point);
    this.#part?.corners.push(uv);
    this.#part?.corners.push(normal);
  }

  build(): Model {
    const normals = this.points.view();
    const values = {
      positions: normals.map((value) => value * this.scale),
      normals,
      uvs: this.uvs.view(),
      colors: this.#readColors(),
    };
    const meshes = buildParts([...this.#parts.values()], values, this.#materials);
    // The colours of points are meant for faces without a material.
    for (const mesh of meshes) if (mesh.material) delete mesh.colors;
    return { meshes };
  }

  #readColors(): Float32Array | undefined {
    const colors = this.colors.view();
    if (colors.every((color) => color === 0)) return undefined;
    const read = new Float32Array(colors.length * 3);
    for (let point = 0; point < colors.length; point++) {
      read.set(colors[point] === 0 ? GREY : toRgb(colors[point]), point * 3);
    }
    return read;
  }

  /** Names without an ending mean PNG pictures. */
  #findPicture(name: string): Picture | undefined {
    const inside = this.pictures.get(name);
    const fileName = /\.[a-z]+$/i.test(name) ? name : `${name}.png`;
    return inside ? makePicture(fileName, inside) : readPicture(this.#companions, fileName);
  }
}
