/*
 * Lets the user narrow a cut box by dragging its six sides. Each side is kept as an offset from
 * the surrounding box, and a drag rewrites one offset, refreshes the inner box and then the shown
 * dimensions.
 */
import { Vector3 } from 'three';
import type { Transformations } from '../transformations';
import { HandleSet } from './handleSet';

const AXES = ['x', 'y', 'z'] as const;

/** Pushes the sides of the cut box inwards. */
export class CubeSelectionGizmos extends HandleSet {
  constructor(transformations: Transformations) {
    super(transformations, 'cubeSelection');
  }

  override updateDimensions(): void {
    const { offsets, ...box } = this._transformations._surroundingBox;
    for (const [index, axis] of AXES.entries()) {
      // Offsets lie in pairs, low side then high side, for x, y and z; low ones are zero or more,
      // high ones zero or less.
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
    const way = Math.round(_projectedPoint[axis]) - Math.round(_parameters._startPoint[axis]);
    const { offsets, innerBox } = _surroundingBox;
    const [low, high] = [index * 2, index * 2 + 1];
    const size = _parameters._size[axis];
    const side = sign === '+' ? high : low;
    // `_tdelta` holds what this drag has already moved, so taking it off gives the offset at its
    // start.
    const start = offsets[side] - _parameters._tdelta[axis];
    // With a size of 10 and the low side at 2, pulling the high side by -9 stops at -8, where both
    // meet.
    offsets[side] =
      side === high
        ? Math.min(0, Math.max(start + way, offsets[low] - size))
        : Math.max(0, Math.min(start + way, offsets[high] + size));
    _parameters._tdelta[axis] = offsets[side] - start;
    innerBox.update();
    this.updateDimensions();
  }

  override applyDelta(factors: Vector3, shift = new Vector3()): void {
    this._transformations._scaleTransformation.applyToMesh(factors, shift);
  }
}
