import type { SceneObject } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { cloneMeshInSlices } from '../../../kernel/mesh/placement/placement';
import { checkIfCoplanar } from '../../../kernel/profile/fill/flatProfile';
import { Services } from '../../core/services';
import { slotsOf, takeSlots } from '../../edit/objectContent';
import { type Computation, createExplicitSaveTool, type ExplicitSaveTool } from '../../tools/explicitSaveTool';
import type { SettingChoice } from '../../tools/heldSettings';
import type { ToolParametersUIModel } from '../../tools/parameters/panelModel';
import type { Tool } from '../../tools/tool';
import type { ToolPanelMembers } from '../../tools/toolPanel';
import { isTutorialAtWork, isTutorialPlaying } from '../../tools/tutorialGate';
import { recordToolUse } from '../../tools/tutorialSettings';
import type { ExpectedParameters } from '../../tutorials/tutorialModeService';
import { type CleanSettings, cleanMesh, cleanSketch, type Finding } from './cleaning';

declare module '../../core/services' {
  interface ServiceMap {
    /** Welds duplicates, closes cracks and removes what lies inside, in the steps that the user has chosen. */
    geomCleanService: ExplicitSaveTool<CleanSettings>;
  }
}

interface PrecisionRow {
  name: string;
  disabledByTutorial: boolean;
  choices: SettingChoice[];
}

type CleanPanel = ToolPanelMembers & Partial<ToolParametersUIModel> & { precision: PrecisionRow };

const PRECISIONS = [0.01, 0.001, 0.0001, 0.00001];
const DEFAULTS: CleanSettings = {
  removeDuplicates: true,
  removeSmallDetails: false,
  precision: 0.001,
  fixNonManifold: false,
  removeInner: false,
  removeInnerEdges: false,
  removeLooseEdges: false,
};

const isFlatSketch = ({ geometry }: SceneObject): boolean =>
  !geometry.isMesh() && checkIfCoplanar(geometry, new IntersectionPlane(false));

/** Options that have no effect are recorded as they are by default. */
function readForRecord(settings: CleanSettings): CleanSettings {
  const { removeDuplicates, removeSmallDetails } = settings;
  return {
    ...settings,
    removeSmallDetails: removeDuplicates && removeSmallDetails,
    precision: removeDuplicates && removeSmallDetails ? settings.precision : DEFAULTS.precision,
  };
}

Services.addFactory('geomCleanService', () => {
  let panel: CleanPanel | undefined;
  let findings: Finding[] = [];

  /** The row of the panel: the parameter itself knows no choices. */
  function describePrecision(tool: Tool, expected: ExpectedParameters = {}): PrecisionRow {
    const now = tool.getAllParameters()?.['precision'];
    const awaited = expected['precision']?.validated === false ? expected['precision'].value : undefined;
    const choices = PRECISIONS.map(
      (value): SettingChoice => ({
        value,
        label: value.toFixed(Math.round(-Math.log10(value))),
        selected: value === now,
        highlighted: value === awaited,
        choose() {
          panel?.parameters?.['precision'].setValue(value);
          if (panel) panel.precision = describePrecision(tool);
          Services.toolsAPI.saveToolParameters(tool).catch(globalThis.reportAppError);
        },
      }),
    );
    return { name: 'precision', disabledByTutorial: isTutorialPlaying() && awaited === undefined, choices };
  }

  async function compute({ targets: [{ object }], settings, progress }: Computation<CleanSettings>) {
    const clean = await cloneMeshInSlices(object);
    clean.geometry.removeAnimations();
    findings = isMesh(clean)
      ? await cleanMesh(clean, settings, progress)
      : await cleanSketch(clean, settings, progress);
    if (findings.every(({ isEmpty }) => isEmpty)) return {};
    return {
      change() {
        object.geometry = clean.geometry;
        if (isMesh(object) && isMesh(clean)) takeSlots(object, slotsOf(clean));
      },
    };
  }

  return createExplicitSaveTool<CleanSettings>({
    previews: 'never',
    keepsCancelledWork: true,
    compute,
    createPanel(members, { tool, targets: [{ object }] }) {
      panel = { ...members, precision: describePrecision(tool) };
      return Object.assign(panel, { isProfile: !isMesh(object), isProfileCoplanar: isFlatSketch(object) });
    },
    tutorial: {
      mark(expected) {
        const tool = Services.toolsAPI.activeTool();
        if (panel && tool) panel.precision = describePrecision(tool, expected);
      },
    },
    texts: { progress: 'messages/geomClean/processing', cancel: 'messages/geomClean/cancelled' },
    async opened({ tool }) {
      if (isTutorialAtWork()) await Services.toolsAPI.resetToolParameters(tool, false);
      else await Services.toolsAPI.loadToolParameters(tool);
    },
    completed(session) {
      for (const finding of findings) finding.tell();
      Services.eventManagerService.animationsAmountChanged();
      Services.eventManagerService.objectTransformationCompleted();
      recordToolUse(session.tool, {
        category: 'editObject',
        values: readForRecord(session.readSettings()),
        defaults: DEFAULTS,
        labels: { fixNonManifold: 'Cut intersecting edges' },
      });
    },
    closed() {
      panel = undefined;
      findings = [];
    },
  });
});
