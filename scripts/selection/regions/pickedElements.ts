import type { Geometry, Ids, SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { allIds, mergeIds, refill, withoutIds } from '../../../kernel/region/idLists';
import { Services } from '../../core/services';
import {
  announceRegion,
  flagVertices,
  leaveOtherObject,
  leaveRegion,
  lightUpForRegions,
  RegionDraft,
  region,
} from './regionRecord';

/** What polygons, faces, edges and vertices each add to the way all of them are picked. */
interface ElementKind<Target extends SceneObject> {
  accepts(object: SceneObject): object is Target;
  /** The live lists of the record: one, or those of edges, splines and arcs. */
  lists(): readonly number[][];
  /** Per list, how many elements the object has. */
  amounts(object: Target): readonly number[];
  /** Those on the parts of a mesh that are neither hidden nor locked; nothing when that is all of them. */
  free(geometry: Geometry): readonly number[] | undefined;
  /** Flags and draws the listed elements as picked, and gives the draft their vertices and directions. */
  mark(object: Target, draft: RegionDraft): void;
  /** Flags and draws the listed elements as not picked. */
  unmark(object: Target): void;
  showVertexPoints(object: Target): void;
  clearHighlight(): void;
}

type IdLists = readonly (Ids | null | undefined)[];

const kinds = new Set<{ unmark(): void }>();

/** Keeps record, flags, colours and mode in step for one kind of element. */
export class PickedElements<Target extends SceneObject> {
  readonly #kind: ElementKind<Target>;

  constructor(kind: ElementKind<Target>) {
    this.#kind = kind;
    kinds.add(this);
  }

  get container(): Target | undefined {
    const { _mesh } = region();
    return _mesh && this.#kind.accepts(_mesh) ? _mesh : undefined;
  }

  get #isEmpty(): boolean {
    return this.#kind.lists().every((list) => list.length === 0);
  }

  /** The new ones come first. */
  add(object: Target | undefined, ids: IdLists, silent?: boolean): void {
    if (!object || !this.#kind.accepts(object)) return;
    const amounts = this.#kind.amounts(object);
    const added = amounts.map((amount, place) => mergeIds(amount, ids[place] ?? []));
    if (added.every((list) => list.length === 0)) return;
    leaveOtherObject(object);
    const merged = this.#kind.lists().map((list, place) => added[place].concat(list));
    this.write(object, merged);
    announceRegion(silent);
    if (!silent) lightUpForRegions(object);
  }

  addAll(object: Target | undefined): void {
    if (object && this.#kind.accepts(object)) this.add(object, this.listAll(object));
  }

  /** Hidden parts have nothing that could be picked, as nobody would see what happens to it, and locked ones neither. */
  listAll(object: Target): (readonly number[])[] {
    const free = isMesh(object) ? this.#kind.free(object.geometry) : undefined;
    return free ? [free] : this.#kind.amounts(object).map(allIds);
  }

  /** Exactly these; nobody is told. */
  write(object: Target, ids: IdLists): void {
    const kind = this.#kind;
    const lists = kind.amounts(object).map((amount, place) => mergeIds(amount, ids[place] ?? []));
    this.unmark();
    flagVertices(object, region()._verticesToTransform, false);
    for (const [place, list] of kind.lists().entries()) refill(list, lists[place]);
    const draft = new RegionDraft(object);
    kind.mark(object, draft);
    flagVertices(object, region()._verticesToTransform, true);
    draft.publish();
    kind.showVertexPoints(object);
  }

  remove(ids: IdLists): void {
    const object = this.container;
    if (!object || this.#isEmpty) return;
    const amounts = this.#kind.amounts(object);
    const survivors = this.#kind.lists().map((list, place) => withoutIds(list, ids[place] ?? [], amounts[place]));
    this.#keepOnly(object, survivors);
  }

  /** Tells of a change also where nothing was picked. */
  removeOne(id: number): void {
    if (this.container && !this.#isEmpty) {
      this.remove([[id]]);
      return;
    }
    Services.eventManagerService.regionSelectionChanged();
    Services.mainService.updateHolder();
  }

  clear(): void {
    const object = this.container;
    if (object && !this.#isEmpty) this.#keepOnly(object, []);
  }

  /** With everything picked, nothing is left, or with `keepsAll` everything stays picked. */
  invert(keepsAll = false): void {
    const object = this.container;
    if (!object) return;
    const lists = this.#kind.lists();
    const amounts = this.#kind.amounts(object);
    const others = this.listAll(object).map((all, place) => withoutIds(all, lists[place], amounts[place]));
    if (!keepsAll || others.some((list) => list.length > 0)) this.#keepOnly(object, others);
  }

  areAllPicked(): boolean {
    const object = this.container;
    if (!object || this.#isEmpty) return false;
    const lists = this.#kind.lists();
    return this.#kind.amounts(object).every((amount, place) => lists[place].length === amount);
  }

  unmark(): void {
    const object = this.container;
    if (object && !this.#isEmpty) this.#kind.unmark(object);
  }

  #keepOnly(object: Target, ids: IdLists): void {
    this.write(object, ids);
    this.#kind.clearHighlight();
    if (region()._verticesToTransform.length > 0) {
      announceRegion();
      return;
    }
    // The record is emptied as a whole, so no other kind may go on showing.
    for (const kind of kinds) kind.unmark();
    leaveRegion(object);
  }
}
