import type { CatalogueEntry } from '../../../kernel/materials/imageMaps';
import { ISLAND_TRANSFORMATIONS, type IslandTransformation } from '../../../kernel/uv/islandDeforming';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { longWork } from '../../tools/longWork';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { openSaveTextureImageDialog } from '../../ui/dialogs/textureImageDialog';
import { type Range, TYPES } from '../material/attributes';
import type { EditedMaterials } from '../material/editedMaterials';
import { categoriesOf, entriesOf } from '../material/mapKinds';
import { isRefusedInTutorials, type MaterialGate } from '../material/materialGate';
import type { MaterialRecord } from '../material/materialRecords';
import type { PanelOptions } from '../material/panelOptions';
import { createChoice, createRow, type Handler, type Row } from '../material/panelRows';
import { generateAtlasUVs } from './atlasGeneration';
import { copyOutlinesIntoScene } from './outlineCopies';
import { UnwrapControls } from './unwrapControls';
import type { EditedObjects } from './unwrapping/editedObjects';
import type { UvUnwrappingUndoData } from './uvUnwrappingService';

const generateModes = [
  { value: 'mapping', label: 'Mapping' },
  { value: 'unwrapping', label: 'Unwrap' },
  { value: 'editUV', label: 'Edit' },
] as const;
const unwrappingModes = [
  { value: 'auto', label: 'Auto' },
  { value: 'manual', label: 'Manual' },
] as const;
const gizmoModes = [
  { value: 'profile', label: 'Islands' },
  { value: 'texture', label: 'Picture' },
] as const;
const transformationOptions = ISLAND_TRANSFORMATIONS.map((value) => ({
  value,
  label: value.charAt(0).toUpperCase() + value.slice(1),
}));

const PADDING: Range = [0, 2, 0.1];
const PACKING_MARGIN: Range = [0, 0.5, 0.01];
/** Of texture category 1: what shows while the material has no picture of its own. */
const isFirstPattern = ({ categoryId, elementId }: CatalogueEntry) => categoryId === 1 && elementId === 0;

/** What a click does, besides turning the view. */
type Picking = 'seams' | 'parts' | 'rotation';

/** What a stroke keeps of the section; the rest lies in the panel's options. */
export interface UnwrapState {
  activeGenerateUVMode: (typeof generateModes)[number]['value'];
  activeUVUnwrappingMode: (typeof unwrappingModes)[number]['value'];
  uvPadding: number;
  uvPackingMargin: number;
  /** As the panel shows it; the layout forgets it whenever it closes. */
  loopFinding: boolean;
  activeTransformation: IslandTransformation;
  isActive: boolean;
  data: UvUnwrappingUndoData;
}

const service = () => Services.uvUnwrappingService;

/** The part of the UV page that lays faces flat and edits the layout. */
export class UnwrapSection {
  readonly modeRows: Row[];
  readonly mappingRows: Row[];
  readonly unwrappingRows: Row[];
  readonly seamButtons: Row[];
  readonly openingRows: Row[];
  readonly islandRows: Row[];
  readonly islandButtons: Row[];
  readonly layoutButtons: Row[];
  readonly handlers: Record<string, Handler>;
  /** Says what the next click does. */
  note = '';
  isOpen = false;
  generateMode: UnwrapState['activeGenerateUVMode'] = 'mapping';
  readonly #materials: EditedMaterials;
  readonly #gate: MaterialGate;
  readonly #options: PanelOptions;
  readonly #edited: EditedObjects;
  readonly #setPicking: (isOn: boolean) => void;
  #unwrappingMode: UnwrapState['activeUVUnwrappingMode'] = 'auto';
  #uvPadding = 0.4;
  #uvPackingMargin = 0.1;
  #loopFinding = false;
  #picking: Picking | undefined;
  /** The materials that show another picture while the layout is open. */
  #covered: MaterialRecord[] = [];

  constructor(
    materials: EditedMaterials,
    gate: MaterialGate,
    options: PanelOptions,
    edited: EditedObjects,
    setPicking: (isOn: boolean) => void,
  ) {
    this.#materials = materials;
    this.#gate = gate;
    this.#options = options;
    this.#edited = edited;
    this.#setPicking = setPicking;
    service().prepareData(materials.records, edited);
    if (isTutorialAtWork()) service().setActiveTransformation('move');
    service().setVisibleGizmos(options.gizmoMode);

    const controls = new UnwrapControls(gate);
    const generate = controls.createSwitch({
      parameter: 'uvGenerateMode',
      recordedLabel: 'UV Generate Mode',
      options: generateModes,
      current: () => this.generateMode,
      choose: (mode) => {
        this.generateMode = mode;
        this.stopUnwrapPreview();
      },
    });
    const unwrapping = controls.createSwitch({
      parameter: 'uvUnwrappingMode',
      recordedLabel: 'UV Unwrapping Mode',
      options: unwrappingModes,
      current: () => this.#unwrappingMode,
      choose: (mode) => {
        this.#unwrappingMode = mode;
        this.stopUnwrapPreview();
      },
      isShown: () => this.generateMode === 'unwrapping',
    });
    const gizmos = controls.createSwitch({
      parameter: 'showGizmos',
      options: gizmoModes,
      current: () => options.gizmoMode,
      choose: (mode) => {
        options.gizmoMode = mode;
        service().setVisibleGizmos(mode);
      },
      isShown: this.#isEditable,
    });
    const transformation = this.#createTransformationRow();
    const padding = controls.createSlider('uvPadding', PADDING, 'Margin between UV islands', {
      read: () => this.#uvPadding,
      write: (value) => {
        this.#uvPadding = value;
      },
      isShown: () => this.#isIn('auto'),
    });
    const packingMargin = controls.createSlider(
      'uvPackingMargin',
      PACKING_MARGIN,
      'Margin between UV Packing islands',
      {
        read: () => this.#uvPackingMargin,
        write: (value) => {
          this.#uvPackingMargin = value;
        },
        isShown: this.#isEditable,
      },
    );
    const loopFinding = controls.createToggle('loopFinding', 'Automatic Loop Finding', {
      read: () => this.#loopFinding,
      write: (isOn) => {
        this.#loopFinding = isOn;
        service().setLoopFinding(isOn, true);
      },
      isShown: () => this.#isIn('manual') && !service().isActive(),
    });
    const applyToAll = controls.createToggle('applyToAllMaterials', 'Apply to all materials', {
      read: () => options.applyToAllMaterials,
      write: (isOn) => {
        options.applyToAllMaterials = isOn;
        return service().isActive() ? this.startUnwrapPreview() : undefined;
      },
      isShown: () => this.generateMode !== 'mapping' && materials.records.length > 1,
    });
    const colorProfiles = controls.createToggle('colorProfiles', 'Color Profiles', {
      read: () => options.colorProfiles,
      write: (isOn) => {
        options.colorProfiles = isOn;
        service().updateProfileColors(isOn);
      },
      isShown: this.#isEditable,
    });
    const islandList = controls.createIslandList(this.#isEditable);
    const isOpen = () => service().isActive();
    const buttons = {
      createProfileFromUV: controls.createButton('mappingPreview', 'Preview', 'preview UV', () =>
        this.#previewMapping(),
      ),
      addSeams: controls.createButton('addSeams', 'Add/Edit Seams', 'add seams', () => this.#addSeams(), {
        action: 'Add Seams',
        isShown: () => this.#isIn('manual') && this.#picking !== 'seams',
      }),
      finalizeSeamsAdding: controls.createButton(
        'finalizeSeamsAdding',
        'Finalize Seams Adding',
        'finalize seams adding',
        () => {
          service().finalizeSeamsAdding();
          this.#setState(undefined);
        },
        { isShown: () => this.#picking === 'seams' },
      ),
      removeSeams: controls.createButton(
        'removeSeams',
        'Remove Seams',
        'remove all seams',
        () => {
          if (isOpen()) this.stopUnwrapPreview();
          service().removeSeams();
        },
        { isShown: () => this.#isIn('manual') },
      ),
      generateUV: controls.createButton('generateUV', 'Unwrap', 'generate UV', () => this.startUnwrapPreview(true), {
        isShown: () => this.#isIn('auto'),
      }),
      unwrapUV: controls.createButton('unwrap', 'Unwrap', 'unwrap object', () => this.startUnwrapPreview(true), {
        isShown: () => this.#isIn('manual'),
      }),
      editUV: controls.createButton('editUVPreview', 'Preview', 'preview UV', () => this.startUnwrapPreview(true), {
        isShown: () => this.generateMode === 'editUV',
      }),
      selectParts: controls.createButton(
        'selectParts',
        'Select parts to split',
        'select parts to split',
        () => {
          service().enableSelectionForSplit();
          this.#setState('parts');
          return false;
        },
        { isRecordedLater: true, isShown: () => this.#isEditable() && this.#picking !== 'parts' },
      ),
      splitSelectedParts: controls.createButton(
        'splitSelectedParts',
        'Split selected parts',
        'split selected parts',
        () => this.#split(),
        { isRecordedLater: true, isShown: () => this.#picking === 'parts' },
      ),
      autoRotate: controls.createButton(
        'autoRotate',
        'Auto Rotate',
        'select edge to rotate',
        () => {
          service().enableSelectionForRotate(() => this.#setState(undefined));
          this.#setState('rotation');
          return false;
        },
        { isRecordedLater: true, isShown: this.#isEditable },
      ),
      moveToTextureCenter: controls.createButton(
        'moveToTextureCenter',
        'Move To Texture Center',
        'move visible profiles to texture center',
        () => service().moveToTextureCenter(),
        { isShown: this.#isEditable },
      ),
      fitToTexture: controls.createButton(
        'fitToTexture',
        'Fit To Texture',
        'scale visible profiles to make it fit to texture',
        () => service().simplePacking(),
        { isShown: this.#isEditable },
      ),
      packUV: controls.createButton('packUV', 'Pack UV', 'pack UV', () => service().packUV(this.#uvPackingMargin), {
        isShown: this.#isEditable,
      }),
    };
    const plain = (name: string, commit: Handler) =>
      createRow({ kind: 'button', name, read: () => ({ isShown: isOpen() }), commit }, `uv/${name}`);
    const copyProfile = plain('copyProfile', () => this.copyProfile());
    const saveTextureImage = plain('saveTextureImage', () => this.saveTextureImage());
    this.modeRows = [generate];
    this.mappingRows = [buttons.createProfileFromUV];
    this.unwrappingRows = [unwrapping, padding, loopFinding];
    this.seamButtons = [buttons.addSeams, buttons.finalizeSeamsAdding, buttons.removeSeams];
    this.openingRows = [applyToAll, buttons.generateUV, buttons.unwrapUV, buttons.editUV];
    this.islandRows = [gizmos, transformation, islandList, colorProfiles, packingMargin];
    this.islandButtons = [
      buttons.packUV,
      buttons.fitToTexture,
      buttons.moveToTextureCenter,
      buttons.autoRotate,
      buttons.selectParts,
      buttons.splitSelectedParts,
    ];
    this.layoutButtons = [copyProfile, saveTextureImage];
    this.handlers = {
      ...Object.fromEntries(Object.entries(buttons).map(([name, { commit }]) => [name, commit])),
      changeUVGenerateMode: generate.commit,
      changeUVUnwrappingMode: unwrapping.commit,
      changeVisibleGizmos: gizmos.commit,
      activeTransformationChanged: transformation.commit,
      colorProfilesChanged: colorProfiles.commit,
      applyToAllMaterialsChanged: applyToAll.commit,
      uvPaddingFinalized: padding.commit,
      uvPackingMarginFinalized: packingMargin.commit,
      loopFindingChanged: loopFinding.commit,
      visibleProfilesChanged: islandList.commit,
      copyProfile: copyProfile.commit,
      saveTextureImage: saveTextureImage.commit,
    };
  }

  get rows(): Row[] {
    return [
      this.modeRows,
      this.mappingRows,
      this.unwrappingRows,
      this.seamButtons,
      this.openingRows,
      this.islandRows,
      this.islandButtons,
      this.layoutButtons,
    ].flat();
  }

  /** Opens the layout, or builds an open one anew; answers whether it is open. */
  async startUnwrapPreview(isForced = false): Promise<boolean> {
    const { records, record } = this.#materials;
    const targets = this.#options.applyToAllMaterials ? records : [record];
    const isWanted = isForced || service().isActive();
    this.stopUnwrapPreview();
    if (!isWanted) return false;
    for (const mesh of this.#edited.objects) this.#edited.editFaceUVs(mesh);
    if (this.#isIn('auto')) await generateAtlasUVs(this.#edited, targets, this.#uvPadding);
    const texture = this.#findShownTexture();
    const isOpen = await service().activate(targets, {
      onEdit: () => this.#gate.finish(),
      texture,
      currentUVs: !this.#isIn('manual'),
      previewOnly: false,
      colorProfiles: this.#options.colorProfiles,
    });
    if (isOpen) {
      // The layout is the materials' own now: the next projection keeps it for later.
      for (const target of targets) target.projectionId = UNWRAPPED;
      this.#cover(targets, texture);
    }
    this.#setState(undefined);
    return isOpen;
  }

  stopUnwrapPreview(): void {
    this.#uncover();
    service().deactivate();
    this.#setState(undefined);
  }

  /** Seams show on the model while the next unwrapping will use them. */
  refreshSeamsPreview(): void {
    const isShown = this.#options.materialSettingOption === 'uv' && this.#isIn('manual') && !service().isActive();
    if (isShown) service().showSeamsPreviev();
    else service().hideSeamsPreviev();
  }

  refresh(): void {
    this.isOpen = service().isActive();
    const notes = {
      seams: 'material/uv/pickSeams',
      parts: 'material/uv/pickParts',
      rotation: 'material/uv/pickEdge',
    } as const;
    this.note = this.#picking ? text(notes[this.#picking]) : '';
    this.refreshSeamsPreview();
  }

  async copyProfile(): Promise<void> {
    if (!isRefusedInTutorials('Copy Profile')) await copyOutlinesIntoScene(service().getPreviewObjects());
  }

  async saveTextureImage(): Promise<void> {
    if (!isRefusedInTutorials('Copy Profile')) await openSaveTextureImageDialog();
  }

  capture(): UnwrapState {
    return {
      activeGenerateUVMode: this.generateMode,
      activeUVUnwrappingMode: this.#unwrappingMode,
      uvPadding: this.#uvPadding,
      uvPackingMargin: this.#uvPackingMargin,
      loopFinding: this.#loopFinding,
      activeTransformation: service().getActiveTransformation(),
      isActive: service().isActive(),
      data: service().getUndoRedoData(),
    };
  }

  async restore(state: UnwrapState): Promise<void> {
    this.generateMode = state.activeGenerateUVMode;
    this.#unwrappingMode = state.activeUVUnwrappingMode;
    this.#uvPadding = state.uvPadding;
    this.#uvPackingMargin = state.uvPackingMargin;
    this.#loopFinding = state.loopFinding;
    this.#uncover();
    const texture = this.#findShownTexture();
    await service().applyUndoRedoData(state.data, {
      onEdit: () => this.#gate.finish(),
      texture,
      colorProfiles: this.#options.colorProfiles,
    });
    service().setActiveTransformation(state.activeTransformation);
    service().setVisibleGizmos(this.#options.gizmoMode);
    if (service().isActive())
      this.#cover(this.#options.applyToAllMaterials ? this.#materials.records : [this.#materials.record], texture);
    this.#setState(undefined);
  }

  #isIn = (mode: UnwrapState['activeUVUnwrappingMode']): boolean =>
    this.generateMode === 'unwrapping' && this.#unwrappingMode === mode;

  #isEditable = (): boolean => service().isActive() && this.generateMode !== 'mapping';

  /** Looks are copied from the scene only while clicks have no other use. */
  #setState(picking: Picking | undefined): void {
    this.#picking = picking;
    this.#setPicking(picking === undefined && !service().isActive());
  }

  #findShownTexture(): CatalogueEntry {
    const entry = this.#materials.entryOf('texture');
    const [first] = entriesOf('texture').filter(isFirstPattern);
    return entry.categoryId === 0 ? (first ?? categoriesOf('texture')[1].elements[0]) : entry;
  }

  /** Puts the picture of the layout on the materials without making it their own. */
  #cover(records: readonly MaterialRecord[], texture: CatalogueEntry): void {
    for (const record of records) {
      if (!TYPES.lit.some((type) => type === record.typeId) || entriesOf('texture')[record.textureId] === texture)
        continue;
      this.#materials.forEachSlot(
        (mesh, slot) => Services.materialService.applyTextureMap(mesh, slot, texture.id),
        record,
      );
      this.#covered.push(record);
    }
  }

  #uncover(): void {
    for (const record of this.#covered.splice(0)) {
      const { id } = entriesOf('texture')[record.textureId];
      this.#materials.forEachSlot((mesh, slot) => Services.materialService.applyTextureMap(mesh, slot, id), record);
    }
  }

  async #previewMapping(): Promise<boolean> {
    const { record } = this.#materials;
    const texture = this.#findShownTexture();
    this.stopUnwrapPreview();
    for (const mesh of this.#edited.objects) this.#edited.editFaceUVs(mesh);
    const isOpen = await service().activate([record], {
      onEdit: () => this.#gate.finish(),
      texture,
      currentUVs: true,
      previewOnly: true,
      colorProfiles: false,
    });
    if (isOpen) this.#cover([record], texture);
    this.#setState(undefined);
    return isOpen;
  }

  #addSeams(): false {
    if (service().isActive()) this.stopUnwrapPreview();
    service().showSeamsPreviev();
    service().enableSelectionForSeams();
    service().setLoopFinding(this.#loopFinding, false);
    this.#setState('seams');
    return false;
  }

  /** The stroke is made by the layout, when an island was split. */
  async #split(): Promise<false> {
    const { notificationsManager } = Services;
    const isSplit = await longWork({
      text: 'material/uv/splitting',
      cancellable: false,
      run: () => service().splitSelectedRegions(),
    });
    if (isSplit) notificationsManager.success(text('material/uv/split'));
    else notificationsManager.info(text('material/uv/nothingToSplit'));
    this.#setState(undefined);
    return false;
  }

  #createTransformationRow(): Row {
    const row = createChoice(this.#gate, {
      parameter: 'transformation',
      textsName: 'uv/transformation',
      comparedBy: 'value',
      options: () => transformationOptions,
      current: () => transformationOptions.find(({ value }) => value === service().getActiveTransformation()),
      choose: ({ value }) => service().setActiveTransformation(value),
    });
    const isShown = () => this.#isEditable() && this.#options.gizmoMode === 'profile';
    return { ...row, read: () => ({ ...row.read(), isShown: isShown() }) };
  }
}

/** The projection of materials whose faces were laid out one by one. */
export const UNWRAPPED = 4;
