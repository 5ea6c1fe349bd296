import { openSite } from '../../core/desktop';
import { Services } from '../../core/services';
import { canLogout, logout } from '../../projects/userCard';

Services.behaviorsManager.registerBehavior('loginOptionsBehavior', {
  attach(element) {
    const { referencesManager, templatesManager } = Services;
    const profile = {
      name: 'My Profile',
      iconClass: 'crv-icon-new-user',
      tooltipText: 'My Profile',
      click: () => openSite(referencesManager.resolveReference('userProfile')),
    };
    const leaving = {
      name: 'Logout',
      iconClass: 'crv-icon-locked',
      tooltipText: 'Logout',
      click(event: Event) {
        event.preventDefault();
        logout().catch(globalThis.reportAppError);
      },
    };
    const loginOptions = canLogout() ? [profile, leaving] : [profile];
    templatesManager.render(element, 'ui/login-options-item.html', { loginOptions }).catch(globalThis.reportAppError);
  },
});
