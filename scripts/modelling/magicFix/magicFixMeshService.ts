import type { Geometry, Mesh } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { geometryOfTriangles } from '../../../kernel/mesh/newGeometry';
import { centerObject } from '../../../kernel/mesh/placement/baking';
import { DualContouring } from '../../../libs/dualcon/client';
import { OpenVDB } from '../../../libs/openvdb/client';
import { QEEC } from '../../../libs/qeec/client';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import {
  type Computation,
  createExplicitSaveTool,
  type ExplicitSaveTool,
  type ToolResult,
} from '../../tools/explicitSaveTool';
import { HeldSettings } from '../../tools/heldSettings';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { recordToolUse } from '../../tools/tutorialSettings';
import { warnOfLosses } from '../losses';
import { mergeCoplanarFaces, type RemeshSettings, remeshIntoBlocks, remeshThroughVolume } from './remeshing';

declare module '../../core/services' {
  interface ServiceMap {
    /** Rebuilds one mesh as a closed surface: through a volume for Magic Fix, of blocks for Magic Blocks. */
    magicFixMeshService: ExplicitSaveTool<RemeshSettings>;
  }
}

const DEFAULTS: RemeshSettings = {
  detailLevel: 50,
  depth: 4,
  scale: 9,
  sharpness: 10,
  treshold: 10,
  removeDisconnected: true,
  mergeCoplanarFaces: false,
  mode: 'sharp',
};

const LIMITS = {
  detailLevel: { min: 1, max: 100 },
  depth: { min: 1, max: 9 },
  scale: { min: 1, max: 9 },
  sharpness: { min: 1, max: 20 },
  treshold: { min: 1, max: 10 },
};

/** The new faces know nothing of the old ones' slots and paint: the first material covers them all. */
function takeGeometry(mesh: Mesh, geometry: Geometry): void {
  geometry._groupObject._name = mesh.name;
  mesh.geometry = geometry;
  mesh.switchToSingleMaterial();
  Services.materialService.populateMaterialsFromMaterialData(mesh);
}

interface Remeshed extends ToolResult {
  /** For the user to read; empty when nothing was lost. */
  loss: string;
}

async function compute({
  tool,
  targets,
  settings,
  progress,
}: Computation<RemeshSettings>): Promise<Remeshed | undefined> {
  const [{ object, original }] = targets;
  if (!isMesh(object) || !original.isMesh()) throw new Error(`"${object.name}" is no solid.`);
  const remesh = tool.id === 'magicFix' ? remeshThroughVolume : remeshIntoBlocks;
  const { triangles, loss } = await remesh(original, settings, progress);
  if (triangles.getAttribute('position').count === 0) {
    warn('tools/toolkit/magicFix/noVolume');
    return undefined;
  }
  const built = await geometryOfTriangles(triangles, original._smoothRendering, progress);
  const geometry = settings.mergeCoplanarFaces ? await mergeCoplanarFaces(built, progress) : built;
  return { loss, change: () => takeGeometry(object, geometry) };
}

async function askToLose(loss: string): Promise<boolean> {
  const answer = await Services.dialogsHelper.makeChoice({
    message: loss,
    cancelText: text('buttons/cancel'),
    choices: [{ value: true, text: text('magicFix/loss/apply') }],
  });
  return answer === true;
}

Services.addFactory('magicFixMeshService', [
  'siteLoader',
  (siteLoader) => {
    DualContouring.WORKER_PATH = siteLoader.resolveDeploymentUrl('~currentDeployment/libs/dualcon');
    QEEC.WORKER_PATH = siteLoader.resolveDeploymentUrl('~currentDeployment/libs/qeec');
    OpenVDB.WORKER_PATH = siteLoader.resolveDeploymentUrl('~currentDeployment/libs/openvdb');
    const settings = new HeldSettings(DEFAULTS, LIMITS);
    let panel = { loss: '' };
    return createExplicitSaveTool<RemeshSettings>({
      settings,
      bakes: true,
      renderingMode: 'combined',
      async compute(computation) {
        const result = await compute(computation);
        panel.loss = result?.loss ?? '';
        return result;
      },
      createPanel(members, { tool }) {
        const model = {
          ...members,
          ...settings.fields,
          isMagicFix: tool.id === 'magicFix',
          isMagicBlocks: tool.id === 'magicBlocks',
          loss: '',
        };
        panel = model;
        return model;
      },
      /** Whoever has seen the preview has read it in the panel. */
      async mayApply(session) {
        if (session.result) return true;
        if (!(await session.preview())) return false;
        return !panel.loss || isTutorialAtWork() || askToLose(panel.loss);
      },
      tutorial: { advanced: ['scale', 'sharpness', 'removeDisconnected', 'treshold'] },
      texts: { progress: 'messages/magicFix/processing', applyFailure: 'messages/magicFix/finalizeFailed' },
      opened(session) {
        settings.reset();
        warnOfLosses(session);
      },
      completing: (_undoUsage, { targets: [{ object }] }) => centerObject(object),
      completed({ tool }) {
        const { treshold, ...values } = settings.read();
        // Without pieces to remove the panel hides their threshold, and no learner could set it.
        const taught = values.removeDisconnected ? { ...values, treshold } : values;
        recordToolUse(tool, { category: 'editObject', values: taught, defaults: DEFAULTS });
      },
    });
  },
]);
