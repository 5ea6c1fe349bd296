import type { SceneObject } from '../../kernel/geometry/contracts';
import { SimpleEvent } from '../core/simpleEvent';
import { haveDrawing } from '../scene/objects/storedDrawings';
import type { Flags, FlagsParameter, Parameter, RangeParameter } from './parameters/parameter';
import {
  type RenderingModeFilter,
  RenderingModeFilters,
  type SelectionFilter,
  SelectionFilters,
  type SelectionRestriction,
} from './selectionFilters';
import type { ToolFramework } from './switching/toolFramework';
import {
  type ApplyBasedToolsRelation,
  ApplyBasedToolsRelations,
  type DeletionMode,
  DeletionModes,
  KnownToolsTypes,
  skipNotification,
  type ToolEnding,
  type ToolState,
  ToolStates,
  type ToolTypeId,
  type UsageModel,
  UsageModels,
} from './toolEnumerations';
import type { ToolImplementation } from './toolImplementation';

const TOOL_GROUPS: Readonly<Record<string, string>> = { boolean: 'boolean' };

/** What a tool is and where it may be used, written as one chain of calls when it is declared. */
export class ToolDeclaration {
  typeId: ToolTypeId;
  readonly id: string;
  _usageModel: UsageModel = UsageModels.Normal;
  state: ToolState = ToolStates.Inactive;
  _nameFactory: () => string;
  _iconClassFactory: () => string;
  readonly SkipNotification = skipNotification;
  _gpuSelectionEnabled = true;
  _clearRegionSelectionOnActivation = false;
  _askConformationForRegionSelectionClearing = false;
  _warnAboutNonManifoldResult = false;
  _disableAutoSelectionOnUIActivities = false;
  _pauseActivePickingModeOnActivation = false;
  _transformationId = '';
  _contextId = 'global';
  _selectionFilter: SelectionFilter = SelectionFilters.any;
  _renderingModeFilter: RenderingModeFilter = RenderingModeFilters.any;
  _blockRenderingModeChanges = false;
  _blockVisibilityModeChanges = false;
  _blockSelectionChanges = false;
  _blockRegionSelectionChanges = false;
  _noSaveConfirmationRequired = false;
  _onlyEnding: ToolEnding | undefined;
  _groupName: string | undefined;
  _implementation: ToolImplementation | undefined;
  _implementationFactory: (() => ToolImplementation) | undefined;
  _implementationName: string | undefined;
  _allowOperandInversion = false;
  _isAdvanced = false;
  _allowedForMeshes = true;
  _allowedForFaces = true;
  _allowedForProfiles = true;
  _allowedForGroups = true;
  _allowedForVertices = true;
  _requiresProfileSelection = false;
  _requiresProfileAndMeshSelection = false;
  _requiresSpecialSelection = false;
  _requiresWithoutVerticesSelection = false;
  _requiresWithoutProfileVerticesSelection = false;
  _requiresObjectsOrEdges = false;
  _requiresMeshOrPolygonsOrFaces = false;
  _requiresOneTypeObjectsSelection = false;
  _hasComplexityLimit = false;
  _hasProfileComplexityLimit = false;
  _complexityLimit = 0;
  _profileComplexityLimit = 0;
  _confirmSelectionClearing = false;
  _updateRegionsVisualization = true;
  _allowAnimationRecording = false;
  _confirmAnimationReseting = false;
  _losesDrawing: (objects: readonly SceneObject[]) => boolean = () => false;
  _removeDimensionAtToolFinalization = false;
  _hideDimensions = false;
  _allowTutorialRecording = true;
  _isUsable = (): boolean => true;
  _applyBased = false;
  _blockApplyBased = false;
  _hasParameters = false;
  readonly _parameters: Record<string, Parameter> = {};
  readonly _parametersChangeEvent: SimpleEvent;
  _undoRedoStrokesEnabled = false;
  _sizeHotkeysEnabled = false;
  _uiTemplateId: string | undefined;
  _uiModelFactory: Pick<ToolImplementation, 'createUIModel'> | undefined;
  _deletionMode: DeletionMode = DeletionModes.Default;
  _showUIAtSidebar = false;
  readonly _globalFlags: Record<string, true> = {};
  _hotKeyId: string | undefined;
  _isAutoTransparencyEnabled = false;
  _desiredOpacityValue = 1;
  _lockWorkspaceSize = true;
  _lockViewportAmount = false;
  _allowFullCameraSupport = false;
  _blockDND = false;
  _aliases: string[] = [];
  _keepsSelectionOnUse = false;
  _toolbarName = '';
  _commandId = '';
  protected readonly framework: ToolFramework;

  constructor(framework: ToolFramework, typeId: ToolTypeId, id: string) {
    this.framework = framework;
    this.typeId = typeId;
    this.id = id;
    const key = `tools/${typeId}/${id}`;
    this._nameFactory = () => framework.surroundings.text(`${key}/name`);
    this._iconClassFactory = () => framework.surroundings.text(`${key}/iconClass`);
    this._parametersChangeEvent = new SimpleEvent(`${key}/parametersChange`);
  }

  /** Names the service that carries the tool out; it is looked up when the tool is first used. */
  implementWith(serviceOrName: object | string): this {
    const name = typeof serviceOrName === 'string' ? serviceOrName : nameOfService(serviceOrName);
    if (!name || /[[\]]/.test(name)) {
      throw new Error(`Unable to define the service name by reference or service: ${String(serviceOrName)}`);
    }
    this._implementationName = name;
    this._implementationFactory = () => this.framework.surroundings.findImplementation(serviceOrName);
    return this;
  }

  forSelection(filter: SelectionFilter, restriction?: SelectionRestriction): this {
    this._selectionFilter = SelectionFilters.resolve(filter);
    const is = (...restrictions: SelectionRestriction[]) => !!restriction && restrictions.includes(restriction);
    this._allowedForMeshes = !is('onlyProfiles');
    this._allowedForFaces = !is('onlyObjects', 'withoutRegions', 'onlyObjectsWithoutGroups');
    this._allowedForProfiles = !is('onlyObjects', 'onlyObjectsWithoutGroups', 'withoutProfiles');
    this._allowedForGroups = !is('onlyObjectsWithoutGroups');
    this._allowedForVertices = !is('withoutVertices');
    this._requiresProfileSelection = is('needsProfile');
    this._requiresProfileAndMeshSelection = is('needsProfileAndMesh');
    this._requiresSpecialSelection = is('specialSelection');
    this._requiresWithoutVerticesSelection = is('withoutVerticesSelection');
    this._requiresWithoutProfileVerticesSelection = is('withoutProfileVerticesSelection');
    this._requiresObjectsOrEdges = is('objectsOrEdges');
    this._requiresMeshOrPolygonsOrFaces = is('meshOrPolygonsOrFaces');
    this._requiresOneTypeObjectsSelection = is('oneTypeObjects');
    return this;
  }

  forRenderingMode(filter: string | Readonly<Record<string, unknown>>): this {
    this._renderingModeFilter = RenderingModeFilters.resolve(filter);
    return this;
  }

  forRenderingModes(filter: string | Readonly<Record<string, unknown>>): this {
    return this.forRenderingMode(filter);
  }

  notForRenderingMode(mode: string): this {
    this._renderingModeFilter = RenderingModeFilters.not(mode);
    return this;
  }

  blockRenderingModeChanges(): this {
    this._blockRenderingModeChanges = true;
    return this;
  }

  blockVisibilityModeChanges(): this {
    this._blockVisibilityModeChanges = true;
    return this;
  }

  blockSelectionChanges(): this {
    this._blockSelectionChanges = true;
    return this;
  }

  blockRegionSelectionChanges(): this {
    this._blockRegionSelectionChanges = true;
    return this;
  }

  blockGPUSelection(): this {
    this._gpuSelectionEnabled = false;
    return this;
  }

  blockDND(): this {
    this._blockDND = true;
    return this;
  }

  /** What the tool needs beside a selection. It is asked for every button on every refresh. */
  usableWhen(condition: () => boolean): this {
    this._isUsable = condition;
    return this;
  }

  allowAnimationRecording(): this {
    this._allowAnimationRecording = true;
    return this;
  }

  confirmAnimationReseting(): this {
    this._confirmAnimationReseting = true;
    return this;
  }

  /** The drawing of the selected objects as a whole is lost, unless told otherwise. */
  confirmDrawingResetting(losesDrawing = haveDrawing): this {
    this._losesDrawing = losesDrawing;
    return this;
  }

  confirmSelectionClearing(): this {
    this._confirmSelectionClearing = true;
    return this;
  }

  /** The tool works on the selection it was given, so clearing it later needs no question. */
  ignoreSelectionClearing(): this {
    this._confirmSelectionClearing = false;
    this._keepsSelectionOnUse = true;
    return this;
  }

  enableRegionSelectionClearingOnActivation(ask = false): this {
    this._clearRegionSelectionOnActivation = true;
    this._askConformationForRegionSelectionClearing = ask;
    return this;
  }

  enableRegionNonManifoldWarningOnActivation(): this {
    this._warnAboutNonManifoldResult = true;
    return this;
  }

  skipRegionVisualizationUpdate(): this {
    this._updateRegionsVisualization = false;
    return this;
  }

  pauseActivePickingModeOnActivation(): this {
    this._pauseActivePickingModeOnActivation = true;
    return this;
  }

  disableAutoSelectionOnUIActivities(): this {
    this._disableAutoSelectionOnUIActivities = true;
    return this;
  }

  /** While the tool's changes are pending, shapes dragged into the scene are shown see-through. */
  enableAutoTransparency(opacity: number): this {
    this._isAutoTransparencyEnabled = true;
    this._desiredOpacityValue = opacity;
    return this;
  }

  unlockWorkspaceSize(): this {
    this._lockWorkspaceSize = false;
    return this;
  }

  enableViewportAmountLock(): this {
    this._lockViewportAmount = true;
    return this;
  }

  removeDimensionAtToolFinalization(): this {
    this._removeDimensionAtToolFinalization = true;
    return this;
  }

  hideSelectedObjectsDimensions(): this {
    this._hideDimensions = true;
    return this;
  }

  blockWhenTutorialRecording(): this {
    this._allowTutorialRecording = false;
    return this;
  }

  setComplexityLimit(limit: number): this {
    this._hasComplexityLimit = true;
    this._complexityLimit = limit;
    return this;
  }

  setProfileComplexityLimit(limit: number): this {
    this._hasProfileComplexityLimit = true;
    this._profileComplexityLimit = limit;
    return this;
  }

  bindTransformationId(id: string, isAdvanced?: boolean | null, keepType = false): this {
    if (!keepType) this.typeId = KnownToolsTypes.transformation;
    this._transformationId = id;
    if (isAdvanced !== undefined && isAdvanced !== null) this._isAdvanced = isAdvanced;
    return this;
  }

  /** An ending is given where the work always stays, or always goes, however the tool ends. */
  noSaveConfirmationRequired(onlyEnding?: ToolEnding): this {
    this._noSaveConfirmationRequired = true;
    this._onlyEnding = onlyEnding;
    return this;
  }

  assignToolGroup(name: string): this {
    const group = Object.hasOwn(TOOL_GROUPS, name) ? TOOL_GROUPS[name] : undefined;
    if (group) this._groupName = group;
    else globalThis.reportAppError(`Unknow tool group name ${name}`);
    return this;
  }

  assignContext(contextId: string): this {
    this._contextId = contextId;
    return this;
  }

  setUITemplate(templateUrl: string, showAtSidebar = false): this {
    this._uiTemplateId = templateUrl;
    this._showUIAtSidebar = showAtSidebar;
    return this;
  }

  setUIModelFactory(factory: Pick<ToolImplementation, 'createUIModel'>): this {
    this._uiModelFactory = factory;
    return this;
  }

  assignToolbarName(name: string): this {
    this._toolbarName = name;
    return this;
  }

  assignHotkey(hotKeyId: string): this {
    this._hotKeyId = hotKeyId;
    return this;
  }

  setNameFactoryByStringId(messageKey: string): this {
    this._nameFactory = () => this.framework.surroundings.text(messageKey);
    return this;
  }

  setIconClassFactoryByStringId(messageKey: string): this {
    this._iconClassFactory = () => this.framework.surroundings.text(messageKey);
    return this;
  }

  withDeletionFlowMode(mode: DeletionMode): this {
    this._deletionMode = mode;
    return this;
  }

  setApplyBasedToolRelation(relation: ApplyBasedToolsRelation): this {
    this._applyBased = relation === ApplyBasedToolsRelations.ApplyBasedTool;
    this._blockApplyBased = relation === ApplyBasedToolsRelations.BlockApplyBasedTools;
    return this;
  }

  addGlobalFlag(name: string): this {
    this._globalFlags[name] = true;
    return this;
  }

  setCameraFullSupportMode(flag: boolean): this {
    this._allowFullCameraSupport = flag;
    return this;
  }

  /** Further words under which the tool is found by a search. */
  declareAliases(...aliases: string[]): this {
    this._aliases = aliases;
    return this;
  }

  /** The command that starts the tool; the commands service tells it. */
  setCommandId = (commandId: string): this => {
    this._commandId = commandId;
    return this;
  };

  declareNumberParameter(
    name: string,
    defaultValue: number,
    min?: number | '',
    max?: number | '',
    isUnit?: boolean,
    gridSizeFactor?: number,
    gridSizeMinFactor?: number,
  ): this {
    return this.#declare(name, () =>
      this.#factory.createNumberParameter(defaultValue, min, max, isUnit, gridSizeFactor, gridSizeMinFactor),
    );
  }

  declareRangeParameter(name: string, low: number, high: number, min?: number | '', max?: number | ''): this {
    return this.#declare(name, (): RangeParameter => this.#factory.createRangeParameter(low, high, min, max));
  }

  declareSizeParameter(name: string, defaultValue: number): this {
    return this.#declare(name, () => this.#factory.createSizeParameter(defaultValue));
  }

  declareChoiceParameter(name: string, defaultValue: unknown, ...options: unknown[]): this {
    return this.#declare(name, () => this.#factory.createChoiceParameter(defaultValue, ...options));
  }

  declareStringParameter(name: string, defaultValue: string, minLength?: number, maxLength?: number): this {
    return this.#declare(name, () => this.#factory.createStringParameter(defaultValue, minLength, maxLength));
  }

  declareBooleanParameter(name: string, defaultValue: unknown, keepDefault?: boolean): this {
    return this.#declare(name, () => this.#factory.createBooleanParameter(!!defaultValue, keepDefault));
  }

  declareFlagsParameter(name: string, flags: Flags): this {
    return this.#declare(name, (): FlagsParameter => this.#factory.createFlagsParameter(flags));
  }

  verifyCanAddParameter(name: string): this {
    if (Object.hasOwn(this._parameters, name)) {
      throw new Error(`Property name ${name} already used for ${this.typeId} tool ${this.id}`);
    }
    return this;
  }

  hideParameters(names: string | Readonly<Record<string, boolean>>): this {
    return this.#setHidden(names, (hidden) => hidden);
  }

  showParameters(names: string | Readonly<Record<string, boolean>>): this {
    return this.#setHidden(names, (shown) => !shown);
  }

  get #factory() {
    return this.framework.surroundings.parametersFactory;
  }

  #declare(name: string, create: () => Parameter): this {
    this.verifyCanAddParameter(name);
    this._parameters[name] = create();
    this._hasParameters = true;
    return this;
  }

  #setHidden(names: string | Readonly<Record<string, boolean>>, toHidden: (value: boolean) => boolean): this {
    const values = typeof names === 'string' ? { [names]: true } : names;
    for (const [name, value] of Object.entries(values)) {
      if (Object.hasOwn(this._parameters, name)) this._parameters[name]?.setHidden(toHidden(value));
    }
    return this;
  }
}

function nameOfService(service: object): string {
  if ('name' in service && typeof service.name === 'string' && service.name) return service.name;
  return service.constructor?.name ?? '';
}
