/*
 * Keeps a mesh's materials as numbers per slot and steers how its shader materials are drawn from
 * them. For part rendering, the mesh's material array grows to three bands of equal length, and a
 * render group changes its look by pointing into another band. For group and vertex colours, the
 * shader materials turn white while the stored numbers stay untouched, so that the colours can be
 * restored from them. Both work directly on the mesh's material array and on its geometry's
 * groups.
 */
import { type BufferGeometry, Color } from 'three';
import { THREEkv } from '../base/namespace';
import type { Geometry, Mesh } from '../geometry/contracts';
import { hiddenPartsOf } from '../geometry/group';
import type { KernelMaterial, MaterialData as Slots } from './contracts';
import {
  COLORS_PER_SLOT,
  EMISSIVE,
  hasEmissive,
  hasSpecular,
  PARAMETERS_PER_SLOT,
  SlotNumbers,
  SPECULAR,
} from './slotNumbers';

declare module '../base/namespace' {
  interface KernelMembers {
    MaterialData: typeof MaterialData;
  }
}

/** Where a render group's material lies: the slots as they are, dimmed for parts not selected, and hidden. */
const BAND = { selected: 0, shown: 1, hidden: 2 } as const;

/** A group's material is its slot's, or a copy of that in another band. */
export type RenderGroup = BufferGeometry['groups'][number] & { partId?: number; slot?: number };

/** A part drawn in several materials has several groups; groups that name no part go by their place. */
const partOf = ({ partId }: RenderGroup, index: number): number => partId ?? index;

/**
 * Optional, since not every kind of material has these setters.
 */
interface ColorSetters {
  setEmissive?(color: Color): void;
  setSpecular?(color: Color): void;
}

/** The materials of one mesh as plain numbers: what is stored, edited and turned into shader materials. */
export class MaterialData extends SlotNumbers implements Slots {
  _mesh: Mesh;
  /**
   * True while the mesh's material array holds the three bands.
   */
  _partRendering = false;
  _materialType = '';
  _environmentMapUsed = false;
  _environmentMapName: string | undefined = undefined;
  /**
   * Remembered between calls of `drawParts`, so that parts can be arranged again without naming
   * the selection.
   */
  #pickedParts: ReadonlySet<number> = new Set();

  constructor(owner: Mesh) {
    super();
    this._mesh = owner;
  }

  /**
   * The number arrays are copied, so later edits stay apart. The picked parts are not taken along,
   * but `_partRendering` is: the new owner's material array must then hold the same bands.
   */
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

  setMaterialType(type: string): void {
    this._materialType = type;
  }

  getGroupColors(): Color[] {
    return this.#groups.map((group) => this.colorOf(this.slotOf(group)));
  }

  enableGroupColorRendering(): void {
    this._mesh.geometry.initColorAttribs(this.getGroupColors());
    this.whiteOut();
  }

  disableGroupColorRendering(): void {
    this.restoreColors();
  }

  /**
   * Whitening first does no harm, because the vertex colours are computed from the stored numbers
   * and not from the shader materials.
   */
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
    // A second run would drop the present copies from the array without disposing of them.
    if (this._partRendering) return;
    const { material, geometry } = this._mesh;
    const slots = this.getMaterialCount();
    const own = material.slice(0, slots);
    const dimmed = own.map((one) => one.clone());
    const hidden = own.map((one) => one.clone());
    for (const one of dimmed) one.uniforms.lightAmount.value = THREEkv.DEFAULT_LIGHT_AMOUNT;
    for (const one of hidden) one.visible = false;
    // Replaces the contents in place, so whoever holds this array sees the bands. With 4 slots, 0
    // to 3 are the slots' own materials, 4 to 7 the dimmed and 8 to 11 the hidden ones.
    material.splice(0, material.length, ...own, ...dimmed, ...hidden);
    if (allDeselected) for (const group of geometry.groups) this.moveGroup(group, BAND.shown);
    this._partRendering = true;
  }

  disablePartRendering(): void {
    if (!this._partRendering) return;
    const slots = this.getMaterialCount();
    for (const copy of this._mesh.material.splice(slots)) copy.dispose();
    // The copies are gone, so a group still pointing beyond the first band would have no material.
    for (const group of this.#groups) this.moveGroup(group, BAND.selected);
    this._partRendering = false;
  }

  /** Lights up the picked parts and leaves out those that the part tree hides. */
  drawParts(picked?: readonly number[]): void {
    // Leaving `picked` out keeps the last selection; an empty list clears it.
    if (picked) this.#pickedParts = new Set(picked);
    // Taking the bands down first means that new copies are made from the slots' present
    // materials.
    this.disablePartRendering();
    if (this.#pickedParts.size > 0 || hiddenPartsOf(this._mesh.geometry).length > 0) this.enablePartRendering();
    this.arrangeParts(this._mesh.geometry);
  }

  /**
   * Hidden wins over picked, and with nothing picked the visible parts all look selected. With
   * part 2 picked and part 1 hidden, part 0 is dimmed, 1 hidden and 2 lit. Unless every group
   * lands in the first band, part rendering must be on, or the indices point past the material
   * array.
   */
  arrangeParts({ groups }: Geometry): void {
    const hidden = new Set(hiddenPartsOf(this._mesh.geometry));
    const picked = this.#pickedParts;
    for (const [index, group] of groups.entries()) {
      const part = partOf(group, index);
      const isPlain = picked.size === 0 || picked.has(part);
      this.moveGroup(group, hidden.has(part) ? BAND.hidden : isPlain ? BAND.selected : BAND.shown);
    }
  }

  selectPart(part: number): void {
    this.movePart(part, BAND.selected);
  }
  deselectPart(part: number): void {
    this.movePart(part, BAND.shown);
  }
  /**
   * A part shown again comes back dimmed, in the same band as a deselected one.
   */
  showPart(part: number): void {
    this.movePart(part, BAND.shown);
  }
  hidePart(part: number): void {
    this.movePart(part, BAND.hidden);
  }

  private movePart(part: number, band: number): void {
    for (const [index, group] of this.#groups.entries()) if (partOf(group, index) === part) this.moveGroup(group, band);
  }

  private moveGroup(group: RenderGroup, band: number): void {
    // The slot is noted before the index changes, so it survives later moves. In a mesh of 4
    // slots, slot 1 goes to index 1 + 2 × 4 = 9 when hidden.
    group.slot = this.slotOf(group);
    group.materialIndex = group.slot + band * this.getMaterialCount();
  }

  private slotOf({ slot, materialIndex = 0 }: RenderGroup): number {
    // Without a noted slot, the remainder takes the band off again: 9 % 4 = 1.
    return slot ?? materialIndex % this.getMaterialCount();
  }

  get #groups(): RenderGroup[] {
    return this._mesh.geometry.groups;
  }

  private colorOf(slot: number, offset = 0): Color {
    return new Color().fromArray(this._materialColors, slot * COLORS_PER_SLOT + offset);
  }

  /**
   * White leaves vertex colours untinted where a shader multiplies the two, and black emissive and
   * specular colours add nothing.
   */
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
      // The copies in the other bands repeat the slots in order, so they are recoloured along with
      // the originals.
      const slot = index % slots;
      // The first parameter of a slot is its material type, which decides whether it has emissive
      // and specular colours.
      const type = this._materialParameters[slot * PARAMETERS_PER_SLOT];
      const setters: KernelMaterial & ColorSetters = material;
      material.setColor(diffuse(slot));
      if (hasEmissive(type)) setters.setEmissive?.(other(slot, EMISSIVE));
      if (hasSpecular(type)) setters.setSpecular?.(other(slot, SPECULAR));
      material.vertexColors = vertexColors;
      // Switching `vertexColors` changes the shader program, which three.js rebuilds only for a
      // material marked like this.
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
      // `rings` holds two numbers per vertex: where its faces begin in `faceIds`, and how many
      // there are.
      const start = rings[vertex * 2];
      const faces = slots ? rings[vertex * 2 + 1] : 0;
      if (!slots || faces === 0) {
        for (let k = 0; k < 3; k++) colors[vertex * 3 + k] = this._materialColors[k];
        continue;
      }
      for (let place = start; place < start + faces; place++) {
        const color = slots[faceIds[place]] * COLORS_PER_SLOT;
        // Each face counts the same, whatever its size: one with red 1 and one with red 0 give
        // 0.5. The sum relies on the new array starting out as zeros.
        for (let k = 0; k < 3; k++) colors[vertex * 3 + k] += this._materialColors[color + k] / faces;
      }
    }
    return colors;
  }
}

THREEkv.MaterialData = MaterialData;
