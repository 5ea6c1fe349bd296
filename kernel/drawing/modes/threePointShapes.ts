import { type Vector2, Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { pointToLineDistance } from '../../mesh/orientation';
import { donut3, elipse3, rectangle3 } from '../../profile/outlines/pathShapes';
import type { PathSet } from '../../profile/outlines/paths';
import type { SnapKind, StepKind } from '../contracts';
import type { Drawing } from '../drawing';
import type { Aim, Stage } from './baseMode';
import { OutlineMode } from './outlineMode';

declare module '../../base/namespace' {
  interface KernelMembers {
    RectangleDrawing: typeof RectangleDrawing;
    ElipseDrawing: typeof ElipseDrawing;
    DonutDrawing: typeof DonutDrawing;
  }
}

/** In millimetres. */
const ON_LINE = 0.05;

/** Two clicks give a base line, the third how far the shape extends beside it. */
abstract class ThreePointShape extends OutlineMode {
  /** Of the width that the user reads: shapes around the base line extend by half of it. */
  protected abstract readonly widthShare: number;
  protected abstract makeOutlines(a: Vector2, b: Vector2, c: Vector2, extent: number): PathSet;

  draw(given: Vector3, _isPress: boolean, snap: SnapKind): void {
    this.takeOfThree(given, snap, (third) => {
      this.#build(third);
      this.isReady = true;
    });
    this.settle();
  }

  protected get edges(): number {
    return this.drawing.parameters.edges ?? 0;
  }

  protected describeStage(): Stage {
    const hasTwo = this._prevPoint !== null;
    const hasOne = this._lastPoint !== null;
    return {
      label1: { caption: hasTwo ? 'width' : 'length', isOpen: hasOne, closedTip: 'draw1Point' },
      label2: { caption: 'angle', isOpen: hasOne && !hasTwo, closedTip: 'draw1Point' },
      point: hasTwo ? 'widthPoint' : hasOne ? 'lengthPoint' : 'startPoint',
      allowsAngle: hasOne && !hasTwo,
    };
  }

  protected findTypedPoint(): Vector3 | undefined {
    return this._prevPoint ? this.#findTypedSide() : this.findTypedEnd();
  }

  protected drawPreview({ point }: Aim): void {
    // The last click has used up the typed width.
    if (this.isReady) return;
    const { preview, labels } = this.drawing;
    if (!this._prevPoint) {
      this.showSegment(point);
      return;
    }
    preview.clearLines();
    labels.showValue('label1', this.#build(point) / this.widthShare);
  }

  /** A mouse that rests where it led the base line is on no side of it: then the shape grows to the right. */
  #findTypedSide(): Vector3 | undefined {
    const { typed, _prevPoint, _lastPoint, cursor } = this;
    if (typed.first === undefined || !_prevPoint || !_lastPoint) return undefined;
    const [first, last] = [this.toScene(_prevPoint), this.toScene(_lastPoint)];
    if (pointToLineDistance(cursor.point, first, last) > ON_LINE) return undefined;
    const right = last.clone().sub(first).cross(this.drawing._intersectionPlane._normal);
    return last.addScaledVector(right.normalize(), typed.first * this.widthShare);
  }

  /** Lays the shape into the plane of its three points; answers its extent. */
  #build(point: Vector3): number {
    if (!this._prevPoint || !this._lastPoint) return 0;
    const [first, last] = [this.toScene(this._prevPoint), this.toScene(this._lastPoint)];
    const plane = this.drawing.setPlaneThrough(first, last, point);
    const typed = this.typed.first;
    const extent = typed === undefined ? pointToLineDistance(point, first, last) : typed * this.widthShare;
    const isFlat = typed === undefined && extent < ON_LINE;
    const [a, b, c] = [first, last, point].map((each) => plane.projectPoint(new Vector3().copy(each)).clone());
    this.takeOutlines(isFlat ? [] : this.makeOutlines(a, b, c, extent), plane);
    return extent;
  }
}

export class RectangleDrawing extends ThreePointShape {
  protected readonly actionName = 'draw rectangle';
  protected readonly widthShare = 1;

  constructor(
    drawing: Drawing,
    private readonly staysInside: boolean,
  ) {
    super(drawing);
  }

  override get steps(): StepKind {
    return this._prevPoint ? 'width' : 'length';
  }

  protected makeOutlines(a: Vector2, b: Vector2, c: Vector2, extent: number): PathSet {
    return rectangle3(a, b, c, extent, Math.max(1, this.edges));
  }

  protected override cut(outlines: PathSet, plane: IntersectionPlane): PathSet {
    return this.staysInside ? super.cut(outlines, plane) : outlines;
  }
}

export class ElipseDrawing extends ThreePointShape {
  protected readonly actionName: string = 'draw elipse';
  protected readonly widthShare = 0.5;

  override get steps(): StepKind {
    return this._prevPoint ? 'halfWidth' : 'length';
  }

  protected makeOutlines(a: Vector2, b: Vector2, c: Vector2, extent: number): PathSet {
    return elipse3(a, b, c, extent, this.edges);
  }
}

export class DonutDrawing extends ElipseDrawing {
  protected override readonly actionName = 'draw donut';

  protected override makeOutlines(a: Vector2, b: Vector2, c: Vector2, extent: number): PathSet {
    return donut3(a, b, c, extent, this.edges);
  }
}

Object.assign(THREEkv, { RectangleDrawing, ElipseDrawing, DonutDrawing });
