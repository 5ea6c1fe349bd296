import { Vector2, Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { type IntegerPath, PATH_SCALE, type PathPoint, type PathSet } from '../../profile/outlines/paths';
import { text, uniteGlyphOutlines } from '../../profile/outlines/textPaths';
import type { Stage } from './baseMode';
import { TwoPointShape } from './twoPointShape';

declare module '../../base/namespace' {
  interface KernelMembers {
    TextDrawing: typeof TextDrawing;
  }
}

const SHORTEST = 5;
/** Letters are about this much higher than they are wide. */
const HEIGHT = 1.5;

/** Beside a long stroke, points of fine curves less apart would be taken for crossings with it. */
const APART = 0.1 * PATH_SCALE;

/** What is less from straight above has no right side. */
const SIDEWAYS = 1e-6;

const direction = new Vector2();

function thinOut(outline: IntegerPath): IntegerPath {
  const kept: IntegerPath = [];
  for (const point of outline) {
    const isNear = ({ X, Y }: PathPoint) => Math.hypot(X - point.X, Y - point.Y) < APART;
    if (![kept[0], kept[kept.length - 1]].some((other) => other && isNear(other))) kept.push(point);
  }
  return kept.length > 2 ? kept : outline;
}

/** A line of text from its first point to the second. */
export class TextDrawing extends TwoPointShape {
  protected readonly actionName = 'draw text';
  protected readonly kind = 'text';
  protected readonly limit = SHORTEST;
  #letters: PathSet = [];

  /** On an object it lies between the surfaces at both of its ends. */
  override get planePivot(): Vector3 | undefined {
    return this.drawing.isOnObject && this._lastPoint ? this.toScene(this._lastPoint) : undefined;
  }

  protected describeStage(): Stage {
    const isOpen = this._lastPoint !== null;
    return {
      label1: { caption: 'length', isOpen, closedTip: 'draw1Point' },
      label2: { caption: 'angle', isOpen, closedTip: 'draw1Point' },
      point: isOpen ? 'lengthPoint' : 'startPoint',
      allowsAngle: isOpen,
    };
  }

  protected findTypedPoint(): Vector3 | undefined {
    return this.findTypedEnd();
  }

  /** To the right of who looks at it: the other way round the text would stand on its head. */
  protected override findUsualDirection(last: Vector3): Vector3 {
    const direction = super.findUsualDirection(last).clone();
    const { x, z } = this.drawing.host.getViewDirection(last).normalize();
    const toTheRight = x * direction.z - z * direction.x;
    return toTheRight < -SIDEWAYS ? direction.negate() : direction;
  }

  protected build(point: Vector3): boolean {
    if (!this._lastPoint) return false;
    const { _intersectionPlane: plane, parameters, _font } = this.drawing;
    const start = plane.projectPoint(this.toScene(this._lastPoint)).clone();
    direction.copy(plane.projectPoint(new Vector3().copy(point))).sub(start);
    const length = direction.length();
    if (length <= SHORTEST) return false;
    direction.divideScalar(length);
    const content = parameters.text ?? '';
    const size = (length / Math.max(1, content.length)) * HEIGHT;
    const { smoothness = 1, textAlign } = parameters;
    const isMirrored = this.drawing.isSeenMirrored;
    const across = isMirrored ? direction.y : -direction.y;
    const letters = text(content, size, length, smoothness, start, across, -direction.x, _font, isMirrored, textAlign);
    // Letters of joined-up writing overlap.
    this.#letters = uniteGlyphOutlines(letters);
    this.takeOutlines(this.#letters, plane);
    return true;
  }

  protected override thinOut(plane: IntersectionPlane): PathSet {
    return this.cut(this.#letters.map(thinOut), plane);
  }

  /** A pattern would make letters unreadable. */
  protected override cut(outlines: PathSet, plane: IntersectionPlane): PathSet {
    return this.drawing.clipOutlines(outlines, plane);
  }
}

THREEkv.TextDrawing = TextDrawing;
