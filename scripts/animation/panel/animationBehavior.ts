import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { letDragsPass } from '../../ui/letDragsPass';

const SUBSCRIBER = 'animationBehavior';
const TEMPLATE = '~currentDeployment/modules/animation/templates/animationPanel.html';

const describe = (id: string) => ({
  isActive: false,
  isEnabled: false,
  tooltip:
    `${Services.toolsAPI.Toolkit.resolveTool(id).getName()} ${Services.hotKeysService.getHotkeyTextById(id) ?? ''}`.trim(),
  click: () => void Services.commandsManager.tryUseCommand(id, 'animationPanel'),
});

/** The view may also become smaller after the drag. */
const keepInView = (place: number, size: number): string => `clamp(0px, ${place}px, 100% - ${size}px)`;

function startDragging(panel: HTMLElement, { clientX, clientY, pointerId, currentTarget: grip }: PointerEvent): void {
  if (!(grip instanceof HTMLElement)) return;
  const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = panel;
  const move = (event: PointerEvent) =>
    Object.assign(panel.style, {
      left: keepInView(offsetLeft + event.clientX - clientX, offsetWidth),
      top: keepInView(offsetTop + event.clientY - clientY, offsetHeight),
      right: 'auto',
    });
  grip.setPointerCapture(pointerId);
  grip.addEventListener('pointermove', move);
  grip.addEventListener('lostpointercapture', () => grip.removeEventListener('pointermove', move), { once: true });
}

Services.behaviorsManager.registerBehavior(SUBSCRIBER, {
  dependencies: ['eventManagerService', 'toolsAPI'],
  attach(panel, { Central, ApplicationTools }) {
    const play = describe('playAnimation');
    const openFilm = play.click;
    const model = {
      recordAnimation: { ...describe('recordAnimation'), isEnabled: true },
      stopRecordingAnimation: describe('stopRecordingAnimation'),
      playAnimation: {
        ...play,
        click: () => (model.playAnimation.isActive ? warn('messages/animationIsAlreadyUsed') : openFilm()),
      },
      closeAnimationPanel: () => Services.animationPanelManagerService.closePanel(),
      startDragging: (event: PointerEvent) => startDragging(panel, event),
    };
    const refresh = () => {
      const isRecording = Services.mainService.getAnimationRecordingStatus();
      model.recordAnimation.isActive = isRecording;
      model.stopRecordingAnimation.isEnabled = isRecording;
      model.playAnimation.isEnabled = Services.animationToolService.isEnabled();
    };
    Central.AnimationsAmountChanged.subscribe(SUBSCRIBER, refresh);
    Central.CurrentSceneChanged.subscribe(SUBSCRIBER, refresh);
    ApplicationTools.StateChanged.subscribe(SUBSCRIBER, (_typeId, toolId) => {
      model.playAnimation.isActive = toolId === 'playAnimation';
      refresh();
    });
    letDragsPass(panel, Services.rendererService.rendererContainer);
    Services.templatesManager.render(panel, TEMPLATE, model).catch(globalThis.reportAppError);
  },
});
