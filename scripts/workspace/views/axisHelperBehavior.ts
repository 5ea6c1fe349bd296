import { Quaternion, Vector3 } from 'three';
import type { ViewCamera } from '../../../kernel/scene/viewCamera';
import { isAnotherHeld } from '../../core/browser/mouseButtons';
import { Corvane } from '../../core/root';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { AxisHelper } from '../../scene/camera/AxisHelper';
import '../../ui/behaviors/behaviorsManager';
import { layOverView, viewsMoved } from './viewLayout';

const SUBSCRIBER = 'behaviors/axisHelperBehavior';
const CENTRE = 45;
const LENGTH = 30;
const LETTER_SHIFT = { x: 2.5, y: 5 };
const SIDE = 'left-xyz-multipleVieports';
/** Per number of views the classes of each icon. */
const LAYOUT_CLASSES = [
  [[]],
  [[], [SIDE]],
  [[], [SIDE, 'xyz-three-viewports'], [SIDE]],
  [['xyz-first-viewport'], ['xyz-second-viewport'], ['xyz-third-viewport', SIDE], [SIDE]],
];

const turn = new Quaternion();
const axis = new Vector3();

/** The theme colours a line and its letter by the world's axis that they show, whatever that is called. */
function drawAxis(line: SVGElement, letter: SVGElement, worldAxis: 0 | 1 | 2): void {
  axis.set(0, 0, 0).setComponent(worldAxis, LENGTH).applyQuaternion(turn);
  const [x, y] = [CENTRE + axis.x, CENTRE - axis.y];
  line.setAttribute('x2', String(x));
  line.setAttribute('y2', String(y));
  letter.setAttribute('x', String(x - LETTER_SHIFT.x));
  letter.setAttribute('y', String(y - LETTER_SHIFT.y));
  for (const part of [line, letter]) part.dataset.axis = 'xyz'[worldAxis];
}

function turnIcon(icon: AxisHelper | undefined, camera: ViewCamera): void {
  if (!icon) return;
  const isYUp = Services.mainService.getOrientation() === 'XZY';
  turn.copy(camera.quaternion).invert();
  drawAxis(icon.lineX, icon.textX, 0);
  drawAxis(icon.lineY, icon.textY, isYUp ? 1 : 2);
  drawAxis(icon.lineZ, icon.textZ, isYUp ? 2 : 1);
}

function makeIcons(amount: number): AxisHelper[] {
  return LAYOUT_CLASSES[amount - 1].map((classes: string[], index) => {
    const own = amount > 1 ? [`axisHelperClass${index}`] : [];
    const icon = new AxisHelper(
      [...own, ...classes].join(' '),
      () => void Services.workspaceService.openWorkspaceDialog(),
    );
    icon.dom.title = text('commands/workspaceSettings');
    return icon;
  });
}

/** Shows in every view's corner where the world's axes point. */
Corvane.BehaviorsManager.registerBehavior('axisHelperBehavior', {
  dependencies: ['eventManagerService', 'mainService', 'rendererService', 'uiHelper'],
  attach(element, events, main, { rendererContainer }, uiHelper) {
    let icons: AxisHelper[] = [];
    const update = () => {
      for (const [index, view] of main.getViewport().views.entries()) {
        if (icons[index]) layOverView(icons[index].dom, view);
        turnIcon(icons[index], view.camera);
      }
    };
    const rebuild = () => {
      icons = makeIcons(main.getViewport().views.length);
      element.replaceChildren(...icons.map(({ dom }) => dom));
      update();
    };
    viewsMoved.add(update);
    events.Viewport.ViewAmountChanged.subscribe(SUBSCRIBER, rebuild);
    events.Central.OrientationChanged.subscribe(SUBSCRIBER, update);
    events.Transformation.CameraTransformed.subscribe(SUBSCRIBER, (_, camera) =>
      turnIcon(icons[camera.getID()], camera),
    );
    // A drag that began on the canvas passes over the icons and the cubes.
    const stopPassing = (event: MouseEvent) => {
      if (isAnotherHeld(event)) return;
      window.removeEventListener('mouseup', stopPassing, true);
      uiHelper.toggleCameraHelpersEvents(true);
    };
    rendererContainer.addEventListener('mousedown', () => {
      uiHelper.toggleCameraHelpersEvents(false);
      window.addEventListener('mouseup', stopPassing, true);
    });
    rebuild();
  },
});
