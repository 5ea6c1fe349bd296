import { Color } from 'three';
import { THREEkv } from '../base/namespace';
import type { KernelMaterial, Mesh, MaterialData as Slots } from '../geometry/contracts';
import '../base/constants';

declare module '../base/namespace' {
  interface KernelMembers {
    MaterialData: typeof MaterialData;
  }
}

export const MAPS_PER_SLOT = 6;
export const COLORS_PER_SLOT = 9;
export const PARAMETERS_PER_SLOT = 20;

/** Places of a slot's colours and parameters. */
export const EMISSIVE = 3;
export const SPECULAR = 6;
export const PARAMETER = {
  type: 0,
  opacity: 1,
  shininess: 2,
  roughness: 3,
  metalness: 4,
  bumpScale: 5,
  normalScaleX: 6,
  normalScaleY: 7,
  reflectivity: 8,
  refracts: 9,
  refractivity: 10,
  wireframe: 11,
  wireframeColor: 12,
  wireframeThickness: 15,
  smoothShading: 16,
} as const;

export const hasEmissive = (type: number) => type !== 4 && type !== 5;
export const hasSpecular = (type: number) => type === 0 || type === 3;

/** Where a render group's material lies: the slots as they are, dimmed for parts not selected, and hidden. */
const BAND = { selected: 0, shown: 1, hidden: 2 } as const;

interface ColorSetters {
  setEmissive?(color: Color): void;
  setSpecular?(color: Color): void;
}

function defaultParameters(): Float32Array {
  const parameters = new Float32Array(PARAMETERS_PER_SLOT);
  parameters.set([0, 1, 50, 0.5, 0.5, 2, 1, 1, 0.5, 0, 0.98]);
  parameters[PARAMETER.wireframe] = THREEkv.RENDERING_MODE === 'mesh' ? 0 : 1;
  THREEkv.WIREFRAME_COLOR.toArray(parameters, PARAMETER.wireframeColor);
  parameters[PARAMETER.wireframeThickness] = THREEkv.WIREFRAME_THICKNESS;
  return parameters;
}

function defaultColors(): Float32Array {
  const colors = new Float32Array(COLORS_PER_SLOT);
  THREEkv.DEFAULT_COLOR.toArray(colors, 0);
  THREEkv.DEFAULT_EMISSIVE_COLOR.toArray(colors, EMISSIVE);
  THREEkv.DEFAULT_SPECULAR_COLOR.toArray(colors, SPECULAR);
  return colors;
}

/** The materials of one mesh as plain numbers: what is stored, edited and turned into shader materials. */
export class MaterialData implements Slots {
  _mesh: Mesh;
  _materialMaps: Uint8Array = new Uint8Array(MAPS_PER_SLOT);
  _materialColors: Float32Array = defaultColors();
  _materialParameters: Float32Array = defaultParameters();
  _partRendering = false;
  _materialType = '';
  _environmentMapUsed = false;
  _environmentMapName: string | undefined = undefined;

  constructor(owner: Mesh) {
    this._mesh = owner;
  }

  clone(owner: Mesh): MaterialData {
    const cloned = new MaterialData(owner);
    cloned._materialMaps = this._materialMaps.slice();
    cloned._materialColors = this._materialColors.slice();
    cloned._materialParameters = this._materialParameters.slice();
    cloned._partRendering = this._partRendering;
    cloned._materialType = this._materialType;
    cloned._environmentMapUsed = this._environmentMapUsed;
    cloned._environmentMapName = this._environmentMapName;
    return cloned;
  }

  getMaterialCount(): number {
    return this._materialMaps.length / MAPS_PER_SLOT;
  }
  getMaterialMaps(): Uint8Array {
    return this._materialMaps;
  }
  setMaterialMaps(maps: Uint8Array): void {
    this._materialMaps = maps;
  }
  getMaterialColors(): Float32Array {
    return this._materialColors;
  }
  setMaterialColors(colors: Float32Array): void {
    this._materialColors = colors;
  }
  getMaterialParameters(): Float32Array {
    return this._materialParameters;
  }
  setMaterialParameters(parameters: Float32Array): void {
    this._materialParameters = parameters;
  }
  setMaterialType(type: string): void {
    this._materialType = type;
  }

  getGroupColors(): Color[] {
    const slots = this.getMaterialCount();
    return this._mesh.geometry.groups.map((group) => this.colorOf((group.materialIndex ?? 0) % slots));
  }

  enableGroupColorRendering(): void {
    this._mesh.geometry.initColorAttribs(this.getGroupColors());
    this.whiteOut();
  }

  disableGroupColorRendering(): void {
    this.restoreColors();
  }

  enableVertexColorRendering(): void {
    this.whiteOut();
    const { geometry } = this._mesh;
    geometry.setVertexColors(this.computeVertexColors());
    geometry.setVertexColorsUsed(true);
  }

  disableVertexColorRendering(): void {
    this.restoreColors();
    this._mesh.geometry.setVertexColorsUsed(false);
    this._mesh.geometry.setVertexColors(null);
  }

  enablePartRendering(allDeselected = false): void {
    if (this._partRendering) return;
    const { material, geometry } = this._mesh;
    const slots = this.getMaterialCount();
    const own = material.slice(0, slots);
    const dimmed = own.map((one) => one.clone());
    const hidden = own.map((one) => one.clone());
    for (const one of dimmed) one.uniforms.lightAmount.value = THREEkv.DEFAULT_LIGHT_AMOUNT;
    for (const one of hidden) one.visible = false;
    material.splice(0, material.length, ...own, ...dimmed, ...hidden);
    if (allDeselected) for (const index of geometry.groups.keys()) this.moveGroup(index, BAND.shown);
    this._partRendering = true;
  }

  disablePartRendering(): void {
    if (!this._partRendering) return;
    const slots = this.getMaterialCount();
    for (const copy of this._mesh.material.splice(slots)) copy.dispose();
    for (const index of this._mesh.geometry.groups.keys()) this.moveGroup(index, BAND.selected);
    this._partRendering = false;
  }

  selectPart(part: number): void {
    this.movePart(part, BAND.selected);
  }
  deselectPart(part: number): void {
    this.movePart(part, BAND.shown);
  }
  showPart(part: number): void {
    this.movePart(part, BAND.shown);
  }
  hidePart(part: number): void {
    this.movePart(part, BAND.hidden);
  }

  /** A part drawn in several materials has several render groups; groups that name no part go by their place. */
  private movePart(part: number, band: number): void {
    for (const [index, group] of this._mesh.geometry.groups.entries()) {
      const itsPart = 'partId' in group ? group.partId : index;
      if (itsPart === part) this.moveGroup(index, band);
    }
  }

  private moveGroup(index: number, band: number): void {
    const group = this._mesh.geometry.groups[index];
    const slots = this.getMaterialCount();
    group.materialIndex = ((group.materialIndex ?? 0) % slots) + band * slots;
  }

  private colorOf(slot: number, offset = 0): Color {
    return new Color().fromArray(this._materialColors, slot * COLORS_PER_SLOT + offset);
  }

  private whiteOut(): void {
    this.setColors(
      () => new Color(0xffffff),
      () => new Color(0x000000),
      true,
    );
  }

  private restoreColors(): void {
    this.setColors(
      (slot) => this.colorOf(slot),
      (slot, offset) => this.colorOf(slot, offset),
      false,
    );
  }

  private setColors(
    diffuse: (slot: number) => Color,
    other: (slot: number, offset: number) => Color,
    vertexColors: boolean,
  ): void {
    const slots = this.getMaterialCount();
    for (const [index, material] of this._mesh.material.entries()) {
      const slot = index % slots;
      const type = this._materialParameters[slot * PARAMETERS_PER_SLOT];
      const setters: KernelMaterial & ColorSetters = material;
      material.setColor(diffuse(slot));
      if (hasEmissive(type)) setters.setEmissive?.(other(slot, EMISSIVE));
      if (hasSpecular(type)) setters.setSpecular?.(other(slot, SPECULAR));
      material.vertexColors = vertexColors;
      material.needsUpdate = true;
    }
  }

  /** The mean colour of the faces around each vertex; a vertex without faces takes the first slot's colour. */
  private computeVertexColors(): Float32Array {
    const { geometry } = this._mesh;
    const count = geometry.getVertexAmount();
    const colors = new Float32Array(count * 3);
    const rings = geometry.getVertexFaceStartCount();
    const faceIds = geometry.getVertexFaceIds();
    const slots = geometry.areFaceTexturesUsed() ? geometry.getFaceTextures() : null;
    for (let vertex = 0; vertex < count; vertex++) {
      const start = rings[vertex * 2];
      const faces = slots ? rings[vertex * 2 + 1] : 0;
      if (!slots || faces === 0) {
        for (let k = 0; k < 3; k++) colors[vertex * 3 + k] = this._materialColors[k];
        continue;
      }
      for (let place = start; place < start + faces; place++) {
        const color = slots[faceIds[place]] * COLORS_PER_SLOT;
        for (let k = 0; k < 3; k++) colors[vertex * 3 + k] += this._materialColors[color + k] / faces;
      }
    }
    return colors;
  }
}

THREEkv.MaterialData = MaterialData;
