import type { SceneObject } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Mesh } from '../../../kernel/geometry/mesh';
import { PhongMaterial } from '../../../kernel/materials/meshMaterials';
import { centerPlacedObject } from '../../../kernel/mesh/placement/baking';
import { checkIfCoplanar } from '../../../kernel/profile/fill/flatProfile';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import {
  type Computation,
  createExplicitSaveTool,
  type ExplicitSaveTool,
  type ToolResult,
  type ToolSession,
} from '../../tools/explicitSaveTool';
import { HeldSettings } from '../../tools/heldSettings';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { describeStart, recordToolUse } from '../../tools/tutorialSettings';
import { countOpenings, type FillSettings, fillHoles, fillSketch } from './filling';

declare module '../../core/services' {
  interface ServiceMap {
    /** Closes the holes of a solid, or covers the closed regions of a sketch with a new one. */
    fillService: ExplicitSaveTool<FillSettings>;
  }
}

const DEFAULTS: FillSettings = {
  mode: 'basic',
  convex: false,
  cutNeighborFaces: false,
  width: 10,
  height: 10,
  rotation: 0,
};
const SECOND_WRITE_DELAY = 100;
const LEAST_CELL = 1;
const CELL = { min: 0.01, max: 100, decimals: 2, inchDecimals: 2, isLength: true };

function placeLike(surface: Mesh, { position, quaternion, scale }: SceneObject): void {
  surface.position.copy(position);
  surface.quaternion.copy(quaternion);
  surface.scale.copy(scale);
  centerPlacedObject(surface);
}

async function compute({
  targets: [{ object, original, region }],
  settings,
  progress,
}: Computation<FillSettings>): Promise<ToolResult | undefined> {
  if (isMesh(object) && original.isMesh()) {
    const before = original.getFaceAmount();
    const filled = await fillHoles(original, region?.edges, settings, object.getMaterialParameters(), progress);
    if (!filled) return void warn('tools/utilities/fillNoResult');
    const count = countOpenings(filled, original, region?.edges);
    if (filled.getFaceAmount() === before) warn('tools/utilities/cannotFindPath');
    else if (count > 0) warn('tools/utilities/openingsLeft', { count });
    return { change: () => void Object.assign(object, { geometry: filled }) };
  }
  if (original.isMesh()) throw new Error(`"${object.name}" is no sketch.`);
  const geometry = await fillSketch(original, !!region, settings, progress);
  if (!geometry) return void warn('tools/utilities/fillNoResult');
  const surface = new Mesh(geometry, new PhongMaterial());
  placeLike(surface, object);
  return { added: [surface], adding: { skipSnap: true, hasEdges: true } };
}

function record({ tool, targets: [{ object }] }: ToolSession<FillSettings>, settings: FillSettings): void {
  const { tutorialRecordService: recorder } = Services;
  if (!recorder.getTutorialRecordingStatus()) return;
  const category = isMesh(object) ? 'editObject' : 'objectCreate';
  const { mode, convex } = settings;
  const values = mode === 'basic' ? { ...DEFAULTS, convex } : { ...settings, convex: DEFAULTS.convex };
  if (mode === 'basic') {
    recordToolUse(tool, { category, values, defaults: DEFAULTS });
    return;
  }
  const { mode: _, ...others } = values;
  recorder.recordToolActivation(...describeStart(tool), category, false);
  recorder.recordToolParameterChange(tool.id, tool.getName(), category, { mode }, { mode: DEFAULTS.mode });
  recorder.recordToolParameterChange(tool.id, tool.getName(), category, others, DEFAULTS);
  recorder.recordToolFinalization(tool.id, tool.getName(), category);
}

Services.addFactory('fillService', () => {
  const settings = new HeldSettings(DEFAULTS);
  let lastUnits = 'mm';

  function prepareSettings(): void {
    const units = Services.mainService.getUnits();
    const { width, height } = DEFAULTS;
    if (isTutorialAtWork()) settings.reset();
    else if (units !== lastUnits) settings.write({ width, height });
    lastUnits = units;
    settings.setLimits({ width: CELL, height: CELL, rotation: { min: -90, max: 90, unit: '°' } });
    settings.setChoices('mode', [
      ['basic', text('fill/basic')],
      ['gridBased', text('fill/gridBased')],
    ]);
  }

  /** Smaller cells can be typed, but not filled in any useful time. */
  function raiseCells(): void {
    const { width, height } = settings.read();
    if (Math.min(width, height) >= LEAST_CELL) return;
    settings.write({ width: Math.max(width, LEAST_CELL), height: Math.max(height, LEAST_CELL) });
    // The box that was typed into writes its own value once more.
    setTimeout(() => settings.write(settings.read()), SECOND_WRITE_DELAY);
  }

  return createExplicitSaveTool<FillSettings>({
    settings: {
      read: settings.read,
      followUnits: settings.followUnits,
      write: (values) => settings.write(values),
      fields: settings.fields,
      set onChange(tell: () => unknown) {
        settings.onChange = () => {
          raiseCells();
          return tell();
        };
      },
    },
    compute,
    createPanel: (members, session) => {
      const [{ object, original }] = session.targets;
      const isSolid = isMesh(object);
      const isFlat = !original.isMesh() && checkIfCoplanar(original, new IntersectionPlane(false));
      return {
        ...members,
        ...settings.fields,
        isConvexShown: !isSolid && !isFlat,
        isMeshSelected: isSolid,
        resetToDefault() {
          if (members.isTutorialPlaying) {
            warn('messages/tutorials/actionBlockedByTutorial', { action: 'Reset to default' });
            return;
          }
          settings.write({ ...DEFAULTS, mode: settings.read().mode });
          void session.settingsChanged();
        },
      };
    },
    texts: {
      progress: 'messages/processingByTool',
      cancel: 'messages/fill/cancelled',
      applyFailure: 'messages/fill/finalizeFailed',
    },
    opened: prepareSettings,
    completed(session) {
      Services.eventManagerService.objectTransformationCompleted();
      record(session, settings.read());
    },
  });
});
