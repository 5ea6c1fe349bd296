import type { Color } from 'three';
import type { Mesh, ProfileGeometry, SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import { isMesh, type Slots, slotsOf, takeSlots } from './objectContent';

/** How long the new colour shows without the tint of selected things. */
const UNTINTED_TIME = 1200;

interface MeshBefore {
  mesh: Mesh;
  slots: Slots;
  /** None when the mesh showed the colours of its materials. */
  vertexColors: Float32Array | null;
  /** Some faces have been painted: they become materials in the end. */
  hasPaint: boolean;
}

interface ProfileBefore {
  profile: SceneObject & { geometry: ProfileGeometry };
  color: Color;
}

const isProfile = (object: SceneObject): object is ProfileBefore['profile'] => !object.geometry.isMesh();

function copySlots(mesh: Mesh): Slots {
  const { maps, colors, parameters } = slotsOf(mesh);
  return { maps: maps.slice(), colors: colors.slice(), parameters: parameters.slice() };
}

function paintFaces(mesh: Mesh, faceIds: readonly number[], color: Color): void {
  const triangles = mesh.geometry.getFaceTriangles();
  const colors = mesh.geometry.getColors();
  for (const face of faceIds) {
    for (const triangle of [triangles[face * 2], triangles[face * 2 + 1]]) {
      if (triangle === undefined || triangle < 0) continue;
      for (let corner = 0; corner < 3; corner++) color.toArray(colors, triangle * 9 + corner * 3);
    }
  }
  const attribute = mesh.geometry.getAttribute('color');
  if ('needsUpdate' in attribute) attribute.needsUpdate = true;
}

/** Colours tried on objects, until they are kept as one step of the history or taken back. */
export class ColorEdit {
  readonly #operation: UndoRedoOperation;
  readonly #meshes = new Map<string, MeshBefore>();
  readonly #profiles = new Map<string, ProfileBefore>();
  #tintTimer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    this.#operation = Services.undoRedoLogService.beginActionForUndo('changeColor');
  }

  join(objects: readonly SceneObject[]): void {
    for (const object of objects) {
      if (this.#meshes.has(object.uuid) || this.#profiles.has(object.uuid)) continue;
      this.#operation.objectUpdated(object);
      if (isMesh(object)) {
        const vertexColors = object.areVertexColorsUsed() ? (object.geometry.getVertexColors()?.slice() ?? null) : null;
        this.#meshes.set(object.uuid, { mesh: object, slots: copySlots(object), vertexColors, hasPaint: false });
      } else if (isProfile(object)) {
        this.#profiles.set(object.uuid, { profile: object, color: object.geometry.getColor().clone() });
      }
    }
  }

  colorWhole(object: SceneObject, color: Color): void {
    if (isProfile(object)) object.geometry.computeVertexColors(color);
    if (!isMesh(object)) return;
    if (object.areVertexColorsUsed()) object.disableVertexColorRendering();
    object.changeMaterialColors(color);
    this.#showUntinted();
  }

  colorFaces(mesh: Mesh, faceIds: readonly number[], color: Color): void {
    const before = this.#meshes.get(mesh.uuid);
    if (!before) return;
    if (mesh.areVertexColorsUsed()) mesh.disableVertexColorRendering();
    if (!before.hasPaint) mesh.enableGroupColorRendering();
    before.hasPaint = true;
    paintFaces(mesh, faceIds, color);
    this.#showUntinted();
  }

  colorVertices(mesh: Mesh, vertexIds: readonly number[], color: Color): void {
    if (!mesh.areVertexColorsUsed()) showVertexColors(mesh);
    mesh.geometry.updateVertexColors(vertexIds, color);
  }

  async finish(): Promise<void> {
    this.#stopUntinted();
    for (const before of this.#meshes.values()) await this.#keep(before);
    for (const { profile, color } of this.#profiles.values()) this.#animateProfile(profile, color);
    if (Services.mainService.getAnimationRecordingStatus()) Services.eventManagerService.animationsAmountChanged();
    this.#operation.operationCompleted();
  }

  /** The history step is never completed, and so leaves no trace. */
  revert(): void {
    this.#stopUntinted();
    for (const { mesh, slots, vertexColors, hasPaint } of this.#meshes.values()) {
      if (hasPaint) mesh.disableGroupColorRendering();
      takeSlots(mesh, slots);
      if (vertexColors) showVertexColors(mesh, vertexColors);
      else if (mesh.areVertexColorsUsed()) mesh.disableVertexColorRendering();
    }
    for (const { profile, color } of this.#profiles.values()) profile.geometry.computeVertexColors(color);
  }

  async #keep({ mesh, hasPaint }: MeshBefore): Promise<void> {
    if (hasPaint) {
      mesh.convertColorAttributeIntoMaterials();
      Services.materialService.populateMaterialsFromMaterialData(mesh);
      mesh.disableGroupColorRendering();
    }
    await mesh.mergeMaterials(hasPaint);
  }

  #animateProfile({ name, geometry, matrix, material }: ProfileBefore['profile'], before: Color): void {
    if (!Services.mainService.getAnimationRecordingStatus()) return;
    geometry.storeGeometryDataForAnimation(matrix, material);
    geometry.registerChangeColorDataForAnimation(name, before, geometry.getColor().clone());
  }

  #showUntinted(): void {
    clearTimeout(this.#tintTimer);
    this.#setTintHidden(true);
    this.#tintTimer = setTimeout(() => this.#setTintHidden(false), UNTINTED_TIME);
  }

  #stopUntinted(): void {
    clearTimeout(this.#tintTimer);
    this.#setTintHidden(false);
  }

  #setTintHidden(hidden: boolean): void {
    for (const { mesh } of this.#meshes.values()) {
      for (const { uniforms } of mesh.material) uniforms.coloringState.value = Number(hidden);
    }
  }
}

/** Drawing them takes several turns on a large mesh; nobody waits for it. */
function showVertexColors(mesh: Mesh, colors?: Float32Array): void {
  mesh.enableVertexColorRendering();
  if (colors) mesh.geometry.setVertexColors(colors);
  mesh.geometry.computeVertexColors().catch(globalThis.reportAppError);
}
