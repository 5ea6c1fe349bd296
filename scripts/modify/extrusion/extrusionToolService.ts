import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { findTaughtLine } from '../../selection/linePicking';
import { HeldSettings } from '../../tools/heldSettings';
import type { Tool } from '../../tools/tool';
import { ToolBackup } from '../../tools/toolBackup';
import type { ToolImplementation } from '../../tools/toolImplementation';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { ExtrusionPanel } from './extrusionPanel';
import { ExtrusionSession } from './extrusionSession';
import { EXTRUSION_DEFAULTS, type ExtrusionSettings } from './options';

/** Extrusion and Inset: pulls what is picked out, pushes it in, or sets a border into it. */
interface ExtrusionToolService extends ToolImplementation {
  /** Keeps the result and goes on from it. */
  dynamicApply(): Promise<void>;
  invokeAddSegment(): void;
  invokeMouseClickOnDetailFromTutorialAutoPlaying(): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    extrusionToolService: ExtrusionToolService;
  }
}

const USUAL_REACH = 200;

function isWholeSolidMeant({ geometry }: SceneObject): boolean {
  if (!geometry.isMesh()) return false;
  const { polygons = [], faces = [], edges = [] } = Services.regionSelectionService.getAllSelectionIds();
  const isSome = ({ length }: readonly number[], all: number) => length > 0 && length < all;
  return (
    !isSome(polygons, geometry.getPolygonAmount()) && !isSome(faces, geometry.getFaceAmount()) && edges.length === 0
  );
}

/** The options start anew; the distances stay from use to use, except in tutorials. */
function prepareSettings(settings: HeldSettings<ExtrusionSettings>, tool: Tool, object: SceneObject): void {
  const { extrusionAmount, insetAmount, holesExtrusionAmount } = isTutorialAtWork()
    ? EXTRUSION_DEFAULTS
    : settings.read();
  const isSolid = object.geometry.isMesh();
  settings.write({
    ...EXTRUSION_DEFAULTS,
    extrusionAmount,
    holesExtrusionAmount,
    insetAmount: insetAmount < 0 ? EXTRUSION_DEFAULTS.insetAmount : insetAmount,
    isIndividual: isWholeSolidMeant(object),
    isCreateMesh: !isSolid && tool.id === 'extrusion',
  });
  const max = Math.max(USUAL_REACH, Services.mainService.getGridSize() / 2);
  const length = { max, decimals: 2, isLength: true };
  settings.setLimits({
    extrusionAmount: { ...length, min: -max },
    insetAmount: { ...length, min: isSolid ? 0 : -max },
    holesExtrusionAmount: { ...length, min: 0.1 },
  });
}

Services.addFactory('extrusionToolService', (): ExtrusionToolService => {
  const settings = new HeldSettings(EXTRUSION_DEFAULTS);
  let session: ExtrusionSession | undefined;
  let panel: ExtrusionPanel | undefined;

  async function end(finish: (ended: ExtrusionSession) => Promise<void>): Promise<void> {
    const ended = session;
    panel?.close();
    session = panel = undefined;
    try {
      if (ended) await finish(ended);
    } finally {
      await Services.objectTransformationsService.setCurrentTransformationMode('none');
      Services.regionSelectionService.toggleVertexVisibility();
    }
  }

  return {
    async activate(tool) {
      const [object] = Services.threejsService.getSelectedObjects();
      const backup = await ToolBackup.take([object]);
      const { geometry } = object;
      if (geometry.isMesh() && !geometry.hasCorrectEdgeStructure())
        warn('messages/nonManifoldEdges', { toolName: tool.getName() });
      prepareSettings(settings, tool, object);
      session = new ExtrusionSession(tool, settings, backup);
      await Services.objectTransformationsService.setCurrentTransformationMode(tool.getTransformationId());
      await session.refresh();
    },
    async createUIModel(tool) {
      if (!session) throw new Error(`The tool ${tool.id} is not open.`);
      panel?.close();
      const opened = new ExtrusionPanel(session);
      panel = opened;
      await opened.attachLibrary();
      return opened.model;
    },
    parametersUpdated: () => session?.applyInteractiveAmounts(),
    async saveChanges(tool, callback) {
      await end((ended) => ended.save()).catch((error) => globalThis.reportAppError(error));
      tool.invokeCallback(callback);
    },
    findUntried: () => session?.backup,
    pendingWork: () => session?.pendingWork() ?? 'changed',
    cancelChanges: () => end((ended) => ended.cancel()),
    makeUndoForStroke: (_tool, _stroke, data) => session?.goToStroke(data, 'messages/extrusion/undoing'),
    makeRedoForStroke: (_tool, _stroke, data) => session?.goToStroke(data, 'messages/extrusion/redoing'),
    dynamicApply: async () => panel?.dynamicApply(),
    invokeAddSegment: () => panel?.model.addSegmentOptionMacro(),
    async invokeMouseClickOnDetailFromTutorialAutoPlaying() {
      const line = findTaughtLine();
      if (line) await panel?.takePath(line);
    },
  };
});
