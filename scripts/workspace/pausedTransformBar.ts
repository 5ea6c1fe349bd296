import { Services } from '../core/services';

const FADE = 200;

function fade(element: HTMLElement, visible: boolean): void {
  if (element.hidden !== visible) return;
  element.hidden = false;
  const animation = element.animate({ opacity: visible ? [0, 1] : [1, 0] }, FADE);
  animation.onfinish = () => {
    element.hidden = !visible;
  };
}

/** Names the tool whose work waits while another tool is in use. */
Services.behaviorsManager.registerBehavior('pausedTransformBar', {
  dependencies: ['toolsAPI', 'eventManagerService', 'localizationService'],
  attach(bar, toolsAPI, events, localization) {
    const label = bar.querySelector('.paused-label');
    const name = bar.querySelector('.paused-tool-name');
    if (label) label.textContent = localization.tryResolveString('tools/paused');
    const button = bar.querySelector('button');
    button?.setAttribute('aria-label', localization.tryResolveString('tools/resume'));
    button?.addEventListener('click', () => void toolsAPI.complexTransform.tryResume());
    const refresh = () =>
      toolsAPI.requestCurrentStatus((_typeId, _toolId, activeTool, explicitSaveTool) => {
        const isPaused = explicitSaveTool !== undefined && explicitSaveTool !== activeTool;
        if (isPaused && name) name.textContent = explicitSaveTool.getName();
        fade(bar, isPaused);
      });
    events.ApplicationTools.StateChanged.subscribe(refresh, 'behaviors/pausedTransformBar');
    refresh();
  },
});
