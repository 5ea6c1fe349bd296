import type { SceneObject } from '../../kernel/geometry/contracts';
import type { Parameter } from './parameters/parameter';
import * as lifeCycle from './switching/toolLifeCycle';
import type { ToolTypeRegistry } from './switching/toolTypeRegistry';
import { isSelectionTooComplex, isUsableNow } from './switching/toolUsability';
import { ToolDeclaration } from './toolDeclaration';
import {
  KnownToolsTypes,
  type SkipNotificationToken,
  skipNotification,
  type ToolActivationDeclineToken,
  ToolStates,
  toolActivationDeclined,
  type UsageModel,
  UsageModels,
} from './toolEnumerations';
import type { SaveCallback, ToolImplementation } from './toolImplementation';

/** Types whose tools share one session: switching between them asks nothing. */
const SESSION_TYPES: readonly string[] = [
  KnownToolsTypes.sculpting,
  KnownToolsTypes.basicDrawing,
  KnownToolsTypes.drawing,
];

/** The service of a tool that has none: it offers no hooks. */
export class EmptyToolImplementation implements ToolImplementation {
  readonly activeTransformationsBlockMode = undefined;
}

/** Makes the model of a tool's panel in place of the tool's service. */
export class ToolUIModelFactory {
  readonly createUIModel: (tool: Tool) => object | Promise<object>;

  constructor(createUIModel: (tool: Tool) => object | Promise<object>) {
    this.createUIModel = createUIModel;
  }
}

function usageModelOf(service: ToolImplementation): UsageModel {
  if (service.pause && service.resume) return UsageModels.Dynamic;
  if (service.saveChanges && service.cancelChanges) return UsageModels.ExplicitSave;
  if (service.performInstantApply) return UsageModels.InstantApply;
  if (service.quickApply) return UsageModels.Quick;
  return UsageModels.Normal;
}

/** One tool of the editor: what it is, whether it may be used, and its way through activation, pause, save and end. */
export class Tool extends ToolDeclaration {
  readonly ToolActivationDeclined = toolActivationDeclined;

  /** The given type, registry or tool is this tool's. */
  is(typeOrTool: string | ToolTypeRegistry | Tool | undefined | null, toolId?: string): boolean {
    if (!typeOrTool) return false;
    if (typeOrTool instanceof Tool) return typeOrTool === this;
    const typeId = typeof typeOrTool === 'string' ? typeOrTool : typeOrTool._id;
    return typeId === this.typeId && (!toolId || toolId === this.id);
  }

  isActive = (): boolean => this.state === ToolStates.Active;
  isPaused = (): boolean => this.state === ToolStates.Paused;
  isInactive = (): boolean => this.state === ToolStates.Inactive;

  needExplicitSave(): boolean {
    return this.ensureImplementationReady()._usageModel.explicitSave === true;
  }

  canPause(): boolean {
    return this.ensureImplementationReady()._usageModel.allowPause === true;
  }

  getName = (): string => this._nameFactory();
  getIconClass = (): string => this._iconClassFactory();
  getNameForCancellation = (): string => this.framework.surroundings.nameForCancellation(this);
  getNameForHistory = (): string => this.framework.surroundings.nameForHistory(this);
  hasHotKey = (): boolean => this.tryGetHotKeyName() !== '';
  tryGetHotKeyName = (): string => (this._hotKeyId ? this.framework.surroundings.hotKeyName(this._hotKeyId) : '');
  getToolbarName = (): string => this._toolbarName;
  getCommandId = (): string => this._commandId;
  getAssignedContext = (): string => this._contextId;
  getUITemplateId = (): string | undefined => this._uiTemplateId;
  showUIAtSidebar = (): boolean => this._showUIAtSidebar;
  getToolGroupName = (): string | undefined => this._groupName;
  getTransformationId = (): string => this._transformationId;
  getAliases = (): readonly string[] => this._aliases;
  tryGetImplementationName = (): string => this._implementationName ?? '';

  getUIModelFactory(): Pick<ToolImplementation, 'createUIModel'> {
    return this._uiModelFactory ?? this.getToolService();
  }

  getToolService(): ToolImplementation {
    this.ensureImplementationReady();
    return this._implementation ?? new EmptyToolImplementation();
  }

  hasParameters(): boolean {
    return this.ensureImplementationReady()._hasParameters;
  }

  hasParameter = (name: string): boolean => Object.hasOwn(this._parameters, name);

  getParameter(name: string): unknown {
    return this.#declared(name)?.getValue();
  }

  getAllParameters(): Record<string, unknown> | undefined {
    if (!this.hasParameters()) return undefined;
    return this.#collect((parameter) => parameter.getValue());
  }

  getParametersAndMetadata = (): Record<string, Parameter> => this._parameters;

  getParametersDefaults(): Record<string, unknown> {
    return this.#collect((parameter) => parameter.defaultValue);
  }

  isGPUSelectionEnabled = (): boolean => this._gpuSelectionEnabled;
  clearRegionSelectionOnActivation = (): boolean => this._clearRegionSelectionOnActivation;
  askConformationForRegionSelectionClearing = (): boolean => this._askConformationForRegionSelectionClearing;
  warnAboutNonManifoldResult = (): boolean => this._warnAboutNonManifoldResult;
  confirmationOfSelectionClearingIsRequired = (): boolean => this._confirmSelectionClearing;
  updateRegionVisualization = (): boolean => this._updateRegionsVisualization;
  isPauseActivePickingModeOnActivation = (): boolean => this._pauseActivePickingModeOnActivation;
  fullCameraSupportEnabled = (): boolean => this._allowFullCameraSupport;
  isViewportAmountLockedWhenToolActive = (): boolean => this._lockViewportAmount;
  isWorkspaceSizeLockedWhenToolActive = (): boolean => this._lockWorkspaceSize;
  isAutoTransparencyEnabled = (): boolean => this._isAutoTransparencyEnabled;
  getDesiredObjectOpacity = (): number => this._desiredOpacityValue;
  hasGlobalFlag = (name: string): boolean => Object.hasOwn(this._globalFlags, name);
  isAutoSelectionOnUIActivitiesEnabled = (): boolean => !this._disableAutoSelectionOnUIActivities;
  isRenderingModeChangeBlocked = (): boolean => this._blockRenderingModeChanges;
  isVisibilityModeChangeBlocked = (): boolean => this._blockVisibilityModeChanges;
  isSelectionChangesBlocked = (): boolean => this._blockSelectionChanges;
  isRegionSelectionChangesBlocked = (): boolean => this._blockRegionSelectionChanges;
  confirmationOfAnimationResetingIsRequired = (): boolean => this._confirmAnimationReseting;
  confirmationOfDrawingResettingIsRequired = (objects: readonly SceneObject[]): boolean => this._losesDrawing(objects);
  removeDimensionAtToolFinalizationIsRequired = (): boolean => this._removeDimensionAtToolFinalization;
  isHidingSelectedObjectsDimensionsRequired = (): boolean => this._hideDimensions;
  isAllowedTutorialRecording = (): boolean => this._allowTutorialRecording;
  isSaveConfirmationNotRequired = (): boolean => this._noSaveConfirmationRequired;
  getComplexityLimit = (): number => this._complexityLimit;
  getProfileComplexityLimit = (): number => this._profileComplexityLimit;

  isUndoRedoStrokesHistorySupported(): boolean {
    return this.ensureImplementationReady()._undoRedoStrokesEnabled;
  }

  canInvertOperand(): boolean {
    return this.ensureImplementationReady()._allowOperandInversion;
  }

  canUseForRenderMode = (mode: string): boolean => this._renderingModeFilter(mode);
  canUseNow = (): boolean => isUsableNow(this, this.framework);
  isSelectionTooComplex = (): boolean => isSelectionTooComplex(this, this.framework);

  /** The tool stays usable with a selection that is about to be made. */
  canUseWithSelection(count: number, hasRegionSelection = false): boolean {
    const acceptsRegions = this._clearRegionSelectionOnActivation || !hasRegionSelection || this._allowedForFaces;
    return this._selectionFilter(count) && acceptsRegions;
  }

  /** Whether a tool that transforms objects is held back by the tool in use. */
  isBlockedNow(): boolean {
    return this.typeId === KnownToolsTypes.transformation && this.framework.transformationsBlockMode === 'all';
  }

  isAllowedByTutorial(): boolean {
    const { expectedToolId, expectedNonToolFeatureId } = this.framework.tutorial;
    return this.id === expectedToolId || this.id === expectedNonToolFeatureId || this.#isObjectSelection();
  }

  isPauseAllowedByTutorial = (): boolean => this.id === this.framework.tutorial.expectedPauseToolId;

  isToolForceHighlightedByTutorial(): boolean {
    const { playing, forceHighlightedToolId } = this.framework.tutorial;
    return playing && this.id === forceHighlightedToolId;
  }

  isHighlightedByTutorial(): boolean {
    const { playing, activeStepType, expectedToolId, expectedNonToolFeatureId } = this.framework.tutorial;
    if (!playing) return false;
    if (activeStepType === 'toolActivation' || activeStepType === 'toolResume') {
      // A tool that runs already may be asked for another of its modes: that has a button of its own.
      return !this.isActive() && this.id === (expectedNonToolFeatureId || expectedToolId);
    }
    if (activeStepType === 'dragToScene') return this.isToolForceHighlightedByTutorial();
    return activeStepType === 'toolPause' && this.isPauseAllowedByTutorial();
  }

  /** Both tools work in one session, so that nothing has to be saved or asked between them. */
  easyTransitionAllowed(otherTool: Tool): boolean {
    if (otherTool === this || otherTool.typeId !== this.typeId || !SESSION_TYPES.includes(this.typeId)) return false;
    return otherTool.getToolService() === this.getToolService();
  }

  requireSomeSelectedContentForUse = (): boolean => !this._selectionFilter(0);

  canHandleDeleteCommand = (): boolean => !!this.getToolService().handleDeleteCommand;
  canHandleDeleteAllCommand = (): boolean => !!this.getToolService().handleDeleteAllCommand;

  tryHandleDeleteCommand(argument?: unknown): boolean {
    return this.getToolService().handleDeleteCommand?.(this, argument) === true;
  }

  tryHandleDeleteAllCommand(argument?: unknown): boolean {
    return this.getToolService().handleDeleteAllCommand?.(this, argument) === true;
  }

  activate = (): Promise<Tool | ToolActivationDeclineToken> => lifeCycle.activate(this, this.framework);
  deactivate = (easy = false): Promise<Tool> => lifeCycle.deactivate(this, this.framework, easy);
  pause = (): Promise<Tool | undefined> => lifeCycle.pause(this, this.framework);
  resume = (): Promise<Tool | undefined> => lifeCycle.resume(this, this.framework);
  cancelChanges = (): Promise<unknown> => lifeCycle.cancelChanges(this, this.framework);
  saveChanges = (): Promise<unknown> => lifeCycle.saveChanges(this, this.framework);
  makeInactive = (_ignored?: unknown): Promise<Tool> => lifeCycle.makeInactive(this, this.framework);
  applyInstantly = (args?: readonly unknown[]): Promise<unknown> => lifeCycle.applyInstantly(this, args);

  invertOperand(): this {
    lifeCycle.invertOperand(this);
    return this;
  }

  openToolbar(argument?: unknown): this {
    this.getToolService().openRelatedToolbar?.(this, argument);
    return this;
  }

  setParameter(name: string, value: unknown, skip?: SkipNotificationToken): this {
    const parameter = this.hasParameters() ? this.#declared(name) : undefined;
    if (!parameter) return this;
    parameter.setValue(value);
    if (skip === skipNotification) return this;
    const newValue = parameter.getValue();
    this.getToolService().parametersUpdated?.(this, parameter, name, newValue);
    this._parametersChangeEvent.broadcast(this, parameter, name, newValue);
    this.framework.surroundings.events.ApplicationTools.ParametersChanged.broadcast(this, parameter, name, newValue);
    return this;
  }

  setAllParameters(values: Readonly<Record<string, unknown>>, skip?: SkipNotificationToken): this {
    const known = Object.entries(values).filter(([name]) => this.hasParameter(name));
    for (const [name, value] of known) this.#declared(name)?.setValue(value);
    if (known.length === 0 || skip === skipNotification) return this;
    this.getToolService().parametersUpdated?.(this);
    this._parametersChangeEvent.broadcast(this);
    return this;
  }

  toggleParameter(name: string, skip?: SkipNotificationToken): this {
    return this.setParameter(name, !this.getParameter(name), skip);
  }

  ensureImplementationReady(): this {
    if (this._implementation) return this;
    const service = this._implementationFactory?.();
    this._implementation = service ?? new EmptyToolImplementation();
    this._usageModel = usageModelOf(this._implementation);
    this._allowOperandInversion = !!service?.invertOperand;
    this._undoRedoStrokesEnabled = !!service?.makeUndoForStroke && !!service.makeRedoForStroke;
    this._sizeHotkeysEnabled = !!service?.performIncreaseOrDecreaseCommand;
    if (!service) this._hasParameters = false;
    else if (service.parametersUpdated) this._hasParameters = true;
    return this;
  }

  /** Ends the save that handed the callback to the service. */
  invokeCallback(callback: SaveCallback, error?: unknown): void {
    callback(this, error);
  }

  async tryUndoStroke(stroke: unknown, data: unknown): Promise<unknown> {
    return this.getToolService().makeUndoForStroke?.(this, stroke, data);
  }

  async tryRedoStroke(stroke: unknown, data: unknown): Promise<unknown> {
    return this.getToolService().makeRedoForStroke?.(this, stroke, data);
  }

  #isObjectSelection(): boolean {
    return this.framework.surroundings.objectSelectionTool() === this;
  }

  #declared(name: string): Parameter | undefined {
    return this.hasParameter(name) ? this._parameters[name] : undefined;
  }

  #collect(read: (parameter: Parameter) => unknown): Record<string, unknown> {
    return Object.fromEntries(Object.entries(this._parameters).map(([name, parameter]) => [name, read(parameter)]));
  }
}
