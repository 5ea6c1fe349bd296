import { registerComponent } from '../ui/binding/registry';
import { registerWithTemplate } from '../ui/controls/controlTemplate';

/**
 * The parts that the panels of drawing tools share. Planes and fonts have models of their own:
 * `<drawing-planes section="planes">` and `<drawing-fonts section="fonts">`; the others show members of `DrawingPanel`.
 */
for (const name of ['planes', 'fonts', 'parameters', 'surroundings', 'steps']) {
  registerWithTemplate(`ui/drawing/${name}.html`, (template) =>
    registerComponent(`drawing-${name}`, {
      template,
      initialize: (_, attributes) => attributes,
    }),
  );
}
