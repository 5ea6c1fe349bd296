import { Color } from 'three';
import type { Mesh, ProfileGeometry, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { Services } from '../core/services';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import { ColoringFlash } from './coloringFlash';
import { drawMaterialColors } from './drawnColors';
import { rebuildDrawing, type Slots, slotsOf, takeSlots } from './objectContent';

const WHITE = new Color(0xffffff);

interface MeshBefore {
  mesh: Mesh;
  slots: Slots;
  /** None when the mesh showed the colours of its materials. */
  vertexColors: Float32Array | null;
  /** The material slot of each face; none when they share one. */
  faceSlots: Uint8Array | null;
  /** Some faces have been painted: they become materials in the end. */
  hasPaint: boolean;
  /** What the corners of the triangles showed, while an animation is recorded. */
  drawnColors: Float32Array | undefined;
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

function readDrawnColors(mesh: Mesh, hasPaint = false): Float32Array {
  if (!hasPaint) drawMaterialColors(mesh);
  return mesh.geometry.getColors().slice();
}

const isAnimated = () => Services.mainService.getAnimationRecordingStatus();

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
  readonly #flash = new ColoringFlash(() => [...this.#meshes.values()].map(({ mesh }) => mesh));
  /** Some colour was given: without one there is nothing to keep. */
  hasColored = false;

  constructor() {
    this.#operation = Services.undoRedoLogService.beginActionForUndo('changeColor');
    // Undo puts another geometry into the object, on which the regions have to be picked again.
    if (Services.regionSelectionService.hasSelection()) this.#operation.captureCurrentSelection();
  }

  join(objects: readonly SceneObject[]): void {
    for (const object of objects) {
      if (this.#meshes.has(object.uuid) || this.#profiles.has(object.uuid)) continue;
      this.#operation.objectUpdated(object);
      if (isMesh(object)) {
        const vertexColors = object.areVertexColorsUsed() ? (object.geometry.getVertexColors()?.slice() ?? null) : null;
        const drawnColors = isAnimated() ? readDrawnColors(object) : undefined;
        const slots = copySlots(object);
        const { geometry } = object;
        const faceSlots = geometry.areFaceTexturesUsed() ? (geometry.getFaceTextures()?.slice() ?? null) : null;
        this.#meshes.set(object.uuid, { mesh: object, slots, vertexColors, faceSlots, hasPaint: false, drawnColors });
      } else if (isProfile(object)) {
        this.#profiles.set(object.uuid, { profile: object, color: object.geometry.getColor().clone() });
      }
    }
  }

  colorWhole(object: SceneObject, color: Color): void {
    this.hasColored = true;
    if (isProfile(object)) object.geometry.computeVertexColors(color);
    if (!isMesh(object)) return;
    if (object.areVertexColorsUsed()) object.disableVertexColorRendering();
    object.changeMaterialColors(color);
    this.#flash.start();
  }

  colorFaces(mesh: Mesh, faceIds: readonly number[], color: Color): void {
    const before = this.#meshes.get(mesh.uuid);
    if (!before) return;
    this.hasColored = true;
    if (mesh.areVertexColorsUsed()) mesh.disableVertexColorRendering();
    if (!before.hasPaint) mesh.enableGroupColorRendering();
    before.hasPaint = true;
    paintFaces(mesh, faceIds, color);
    this.#flash.start();
  }

  colorVertices(mesh: Mesh, vertexIds: readonly number[], color: Color): void {
    this.hasColored = true;
    if (!mesh.areVertexColorsUsed()) showVertexColors(mesh);
    mesh.geometry.updateVertexColors(vertexIds, color);
  }

  async finish(): Promise<void> {
    this.#flash.stop();
    for (const before of this.#meshes.values()) await this.#keep(before);
    for (const { profile, color } of this.#profiles.values()) this.#animateProfile(profile, color);
    if (isAnimated()) Services.eventManagerService.animationsAmountChanged();
    this.#operation.operationCompleted();
  }

  /** The history step is never completed, and so leaves no trace. */
  revert(): void {
    this.#flash.stop();
    for (const { mesh, slots, vertexColors, hasPaint } of this.#meshes.values()) {
      if (hasPaint) mesh.disableGroupColorRendering();
      takeSlots(mesh, slots);
      if (vertexColors) showVertexColors(mesh, vertexColors);
      else if (mesh.areVertexColorsUsed()) mesh.disableVertexColorRendering();
    }
    for (const { profile, color } of this.#profiles.values()) profile.geometry.computeVertexColors(color);
  }

  /** After a failure in the middle of keeping the colours: faces may have got other materials by then. */
  async restore(): Promise<void> {
    for (const { mesh, faceSlots } of this.#meshes.values()) {
      mesh.geometry.setFaceTextures(faceSlots);
      mesh.geometry.setFaceTexturesUsed(faceSlots !== null);
    }
    this.revert();
    for (const { mesh } of this.#meshes.values()) await rebuildDrawing(mesh);
  }

  async #keep(before: MeshBefore): Promise<void> {
    const { mesh, hasPaint } = before;
    this.#animateMesh(before);
    if (hasPaint) {
      mesh.convertColorAttributeIntoMaterials();
      Services.materialService.populateMaterialsFromMaterialData(mesh);
      mesh.disableGroupColorRendering();
    }
    await mesh.mergeMaterials(hasPaint);
  }

  /** The animation starts from the colours before, so they are shown while it takes the object's first state. */
  #animateMesh({ mesh, hasPaint, drawnColors }: MeshBefore): void {
    if (!drawnColors) return;
    const { name, geometry, matrix, material } = mesh;
    const colors = readDrawnColors(mesh, hasPaint);
    geometry.getColors().set(drawnColors);
    geometry.storeGeometryDataForAnimation(matrix, material);
    geometry.getColors().set(colors);
    geometry.registerChangeColorDataForAnimation(name, { colors: drawnColors, diffuse: WHITE }, WHITE, colors);
  }

  #animateProfile({ name, geometry, matrix, material }: ProfileBefore['profile'], before: Color): void {
    if (!isAnimated()) return;
    const color = geometry.getColor().clone();
    geometry.computeVertexColors(before);
    geometry.storeGeometryDataForAnimation(matrix, material);
    geometry.computeVertexColors(color);
    geometry.registerChangeColorDataForAnimation(name, before, color);
  }
}

/** Drawing them takes several turns on a large mesh; nobody waits for it. */
function showVertexColors(mesh: Mesh, colors?: Float32Array): void {
  mesh.enableVertexColorRendering();
  if (colors) mesh.geometry.setVertexColors(colors);
  mesh.geometry.computeVertexColors().catch(globalThis.reportAppError);
}
