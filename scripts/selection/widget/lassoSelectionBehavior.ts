import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { openUnderPointer } from '../../ui/widgets/floating';

const createOption = (name: string, mode: string, iconClass: string) => ({
  name,
  tooltipText: name,
  iconClass,
  elementId: `selectionLasso${mode}Icon`,
  click: () => Services.commandsManager.tryUseCommand(`toggleLassoSelection${mode}`, 'selectionCube'),
});

Services.behaviorsManager.registerBehavior('lassoSelectionBehavior', {
  dependencies: ['templatesManager'],
  attach(menu, templates) {
    if (menu.parentElement) openUnderPointer(menu.parentElement, menu);
    const lassoOptions = [
      createOption(text('selection/lasso/full'), 'Full', 'crv-icon-fully-enclosed'),
      createOption(text('selection/lasso/partial'), 'Partial', 'crv-icon-partially-enclosed'),
      createOption(text('selection/lasso/path'), 'Path', 'crv-icon-path-intersection'),
    ];
    templates
      .get('ui/lasso-menu-item.html')
      .then((markup) => templates.renderWithInnerHTML(menu, markup, { lassoOptions }))
      .catch(globalThis.reportAppError);
  },
});
