import { registerComponent } from '../../ui/binding/registry';
import { registerWithTemplate } from '../../ui/controls/controlTemplate';

/** The parts of the panel that only a text has: what it says, and where it runs. */
for (const name of ['text', 'path']) {
  registerWithTemplate(`ui/lettering/${name}.html`, (template) =>
    registerComponent(`lettering-${name}`, { template, initialize: (_, attributes) => attributes }),
  );
}
