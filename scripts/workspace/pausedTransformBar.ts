import { Services } from '../core/services';

const FADE = 200;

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
    let isShown = false;
    const show = (visible: boolean) => {
      if (visible === isShown) return;
      isShown = visible;
      bar.hidden = false;
      // The latest change counts, also over a fade that is still under way.
      bar.animate({ opacity: visible ? [0, 1] : [1, 0] }, FADE).onfinish = () => {
        bar.hidden = !isShown;
      };
    };
    const refresh = () =>
      toolsAPI.requestCurrentStatus((_typeId, _toolId, activeTool, explicitSaveTool) => {
        const isPaused = explicitSaveTool !== undefined && explicitSaveTool !== activeTool;
        if (isPaused && name) name.textContent = explicitSaveTool.getName();
        show(isPaused);
      });
    events.ApplicationTools.StateChanged.subscribe(refresh, 'behaviors/pausedTransformBar');
    refresh();
  },
});
