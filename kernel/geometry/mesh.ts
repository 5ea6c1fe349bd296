/*
 * Joins a geometry with one material per slot and carries the editor's state for selection, parts
 * and light. The numbers of the slots live in _materialData and materials are built from them, so
 * a change to one has to reach the other. While parts are drawn one by one, the material list
 * repeats its slots in sets, and loops find the slot as index modulo slot count. Merging or
 * reducing slots therefore switches part rendering off first and ends with drawParts().
 */
import {
  BufferAttribute,
  BufferGeometry,
  type Color,
  type Intersection,
  type Material,
  type Raycaster,
  Mesh as ThreeMesh,
} from 'three';
import type { RenderingMode } from '../base/constants';
import { THREEkv } from '../base/namespace';
import type { KernelMaterial } from '../materials/contracts';
import { MaterialData, type RenderGroup } from '../materials/materialData';
import { shadowDepthMaterial } from '../materials/shadowDepth';
import { fitEdgesToView, leaveEdgesToView } from '../materials/slotEdges';
import { COLORS_PER_SLOT, MAPS_PER_SLOT, PARAMETER, PARAMETERS_PER_SLOT } from '../materials/slotNumbers';
import type { Geometry, Ids, LightParameters, Mesh as MeshContract, ObjectData, SceneObject } from './contracts';
import { rebuildFromTopology } from './drawn/completion';
import { castRayOnFaces } from './drawn/faceHits';
import { SceneObjectBase } from './sceneObjectBase';
import { turnPaintIntoSlots, turnSelectionIntoSlots } from './slots/slotConversions';
import { buildSlotMaterial, slotKey } from './slots/slotMaterial';
import { SlotCollector } from './slots/slotTables';

declare module '../base/namespace' {
  interface KernelMembers {
    Mesh: typeof Mesh;
  }
}

const WHITE = 0xffffff;

/**
 * Looks for a member instead of using instanceof, since Geometry is imported here as a type only.
 */
const isKernelGeometry = (geometry: BufferGeometry | undefined): geometry is Geometry =>
  geometry !== undefined && 'isMesh' in geometry;

/**
 * three.js does not free textures along with a material, so the map is released separately. The
 * material must be the sole user of its texture.
 */
function releaseMaterial(material: Material & { map?: { dispose(): void } | null }): void {
  material.map?.dispose();
  material.dispose();
}

/** One material draws all, but every part keeps a render group of its own: parts are hidden one by one. */
function joinGroupsOfParts(groups: readonly RenderGroup[]): RenderGroup[] {
  const joined: RenderGroup[] = [];
  for (const group of groups) {
    // Only neighbours of the same part are joined: parts 0, 0, 1 with 12, 6 and 18 corners become
    // groups of 18 and 18. Groups are copied when pushed, so the given list keeps its counts.
    const last = joined.at(-1);
    if (last && last.partId === group.partId) last.count += group.count;
    else joined.push({ ...group, materialIndex: 0, slot: 0 });
  }
  return joined;
}

/** A solid in the scene: its geometry, a material for every slot, and the editor's state. */
export class Mesh extends SceneObjectBase<Geometry, KernelMaterial[]> implements MeshContract {
  _materialData: MaterialData = new MaterialData(this);
  override customDepthMaterial = shadowDepthMaterial;
  lightSource = false;
  lightSourceVisible = true;
  lightSourceActive = false;
  lightSourceColor = '#ffffff';
  lightTargetUUID = 'origin';
  lightParameters: LightParameters = { intensity: 1, angle: 0.9, penumbra: 0 };
  /** The mode a tool has put the mesh into for its own work. */
  #borrowedMode: RenderingMode | null = null;
  #ownMode: RenderingMode = THREEkv.RENDERING_MODE;

  /** Can be built empty, and on a plain geometry, which is drawn and picked as the library does it. */
  constructor(geometry?: BufferGeometry, material?: Material | Material[]) {
    // A plain geometry keeps its material as given, single or absent. Otherwise the material
    // becomes a list, empty if there is none, because the methods loop over this.material.
    const isPlain = geometry !== undefined && !isKernelGeometry(geometry);
    const materials = isPlain || Array.isArray(material) ? material : material ? [material] : [];
    super((geometry ?? new BufferGeometry()) as Geometry, materials as KernelMaterial[]);
  }

  /**
   * With a geometry object, the clone takes that geometry and the given materials as they are and
   * gets neither name nor placement. Without one, or with a boolean, the geometry is cloned too,
   * as are the materials unless some are given, and the copy stands where this mesh stands.
   */
  override clone(geometry?: Geometry | boolean, materials?: KernelMaterial | KernelMaterial[]): this {
    const isWhole = typeof geometry !== 'object';
    const cloned = isWhole
      ? new Mesh(this.geometry.topologyClone(), materials ?? this.material.map((material) => material.clone()))
      : new Mesh(geometry, materials);
    // The slot tables are cloned with the new mesh as owner; they replace the fresh ones from the
    // field initialiser.
    cloned._materialData = this._materialData.clone(cloned);
    cloned.selected = this.selected;
    cloned.locked = this.locked;
    cloned.open = this.open;
    cloned.lightSource = this.lightSource;
    cloned.lightSourceVisible = this.lightSourceVisible;
    cloned.lightSourceActive = this.lightSourceActive;
    cloned.lightSourceColor = this.lightSourceColor;
    cloned.lightTargetUUID = this.lightTargetUUID;
    cloned.lightParameters = { ...this.lightParameters };
    cloned.castShadow = this.castShadow;
    cloned.receiveShadow = this.receiveShadow;
    if (isWhole) {
      cloned.name = this.name;
      cloned.position.copy(this.position);
      cloned.quaternion.copy(this.quaternion);
      cloned.scale.copy(this.scale);
      cloned.updateMatrixWorld();
    }
    return cloned as this;
  }

  override raycast(raycaster: Raycaster, hits: Intersection[]): void {
    if (isKernelGeometry(this.geometry)) castRayOnFaces(this, raycaster, hits);
    else ThreeMesh.prototype.raycast.call(this, raycaster, hits);
  }

  getObjectData(): ObjectData {
    return {
      lightSource: this.lightSource,
      lightSourceVisible: this.lightSourceVisible,
      lightSourceActive: this.lightSourceActive,
      lightSourceColor: this.lightSourceColor,
      lightTargetUUID: this.lightTargetUUID,
      lightParameters: this.lightParameters,
      renderOrder: this.renderOrder,
      castShadow: this.castShadow,
      receiveShadow: this.receiveShadow,
    };
  }

  ensureRoundedPosition(): void {
    this.roundPosition(this.geometry.upscale / 10, this.geometry.upscaleValue - 1);
  }

  computeFaceNormals(_useLibraryNormals?: boolean, materialParameters?: ArrayLike<number> | null): void {
    this.geometry.computeFaceNormals(false, materialParameters ?? this.getMaterialParameters());
  }

  areVertexColorsUsed(): boolean {
    return isKernelGeometry(this.geometry) && this.geometry.areVertexColorsUsed();
  }

  // Materials

  switchToSingleMaterial(force = false): void {
    if (this.getMaterialCount() === 1 && !force) return;
    // Part rendering goes first, as ending it shortens the list to one material per slot; the
    // splice then cuts off and releases all but the first.
    this.disablePartRendering();
    for (const material of this.material.splice(1)) releaseMaterial(material);
    const first = new SlotCollector(this);
    first.add(0);
    first.apply();
    this.#drawAsOneGroup();
  }

  convertColorAttributeIntoMaterials(): void {
    turnPaintIntoSlots(this);
  }

  convertSelectionIntoMaterial(faceIds: Ids, single = false): void {
    turnSelectionIntoSlots(this, faceIds, single);
  }

  /** Plain meshes for export and rendering, one for each render group. */
  convertIntoSimpleMeshes(): ThreeMesh[] {
    const { geometry } = this;
    const corners = geometry.getPositions().length / 3;
    const groups = geometry.groups.length > 0 ? geometry.groups : [{ start: 0, count: corners, materialIndex: 0 }];
    return groups.map(({ start, count, materialIndex = 0 }, index) => {
      const part = new BufferGeometry();
      // A group counts corners, so its bounds are multiplied by the width: start 24 and count 12
      // copy positions 72 to 107 and uv 48 to 71. slice() detaches the part from this mesh.
      const copy = (name: string, values: Float32Array, width: number) =>
        part.setAttribute(name, new BufferAttribute(values.slice(start * width, (start + count) * width), width));
      copy('position', geometry.getPositions(), 3);
      copy('normal', geometry.getNormals(), 3);
      copy('color', geometry.getColors(), 3);
      copy('uv', geometry.getUv(), 2);
      const mesh = new Mesh(part, this.material[materialIndex].clone());
      mesh.name = groups.length === 1 ? this.name : `${this.name}_part${index}`;
      mesh.position.copy(this.position);
      mesh.scale.copy(this.scale);
      mesh.rotation.copy(this.rotation);
      mesh.updateMatrixWorld();
      return mesh;
    });
  }

  /** Turns equal slots into one; the mesh is not to be edited until the promise is settled. */
  async mergeMaterials(force = false): Promise<void> {
    if (this.getMaterialCount() === 1) {
      this.#drawAsOneGroup();
      return;
    }
    // With parts drawn, the list holds several materials per slot, while the code below pairs one
    // material with each slot.
    this.disablePartRendering();
    const collector = new SlotCollector(this);
    const newSlots = new Map<string, number>();
    const keptMaterials: KernelMaterial[] = [];
    const superfluous: KernelMaterial[] = [];
    // The first slot with a key is kept, later ones take its new number: with slots 0 and 2 equal,
    // the result for three slots is [0, 1, 0]. Kept materials are pushed in the order in which the
    // collector receives their slots, so both match by index.
    const oldToNewSlot = Array.from({ length: this.getMaterialCount() }, (_, slot) => {
      const key = this.generateMaterialKey(slot);
      const known = newSlots.get(key);
      (known === undefined ? keptMaterials : superfluous).push(this.material[slot]);
      const merged = known ?? collector.add(slot);
      newSlots.set(key, merged);
      return merged;
    });
    if (superfluous.length === 0 && !force) {
      // Nothing was equal, so the tables stay; drawParts() is still needed after part rendering
      // was switched off above.
      this.drawParts();
      return;
    }
    for (const material of superfluous) releaseMaterial(material);
    this.material.splice(0, this.material.length, ...keptMaterials);
    collector.apply();
    if (collector.count === 1) {
      this.#drawAsOneGroup();
      return;
    }
    // Faces get their new slot numbers before the rebuild, which is given the merged parameters.
    this.#renumberFaces(oldToNewSlot);
    await rebuildFromTopology(this.geometry, this.getMaterialParameters());
    this.drawParts();
  }

  generateMaterialFromData(slot: number): KernelMaterial {
    // subarray() is a view, so fitEdgesToView() changes the table itself. The slot's own wireframe
    // number must be read after that.
    const parameters = this.getMaterialParameters().subarray(slot * PARAMETERS_PER_SLOT);
    fitEdgesToView(parameters, this.#ownMode);
    const own = parameters[PARAMETER.wireframe];
    const borrowed = this.#borrowedMode;
    // A borrowed mode decides over the slot's edges, 0 for "mesh" and 1 otherwise, without being
    // written to the table.
    return buildSlotMaterial(this, slot, borrowed ? Number(borrowed !== 'mesh') : own);
  }

  generateMaterialKey(slot: number, override?: { color: Color }): string {
    return slotKey(this, slot, override);
  }

  getMaterialFaceIds(): number[][] {
    const faceIds: number[][] = Array.from({ length: this.getMaterialCount() }, () => []);
    const slots = this.geometry.areFaceTexturesUsed() ? this.geometry.getFaceTextures() : null;
    // Without slot numbers every face counts for slot 0; a face whose slot does not exist is left
    // out. Faces in slots 0, 1, 0 give [[0, 2], [1]].
    for (let face = 0; face < this.geometry.getFaceAmount(); face++) faceIds[slots?.[face] ?? 0]?.push(face);
    return faceIds;
  }

  updateSelectionColors(): void {
    for (const material of this.material) material.updateSelectionColors();
  }

  /** With `force` the mode becomes the mesh's own; otherwise `restoreRenderingMode` brings the own one back. */
  setRenderingMode(mode: RenderingMode, force = false): void {
    for (const material of this.material) material.setRenderingMode(mode);
    this.#borrowedMode = force ? null : mode;
    if (!force) return;
    this.#ownMode = mode;
    for (let slot = 0; slot < this.getMaterialCount(); slot++) {
      const parameters = this.getMaterialParameters().subarray(slot * PARAMETERS_PER_SLOT);
      // Edges that are already on in a slot are left alone unless the mode is "mesh"; the others
      // are handed to the view.
      if (mode === 'mesh' || !parameters[PARAMETER.wireframe]) leaveEdgesToView(parameters, mode);
    }
  }

  /**
   * Table first, uniforms second: the edges are refitted only if the view's mode has changed, and
   * restoreRenderingMode() then reads them and ends any borrowed mode.
   */
  followView(): void {
    const mode = THREEkv.RENDERING_MODE;
    if (this.#ownMode !== mode) {
      this.#ownMode = mode;
      for (let slot = 0; slot < this.getMaterialCount(); slot++) {
        const parameters = this.getMaterialParameters().subarray(slot * PARAMETERS_PER_SLOT);
        fitEdgesToView(parameters, mode);
      }
    }
    this.restoreRenderingMode();
  }

  restoreRenderingMode(): void {
    this.#borrowedMode = null;
    const parameters = this.getMaterialParameters();
    const slots = this.getMaterialCount();
    for (const [index, material] of this.material.entries()) {
      material.setRenderingMode(this.#ownMode);
      const wireframe = parameters[(index % slots) * PARAMETERS_PER_SLOT + PARAMETER.wireframe];
      // Overrides what the mode has just set, since edges are a matter of each slot. With two
      // slots and six materials, material 5 belongs to slot 1.
      material.uniforms.wireframe.value = wireframe;
    }
  }

  getOpacity(): number {
    return this.getMaterialParameters()[PARAMETER.opacity];
  }

  setOpacity(opacity: number, allMaterials = false): void {
    const slots = this.getMaterialCount();
    // By default only slot 0 changes, in each set of materials. The material, its uniform and the
    // table get the same number, so a material rebuilt later keeps it.
    for (const [index, material] of this.material.entries()) {
      if (!allMaterials && index % slots !== 0) continue;
      material.opacity = opacity;
      material.uniforms.opacity.value = opacity;
      this.getMaterialParameters()[(index % slots) * PARAMETERS_PER_SLOT + PARAMETER.opacity] = opacity;
    }
  }

  changeMaterialColors(color: Color): void {
    const slots = this.getMaterialCount();
    for (let slot = 0; slot < slots; slot++) color.toArray(this.getMaterialColors(), slot * COLORS_PER_SLOT);
    for (const material of this.material) {
      // Painted colours are multiplied by the material's.
      material.setColor(material.vertexColors ? color.clone().setHex(WHITE) : color.clone());
    }
  }

  /**
   * The length of the maps table decides the number of slots, so the three tables must be replaced
   * together. The material list can be longer while parts are drawn.
   */
  getMaterialCount(): number {
    return this._materialData.getMaterialMaps().length / MAPS_PER_SLOT;
  }
  getMaterialMaps(): Uint8Array {
    return this._materialData.getMaterialMaps();
  }
  setMaterialMaps(maps: Uint8Array): void {
    this._materialData.setMaterialMaps(maps);
  }
  getMaterialColors(): Float32Array {
    return this._materialData.getMaterialColors();
  }
  setMaterialColors(colors: Float32Array): void {
    this._materialData.setMaterialColors(colors);
  }
  getMaterialParameters(): Float32Array {
    return this._materialData.getMaterialParameters();
  }
  setMaterialParameters(parameters: Float32Array): void {
    this._materialData.setMaterialParameters(parameters);
  }
  enableGroupColorRendering(): void {
    this._materialData.enableGroupColorRendering();
  }
  disableGroupColorRendering(): void {
    this._materialData.disableGroupColorRendering();
  }
  enableVertexColorRendering(): void {
    this._materialData.enableVertexColorRendering();
  }
  disableVertexColorRendering(): void {
    this._materialData.disableVertexColorRendering();
  }
  enablePartRendering(allDeselected?: boolean): void {
    this._materialData.enablePartRendering(allDeselected);
  }
  disablePartRendering(): void {
    this._materialData.disablePartRendering();
  }
  selectPart(part: number): void {
    this._materialData.selectPart(part);
  }
  deselectPart(part: number): void {
    this._materialData.deselectPart(part);
  }
  showPart(part: number): void {
    this._materialData.showPart(part);
  }
  hidePart(part: number): void {
    this._materialData.hidePart(part);
  }
  arrangeParts(geometry: Geometry): void {
    this._materialData.arrangeParts(geometry);
  }
  drawParts(picked?: readonly number[]): void {
    this._materialData.drawParts(picked);
  }

  // Light

  isObjectLightSource(): boolean {
    return this.lightSource;
  }
  isObjectLightSourceActive(): boolean {
    return this.lightSourceActive;
  }
  setObjectLightSource(on: boolean): void {
    this.lightSource = on;
  }
  setObjectLightSourceActive(on: boolean): void {
    this.lightSourceActive = on;
  }
  setObjectLightSourceVisible(on: boolean): void {
    this.lightSourceVisible = on;
  }
  setObjectLightSourceColor(color: string): void {
    this.lightSourceColor = color;
  }
  setObjectLightTargetUUID(uuid: string): void {
    this.lightTargetUUID = uuid;
  }
  /**
   * Keeps the given object itself, so later changes to it show here; clone() makes a copy.
   */
  setObjectLightSourceParameters(parameters: LightParameters): void {
    this.lightParameters = parameters;
  }

  protected asSceneObject(): SceneObject {
    return this;
  }

  #drawAsOneGroup(): void {
    this.geometry.setFaceTexturesUsed(false);
    this.geometry.setFaceTextures(null);
    const whole = { start: 0, count: this.geometry.getPositions().length / 3, materialIndex: 0 };
    const groups = joinGroupsOfParts(this.geometry.groups);
    // With one part or none, a single group covers all corners and keeps the other fields of the
    // old first group, such as partId. Several parts keep their joined groups. drawParts() runs
    // last, when the groups are final.
    this.geometry.groups = groups.length > 1 ? groups : [{ ...groups[0], ...whole }];
    this.drawParts();
  }

  #renumberFaces(oldToNewSlot: readonly number[]): void {
    const slots = this.geometry.areFaceTexturesUsed() ? this.geometry.getFaceTextures() : null;
    if (slots) {
      // With [0, 1, 0] from a merge, faces in slots 0, 1, 2 move to 0, 1, 0. A number outside the
      // list falls back to 0.
      for (let face = 0; face < slots.length; face++) slots[face] = oldToNewSlot[slots[face]] ?? 0;
      return;
    }
    // Without numbers all faces were in slot 0, and a new array is all zeros. One byte per face
    // allows at most 256 slots.
    this.geometry.setFaceTextures(new Uint8Array(this.geometry.getFaceAmount()));
    this.geometry.setFaceTexturesUsed(true);
  }
}

// Importing the module has this side effect: the class becomes reachable through the shared
// namespace.
THREEkv.Mesh = Mesh;
