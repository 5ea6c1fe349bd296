import { Services } from '../../core/services';
import { registerComponent } from '../../ui/binding/registry';
import { registerWithTemplate } from '../../ui/controls/controlTemplate';

const path = (piece: string) => `ui/transformation/${piece}.html`;

/** What the panels of all transformation tools share; each piece is bound to the panel that it stands in. */
for (const piece of ['values', 'settings', 'plane', 'actions']) {
  registerWithTemplate(path(piece), (template) =>
    registerComponent(`transformation-${piece}`, {
      template,
      initialize: (_, { panel }) => ({ panel }),
    }),
  );
}

/** The whole panel; a tool's template names the controls that it offers beside those that all have. */
registerWithTemplate(path('frame'), (template) =>
  registerComponent('transformation-frame', {
    template,
    static: ['offers'],
    initialize: (_, { panel, offers }) => {
      const names = String(offers).split(' ');
      return { panel, offers: Object.fromEntries(names.map((name) => [name, true])) };
    },
  }),
);

/** Switches of the panel, each with what hears of its changes. */
const OPTIONS = {
  symmetry: 'symmetryValueChanged',
  proportionScale: 'proportionScaleValueChanged',
  snap: 'snapValueChanged',
  dynamicOrigin: 'dynamicOriginChanged',
  localTransformation: 'localTransformationChanged',
  individualTransformation: 'individualTransformationChanged',
};

registerWithTemplate(path('option'), (template) => {
  for (const [option, handler] of Object.entries(OPTIONS)) {
    registerComponent(`transformation-${option}`, {
      template: template.replaceAll('$option', option).replaceAll('$handler', handler),
      initialize: (_, { panel }) => ({
        panel,
        text: Services.localizationService.tryResolveString(`transformation/options/${option}`),
      }),
    });
  }
});
