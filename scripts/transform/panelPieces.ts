import { registerComponent } from '../ui/binding/registry';
import { registerWithTemplate } from '../ui/controls/controlTemplate';

/** What the panels of all transformation tools share; each piece is bound to the panel that it stands in. */
for (const piece of ['values', 'settings', 'actions']) {
  registerWithTemplate(`ui/transformation/${piece}.html`, (template) =>
    registerComponent(`transformation-${piece}`, {
      template,
      initialize: (_, { panel }) => ({ panel }),
    }),
  );
}
