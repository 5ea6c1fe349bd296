import { Vector3 } from 'three';
import { arePointsInLine } from '../../kernel/drawing/drawingPlane';
import { warn } from '../core/texts';
import { type PointPicking, pickPoints } from '../selection/pointPicking/pickPoints';
import { isTutorialPlaying } from '../tools/tutorialGate';
import { swallowKeyUp } from '../ui/widgets/floating';
import { findViewDirection } from './engine/drawingHost';
import { PlaneSnapping, type PlaneTargets } from './planeSnapping';

export type PlanePoints = [Vector3, Vector3, Vector3];
type FindTargets = () => PlaneTargets | undefined;

let endRunningPick: (() => void) | undefined;
let runningPick: PointPicking | undefined;

/** Ends the pick that is under way; whoever waits for it hears that there is no point. */
export const stopPlanePicking = (): void => endRunningPick?.();

export const isPlanePicked = (): boolean => runningPick !== undefined;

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

/** What is drawn on the side of a solid is to come out of it, whichever way round its corners were clicked. */
function faceUser([first, second, third]: PlanePoints): PlanePoints {
  const normal = new Vector3().subVectors(third, second).cross(new Vector3().subVectors(first, second));
  const isTurned = normal.dot(findViewDirection(second)) > 0;
  return isTurned ? [third, second, first] : [first, second, third];
}

/** Three clicks span a plane; points in a line span none, and the user is told. */
export function pickPlanePoints(done: (points?: PlanePoints) => void, findTargets?: FindTargets): PointPicking {
  return pick(3, findTargets, (points) => {
    const [first, second, third] = points.map((point) => point.multiplyScalar(10_000).round().multiplyScalar(0.0001));
    const isPlane = third && !arePointsInLine(first, second, third);
    if (third && !isPlane) warn('messages/colinearPointsToSetPlane');
    if (!isPlane) done();
    // A lesson goes on from the plane as its author had it.
    else done(isTutorialPlaying() ? [first, second, third] : faceUser([first, second, third]));
  });
}
