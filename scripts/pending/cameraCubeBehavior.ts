/*
 * Places one horizontal and three upright divider lines from the current viewport, once on
 * attaching and again when the number or size of the views changes.
 */
import { Corvane } from '../core/root';
import { Services } from '../core/services';
import '../ui/behaviorsManager';

const LINES = ['slider-viewports', 'vertical-first-line', 'vertical-second-line', 'vertical-third-line'];

/** Lays the dividers where the views meet; with one view there are none. */
function placeDividers(): void {
  const { views, amount } = Services.mainService.getViewport();
  const [slider, ...uprights] = LINES.map((id) => document.getElementById(id));
  if (!slider) return;
  const percent = (share = 0) => `${100 * share}%`;
  for (const [index, line] of uprights.entries()) {
    if (!line) continue;
    // Must come before offsetWidth is read, because an element that isn't displayed measures 0.
    line.hidden = amount < 2;
    // The uprights stand at 0%, at 50%, and at the right edge less the line's own width.
    line.style.left = index === 2 ? `calc(100% - ${line.offsetWidth}px)` : percent(index / 2);
  }
  slider.hidden = amount < 3;
  // The first view that starts below the top sets the height: a top of 0.5 gives 50%, and no such
  // view gives 0%.
  slider.style.top = percent(views.find(({ top }) => top > 0)?.top);
  slider.style.left = percent(amount === 3 ? 0.5 : 0);
  slider.style.right = '0';
}

Corvane.BehaviorsManager.registerBehavior('cameraCubeBehavior', {
  dependencies: ['eventManagerService'],
  attach(_element, events) {
    events.Viewport.ViewAmountChanged.subscribe('cameraCubeBehavior', placeDividers);
    events.Viewport.DimensionsChanged.subscribe('cameraCubeBehavior', placeDividers);
    placeDividers();
  },
});
