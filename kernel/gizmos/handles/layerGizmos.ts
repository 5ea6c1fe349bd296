/*
 * A pull on a handle becomes a change in which points move according to their height. The subclass
 * supplies that change: moveLayers for the selection as a whole, applyToRegionIndividual for its
 * separate parts. Each call of applyDelta replaces the one before, because points are worked out
 * again from the start shape and the total amount.
 */
import { Vector3 } from 'three';
import { inWorld, type MovePoint, moveObjects, moveRegion } from '../drag/movePoints';
import { HandleSet } from './handleSet';

const amount = new Vector3();

/** Sets that change each layer of the selection by its share of the height. */
export abstract class LayerGizmos extends HandleSet {
  override transform(): void {
    this.limitToHandle(this.readWay(amount));
    // A tutorial snap writes into this same vector, so the way and the dimensions are taken from
    // it afterwards.
    this.applyDelta(amount, undefined, true);
    this.drawWay(amount);
    this._dimensions.copy(amount);
    this.announce();
  }

  override applyDelta(total: Vector3, _extra?: Vector3, isDragged = false): void {
    const controller = this._transformations;
    const { _parameters } = controller;
    if (controller._isTutorialMode && isDragged) this.snapToTutorialDimensions(total);
    if (!Number.isFinite(total.x + total.y + total.z)) return;
    if (this._individualTransformation) this.applyToRegionIndividual(total);
    else if (_parameters._axisHeight === 0) return;
    else if (controller.getSelectionMode() === 'object') {
      moveObjects(controller, 'start', (_, index) => inWorld(_parameters._matrices[index], this.moveLayers(total)));
    } else moveRegion(controller, 'start', ({ matrix }) => inWorld(matrix, this.moveLayers(total)));
  }

  snapToTutorialDimensions(total: Vector3): void {
    const { _tutorialDimensions: target } = this._transformations;
    // With a target of length 30 and a step of 1, the amount jumps to the target once it is closer
    // than 3.
    if (target.distanceTo(total) < Math.max(0.1 * target.length(), 2 * this._stepSize)) total.copy(target);
  }

  abstract applyToRegionIndividual(total: Vector3): void;

  protected abstract moveLayers(total: Vector3): MovePoint;
}
