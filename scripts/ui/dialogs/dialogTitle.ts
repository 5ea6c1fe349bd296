import { registerComponent } from '../binding/registry';
import { registerWithTemplate } from '../controls/controlTemplate';

/** The head of a dialog with its cross: `<dialog-title label="projects/rename/title" close="goBack">`. */
registerWithTemplate('ui/dialog-title.html', (template) =>
  registerComponent('dialog-title', { template, static: ['label'], initialize: (_, attributes) => attributes }),
);
