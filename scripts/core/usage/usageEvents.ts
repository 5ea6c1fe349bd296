import { toBriefData } from '../reports/briefText';
import { Services } from '../services';
import type { EventDetails, LocalEventsLog } from './localEventsLog';
import type {
  ReportedObject,
  ReportedProject,
  ReportedResults,
  ReportedTool,
  ReportedUndoStep,
  ReportedUseOptions,
  UsageMonitor,
} from './usageMonitor';

type UsageProtocolOperations =
  | 'beginUsage'
  | 'getUsageId'
  | 'pickUsageAPILanguage'
  | 'sendOldEvents'
  | 'registerPageView'
  | 'isSendingEventsPulseNow'
  | 'currentEventBundlesCount';
type UsageEvents = Omit<UsageMonitor, UsageProtocolOperations>;

const toolKey = ({ typeId, id }: ReportedTool) => `${typeId}/${id}`;
const projectKey = ({ securityScope, storage, id }: ReportedProject) => [securityScope, storage, id].join('/');
const describeObject = ({ name, uuid }: ReportedObject) => `${name} (${uuid})`;

/** Objects may be given as uuids; the scene comes with a later bundle. */
function describeResults(results: ReportedResults | undefined): string | null {
  if (!results) return null;
  const objects = [results].flat().map((result) => {
    if (typeof result !== 'string') return result;
    const object = Services.exists('threejsService') ? Services.threejsService.getObjectByUUID(result) : undefined;
    return object ?? { name: '', uuid: result };
  });
  return objects.map(describeObject).join(', ');
}

function describeSelection(): string {
  if (!Services.exists('threejsService')) return '';
  const objects = Services.threejsService.getSelectedObjects().map(describeObject).join(', ');
  const regions = Services.exists('regionSelectionService') ? Services.regionSelectionService : undefined;
  return regions?.hasSelection() ? `${objects} with (${regions.getSelectionSize()})` : objects;
}

const APPROACHES = [
  ['byGizmo', 'gizmo'],
  ['byToolUI', 'toolUI'],
  ['viaHotKey', 'hotKey'],
  ['viaMenu', 'menu'],
  ['viaToolbar', 'toolbar'],
] as const;

function readOptions(options: ReportedUseOptions = {}): { keepOriginalObject?: boolean; approach?: string } {
  const approach = APPROACHES.findLast(([flag]) => options[flag])?.[1];
  return {
    ...('keepOriginalObjects' in options && { keepOriginalObject: options.keepOriginalObjects }),
    ...(approach && { approach }),
  };
}

function describeValue(value: unknown): string {
  if (typeof value !== 'object' || value === null) return '';
  const { x, y, z } = value as { x?: unknown; y?: unknown; z?: unknown };
  if (typeof x === 'number' && typeof y === 'number' && typeof z === 'number') {
    return `(${[x, y, z].map((part) => part.toFixed(2)).join(', ')})`;
  }
  return JSON.stringify(toBriefData(value));
}

function describeError(error: unknown): Record<string, unknown> {
  if (!(error instanceof Error)) {
    return typeof error === 'object' && error !== null ? { ...error } : { message: String(error) };
  }
  const { message, stack, code, statusCode } = error as Error & { code?: unknown; statusCode?: unknown };
  return { ...error, message, codeLocation: stack, code, statusCode };
}

const messageOf = (error: unknown) => (error as { message?: string } | undefined)?.message;

/** The operations by which the editor tells what its user does; each writes one event. */
export function createUsageEvents(
  log: Pick<LocalEventsLog, 'writeEvent' | 'currentProjectChanged' | 'useApproach' | 'getCurrentProjectId'>,
): UsageEvents {
  let timedTool: { key: string; since: number } | undefined;
  let dropContext = { type: '', target: '' };

  const write = (category: string, type: string, details: EventDetails = {}) =>
    log.writeEvent({ ...details, category, type });
  const sinceActivation = () => (timedTool ? Date.now() - timedTool.since : 0);

  function endTiming(): void {
    if (timedTool) write('toolUsageTiming', timedTool.key, { parameter: sinceActivation() });
    timedTool = undefined;
  }

  function finishTool(category: string, tool: ReportedTool, details: EventDetails): void {
    write(category, toolKey(tool), { target: describeSelection(), parameter: sinceActivation(), ...details });
    timedTool = undefined;
  }

  function reportToolUse(
    tool: ReportedTool,
    target: string,
    results?: ReportedResults,
    options?: ReportedUseOptions,
  ): void {
    const { keepOriginalObject, approach } = readOptions(options);
    const values = { result: describeResults(results), keepOriginalObject, approach };
    write('useTool', toolKey(tool), { target, values, approach });
  }

  function changeHistory(type: string, { toolType, toolId, operationName }: ReportedUndoStep, approach?: string): void {
    const parameter = toolId ? `${toolType}/${toolId}` : operationName;
    write('undo-redo', type, { target: describeSelection(), parameter, approach });
  }

  /** The operation on the tool in use; without one there is nothing to tell. */
  function onActiveTool(report: (tool: ReportedTool) => void): void {
    const tool = Services.exists('toolsAPI') ? Services.toolsAPI.activeTool() : undefined;
    if (tool) report(tool);
  }

  const events: UsageEvents = {
    setApproach: (approach) => log.useApproach(approach),
    setDragAndDropContext(type, target) {
      dropContext = { type, target };
    },
    appUsageError: (error) =>
      write('app', 'error', { message: messageOf(error) ?? String(error), values: describeError(error) }),

    projectCreated: (project, name, approach) =>
      log.currentProjectChanged('create', projectKey(project), name, approach),
    projectOpened: (project, name, approach) => log.currentProjectChanged('open', projectKey(project), name, approach),
    projectSavedAs: (project, name, approach) =>
      write('projects', 'save-as', {
        projectId: projectKey(project),
        target: log.getCurrentProjectId(),
        projectName: name,
        approach,
      }),

    toolActivated(tool, approach) {
      const key = toolKey(tool);
      if (timedTool?.key !== key) {
        endTiming();
        timedTool = { key, since: Date.now() };
      }
      write('activateTool', key, { target: describeSelection(), values: { toolName: tool.getName?.() }, approach });
    },
    toolUsed: (tool, withTarget = true, results, options) =>
      reportToolUse(tool, withTarget ? describeSelection() : '', results, options),
    toolUsedWithInput: (tool, _inputs, results, options) => reportToolUse(tool, '', results, options),
    transformationToolUsed: (tool, options) => reportToolUse(tool, describeSelection(), undefined, options),
    transformationRepeated: (kind, value, options) =>
      write('repeat', `transformation/${kind}`, {
        parameter: describeValue(value),
        values: readOptions(options),
        approach: options?.approach,
      }),
    toolFinalized: (tool, approach) => finishTool('finalizeTool', tool, { approach }),
    toolFinalizedError: (tool, approach, error) =>
      finishTool('finalizeToolError', tool, { approach, message: messageOf(error) ?? 'No message', values: error }),
    toolCanceled: (tool, approach) => finishTool('cancelTool', tool, { approach }),
    toolFeatureUsed: (tool, feature, approach) => write('useToolFeature', toolKey(tool), { target: feature, approach }),
    toolConfigured: (tool, target, value, approach) =>
      write('configuredTool', toolKey(tool), { target, parameter: value, approach }),
    toolStrokeMade: (tool, approach = 'gesture') =>
      write('useToolFeature', toolKey(tool), { target: 'stroke', approach }),
    toolStrokeReverted: (tool, approach) =>
      write('undo-redo', 'undo-stroke', { target: describeSelection(), parameter: toolKey(tool), approach }),
    toolStrokeRemade: (tool, approach) =>
      write('undo-redo', 'redo-stroke', { target: describeSelection(), parameter: toolKey(tool), approach }),

    activeToolUsed: (...args) => onActiveTool((tool) => events.toolUsed(tool, ...args)),
    activeToolUsedWithInput: (...args) => onActiveTool((tool) => events.toolUsedWithInput(tool, ...args)),
    activeTransformationToolUsed: (options) => onActiveTool((tool) => events.transformationToolUsed(tool, options)),
    activeToolFinalized: (approach) => onActiveTool((tool) => events.toolFinalized(tool, approach)),
    activeToolCanceled: (approach) => onActiveTool((tool) => events.toolCanceled(tool, approach)),
    activeToolFeatureUsed: (...args) => onActiveTool((tool) => events.toolFeatureUsed(tool, ...args)),
    activeToolConfigured: (...args) => onActiveTool((tool) => events.toolConfigured(tool, ...args)),
    activeToolStrokeMade: (approach) => onActiveTool((tool) => events.toolStrokeMade(tool, approach)),
    activeToolStrokeReverted: (approach) => onActiveTool((tool) => events.toolStrokeReverted(tool, approach)),
    activeToolStrokeRemade: (approach) => onActiveTool((tool) => events.toolStrokeRemade(tool, approach)),

    undoPerformed: (step, approach) => changeHistory('undo', step, approach),
    redoPerformed: (step, approach) => changeHistory('redo', step, approach),

    panelOpened: (panel) => write('panels', 'open', { target: panel }),
    panelActivated: (panel) => write('panels', 'activate', { target: panel }),
    panelHidden: (panel) => write('panels', 'hidden', { target: panel }),
    droppedObject(object) {
      const result = describeObject(object);
      write('dnd', dropContext.type, { target: dropContext.target, results: result, values: { result } });
    },
    menuUsed: (item, _context, approach) => write('menu', item, { target: describeSelection(), approach }),
    mmfNotificationUsed: () => write('mmf', 'notification'),
    cameraSettingsChanged: (type, value, approach) => write('camera', type, { parameter: value, approach }),
    rightPanelUsed: (type, withTarget, value, approach) =>
      write('rightPanelUsage', type, { target: withTarget ? describeSelection() : '', parameter: value, approach }),
    rightPanelUsedOnObject: (type, object, _value, approach = 'rightPanel') =>
      write('rightPanelUsage', type, { target: object ? describeObject(object) : '', approach }),
    deletionMade: (all, approach, regionRemoved) =>
      write('editing', all ? 'deletedAll' : 'deleteSelected', {
        target: describeSelection(),
        parameter: regionRemoved ? 'region removed' : '',
        approach,
      }),
    registerSelectionChange: (type, objects, approach) =>
      write('selection', type, { target: describeResults(objects) ?? '', approach }),
    registerSelectionUpdate: (type, approach) => write('selection', type, { target: describeSelection(), approach }),
    registerPickingModeChange: (mode, approach) =>
      write('picking', mode, { target: describeSelection(), values: { pickingModeName: mode }, approach }),
    appFeatureUsed(feature, withTarget, approach, value = null) {
      endTiming();
      write('featureUsage', feature, { target: withTarget ? describeSelection() : '', parameter: value, approach });
    },
    appFeatureUsedWithResult(feature, withTarget, result, approach) {
      endTiming();
      const described = describeResults(result);
      const target = withTarget ? describeSelection() : '';
      write('featureUsage', feature, { target, results: described ?? '', values: { result: described }, approach });
    },
    issueReported: (report, approach = 'menu') => write('problems', 'issueReported', { values: report, approach }),
    unableReportIssue(issueReport, failure, approach = 'menu') {
      const message = messageOf(failure) || 'No failure details available';
      const details = { message, codeLocation: toBriefData(describeError(failure)), stack: (failure as Error)?.stack };
      write('problems', 'unableReportIssue', { values: { issueReport, failure: details }, approach });
    },
  };
  return events;
}
