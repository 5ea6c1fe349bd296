import { Color } from 'three';
import type { Geometry, Ids, Mesh } from '../../../kernel/geometry/contracts';
import { RenderAttribute } from '../../../kernel/geometry/drawn/renderAttribute';
import { NO_ID, NUMBERS_PER_FACE } from '../../../kernel/geometry/layout';
import { COLORS_PER_SLOT } from '../../../kernel/materials/slotNumbers';
import { forEachListed } from '../../../kernel/region/idLists';
import { Anchor } from './anchor';

/** How the shaders draw a face. */
const FACE = { plain: 0, selected: 1, highlighted: 2, toSelect: 3, toDeselect: 4 } as const;
const STATES_PER_TRIANGLE = 3;

/** A mark of the tutorial shows only until the user has done what it asks for, unless it is forced. */
export function faceCode(selected: boolean, highlighted = false, marked = false, toDeselect = false, forced = false) {
  if (highlighted) return FACE.highlighted;
  if (marked && (forced || selected === toDeselect)) return toDeselect ? FACE.toDeselect : FACE.toSelect;
  return selected ? FACE.selected : FACE.plain;
}

/** Writes the codes of some faces; only what has changed goes to the graphics card. */
export function paintFaces(geometry: Geometry, work: (paint: (face: number, code: number) => void) => void): void {
  const [states, triangles] = [geometry.getSelectionStates(), geometry.getFaceTriangles()];
  const changed: number[] = [];
  work((face, code) => {
    for (let half = face * 2; half < face * 2 + 2; half++) {
      const at = triangles[half] * STATES_PER_TRIANGLE;
      if (!(at >= 0) || states[at] === code) continue;
      states[at] = code;
      states[at + 1] = code;
      states[at + 2] = code;
      changed.push(triangles[half]);
    }
  });
  if (changed.length === 0) return;
  const attribute = geometry.getAttribute('selection');
  if (attribute instanceof RenderAttribute) attribute.markTriangles(changed, STATES_PER_TRIANGLE);
  else attribute.needsUpdate = true;
}

/** Flags the faces and their edges. */
export function flagFaces(geometry: Geometry, faces: Ids, selected: boolean): void {
  const [faceFlags, edgeFlags] = [geometry.getFaceSelectionFlags(), geometry.getEdgeSelectionFlags()];
  const [startCount, edgeIds] = [geometry.getFaceEdgeStartCount(), geometry.getFaceEdgeIds()];
  const flag = Number(selected);
  const flagEdge = (edge: number) => {
    edgeFlags[edge] = flag;
  };
  for (let index = 0; index < faces.length; index++) {
    faceFlags[faces[index]] = flag;
    forEachListed(startCount, edgeIds, faces[index], flagEdge);
  }
}

export function forEachCorner(geometry: Geometry, face: number, visit: (vertex: number) => void): void {
  const corners = geometry.getFaces();
  for (let at = face * NUMBERS_PER_FACE; at < (face + 1) * NUMBERS_PER_FACE; at++) {
    if (corners[at] !== NO_ID) visit(corners[at]);
  }
}

/** Nothing where the faces lie in several slots. */
export function findCommonColor(mesh: Mesh, faces: readonly number[]): Color | undefined {
  const slots = mesh.geometry.areFaceTexturesUsed() ? mesh.geometry.getFaceTextures() : null;
  const slot = slots?.[faces[0]] ?? 0;
  if (slots && faces.some((face) => slots[face] !== slot)) return undefined;
  return new Color().fromArray(mesh.getMaterialColors(), slot * COLORS_PER_SLOT);
}

/** Faces, or polygons. */
interface SurfaceKind {
  flagsOf(geometry: Geometry): Uint8Array;
  forEachFace(geometry: Geometry, id: number, visit: (face: number) => void): void;
  /** The one element that stays lit whatever else happens: the first pick of a loop. */
  litOn?(mesh: Mesh): number;
}

/** Draws faces or polygons by their flags, the pointer and the marks of a tutorial. */
export class SurfaceMarks {
  readonly #kind: SurfaceKind;
  readonly #hovered = new Anchor<Mesh>();
  #hoveredIds: readonly number[] = [];
  readonly #marked = new Anchor<Mesh>();
  readonly #markedIds = new Set<number>();
  #toDeselect = false;
  #isForced = false;

  constructor(kind: SurfaceKind) {
    this.#kind = kind;
  }

  draw(mesh: Mesh, ids: Iterable<number>, highlighted = false): void {
    const { geometry } = mesh;
    const flags = this.#kind.flagsOf(geometry);
    const hasMarks = this.#marked.object === mesh;
    const lit = this.#kind.litOn?.(mesh);
    paintFaces(geometry, (paint) => {
      let code: number = FACE.plain;
      const paintFace = (face: number) => paint(face, code);
      for (const id of ids) {
        const isMarked = hasMarks && this.#markedIds.has(id);
        code = faceCode(flags[id] > 0, highlighted || id === lit, isMarked, this.#toDeselect, this.#isForced);
        this.#kind.forEachFace(geometry, id, paintFace);
      }
    });
  }

  highlight(mesh: Mesh, ids: readonly number[]): void {
    if (this.#hovered.object !== mesh) this.clearHighlight();
    this.#hovered.hold(mesh);
    this.#hoveredIds = this.#hoveredIds.concat(ids);
    this.draw(mesh, ids, true);
  }

  clearHighlight(): void {
    const mesh = this.#hovered.release();
    if (mesh) this.draw(mesh, this.#hoveredIds);
    this.#hoveredIds = [];
  }

  mark(mesh: Mesh, ids: readonly number[], toDeselect = false, forced = false): void {
    if (this.#marked.object !== mesh) this.clearMarks();
    this.#marked.hold(mesh);
    this.#toDeselect = toDeselect;
    this.#isForced = forced;
    for (const id of ids) this.#markedIds.add(id);
    this.draw(mesh, ids);
  }

  clearMarks(): void {
    const mesh = this.#marked.release();
    if (mesh) this.draw(mesh, this.#markedIds);
    this.#markedIds.clear();
  }
}
