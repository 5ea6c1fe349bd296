import { GEOM_TOLERANCE } from '../../../kernel/base/constants';
import { Services } from '../../core/services';
import type { InteractionFilterContext, LayerFilters, PointerLike } from '../../scene/pointer/interactionService';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import {
  borrowPreviewHelper,
  drawLine,
  highlightSnappedVertex,
  POINT_COLOR,
  prepareLine,
  prepareMarker,
  SNAPPED_COLOR,
  showMarker,
} from './pointMarkers';
import {
  findSnappedPoint,
  findTaughtPoint,
  type PointTargets,
  readTaughtPoint,
  readTaughtVertex,
  reportTaughtClick,
  type SnappedPoint,
} from './snappedPoint';

interface PointPick {
  /** So many clicks make it whole; between two of them a line is drawn. */
  amount: 1 | 2 | 3;
  /** Three clicks are joined by a line, too. */
  isJoined?: boolean;
  /** Asked at each move and click. */
  findTargets?(): PointTargets;
  /** Instead of what is usually near. */
  findPoint?(event: PointerLike): SnappedPoint | undefined;
  /** Nothing was under the click. */
  onMiss?(): void;
  /** Other buttons click as the left one does, instead of moving the camera. */
  takesAnyButton?: boolean;
  /** After each click, the last one included. */
  onClick?(point: SnappedPoint, index: number): void;
  /** The pointer is free again by then. */
  onDone(points: SnappedPoint[]): void;
}

export interface PointPicking {
  /** Forgets the clicks so far; false when there was none. */
  restart(): boolean;
  /** Does what the playing tutorial asks for, in the learner's place. */
  clickTaughtPoint(): void;
  /** Gives pointer and markers back; harmless when the pick has ended. */
  stop(): void;
}

let picks = 0;

/** Lets the user click points in the view, drawn to what is near them. One pick runs at a time. */
export function pickPoints(pick: PointPick): PointPicking {
  const points: SnappedPoint[] = [];
  const helper = borrowPreviewHelper();
  const hover = prepareMarker(helper._previewCube);
  const clicked = [helper._previewCube2, helper._previewCube4].map((marker) => prepareMarker(marker, POINT_COLOR, 0.8));
  const line = prepareLine(helper._previewLine, undefined, 4);
  const hideMarkers = () => {
    for (const part of [hover, line, ...clicked]) part.visible = false;
  };

  const findOwn = pick.findPoint ?? ((event: PointerLike) => findSnappedPoint(event, pick.findTargets?.()));
  const find = (event: PointerLike) => findTaughtPoint(event) ?? findOwn(event);

  const click = (found: SnappedPoint) => {
    // Two clicks at one place make neither a line nor a plane.
    if (points.some(({ point }) => point.distanceTo(found.point) < GEOM_TOLERANCE)) return;
    const index = points.push(found) - 1;
    const isDone = points.length === pick.amount;
    if (isDone) stop();
    else showMarker(clicked[index], found.point);
    pick.onClick?.(found, index);
    if (isDone) pick.onDone(points);
    if (isTutorialPlaying()) reportTaughtClick(found);
  };

  const follow = (event: PointerLike, context: InteractionFilterContext) => {
    Services.vertexSelectionService.clearHighlight();
    const found = find(event);
    hover.visible = false;
    if (!found) return;
    highlightSnappedVertex(found);
    hover.material.color.setHex(found.color ?? (found.isSnapped ? SNAPPED_COLOR : POINT_COLOR));
    showMarker(hover, found.point);
    const [first, second = found] = points;
    if (first && (pick.amount === 2 || pick.isJoined))
      drawLine(line, first.point, second.point, second.point, found.point);
    context.markEventHandled();
  };

  const press = (event: PointerLike, context: InteractionFilterContext) => {
    const found = isTutorialPlaying() ? findTaughtPoint(event) : find(event);
    if (!found) {
      if (!pick.onMiss || isTutorialPlaying()) return;
      context.markEventHandled();
      pick.onMiss();
      return;
    }
    context.markEventHandled();
    click(found);
  };

  const filters: LayerFilters = {
    mousemove: follow,
    mousedown: press,
    mouseup: (_event, context) => context.markEventHandled(),
  };
  const detach = Services.interactionService.attachToolFilters(filters, { takesAnyButton: pick.takesAnyButton });
  const { Tutorial } = Services.eventManagerService;
  const subscriber = `pointPicking${++picks}`;
  // Steps that want a vertex clicked mark only its dot, which may not show.
  const markVertex = () => {
    const vertex = isTutorialPlaying() && readTaughtVertex();
    if (vertex) Services.tutorialVisualizationHelperService.showPreviewCube(vertex.point);
  };
  Tutorial.TutorialActiveStepChanged.subscribe(subscriber, markVertex);
  markVertex();
  const stop = () => {
    detach();
    Tutorial.TutorialActiveStepChanged.unsubscribe(subscriber);
    Services.vertexSelectionService.clearHighlight();
    hideMarkers();
  };
  return {
    restart() {
      const hadPoints = points.length > 0;
      points.length = 0;
      hideMarkers();
      return hadPoints;
    },
    clickTaughtPoint() {
      const taught = readTaughtPoint();
      if (taught) click(taught);
    },
    stop,
  };
}
