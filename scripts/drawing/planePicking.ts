import type { Vector3 } from 'three';
import { arePointsInLine } from '../../kernel/drawing/drawingPlane';
import { warn } from '../core/texts';
import { type PointPicking, pickPoints } from '../selection/pointPicking/pickPoints';
import { swallowKeyUp } from '../ui/widgets/floating';
import { PlaneSnapping, type PlaneTargets } from './planeSnapping';

export type PlanePoints = [Vector3, Vector3, Vector3];
type FindTargets = () => PlaneTargets | undefined;

let endRunningPick: (() => void) | undefined;
let runningPick: PointPicking | undefined;

/** Ends the pick that is under way; whoever waits for it hears that there is no point. */
export const stopPlanePicking = (): void => endRunningPick?.();

/** Does the click of the playing tutorial, in the learner's place; false when no pick waits for one. */
export function clickTaughtPlanePoint(): boolean {
  // The last point ends the pick.
  const pick = runningPick;
  pick?.clickTaughtPoint();
  return pick !== undefined;
}

/** Until the points are there, or Esc or another pick ends it; then `done` is called, once. */
function pick(amount: 1 | 3, findTargets: FindTargets | undefined, done: (points: Vector3[]) => void): PointPicking {
  stopPlanePicking();
  const snapping = new PlaneSnapping(findTargets);
  const end = (points: Vector3[]) => {
    picking.stop();
    snapping.stop();
    window.removeEventListener('keydown', leaveByKey, true);
    endRunningPick = runningPick = undefined;
    done(points);
  };
  // Ahead of the drawing and the tools, which would end with it.
  const leaveByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopImmediatePropagation();
    swallowKeyUp(event.key);
    end([]);
  };
  const picking = pickPoints({
    amount,
    isJoined: true,
    findPoint: snapping.find,
    onMiss: amount === 1 ? () => end([]) : undefined,
    onDone: (points) => end(points.map(({ point }) => point)),
  });
  window.addEventListener('keydown', leaveByKey, true);
  endRunningPick = () => end([]);
  runningPick = picking;
  return picking;
}

/** One click says how far a plane slides. */
export const pickPlaneOffset = (done: (point?: Vector3) => void, findTargets?: FindTargets): PointPicking =>
  pick(1, findTargets, ([point]) => done(point));

/** Three clicks span a plane; points in a line span none, and the user is told. */
export function pickPlanePoints(done: (points?: PlanePoints) => void, findTargets?: FindTargets): PointPicking {
  return pick(3, findTargets, (points) => {
    const [first, second, third] = points.map((point) => point.multiplyScalar(10_000).round().multiplyScalar(0.0001));
    const isPlane = third && !arePointsInLine(first, second, third);
    if (third && !isPlane) warn('messages/colinearPointsToSetPlane');
    done(isPlane ? [first, second, third] : undefined);
  });
}
