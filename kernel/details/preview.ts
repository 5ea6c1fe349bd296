/*
 * Shows what an edit would do by filling the parts of a helper object: two sets of lines, two
 * markers, a patch of faces and guide lines. Opening puts these parts into the helper and hides
 * them; after that the show methods each fill one part and make it visible. Closing empties the
 * helper again. The parts belong to the helper and are changed in place, so anything else that
 * holds the helper sees the same state. Colors are passed in by the caller.
 */
import { BufferAttribute, type Vector3 } from 'three';
import type { SceneObject } from '../geometry/contracts';
import { Profile } from '../geometry/profile';
import { BufferProfileGeometry } from '../geometry/sketch/profileGeometry';
import type { PreviewHelper, WideLine } from '../scene/previewHelper';

export const PLAIN = 0x4444ff;
/** An exact place, or a detail that may go. */
export const GOOD = 0x44ff44;
export const BAD = 0xff0000;
export const PENDING = 0xffff00;

const SCALE_FACTOR = 350;
const LINE_WIDTH = 2;

/** The lines, markers and patches in which operations show what a click would do. All places are in the scene. */
export class DetailsPreview {
  readonly #helper: PreviewHelper;
  readonly #lines: Readonly<Record<'edges' | 'arc', WideLine>>;

  /** For the pointer, which takes sketches more easily than wide lines. */
  readonly guides = new Profile(new BufferProfileGeometry());

  constructor(helper: PreviewHelper) {
    this.#helper = helper;
    this.#lines = { edges: helper._previewLineSegments, arc: helper._previewLineSegments2 };
  }

  open(width: number, height: number): void {
    const helper = this.#helper;
    helper.reset();
    helper.scaleFactor = SCALE_FACTOR;
    for (const line of this.#allLines()) {
      line.renderOrder = 1;
      line.material.linewidth = LINE_WIDTH;
      helper.add(line);
    }
    for (const marker of [helper._previewCube, helper._previewCube2]) {
      marker.renderOrder = 1;
      helper.add(marker);
    }
    helper._previewMesh.renderOrder = 1;
    helper._previewMesh.material.uniforms.opacity.value = 0.4;
    helper.add(helper._previewMesh);
    helper.visible = true;
    // The size goes to the guide lines as well, because they take their width from the same view.
    this.resize(width, height);
    this.hideAll();
    // The guides are not among the parts that hideAll hides, so they are switched off on their
    // own.
    helper._previewLineSegments3.visible = false;
  }

  /** The pixels of the view, by which lines keep their width. */
  resize(width: number, height: number): void {
    for (const line of this.#allLines()) line.material.resolution.set(width, height);
  }

  close(): void {
    this.#helper.visible = false;
    // The loop runs over a copy because remove shortens the children as it goes. With a, b and c
    // in the live list, taking out a would move b to its place and the loop would go on with c.
    for (const child of [...this.#helper.children]) this.#helper.remove(child);
    this.#helper.reset();
  }

  /** Six numbers per segment. */
  showLines(name: 'edges' | 'arc', positions: number[], color: number): void {
    // An empty list changes nothing, so lines that were visible stay visible; hiding them is up to
    // hideAll.
    if (positions.length === 0) return;
    const line = this.#lines[name];
    const geometry = new BufferProfileGeometry();
    geometry.setPositions(positions);
    // One segment has 6 positions, so it gets 6 color values of 1 and 2 selection entries of 0.
    geometry.setColors(new Array(positions.length).fill(1));
    geometry.setSelection(new Uint8Array(positions.length / 3));
    // Each call builds a new geometry, so the one it replaces is disposed first; otherwise they
    // would pile up while the pointer moves.
    line.geometry.dispose();
    line.geometry = geometry;
    line.material.color.set(color);
    line.visible = true;
  }

  showMarker(place: Vector3, color: number): void {
    this.#place(this.#helper._previewCube, place, color);
  }

  /** Beside the first one. */
  showSecondMarker(place: Vector3, color: number): void {
    this.#place(this.#helper._previewCube2, place, color);
  }

  /** Nine numbers per triangle. */
  showFaces(positions: number[], color: number): void {
    const patch = this.#helper._previewMesh;
    // Every corner gets the normal (0, 1, 0): the entries 1, 4, 7 and so on are 1, the others 0.
    const up = new Float32Array(positions.length).map((_, at) => Number(at % 3 === 1));
    patch.geometry.dispose();
    patch.geometry.setAttribute('position', new BufferAttribute(new Float32Array(positions), 3));
    patch.geometry.setAttribute('normal', new BufferAttribute(up, 3));
    // New positions don't renew the bounding sphere, and with an old one the patch could be culled
    // while it is in view.
    patch.geometry.computeBoundingSphere();
    patch.material.uniforms.ink?.value.set(color);
    patch.visible = true;
  }

  /** From the point to the walls of the workspace. */
  showGuides(
    object: SceneObject,
    previous: Vector3 | undefined,
    place: Vector3,
    vertex: number,
    gridSize: number,
  ): void {
    this.#helper.setIntersectLines(object, previous, place, vertex, gridSize);
    this.guides.geometry = this.#helper._previewLineSegments3.geometry;
  }

  hideGuides(): void {
    this.#helper._previewLineSegments3.visible = false;
    // The guides shared their geometry with the helper's line, so they get an empty one here and
    // the pointer has nothing hidden to meet. The old geometry is not disposed, since the helper's
    // line still holds it.
    this.guides.geometry = new BufferProfileGeometry();
  }

  hideAll(keepsFirstMarker = false): void {
    for (const line of Object.values(this.#lines)) line.visible = false;
    this.#helper._previewCube2.visible = false;
    this.#helper._previewMesh.visible = false;
    if (!keepsFirstMarker) this.#helper._previewCube.visible = false;
  }

  #allLines = (): WideLine[] => [...Object.values(this.#lines), this.#helper._previewLineSegments3];

  #place(marker: PreviewHelper['_previewCube'], place: Vector3, color: number): void {
    marker.position.copy(place);
    marker.material.color.set(color);
    marker.visible = true;
    this.#helper.updateToCamera();
  }
}
