import { registerComponent } from '../ui/binding/registry';
import { registerWithTemplate } from '../ui/controls/controlTemplate';

/**
 * The parts that the panels of drawing tools share, each with a model of its own:
 * `<drawing-planes section="planes">` and `<drawing-fonts section="fonts" input-id="fontSelector">`.
 */
for (const name of ['planes', 'fonts']) {
  registerWithTemplate(`ui/drawing/${name}.html`, (template) =>
    registerComponent(`drawing-${name}`, {
      template,
      static: ['inputId'],
      initialize: (_, attributes) => attributes,
    }),
  );
}
