import { Vector3 } from 'three';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { plainPoint } from '../../../kernel/geometry/plainPoint';
import { Services } from '../../core/services';
import { BoxPoint } from '../../transform/boxPoints';

const AXES = ['x', 'y', 'z'] as const;

/** What a step of the history gives back beside the objects. */
export interface SnapSettings {
  /** The side of the selection that the magnet lays on a surface. */
  normalToSnapFrom: PlainPoint;
  manualOrigin: PlainPoint;
  /** Both are "none" where the origin was set by hand. */
  originLayer: string;
  originPosition: string;
  /** In millimetres. */
  offset: PlainPoint;
}

/** The point of the selection that is put onto what the user clicks. */
export class SnapOrigin {
  readonly manual = new Vector3();
  readonly sideDown = new Vector3(0, -1, 0);
  /** How far from the clicked point, in millimetres. */
  readonly offset = new Vector3();
  layer = 'bottom';
  position = 'center';

  get isManual(): boolean {
    return this.layer === 'none' && this.position === 'none';
  }

  choose(layer: string, position: string): void {
    this.layer = layer;
    this.position = position;
  }

  setByHand(point: Vector3): void {
    this.manual.copy(point);
    this.choose('none', 'none');
  }

  readPoint(): Vector3 {
    const { min, max, center } = Services.mainService.getSurroundingBox();
    const place = new BoxPoint(this).setFromLayer(true).setFromPosition(true);
    const point = new Vector3();
    for (const axis of AXES) point[axis] = { 1: max, 0: center, [-1]: min }[place[axis]]?.[axis] ?? this.manual[axis];
    return point;
  }

  /** Offsets within these leave the selection inside the workspace. */
  readLimits(): { min: Vector3; max: Vector3 } {
    const box = Services.mainService.getSurroundingBox();
    const workspace = Services.mainService.getWorldAlignBox();
    return {
      min: workspace.min.clone().sub(box.min).add(this.offset),
      max: workspace.max.clone().sub(box.max).add(this.offset),
    };
  }

  read(): SnapSettings {
    const { sideDown, manual, layer, position, offset } = this;
    const origin = { originLayer: layer, originPosition: position };
    return {
      normalToSnapFrom: plainPoint(sideDown),
      manualOrigin: plainPoint(manual),
      offset: plainPoint(offset),
      ...origin,
    };
  }

  write({ normalToSnapFrom, manualOrigin, offset, originLayer, originPosition }: SnapSettings): void {
    this.offset.copy(offset);
    this.sideDown.copy(normalToSnapFrom);
    this.manual.copy(manualOrigin);
    this.choose(originLayer, originPosition);
  }
}
