/*
 * Adds the auto-save entries to a menu: a switch that turns auto-save on or off and a dialog for
 * the interval. Both change the same 'saveSettings' panel settings and pass the new value to the
 * default storage service, which has to be told separately. Storing also raises an event, upon
 * which each attached menu reads the settings again, so several menus stay in step.
 */
import type { PanelSettings } from '../../core/loading/corvanePluginService';
import { Services } from '../../core/services';

const MIN = 1;
const MAX = 60;
const CHOICES = [5, 10, 20];

/**
 * autoSaveTime is the interval in force, in minutes. The preset and the user's own value are kept
 * beside it, so the one not in use is still there when the dialog opens again.
 */
interface SaveSettings extends PanelSettings {
  autoSaveEnabled: boolean;
  autoSaveTime: number;
  selectedOption: 'default' | 'custom';
  defaultValue: number;
  customValue: number;
}

const read = () => Services.corvanePluginService.getPanelSettings('saveSettings') as SaveSettings;

/** Keeps the settings and tells everybody who shows them. */
function store(settings: SaveSettings): void {
  // The settings must be in place before the event goes out, because the subscribers read them
  // back.
  Services.corvanePluginService.setPanelSettings('saveSettings', settings);
  Services.eventManagerService.saveSettingsChanged();
}

/** Minutes as the user may have typed them. */
const toMinutes = (value: unknown) => Math.min(MAX, Math.max(MIN, Math.round(Number(value)) || MIN));

function openIntervalDialog(): void {
  const { dialogsHelper, defaultStorageService } = Services;
  const { selectedOption, defaultValue, customValue } = read();
  const model = {
    selectedOption,
    defaultOptions: {
      value: defaultValue,
      choices: CHOICES.map((minutes) => ({
        value: minutes,
        label: `${minutes} minutes`,
        active: false,
        // These callbacks can name choose and model although both are completed further down, as
        // they run only on a click.
        choose: () => choose('default', minutes),
      })),
    },
    customSettings: {
      min: MIN,
      max: MAX,
      value: customValue,
      // Editing the own value switches to 'custom' but keeps the preset minutes, so that preset is
      // still stored on saving.
      valueChanged: () => choose('custom', model.defaultOptions.value),
    },
    closePopup: () => dialog.close(),
    save() {
      // The field may hold anything typed: 12.4 becomes 12, 90 becomes 60, and 0 or a word becomes
      // 1.
      const own = toMinutes(model.customSettings.value);
      const chosen = model.defaultOptions.value;
      const autoSaveTime = model.selectedOption === 'default' ? chosen : own;
      defaultStorageService.setAutoSaveInterval(autoSaveTime);
      // The settings are read afresh, so a switch of auto-save made while the dialog was open is
      // not undone.
      store({
        ...read(),
        selectedOption: model.selectedOption,
        defaultValue: chosen,
        customValue: own,
        autoSaveTime,
      });
      return dialog.close();
    },
  };

  // Under 'custom' no preset is marked active, even if its minutes equal the remembered ones.
  function choose(option: SaveSettings['selectedOption'], minutes: number): void {
    model.selectedOption = option;
    model.defaultOptions.value = minutes;
    for (const choice of model.defaultOptions.choices) {
      choice.active = option === 'default' && choice.value === minutes;
    }
  }

  // Called once before opening, since the choices were all created as inactive.
  choose(selectedOption, defaultValue);
  const dialog = dialogsHelper.openCustomDialog({
    modalId: 'autosave-options-modal',
    templateUrl: '~currentDeployment/modules/project/templates/autosave-option-modal.html',
    backdrop: false,
    keyboard: false,
    model,
  });
}

Services.behaviorsManager.registerBehavior('autosaveMenuBehavior', {
  attach(element, context) {
    const { eventManagerService, defaultStorageService, templatesManager } = Services;
    const switchEntry = {
      name: 'Auto Save',
      iconClass: 'crv-icon-share-url',
      tooltip: 'Auto Save',
      hasSwitch: true,
      autoSaveEnabled: true,
      action() {
        // Flips the state the menu shows. The assignment to the entry comes before store, whose
        // event makes refresh read the same value back.
        const autoSaveEnabled = !switchEntry.autoSaveEnabled;
        switchEntry.autoSaveEnabled = autoSaveEnabled;
        defaultStorageService.setAutoSaveEnabled(autoSaveEnabled);
        store({ ...read(), autoSaveEnabled });
      },
    };
    const adjustEntry = {
      name: 'Adjust Time',
      iconClass: 'crv-icon-spare-parts',
      tooltip: 'Adjust Time',
      hasSwitch: false,
      action: openIntervalDialog,
    };
    const refresh = () => {
      switchEntry.autoSaveEnabled = read().autoSaveEnabled;
    };
    // The true in switchEntry is a mere starting value; this replaces it with the stored one
    // before the menu is rendered.
    refresh();
    // The context id gives each attached menu a subscriber name of its own.
    const subscriber = eventManagerService.getSubscriber(`behaviors/autosaveMenuBehavior#${context.$contextId}`);
    eventManagerService.Central.SaveSettingsChanged.subscribe(subscriber, refresh);
    templatesManager
      .render(element, 'ui/autosave-item.html', { items: [adjustEntry, switchEntry] })
      .catch(globalThis.reportAppError);
  },
});
