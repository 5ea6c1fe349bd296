import { Corvane } from '../core/root';
import { Services } from '../core/services';
import type { BoundView } from '../ui/templatesManager';

const TEMPLATE = 'ui/top-toolbar/full.html';

/** The binding of each toolbar's markup. */
const boundViews = new Map<string, BoundView | undefined>();

/** One section of a toolbar stands alone; one that the toolbar lacks is empty. */
function findModel(toolbarId: string, sectionId: string | undefined): object | undefined {
  const toolbar = Services.toolbarsManager.getToolbarModel(toolbarId);
  toolbar?.refresh();
  if (!toolbar || !sectionId) return toolbar;
  const group = toolbar.groupsMap[sectionId] ?? { buttons: [] };
  return { group, groups: [group] };
}

/** Draws a toolbar into its element; one that does not exist yet is drawn when it does. */
Services.behaviorsManager.registerBehavior('toolbarBehavior', {
  dependencies: ['toolbarsManager', 'templatesManager', 'behaviorsManager', 'eventManagerService'],
  attach(element, _toolbars, templates, behaviors, events) {
    const { toolbarId, sectionId } = element.dataset;
    if (!toolbarId) {
      Corvane.Log.error('data-toolbar-id is missing on the element with toolbar behavior');
      return;
    }
    const subscriber = `behaviors/toolbarBehavior#${toolbarId}`;
    const draw = async () => {
      const model = findModel(toolbarId, sectionId);
      const strip = element.querySelector('.tool-items');
      if (!model || !strip) return;
      events.GUI.ToolbarUpdated.unsubscribe(subscriber);
      boundViews.get(toolbarId)?.unbind();
      boundViews.set(toolbarId, undefined);
      behaviors.detachBehaviorsFromMarkup(element, true);
      boundViews.set(toolbarId, await templates.render(strip, TEMPLATE, model));
      behaviors.applyBehaviorsToMarkup(element, true);
    };
    events.GUI.ToolbarUpdated.subscribe((changed) => {
      if (changed === toolbarId) draw().catch(globalThis.reportAppError);
    }, subscriber);
    draw().catch(globalThis.reportAppError);
  },
});
