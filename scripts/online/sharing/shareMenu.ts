import { Services } from '../../core/services';
import { shareSelectedObject } from './objectSharing';

Services.behaviorsManager.registerBehavior('shareMenuBehavior', {
  attach(element) {
    const shareObject = {
      name: 'Share Object',
      iconClass: 'crv-icon-share-url',
      tooltipText: 'Share Object',
      click: shareSelectedObject,
    };
    Services.templatesManager
      .render(element, 'ui/share-menu-item.html', { shareOptions: [shareObject] })
      .catch(globalThis.reportAppError);
  },
});
