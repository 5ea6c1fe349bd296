import type { Matrix4, Vector3 } from 'three';
import { Footing } from '../../../kernel/dimension/footing';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { areSameIds } from '../../../kernel/tutorial/regionLists';
import { Services } from '../../core/services';
import { region } from '../../selection/regions/regionRecord';

const selected = () => Services.threejsService.getSelectedObjects();

/** Of the one selected object; none while it moves as a whole. */
const listPickedVertices = (): readonly number[] =>
  Services.mainService.isRegionSelectionModeOn() ? [...region()._verticesToTransform] : [];

function findNearest(point: Vector3): SceneObject | undefined {
  const distanceOf = (object: SceneObject) =>
    Services.threejsService.getObjectsContainerBox(object).distanceToPoint(point);
  const [first, ...others] = selected();
  return others.reduce((best, object) => (distanceOf(object) < distanceOf(best) ? object : best), first);
}

/** What is selected at one time, to be known again and to be followed. */
export class HeldSelection {
  readonly #ids = new Set(Services.threejsService.getSelectedObjectUUIDs());
  readonly #picked = listPickedVertices();
  readonly #nearestId: string | undefined;
  readonly #footing: Footing | undefined;

  /** The objects of a selection can be moved apart: what is followed is the one beside the point. */
  constructor(point: Vector3) {
    const nearest = findNearest(point);
    this.#nearestId = nearest?.uuid;
    if (nearest) this.#footing = new Footing(nearest, this.#picked.length > 0 ? this.#picked : undefined);
  }

  isSelected(): boolean {
    const objects = selected();
    const isSame = objects.length === this.#ids.size && objects.every(({ uuid }) => this.#ids.has(uuid));
    return isSame && areSameIds(listPickedVertices(), this.#picked);
  }

  /** How it was moved, turned and stretched since; undefined when something else is selected, or has another shape. */
  findMove(): Matrix4 | undefined {
    if (!this.isSelected()) return undefined;
    // An undo may have made it anew.
    const nearest = selected().find(({ uuid }) => uuid === this.#nearestId);
    return nearest && this.#footing?.findMove(nearest);
  }
}
