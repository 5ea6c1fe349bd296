import { MathUtils, Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { arcPointsFrom3Vertices } from '../../geometry/sketch/arcPoints';
import { ProfileArc } from '../../geometry/sketch/profileElements';
import type { ArcType, SnapKind, StepKind } from '../contracts';
import type { LabelCaption } from '../drawingLabels';
import { type Aim, BaseMode, type Stage } from './baseMode';

declare module '../../base/namespace' {
  interface KernelMembers {
    ArcDrawing: typeof ArcDrawing;
  }
}

const WHOLE_TURN = 359;
/** Of the sine between directions that give no plane, or points that give no circle. */
const STRAIGHT = 1e-6;
const SEGMENTS = 15;

const ARC_CAPTIONS: Readonly<Record<ArcType, readonly [LabelCaption, LabelCaption]>> = {
  '1point': ['radius', 'angle'],
  '2point': ['length', 'bulge'],
  '3point': ['length', 'angle'],
};

/** The three points by which an arc is kept. */
type ArcPoints = readonly [start: Vector3, middle: Vector3, end: Vector3];

const along = new Vector3();
const normal = new Vector3();

/** Across the line from `from` to `to`, on the side of the point; in the plane when the point lies on the line. */
function findSide(from: Vector3, to: Vector3, point: Vector3, planeNormal: Vector3): Vector3 {
  along.subVectors(to, from).normalize();
  const side = new Vector3().subVectors(point, from);
  const distance = side.length();
  side.addScaledVector(along, -side.dot(along));
  if (side.length() > distance * STRAIGHT) return side.normalize();
  return side.crossVectors(along, planeNormal).normalize();
}

/** The point at an angle from `start` around the centre; `side` is where small angles go. */
function turnAround(center: Vector3, start: Vector3, side: Vector3, angle: number): Vector3 {
  const radius = start.distanceTo(center);
  return new Vector3()
    .subVectors(start, center)
    .multiplyScalar(Math.cos(angle))
    .addScaledVector(side, radius * Math.sin(angle))
    .add(center);
}

const hasCircle = ([start, middle, end]: ArcPoints): boolean => {
  along.subVectors(middle, start);
  normal.subVectors(end, middle);
  return normal.clone().cross(along).length() > along.length() * normal.length() * STRAIGHT;
};

/** How far an arc goes round, in radians: the angle at its middle sees the rest of the circle. */
function sweepOf([start, middle, end]: ArcPoints): number {
  const atMiddle = along.subVectors(start, middle).angleTo(normal.subVectors(end, middle));
  return 2 * (Math.PI - atMiddle);
}

/** Three clicks give one arc: around a centre, over a chord, or through all three points. */
export class ArcDrawing extends BaseMode {
  protected readonly actionName = 'draw arc';
  readonly #arc = new ProfileArc();
  /** The last click has come. */
  #points: ArcPoints | undefined;

  get arcType(): ArcType {
    return this.drawing.parameters.type ?? '1point';
  }

  override get steps(): StepKind {
    if (!this._prevPoint) return 'length';
    return this.arcType === '1point' ? 'aroundFirst' : this.arcType === '2point' ? 'width' : 'length';
  }

  draw(given: Vector3, _isPress: boolean, snap: SnapKind): void {
    this.takeOfThree(given, snap, (third) => {
      this.#points = this.#findArc(this.#steer(third));
      this._lastPoint = this._prevPoint = null;
    });
    if (!this._lastPoint) this.drawing.updateDrawingPlanes();
    this.settle();
  }

  finish(): void {
    const points = this.#points;
    if (!points) return;
    const { place } = this;
    this.clear();
    if (hasCircle(points)) {
      this.drawing.commitStroke(() => {
        this.#fillArc(points);
        this.drawing.target.addArc(this.#arc, place);
      });
    }
    this.updatePreview();
  }

  override clear(): this {
    this.#points = undefined;
    return super.clear();
  }

  /** No angle makes no arc: the pointer leads again. */
  override handleLabel2Update(value: number | undefined): void {
    super.handleLabel2Update(value || undefined);
  }

  protected describeStage(): Stage {
    const [first, second] = ARC_CAPTIONS[this.arcType];
    const hasTwo = this._prevPoint !== null;
    const hasOne = this._lastPoint !== null && !hasTwo;
    return {
      label1: { caption: first, isOpen: hasOne, closedTip: 'draw1Point' },
      label2: { caption: second, isOpen: hasTwo, closedTip: 'draw2Point' },
      point: 'pointPosition',
      allowsAngle: hasOne || (hasTwo && this.arcType !== '2point'),
    };
  }

  protected override limitsOfAngle(): readonly [number, number] {
    return this.arcType === '1point' ? [0, WHOLE_TURN] : [0, 2 * WHOLE_TURN];
  }

  protected findTypedPoint(): Vector3 | undefined {
    if (!this._prevPoint) return this.findTypedEnd();
    return this.isTyping ? this.#findArc(this.cursor.point)[this.arcType === '2point' ? 1 : 2] : undefined;
  }

  protected drawPreview({ point }: Aim): void {
    const { preview, labels } = this.drawing;
    if (!this._lastPoint) {
      preview.clearLines();
      return;
    }
    const last = this.toScene(this._lastPoint);
    if (!this._prevPoint) {
      preview.showBand([last, point]);
      labels.showValue('label1', last.distanceTo(point));
      return;
    }
    const first = this.toScene(this._prevPoint);
    const arc = this.#findArc(this.#steer(point));
    preview.showBand(this.arcType === '1point' ? [last, first, point] : [first, last, point]);
    preview.showCurve(hasCircle(arc) ? this.#fillArc(arc) : []);
    labels.showValue('label1', first.distanceTo(last));
    labels.showValue('label2', this.#measure(arc, first, last));
  }

  /** A typed value leaves only the side to the pointer. */
  #steer(point: Vector3): Vector3 {
    return this.isTyping && !this.drawing.host.tutorial.isPlaying ? this.cursor.point : point;
  }

  #fillArc([start, middle, end]: ArcPoints): Vector3[] {
    this.#arc.smoothness = this.drawing.parameters.edges ?? SEGMENTS;
    return arcPointsFrom3Vertices(start, middle, end, this.#arc.smoothness, this.#arc);
  }

  #measure(arc: ArcPoints, first: Vector3, last: Vector3): number {
    if (this.arcType === '2point') return arc[1].distanceTo(new Vector3().lerpVectors(first, last, 0.5));
    return MathUtils.radToDeg(
      this.arcType === '1point'
        ? along.subVectors(last, first).angleTo(normal.subVectors(arc[2], first))
        : sweepOf(arc),
    );
  }

  /** The arc that the two points placed and this one give, or the typed value in its place. */
  #findArc(point: Vector3): ArcPoints {
    const first = this._prevPoint ? this.toScene(this._prevPoint) : new Vector3();
    const last = this._lastPoint ? this.toScene(this._lastPoint) : new Vector3();
    const side = findSide(first, last, point, this.drawing._intersectionPlane._normal);
    const typed = this.typed.second;
    if (this.arcType === '2point') {
      const middle = new Vector3().lerpVectors(first, last, 0.5);
      const bulge = typed ?? Math.abs(side.dot(along.subVectors(point, middle)));
      return [last, middle.addScaledVector(side, bulge), first];
    }
    if (this.arcType === '1point') {
      const angle =
        typed === undefined
          ? along.subVectors(last, first).angleTo(normal.subVectors(point, first))
          : MathUtils.degToRad(typed);
      // An arc of more than half a turn begins on the other side, and so ends on that of the pointer.
      if (angle > Math.PI) side.negate();
      return [last, turnAround(first, last, side, angle / 2), turnAround(first, last, side, angle)];
    }
    const through: ArcPoints = [first, last, point];
    if (typed === undefined || !hasCircle(through)) return through;
    this.#fillArc(through);
    const center = this.#arc._center.clone();
    // Where small angles go from the start: across its radius, towards the second point.
    normal.crossVectors(along.subVectors(last, first), new Vector3().subVectors(point, last)).normalize();
    const start = new Vector3().subVectors(first, center).normalize();
    const onwards = new Vector3().crossVectors(normal, start);
    const at = (angle: number) => turnAround(center, first, onwards, angle);
    const sweep = MathUtils.degToRad(Math.min(typed, WHOLE_TURN));
    return [first, at(sweep / 2), at(sweep)];
  }
}

THREEkv.ArcDrawing = ArcDrawing;
