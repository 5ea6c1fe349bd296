import { Matrix3, Vector3 } from 'three';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { plainPoint } from '../../../kernel/geometry/plainPoint';
import { Services } from '../../core/services';
import { BoxPoint } from '../../transform/boxPoints';
import { HeldSelection } from './heldSelection';

const AXES = ['x', 'y', 'z'] as const;
export const DOWN = { x: 0, y: -1, z: 0 };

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
  readonly sideDown = new Vector3().copy(DOWN);
  /** How far from the clicked point, in millimetres. */
  readonly offset = new Vector3();
  layer = 'bottom';
  position = 'center';
  /** Those that were set by hand, one for each selection. */
  #held: { selection: HeldSelection; settings: SnapSettings }[] = [];

  choose(layer: string, position: string, sideDown: PlainPoint = DOWN): void {
    this.layer = layer;
    this.position = position;
    this.sideDown.copy(sideDown);
    this.#hold();
  }

  setByHand(point: PlainPoint, sideDown: PlainPoint = this.sideDown): void {
    this.manual.copy(point);
    this.choose('none', 'none', sideDown);
  }

  /** A snap has put it there, with the selection. */
  leaveAt(point: PlainPoint): void {
    this.manual.copy(point);
    this.#hold();
  }

  /** Set by hand, it goes wherever its selection goes; another selection begins with the usual one. */
  follow(): void {
    for (const { selection, settings } of this.#held) {
      const move = selection.findMove();
      if (!move) continue;
      this.layer = settings.originLayer;
      this.position = settings.originPosition;
      this.manual.copy(settings.manualOrigin).applyMatrix4(move);
      this.sideDown.copy(settings.normalToSnapFrom).applyNormalMatrix(new Matrix3().getNormalMatrix(move));
      return;
    }
    if (this.#isByHand()) this.choose('bottom', 'center');
  }

  #isByHand = () => this.layer === 'none' || this.position === 'none';

  #hold(): void {
    this.#held = this.#held.filter(({ selection }) => !selection.isSelected());
    if (this.#isByHand()) this.#held.push({ selection: new HeldSelection(this.manual), settings: this.read() });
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
    this.manual.copy(manualOrigin);
    this.choose(originLayer, originPosition, normalToSnapFrom);
  }
}
