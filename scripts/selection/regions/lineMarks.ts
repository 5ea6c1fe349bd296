import type { Mesh, Profile, SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { NO_ID } from '../../../kernel/geometry/layout';
import { type Line, type LineIds, listLines, segmentsOfLine } from '../../../kernel/region/elements';
import { joinLines } from '../../../kernel/region/linePaths';
import { Services } from '../../core/services';
import { Anchor } from './anchor';

const NO_LINES: LineIds = [[], [], []];

/** Draws the edges of a solid, or the lines of a sketch, by their flags, the pointer and the marks of a tutorial. */
export class LineMarks {
  /** The one edge that stays lit whatever else happens: the first pick of a loop. */
  readonly #litOn: (object: SceneObject) => number;
  readonly #hovered = new Anchor<SceneObject>();
  #hoveredIds = NO_LINES;
  readonly #marked = new Anchor<SceneObject>();
  #markedIds = NO_LINES;
  #toDeselect = false;

  constructor(litOn: (object: SceneObject) => number) {
    this.#litOn = litOn;
  }

  draw(object: SceneObject, ids: LineIds): void {
    const marked = this.#marked.object === object ? this.#markedIds : NO_LINES;
    if (isMesh(object)) this.#drawEdges(object, ids[0], marked[0]);
    else this.#drawLines(object, listLines(object.geometry, ids), new Set(listLines(object.geometry, marked)));
    const lit = this.#litOn(object);
    if (lit !== NO_ID) light(object, [[lit], [], []]);
  }

  highlight(object: SceneObject, ids: LineIds): void {
    if (this.#hovered.object !== object) this.clearHighlight();
    this.#hovered.hold(object);
    this.#hoveredIds = joinLines([this.#hoveredIds, ids]);
    light(object, ids);
  }

  clearHighlight(): void {
    const object = this.#hovered.release();
    if (object) this.draw(object, this.#hoveredIds);
    this.#hoveredIds = NO_LINES;
  }

  mark(object: SceneObject, ids: LineIds, toDeselect = false): void {
    if (this.#marked.object !== object) this.clearMarks();
    this.#marked.hold(object);
    this.#toDeselect = toDeselect;
    this.#markedIds = joinLines([this.#markedIds, ids]);
    this.draw(object, ids);
  }

  clearMarks(): void {
    const object = this.#marked.release();
    if (object) this.draw(object, this.#markedIds);
    this.#markedIds = NO_LINES;
  }

  #drawEdges(mesh: Mesh, edges: readonly number[], marked: readonly number[]): void {
    const flags = mesh.geometry.getEdgeSelectionFlags();
    const marks = new Map(marked.map((edge) => [edge, true]));
    for (const selected of [false, true]) {
      const alike = edges.filter((edge) => flags[edge] === Number(selected));
      Services.materialService.changeEdgeColors(mesh, alike, selected, false, marks, this.#toDeselect);
    }
  }

  #drawLines(profile: Profile, lines: readonly Line[], marked: ReadonlySet<Line>): void {
    const toDeselect = this.#toDeselect;
    const segmentsOf = (belongs: (line: Line) => boolean) => lines.filter(belongs).flatMap(segmentsOfLine);
    const waiting = segmentsOf((line) => marked.has(line) && line._selected === toDeselect);
    for (const selected of [false, true]) {
      const alike = segmentsOf((line) => line._selected === selected);
      Services.materialService.changeProfileEdgeColors(profile, alike, selected);
    }
    Services.materialService.changeProfileEdgeColors(profile, waiting, false, false, true, toDeselect);
  }
}

function light(object: SceneObject, ids: LineIds): void {
  const { materialService } = Services;
  if (isMesh(object)) materialService.changeEdgeColors(object, ids[0], false, true);
  else
    materialService.changeProfileEdgeColors(
      object,
      listLines(object.geometry, ids).flatMap(segmentsOfLine),
      false,
      true,
    );
}
