import { unitOf } from '../../../kernel/base/units';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { EnvironmentSettings } from '../../scene/look/environment';
import { listAxes } from '../../ui/controls/axisInputs';
import { SettingsPanel } from '../settingsPanel';
import { toShownLength } from '../workspaceLengths';

/** The panel with the lights, the background and the finish of the scene. */
interface EnvironmentService {
  openEnvironmentPanel(): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    environmentService: EnvironmentService;
  }
}

const SUBSCRIBER = 'services/environmentService';
const MAPS = ['pillars', 'hangar', 'nightbridge', 'hansaplatz', 'forest'];

const AXES = ['x', 'y', 'z'] as const;

const toPercent = (intensity: number) => Math.round(intensity * 100);
const isFromList = (name: string) => (MAPS.includes(name) ? name : MAPS[0]);

const listLights = () => Services.mainService.getSceneDefaultLights().children.map(({ name }) => name);
const helperOf = (light: string) => Services.mainService.getMainScene().getObjectByName(`${light}Helper`);

/** A place in the scene, by the axes and in the unit of the workspace. */
function toPlace(position: readonly number[]) {
  const { name, decimals, millimetres } = unitOf(Services.mainService.getUnits());
  return listAxes().map(({ id, label = id.toUpperCase() }) => ({
    id,
    label,
    value: toShownLength(Math.round(position[AXES.indexOf(id)]), name),
    decimals: name === 'in' ? decimals : 0,
    factor: millimetres,
  }));
}

/** In whole millimetres. */
function readPlace(place: ReturnType<typeof toPlace>): [number, number, number] {
  const position: [number, number, number] = [0, 0, 0];
  for (const { id, value, factor } of place) position[AXES.indexOf(id)] = Math.round(Number(value) * factor);
  return position;
}

/** Percent and "#" colours, as the controls show them. */
function toModel(environment: EnvironmentSettings) {
  const { lights, ambientLight, vignettePass, environmentMaps } = environment;
  const toLight = ({ color, intensity }: { color: string; intensity: number }) => ({
    color: `#${color}`,
    intensity: toPercent(intensity),
  });
  return {
    sceneLights: listLights().map((name, index) => ({
      name,
      ...toLight({ color: lights.colors[index], intensity: lights.intensities[index] }),
      place: toPlace(lights.positions[index]),
      isHelperShown: helperOf(name)?.visible === true,
    })),
    sceneLightsDocked: lights.sceneLightsDocked,
    ambientLight: toLight(ambientLight),
    vignettePassUsed: environment.vignettePassUsed,
    vignettePass: toLight(vignettePass),
    smaaPassUsed: environment.smaaPassUsed,
    environmentMapUsed: environmentMaps.environmentMapUsed,
    currentEnvironmentMapName: isFromList(environmentMaps.currentEnvironmentMapName),
  };
}

type Values = ReturnType<typeof toModel>;

function toEnvironment(model: Values): EnvironmentSettings {
  const fromLight = ({ color, intensity }: { color: string; intensity: number }) => ({
    color: color.replace('#', ''),
    intensity: Number(intensity) / 100,
  });
  const lights = model.sceneLights.map(fromLight);
  return {
    lights: {
      colors: lights.map(({ color }) => color),
      intensities: lights.map(({ intensity }) => intensity),
      positions: model.sceneLights.map(({ place }) => readPlace(place)),
      sceneLightsDocked: model.sceneLightsDocked,
    },
    ambientLight: fromLight(model.ambientLight),
    vignettePassUsed: model.vignettePassUsed,
    vignettePass: fromLight(model.vignettePass),
    smaaPassUsed: model.smaaPassUsed,
    environmentMaps: {
      environmentMapUsed: model.environmentMapUsed,
      currentEnvironmentMapName: model.currentEnvironmentMapName,
    },
  };
}

/** Whether the scene is lit as the panel says. */
const isShown = (model: Values): boolean =>
  JSON.stringify(toModel(toEnvironment(model))) === JSON.stringify(toModel(Services.mainService.readEnvironment()));

function showHelpers(lights: readonly { name: string; isHelperShown: boolean }[]): void {
  for (const { name, isHelperShown } of lights) {
    const helper = helperOf(name);
    if (helper) helper.visible = isHelperShown;
  }
}

const hideHelpers = (): void => showHelpers(listLights().map((name) => ({ name, isHelperShown: false })));

Services.addFactory('environmentService', [
  'eventManagerService',
  (events): EnvironmentService => {
    const panel = new SettingsPanel<Values, EnvironmentSettings>(
      'environmentSettings',
      'tools/view/environmentSettings/text',
      'environmentSettings.html',
      () => {
        if (panel.model) keep(toEnvironment(panel.model));
      },
    );

    function show(): void {
      if (!panel.model) return;
      panel.markChanged();
      Services.mainService.applyEnvironment(toEnvironment(panel.model), false);
    }

    function keep(environment: EnvironmentSettings): void {
      const { mainService, corvanePluginService, eventManagerService } = Services;
      mainService.applyEnvironment(environment, true);
      corvanePluginService.setPanelSettings('environmentSettings', { ...structuredClone(environment) });
      eventManagerService.workspaceSettingsApplied(mainService.getGridSettings());
    }

    function apply(): void {
      if (!panel.model) return;
      keep(toEnvironment(panel.model));
      hideHelpers();
      panel.hide();
    }

    const giveBack = (before: EnvironmentSettings) =>
      panel.isKept ? keep(before) : Services.mainService.applyEnvironment(before, false);

    const createModel = () => ({
      ...toModel(Services.mainService.readEnvironment()),
      environmentMapData: MAPS.map((value) => ({ value, label: text(`environment/maps/${value}`) })),
      submitForm: (event: Event) => event.preventDefault(),
      changed: show,
      helpersChanged: () => panel.model && showHelpers(panel.model.sceneLights),
      applyEnvironmentChanges: apply,
      async finalizeCallback() {
        apply();
      },
      restoreDefaultValues() {
        if (panel.model) Object.assign(panel.model, toModel(Services.mainService.getUsualEnvironment()));
        show();
      },
      closeCallback: () => panel.close(giveBack).then(hideHelpers),
    });

    const followWorkspace = () => {
      if (panel.model) panel.model.sceneLights = toModel(Services.mainService.readEnvironment()).sceneLights;
    };
    events.Central.OrientationChanged.subscribe(SUBSCRIBER, followWorkspace);
    events.Preferences.UnitsChanged.subscribe(SUBSCRIBER, followWorkspace);
    events.Central.CurrentSceneChanged.subscribe(SUBSCRIBER, () => {
      // A first save or a new name leaves the scene as it is, and edits wait to be applied.
      if (panel.model && isShown(panel.model)) return;
      hideHelpers();
      if (panel.model) panel.hide();
    });
    return {
      openEnvironmentPanel: () => panel.open(Services.mainService.readEnvironment(), createModel),
    };
  },
]);
