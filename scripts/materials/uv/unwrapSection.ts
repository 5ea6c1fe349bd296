/*
 * Runs the unwrapping part of the UV page: it opens a layout of flattened faces, lets clicks pick
 * seams, parts or an edge, and closes the layout again. The layout lives in one shared service, so
 * the methods ask that service whether it is open. Opening first closes what is there, then
 * prepares the coordinates, activates the service and last puts the layout's picture on the
 * materials; closing gives them their own pictures back. Each change of what a click does goes
 * through one private setter, which also switches the copying of looks. A stroke holds the
 * settings together with the service's data, and restoring puts back both.
 */
import type { CatalogueEntry } from '../../../kernel/materials/imageMaps';
import type { IslandTransformation } from '../../../kernel/uv/islandDeforming';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import { longWork } from '../../tools/longWork';
import { isTutorialAtWork } from '../../tools/tutorialGate';
import { openSaveTextureImageDialog } from '../../ui/dialogs/textureImageDialog';
import { TYPES } from '../material/attributes';
import type { EditedMaterials } from '../material/editedMaterials';
import { categoriesOf, entriesOf } from '../material/mapKinds';
import { isRefusedInTutorials, type MaterialGate } from '../material/materialGate';
import type { MaterialRecord } from '../material/materialRecords';
import type { PanelOptions } from '../material/panelOptions';
import type { Handler, Row } from '../material/panelRows';
import { generateAtlasUVs } from './atlasGeneration';
import { copyOutlinesIntoScene } from './outlineCopies';
import type { EditedObjects } from './unwrapping/editedObjects';
import { createUnwrapRows } from './unwrapRows';
import type { UvUnwrappingUndoData } from './uvUnwrappingService';

/** Of texture category 1: what shows while the material has no picture of its own. */
const isFirstPattern = ({ categoryId, elementId }: CatalogueEntry) => categoryId === 1 && elementId === 0;

/** What a click does, besides turning the view. */
type Picking = 'seams' | 'parts' | 'rotation';

/**
 * A field added here must also be listed in restore, where `satisfies UnwrapSettings` refuses to
 * compile without it.
 */
interface UnwrapSettings {
  generateMode: 'mapping' | 'unwrapping' | 'editUV';
  unwrappingMode: 'auto' | 'manual';
  uvPadding: number;
  uvPackingMargin: number;
  /** As the panel shows it; the layout forgets it whenever it closes. */
  loopFinding: boolean;
}

/** What a stroke keeps of the section; the rest lies in the panel's options. */
export interface UnwrapState extends Omit<UnwrapSettings, 'generateMode' | 'unwrappingMode'> {
  activeGenerateUVMode: UnwrapSettings['generateMode'];
  activeUVUnwrappingMode: UnwrapSettings['unwrappingMode'];
  activeTransformation: IslandTransformation;
  isActive: boolean;
  data: UvUnwrappingUndoData;
}

/**
 * Looked up at each call, so loading this module does not touch Services.
 */
const service = () => Services.uvUnwrappingService;

/** The part of the UV page that lays faces flat and edits the layout. */
export class UnwrapSection {
  readonly places: Record<string, readonly Row[]>;
  readonly handlers: Record<string, Handler>;
  /**
   * The object itself is never replaced: restore assigns into it, so whoever holds a reference
   * goes on seeing the current values.
   */
  readonly settings: UnwrapSettings = {
    generateMode: 'mapping',
    unwrappingMode: 'auto',
    uvPadding: 0.4,
    uvPackingMargin: 0.1,
    loopFinding: false,
  };
  /** Says what the next click does. */
  note = '';
  /**
   * A copy taken by refresh, for display. Between two refreshes it can lag behind, so decisions in
   * this class ask the service instead.
   */
  isOpen = false;
  readonly #materials: EditedMaterials;
  readonly #gate: MaterialGate;
  readonly #options: PanelOptions;
  readonly #edited: EditedObjects;
  readonly #setPicking: (isOn: boolean) => void;
  /**
   * Written only by #setState, so that the owner of #setPicking hears of each change.
   */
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
    // Comes last because the rows are handed this section itself, whose private fields must be set
    // by then.
    const { places, handlers } = createUnwrapRows(this, gate, options);
    this.places = places;
    this.handlers = handlers;
  }

  get picking(): Picking | undefined {
    return this.#picking;
  }

  hasSeveralMaterials = (): boolean => this.#materials.records.length > 1;

  /**
   * The unwrapping mode keeps its value while another generate mode is chosen: with 'mapping' and
   * 'manual' stored, isIn('manual') is false.
   */
  isIn = (mode: UnwrapSettings['unwrappingMode']): boolean =>
    this.settings.generateMode === 'unwrapping' && this.settings.unwrappingMode === mode;

  /**
   * An active service is not enough, since previewMapping also activates it, just to show a
   * mapping.
   */
  isEditable = (): boolean => service().isActive() && this.settings.generateMode !== 'mapping';

  /** Opens the layout, or builds an open one anew; answers whether it is open. */
  async startUnwrapPreview(isForced = false): Promise<boolean> {
    const { records, record } = this.#materials;
    const targets = this.#options.applyToAllMaterials ? records : [record];
    // Must be read before stopUnwrapPreview deactivates the service; afterwards an open layout
    // would look closed, and an unforced call would never build it anew.
    const isWanted = isForced || service().isActive();
    service().finalizeSeamsAdding();
    this.stopUnwrapPreview();
    if (!isWanted) return false;
    // The returned arrays are not used here; the call asks for the live coordinates of each mesh
    // before the atlas or the layout works on them.
    for (const mesh of this.#edited.objects) this.#edited.editFaceUVs(mesh);
    // Awaited because the layout then starts from these coordinates. In 'auto' the atlas runs and
    // currentUVs is true; in 'manual' there is no atlas and currentUVs is false, so the seams
    // decide; in 'editUV' there is no atlas and the present coordinates are shown.
    if (this.isIn('auto')) await generateAtlasUVs(this.#edited, targets, this.settings.uvPadding);
    const texture = this.#findShownTexture();
    const isOpen = await service().activate(targets, {
      onEdit: () => this.#gate.finish(),
      texture,
      currentUVs: !this.isIn('manual'),
      previewOnly: false,
      colorProfiles: this.#options.colorProfiles,
    });
    // If the service did not open, the materials keep both their projection and their pictures.
    if (isOpen) {
      // The layout is the materials' own now: the next projection keeps it for later.
      for (const target of targets) target.projectionId = UNWRAPPED;
      this.#cover(targets, texture);
    }
    this.#setState(undefined);
    return isOpen;
  }

  /**
   * The state is set last because #setState asks the service whether it is active: before
   * deactivate, copying looks from the scene would stay switched off.
   */
  stopUnwrapPreview(): void {
    this.#uncover();
    service().deactivate();
    this.#setState(undefined);
  }

  /** Seams show on the model while the next unwrapping will use them. */
  refreshSeamsPreview(): void {
    const isShown = this.#options.materialSettingOption === 'uv' && this.isIn('manual') && !service().isActive();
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

  /**
   * The two modes are stored under other names, the remaining settings are spread. A new setting
   * therefore enters the stroke by itself, but comes back only once restore names it.
   */
  capture(): UnwrapState {
    const { generateMode, unwrappingMode, ...settings } = this.settings;
    return {
      ...settings,
      activeGenerateUVMode: generateMode,
      activeUVUnwrappingMode: unwrappingMode,
      activeTransformation: service().getActiveTransformation(),
      isActive: service().isActive(),
      data: service().getUndoRedoData(),
    };
  }

  async restore(state: UnwrapState): Promise<void> {
    const { uvPadding, uvPackingMargin, loopFinding } = state;
    Object.assign(this.settings, {
      generateMode: state.activeGenerateUVMode,
      unwrappingMode: state.activeUVUnwrappingMode,
      uvPadding,
      uvPackingMargin,
      loopFinding,
    } satisfies UnwrapSettings);
    // Takes off the pictures of the layout that is being left, before the data of the stroke
    // decides whether another one is open.
    this.#uncover();
    const texture = this.#findShownTexture();
    await service().applyUndoRedoData(state.data, {
      onEdit: () => this.#gate.finish(),
      texture,
      colorProfiles: this.#options.colorProfiles,
    });
    service().setActiveTransformation(state.activeTransformation);
    service().setVisibleGizmos(this.#options.gizmoMode);
    // Asked only after the data is in, since applying it can open or close the layout.
    if (service().isActive())
      this.#cover(this.#options.applyToAllMaterials ? this.#materials.records : [this.#materials.record], texture);
    // Only the picking of seams is resumed; picking parts or an edge ends with an undo or redo.
    this.#setState(state.data.recordedSeams ? 'seams' : undefined);
  }

  /** Looks are copied from the scene only while clicks have no other use. */
  #setState(picking: Picking | undefined): void {
    this.#picking = picking;
    // With the layout closed and nothing to pick this passes true. With 'seams' it passes false,
    // and so it does with nothing to pick over an open layout, which is why activating or
    // deactivating must come before this call.
    this.#setPicking(picking === undefined && !service().isActive());
  }

  #findShownTexture(): CatalogueEntry {
    const entry = this.#materials.entryOf('texture');
    const [first] = entriesOf('texture').filter(isFirstPattern);
    // Category 0 stands for no picture of its own. The layout then shows element 0 of category 1
    // or, if the list has no such entry, the first element of the category at index 1.
    return entry.categoryId === 0 ? (first ?? categoriesOf('texture')[1].elements[0]) : entry;
  }

  /** Puts the picture of the layout on the materials without making it their own. */
  #cover(records: readonly MaterialRecord[], texture: CatalogueEntry): void {
    for (const record of records) {
      // Skips materials of a type that is not lit and those that already show this picture.
      // Entries are compared by identity, so an equal copy of an entry would count as another
      // picture.
      if (!TYPES.lit.some((type) => type === record.typeId) || entriesOf('texture')[record.textureId] === texture)
        continue;
      // Only the slots change; record.textureId stays as it is, and #uncover relies on that to
      // find the way back.
      this.#materials.forEachSlot(
        (mesh, slot) => Services.materialService.applyTextureMap(mesh, slot, texture.id),
        record,
      );
      this.#covered.push(record);
    }
  }

  #uncover(): void {
    // splice(0) empties the list while handing over its content, so a second call does nothing.
    // The id is read from the record now, so a picture chosen in the meantime is the one that
    // appears.
    for (const record of this.#covered.splice(0)) {
      const { id } = entriesOf('texture')[record.textureId];
      this.#materials.forEachSlot((mesh, slot) => Services.materialService.applyTextureMap(mesh, slot, id), record);
    }
  }

  /**
   * Shows the current material alone, whatever applyToAllMaterials says, and leaves projectionId
   * untouched, because the layout is only a view of the mapping here.
   */
  async previewMapping(): Promise<boolean> {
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

  /**
   * An open layout is closed first, which also clears the picking, so 'seams' has to be set at the
   * end. The strokes come from the clicks, through the callback to the gate.
   */
  addSeams(): false {
    if (service().isActive()) this.stopUnwrapPreview();
    service().showSeamsPreviev();
    service().enableSelectionForSeams(() => this.#gate.finish());
    service().setLoopFinding(this.settings.loopFinding, false);
    this.#setState('seams');
    return false;
  }

  /** Each click was a stroke. */
  finalizeSeams(): false {
    service().finalizeSeamsAdding();
    this.#setState(undefined);
    return false;
  }

  /**
   * With the layout closed the present picking goes on; only closing an open layout ends it.
   */
  removeSeams(): void {
    if (service().isActive()) this.stopUnwrapPreview();
    service().removeSeams();
  }

  pickParts(): false {
    service().enableSelectionForSplit();
    this.#setState('parts');
    return false;
  }

  /**
   * The callback ends the picking from the service's side, so no button is needed to leave it,
   * unlike with parts, which wait for splitParts.
   */
  pickRotation(): false {
    service().enableSelectionForRotate(() => this.#setState(undefined));
    this.#setState('rotation');
    return false;
  }

  /** The stroke is made by the layout, when an island was split. */
  async splitParts(): Promise<false> {
    const { notificationsManager } = Services;
    // The answer tells whether an island was split. It only chooses the message; the picking of
    // parts ends either way.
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
}

/** The projection of materials whose faces were laid out one by one. */
export const UNWRAPPED = 4;
