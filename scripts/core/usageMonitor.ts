/** The tool of an event, as the tool framework knows it. */
export interface ReportedTool {
  typeId: string;
  id: string;
  getName?(): string;
}

export interface ReportedObject {
  name: string;
  uuid: string;
}

/**
 * All fields are optional, and several flags can be set together; nothing in the type makes them
 * exclude each other.
 */
export interface ReportedUseOptions {
  keepOriginalObjects?: boolean;
  byGizmo?: boolean;
  byToolUI?: boolean;
  viaHotKey?: boolean;
  viaMenu?: boolean;
  viaToolbar?: boolean;
  approach?: string;
}

export interface ReportedProject {
  securityScope: string;
  storage: string;
  id: string;
}

/**
 * An empty object satisfies this type, so readers must cope with any of the three being absent.
 */
export interface ReportedUndoStep {
  toolType?: string;
  toolId?: string;
  operationName?: string;
}

/**
 * Covers a list of objects and names, a single object, or null. The list is readonly, so an
 * implementation cannot reorder or empty the caller's array.
 */
export type ReportedResults = readonly (ReportedObject | string)[] | ReportedObject | null;

/** Tells the maker how the editor is used. No operation fails towards its caller. */
export interface UsageMonitor {
  beginUsage(): void;
  appUsageError(error: unknown): void;
  /**
   * Synchronous, so the id has to exist as soon as the monitor does.
   */
  getUsageId(): string;
  setApproach(approach: string): void;
  setDragAndDropContext(type: string, target: string): void;
  projectCreated(project: ReportedProject, name: string, approach?: string): void;
  projectOpened(project: ReportedProject, name: string, approach?: string): void;
  projectSavedAs(project: ReportedProject, name: string, approach?: string): void;
  toolActivated(tool: ReportedTool, approach?: string): void;
  toolUsed(tool: ReportedTool, withTarget?: boolean, results?: ReportedResults, options?: ReportedUseOptions): void;
  toolUsedWithInput(tool: ReportedTool, inputs: unknown, results?: ReportedResults, options?: ReportedUseOptions): void;
  transformationToolUsed(tool: ReportedTool, options?: ReportedUseOptions): void;
  transformationRepeated(kind: string, value: unknown, options?: ReportedUseOptions): void;
  toolFinalized(tool: ReportedTool, approach?: string): void;
  /**
   * The error comes after the approach; to report an error without an approach, pass undefined in
   * between.
   */
  toolFinalizedError(tool: ReportedTool, approach?: string, error?: unknown): void;
  toolCanceled(tool: ReportedTool, approach?: string): void;
  toolFeatureUsed(tool: ReportedTool, feature: string, approach?: string): void;
  toolConfigured(tool: ReportedTool, target: string, value: unknown, approach?: string): void;
  toolStrokeMade(tool: ReportedTool, approach?: string): void;
  toolStrokeReverted(tool: ReportedTool, approach?: string): void;
  toolStrokeRemade(tool: ReportedTool, approach?: string): void;
  /**
   * The activeTool operations mirror the tool operations above but take no tool, so the
   * implementation must find the active one itself.
   */
  activeToolUsed(withTarget?: boolean, results?: ReportedResults, options?: ReportedUseOptions): void;
  activeToolUsedWithInput(inputs: unknown, results?: ReportedResults, options?: ReportedUseOptions): void;
  activeTransformationToolUsed(options?: ReportedUseOptions): void;
  activeToolFinalized(approach?: string): void;
  activeToolCanceled(approach?: string): void;
  activeToolFeatureUsed(feature: string, approach?: string): void;
  activeToolConfigured(target: string, value: unknown, approach?: string): void;
  activeToolStrokeMade(approach?: string): void;
  activeToolStrokeReverted(approach?: string): void;
  activeToolStrokeRemade(approach?: string): void;
  undoPerformed(step: ReportedUndoStep, approach?: string): void;
  redoPerformed(step: ReportedUndoStep, approach?: string): void;
  panelOpened(panel: string): void;
  panelActivated(panel: string): void;
  panelHidden(panel: string): void;
  droppedObject(object: ReportedObject): void;
  menuUsed(item: string, context?: unknown, approach?: string): void;
  mmfNotificationUsed(): void;
  cameraSettingsChanged(type: string, value: unknown, approach?: string): void;
  rightPanelUsed(type: string, withTarget?: boolean, value?: unknown, approach?: string): void;
  rightPanelUsedOnObject(type: string, object: ReportedObject | null, value?: unknown, approach?: string): void;
  /**
   * Takes two booleans with the approach between them: deletionMade(true, undefined, true) reports
   * a deletion of all with a region removed.
   */
  deletionMade(all: boolean, approach?: string, regionRemoved?: boolean): void;
  registerSelectionChange(type: string, objects: ReportedResults, approach?: string): void;
  registerSelectionUpdate(type: string, approach?: string): void;
  registerPickingModeChange(mode: string, approach?: string): void;
  appFeatureUsed(feature: string, withTarget?: boolean, approach?: string, value?: unknown): void;
  /**
   * withTarget is required here, unlike in appFeatureUsed, because the required result follows it.
   */
  appFeatureUsedWithResult(feature: string, withTarget: boolean, result: ReportedResults, approach?: string): void;
  issueReported(report: unknown, approach?: string): void;
  unableReportIssue(report: unknown, failure: unknown, approach?: string): void;
  /**
   * Call and await this before the two operations below, as they send over the routes it picks.
   */
  pickUsageAPILanguage(): Promise<void>;
  /**
   * The promise may stay pending for long, since it covers the sending of whole sessions; do not
   * make the start of the page depend on it.
   */
  sendOldEvents(): Promise<void>;
  /**
   * Meant for one call per page.
   */
  registerPageView(): Promise<void>;
  isSendingEventsPulseNow(): boolean;
  /**
   * Reports a number where isSendingEventsPulseNow gives a yes or no; 0 means that nothing is
   * under way.
   */
  currentEventBundlesCount(): number;
}

/**
 * Interface merging demands that repeated declarations of one property have the same type. The
 * UsageMonitor in the usage folder is merged into this map as well, so a change to either
 * interface has to be made in both.
 */
declare module './services' {
  interface ServiceMap {
    usageMonitor: UsageMonitor;
  }
}

/**
 * The same holds for the member of the root object. These blocks exist for the compiler alone and
 * leave nothing at run time.
 */
declare module './root' {
  interface RootMembers {
    UsageMonitor: UsageMonitor;
  }
}
