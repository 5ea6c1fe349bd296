import type { Mesh } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import {
  type Computation,
  createExplicitSaveTool,
  type ExplicitSaveTool,
  type ToolResult,
  type ToolSession,
} from '../../tools/explicitSaveTool';
import { describeStart } from '../../tools/tutorialSettings';
import type { CsgOperation } from '../csg/CSGService';
import { combineForTool } from '../csg/toolBoolean';
import { BooleanPanel, type BooleanSettings } from './booleanPanel';

/** Union, difference and intersection, and the tool "boolean", which only offers the three. */
export interface BooleanToolService extends ExplicitSaveTool<BooleanSettings> {
  isActive(): boolean;
  setBooleanParameterstFromTutorialAutoPlaying(): void;
}

declare module '../../core/services' {
  interface ServiceMap {
    booleanToolService: BooleanToolService;
  }
}

const isOperation = (id: string | undefined): id is CsgOperation =>
  id === 'union' || id === 'difference' || id === 'intersection';

/** Nothing when there is nothing to do yet, or nothing is left. */
async function combine({ tool, settings, progress }: Computation<BooleanSettings>, objects: readonly Mesh[]) {
  const { id: operation } = tool;
  const { subtractors } = settings;
  if (!isOperation(operation)) return null;
  if (operation === 'difference' && !Object.values(subtractors).includes(true)) return null;
  return combineForTool({ operation, toolName: tool.getName(), objects, subtractors }, progress);
}

/** Each result of a difference is called like the object it is made of, which may get a new name while it is shown. */
function takeNewNames(results: readonly Mesh[], namesBefore: ReadonlyMap<Mesh, string>): void {
  const left = [...results];
  for (const [object, name] of namesBefore) {
    if (left[0]?.name !== name) continue;
    Object.assign(left[0], { name: object.name });
    left.shift();
  }
}

function recordForTutorial(session: ToolSession<BooleanSettings>, keepsSubtracted: boolean): void {
  const { tutorialRecordService: recorder } = Services;
  if (!recorder.getTutorialRecordingStatus()) return;
  const uuids = session.targets.map(({ object }) => object.uuid);
  recorder.recordBooleanChanges(
    ...describeStart(session.tool),
    'editObject',
    session.readSettings().subtractors,
    keepsSubtracted,
    uuids,
  );
}

Services.addFactory('booleanToolService', (): BooleanToolService => {
  let panel: BooleanPanel | undefined;
  let leavesNothing = false;
  const keepsSubtracted = () => panel?.model.tool.keepSubtractedObject === true;

  async function compute(computation: Computation<BooleanSettings>): Promise<ToolResult | undefined> {
    leavesNothing = false;
    const objects = computation.targets.map(({ object }) => object).filter(isMesh);
    const { subtractors } = computation.settings;
    const namesBefore = new Map(objects.flatMap((one) => (subtractors[one.uuid] ? [] : [[one, one.name] as const])));
    const added = await combine(computation, objects);
    leavesNothing = !added;
    if (!added) return undefined;
    // The switch is read at Apply: it changes nothing that would have to be computed anew.
    const isKept = ({ uuid }: Mesh) => keepsSubtracted() && subtractors[uuid];
    return {
      added,
      adding: { skipSnap: true, hasEdges: true },
      hidden: objects,
      beforeAdding: () => takeNewNames(added, namesBefore),
      get staySelected() {
        return objects.filter(isKept);
      },
      get removed() {
        return objects.filter((object) => !isKept(object));
      },
    };
  }

  const service = createExplicitSaveTool<BooleanSettings>({
    settings: { read: () => ({ subtractors: panel?.model.isDifference ? panel.readSubtractors() : {} }), write() {} },
    previews: 'onRequest',
    compute,
    createPanel(members, session) {
      panel = new BooleanPanel(members, session);
      return panel.model;
    },
    tutorial: { mark: (expected) => panel?.markForTutorial(expected) },
    texts: {
      progress: 'messages/booleanOperations/processing',
      completion: 'messages/booleanOperations/finalize',
      cancel: 'messages/booleanOperations/cancel',
      noResult: 'messages/booleanOperations/noResult',
    },
    opened: (session) => void session.preview(),
    mayApply: ({ tool }) => {
      if (panel?.isListChanged || panel?.refuseAllMarked() || panel?.refuseNoneMarked()) return false;
      // Another computation would only say the same once more.
      if (leavesNothing) warn('messages/booleanOperations/noResult', { toolName: tool.getName() });
      return !leavesNothing;
    },
    completed: (session) => recordForTutorial(session, keepsSubtracted()),
    closed() {
      panel = undefined;
      Services.CSGService.cleanPreparedMeshes();
    },
  });

  return {
    ...service,
    isActive: () => isOperation(service.currentSession()?.tool.id),
    setBooleanParameterstFromTutorialAutoPlaying: () => panel?.playTutorialStep(),
  };
});
