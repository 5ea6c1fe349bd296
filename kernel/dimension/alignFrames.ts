import { Matrix4, Quaternion, Vector3 } from 'three';

/** Which point of an edge is aligned, and which way the edge looks from there. */
export type EdgeAnchor = 'start' | 'centerPlus' | 'centerMinus' | 'end';

export interface Anchored {
  anchor: Vector3;
  /** Of length 1; zero for an edge without length. */
  direction: Vector3;
}

/** Of the squared sine: below it, a point counts as being on the line. */
const ON_LINE = 1e-10;

export function anchorEdge(start: Vector3, end: Vector3, choice: EdgeAnchor): Anchored {
  const isForwards = choice === 'start' || choice === 'centerPlus';
  const along = { start: 0, centerPlus: 0.5, centerMinus: 0.5, end: 1 }[choice];
  const direction = new Vector3().subVectors(end, start).normalize();
  return { anchor: start.clone().lerp(end, along), direction: isForwards ? direction : direction.negate() };
}

/** The shortest turn that lays one direction along the other. */
export function findTurn(from: Vector3, to: Vector3): Quaternion {
  const turn = new Quaternion();
  return from.lengthSq() === 0 || to.lengthSq() === 0 ? turn : turn.setFromUnitVectors(from, to);
}

export const turnAbout = (center: Vector3, turn: Quaternion): Matrix4 =>
  new Matrix4()
    .makeTranslation(center)
    .multiply(new Matrix4().makeRotationFromQuaternion(turn))
    .multiply(new Matrix4().makeTranslation(center.clone().negate()));

/** Axes at a reference edge: Z along it, Y across the plane that the edge and the origin's anchor lie in. */
export function findLocalFrame(originAnchor: Vector3, { anchor, direction }: Anchored): Matrix4 {
  const towards = new Vector3().subVectors(originAnchor, anchor).normalize();
  const y = new Vector3().crossVectors(direction, towards);
  if (y.lengthSq() < ON_LINE) {
    const flattest = Math.abs(direction.y) < 0.9 ? new Vector3(0, 1, 0) : new Vector3(1, 0, 0);
    y.copy(flattest).addScaledVector(direction, -flattest.dot(direction));
  }
  y.normalize();
  const x = new Vector3().crossVectors(y, direction);
  return new Matrix4().makeBasis(x, y, direction).setPosition(anchor);
}
