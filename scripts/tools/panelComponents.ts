import { registerComponent } from '../ui/binding/registry';
import { registerWithTemplate } from '../ui/controls/controlTemplate';

/**
 * The rows that tool panels are made of. A label is a key of the dictionary:
 * `<tool-slider field="depth" label="magicFix/depth" unit="%">`, `<tool-switch field="fill" label="…">`,
 * `<tool-choice field="mode" label="…">`, `<tool-note label="…">`, `<tool-actions tool="tool" stale="showPreviewButton">`, and
 * `<tool-tutorial-note>`, which says why some rows can't be changed. `<tool-macros panel="savedMacros" label="copyOffset">`
 * has the rows for saved macros; its label is the key above their texts, and a panel may name the controls its own way.
 */
for (const name of ['slider', 'switch', 'choice', 'note', 'tutorial-note', 'actions', 'macros']) {
  registerWithTemplate(`ui/tool-panel/${name}.html`, (template) =>
    registerComponent(`tool-${name}`, {
      template,
      static: ['label', 'unit'],
      initialize: (_, attributes) => attributes,
    }),
  );
}
