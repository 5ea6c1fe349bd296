import type { Vector3 } from 'three';
import type { SceneObject } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { placeInScene } from '../geometry/meshElements';
import type { DetailHits, DetailsDesk, Edit, EditOperation, FurtherHits, LessonStep } from './contracts';
import { toLocal, vertexOfHit } from './elements';
import { PLAIN } from './preview';

/** How an object's own vertices are pulled together. */
export interface Collapsing {
  /** Nothing when nothing would remain of the object. */
  merge(first: number, second: number): Edit | undefined;
  /** `place` is in the object's own space. */
  move(vertex: number, place: Vector3): Edit | undefined;
}

interface Picked {
  object: SceneObject;
  vertex: number;
}

const describe = ({ object, vertex }: Picked, role: 'start' | 'end'): LessonStep => ({
  kind: 'click',
  object,
  point: placeInScene(object, vertex),
  data: { vertexId: vertex },
  purpose: `select ${role} vertex to collapse`,
});

/** Two clicks: the first picks a vertex, the second one that it meets, of this object or of another. */
export class CollapseVertices implements EditOperation {
  readonly keepsFirstMarker = true;
  readonly #desk: DetailsDesk;
  readonly #collapsing: Collapsing;
  #first = NO_ID;

  constructor(desk: DetailsDesk, collapsing: Collapsing) {
    this.#desk = desk;
    this.#collapsing = collapsing;
  }

  get furtherHits(): readonly FurtherHits[] {
    return this.#desk.settings.snapToAllObjects ? ['allObjects'] : [];
  }

  preview(hits: DetailHits): void {
    const { object, preview } = this.#desk;
    const found = this.#find(hits);
    if (found) preview.showSecondMarker(placeInScene(found.object, found.vertex), PLAIN);
    if (this.#first !== NO_ID) preview.showMarker(placeInScene(object, this.#first), PLAIN);
  }

  stroke(hits: DetailHits): Promise<void> | undefined {
    const { object, preview } = this.#desk;
    const found = this.#find(hits);
    if (!found) {
      this.clean();
      return undefined;
    }
    if (this.#first === NO_ID) {
      this.#first = found.vertex;
      this.#desk.noteClick(describe(found, 'start'));
      preview.showMarker(placeInScene(object, found.vertex), PLAIN);
      return undefined;
    }
    const first = this.#first;
    if (found.object === object && found.vertex === first) return undefined;
    this.clean();
    return this.#desk.run({
      work: 'collapsing',
      refusal: 'notCollapsible',
      lesson: describe(found, 'end'),
      tellsCounts: true,
      edit: () =>
        found.object === object
          ? this.#collapsing.merge(first, found.vertex)
          : this.#collapsing.move(first, this.#placeBeside(first, placeInScene(found.object, found.vertex))),
    });
  }

  clean(): void {
    this.#first = NO_ID;
    this.#desk.preview.hideAll();
  }

  #placeBeside(vertex: number, target: Vector3): Vector3 {
    const { object, settings } = this.#desk;
    const way = placeInScene(object, vertex).sub(target).normalize();
    return toLocal(object, target.addScaledVector(way, settings.offsetValue));
  }

  /** The edited object comes first; others count for the second click. */
  #find({ object: [own], allObjects = [] }: DetailHits): Picked | undefined {
    const hit = own ?? (this.#first === NO_ID ? undefined : allObjects[0]);
    if (!hit) return undefined;
    const object = own ? (own.object ?? this.#desk.object) : hit.object;
    const vertex = object ? vertexOfHit(object, hit) : NO_ID;
    return object && vertex !== NO_ID ? { object, vertex } : undefined;
  }
}
