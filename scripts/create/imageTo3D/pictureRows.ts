import { registerComponent } from '../../ui/binding/registry';
import { registerWithTemplate } from '../../ui/controls/controlTemplate';

/** The settings that only a picture has. */
registerWithTemplate('ui/picture/settings.html', (template) =>
  registerComponent('picture-settings', { template, initialize: (_, attributes) => attributes }),
);
