// @address scripts/worker/svg-intersections
import { workerScope } from '../../kernel/base/workerScope';
import { type CrossingsMessage, type OutlineList, splitAtCrossings } from '../../kernel/profile/svg/outlineCrossings';

const REPORT_INTERVAL = 100;

const scope = workerScope<OutlineList, CrossingsMessage>();

scope.onmessage = ({ data }) => {
  const pass = splitAtCrossings(data);
  let reportedAt = performance.now();
  let step = pass.next();
  for (; !step.done; step = pass.next()) {
    if (performance.now() - reportedAt < REPORT_INTERVAL) continue;
    reportedAt = performance.now();
    scope.postMessage(step.value);
  }
  const outlines = step.value;
  scope.postMessage({ outlines }, outlines ? [outlines.points.buffer, outlines.starts.buffer] : []);
};
