import { Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { circle } from '../../profile/outlines/pathShapes';
import type { StepKind } from '../contracts';
import type { Stage } from './baseMode';
import { TwoPointShape } from './twoPointShape';

declare module '../../base/namespace' {
  interface KernelMembers {
    CircleDrawing: typeof CircleDrawing;
  }
}

const SMALLEST_RADIUS = 0.4;

/** A circle around its first point, by its radius. */
export class CircleDrawing extends TwoPointShape {
  protected readonly actionName = 'draw circle';
  protected readonly kind = 'circle';
  protected readonly limit = SMALLEST_RADIUS;

  override get steps(): StepKind {
    return 'coordinates';
  }

  protected describeStage(): Stage {
    const hasCenter = this._lastPoint !== null;
    return {
      label2: { caption: 'radius', isOpen: hasCenter, closedTip: 'draw1Point' },
      point: hasCenter ? 'endPoint' : 'pointPosition',
      allowsAngle: false,
    };
  }

  protected findTypedPoint(): Vector3 | undefined {
    const radius = this.typed.second;
    if (!this._lastPoint || radius === undefined) return undefined;
    const center = this.toScene(this._lastPoint);
    const plane = this.drawing._intersectionPlane;
    const direction = new Vector3().subVectors(this.cursor.point, center).projectOnPlane(plane._normal);
    if (direction.length() < SMALLEST_RADIUS) direction.copy(plane._dx);
    return center.addScaledVector(direction.normalize(), radius);
  }

  protected override showSegment(point: Vector3): void {
    const { preview, labels } = this.drawing;
    preview.clearLines();
    if (!this._lastPoint) return;
    const center = this.toScene(this._lastPoint);
    preview.showBand([center, point]);
    labels.showValue('label2', center.distanceTo(point));
  }

  protected build(point: Vector3): boolean {
    if (!this._lastPoint) return false;
    const plane = this.drawing._intersectionPlane;
    const center = plane.projectPoint(this.toScene(this._lastPoint)).clone();
    const radius = center.distanceTo(plane.projectPoint(new Vector3().copy(point)));
    if (radius <= SMALLEST_RADIUS) return false;
    this.takeOutlines(circle(center, radius, this.drawing.parameters.edges), plane);
    return true;
  }
}

THREEkv.CircleDrawing = CircleDrawing;
