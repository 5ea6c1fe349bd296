import { Vector3 } from 'three';
import type { Transformations } from '../transformations';
import { HandleSet } from './handleSet';

const AXES = ['x', 'y', 'z'] as const;

const rounded = new Vector3();

/** Pushes the sides of the cut box inwards. */
export class CubeSelectionGizmos extends HandleSet {
  constructor(transformations: Transformations) {
    super(transformations, 'cubeSelection');
  }

  override updateDimensions(): void {
    const { offsets, ...box } = this._transformations._surroundingBox;
    for (const [index, axis] of AXES.entries()) {
      const low = box.min[axis] + offsets[index * 2];
      this._dimensions[axis] = box.max[axis] + offsets[index * 2 + 1] - low;
    }
  }

  /** Sides move in whole millimetres, never out of the selection's box or past each other. */
  override transform(): void {
    const { _projectedPoint, _parameters, _surroundingBox, _selectedGizmo } = this._transformations;
    if (!_selectedGizmo) return;
    const [letter, sign] = _selectedGizmo.direction;
    const index = 'XYZ'.indexOf(letter);
    const axis = AXES[index];
    rounded.copy(_projectedPoint).round();
    const way = rounded[axis] - Math.round(_parameters._startPoint[axis]);
    _parameters._startPoint.copy(rounded);
    const { offsets, innerBox } = _surroundingBox;
    const [low, high] = [offsets[index * 2], offsets[index * 2 + 1]];
    const size = _parameters._size[axis];
    if (sign === '+') offsets[index * 2 + 1] = Math.min(0, Math.max(high + way, low - size));
    else offsets[index * 2] = Math.max(0, Math.min(low + way, high + size));
    innerBox.update();
    this.updateDimensions();
  }

  override applyDelta(factors: Vector3, shift = new Vector3()): void {
    this._transformations._scaleTransformation.applyToMesh(factors, shift);
  }
}
