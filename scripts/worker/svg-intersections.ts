// @address scripts/worker/svg-intersections
import { workerScope } from '../../kernel/base/workerScope';
import {
  findCrossings,
  type PairCrossings,
  type SvgIntersectionElement,
  type SvgIntersectionsMessage,
} from '../../kernel/profile/svg/outlineCrossings';

const scope = workerScope<SvgIntersectionsMessage, { intersections?: PairCrossings[] }>();

let elements: SvgIntersectionElement[] = [];

scope.onmessage = ({ data }) => {
  if ('elements' in data) {
    elements = data.elements;
    scope.postMessage({});
    return;
  }
  const crossings = data.pairs.map((pair) => ({
    pair,
    points: findCrossings(elements[pair[0]].points, elements[pair[1]].points),
  }));
  scope.postMessage({ intersections: crossings.filter(({ points }) => points.length > 0) });
};
