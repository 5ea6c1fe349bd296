import { registerComponent } from '../ui/binding/registry';
import { registerWithTemplate } from '../ui/controls/controlTemplate';

/** The rows of the shape panel: lengths are shown and typed in the user's unit. */
registerWithTemplate('ui/shape-rows.html', (template) => {
  for (const [kind, value] of Object.entries({ lengths: 'unitsValue', numbers: 'value' })) {
    registerComponent(`shape-${kind}`, {
      template: template.replaceAll('$value', value),
      initialize: (_, { rows }) => ({ rows }),
    });
  }
});
