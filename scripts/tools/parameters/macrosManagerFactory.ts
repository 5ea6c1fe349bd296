import { Services } from '../../core/services';
import { reasonOf, text } from '../../core/texts';
import type { NamedDataItem, NamedDataItemsCollection } from '../../storage/defaultStorageService';
import type { DataItemToken } from '../../storage/storedContent';
import type { LongOperationState } from '../../ui/dialogs/longOperationState';
import { chooseMacroFile, downloadMacroFile, uploadMacroFile } from './macroFiles';

const NONE = 'new';

/** The tool's settings as a macro holds them. */
export interface Macro {
  name: string;
  token?: DataItemToken;
}

/** Whose macros they are. */
interface MacrosOptions {
  dataScope: string;
  itemType?: string;
}

/** What a macro contains is the tool's business. */
export interface MacroCodec<ToolMacro extends Macro = Macro> {
  makeEmptyMacro(count: number): ToolMacro;
  packMacro(macro: ToolMacro): Record<string, unknown>;
  /** Throws when the content can't be used; it may come from a file. */
  unpackMacro(item: Pick<NamedDataItem, 'name' | 'content'>): ToolMacro;
}

interface MacrosSettings<ToolMacro extends Macro> {
  loadingMessageId: string;
  /** Loading is refused while a tutorial is being recorded. */
  blockLoadInTutorials?: boolean;
  /** Macros also go to files and come from them, marked with this name. */
  fileTool?: string;
  /** The panel shows another macro now: a chosen one, one from a file, or an empty one. */
  macroShown?(macro: ToolMacro): void;
}

interface MacroOption {
  value: string;
  label: string;
  selected?: boolean;
}

/** What the chosen option tells, and the control that it was chosen in. */
type MacroChoice = Partial<MacroOption> & { target?: { dataset?: { macro?: string } } | null };

interface MacroFileActions {
  downloadMacro(): Promise<void>;
  uploadMacro(event: { target: Element }): void;
  macroFileChosen(event: { target: HTMLInputElement }): Promise<void>;
}

/** The members that a panel gets. `<tool-macros panel="savedMacros" label="…">` shows them. */
export interface MacrosModel<ToolMacro extends Macro = Macro> extends Partial<MacroFileActions> {
  /** The panel's model itself. */
  savedMacros: object;
  loadedMacros: MacroOption[];
  selectedMacro: string;
  macro: ToolMacro;
  canDeleteMacro: boolean;
  macroName: string;
  macroOption?: string;
  _isNew?: boolean;
  selectMacro(choice: MacroChoice): Promise<void>;
  saveMacro(): Promise<void>;
  clearMacro(): void;
  deleteSelectedMacro(): Promise<void>;
  /** For a macro that the panel has put in the place of a saved one. */
  markMacroAsUnsaved(): void;
}

/** Lets tool panels keep their settings under names. */
interface MacrosManagerFactory {
  /** Resolves with the model once its list is there, and with nothing when the list could not be read. */
  integrateMacrosManagerIntoUI<Model extends object, ToolMacro extends Macro>(
    options: MacrosOptions,
    model: Model,
    codec: MacroCodec<ToolMacro>,
    settings: MacrosSettings<ToolMacro>,
  ): Promise<(Model & MacrosModel<ToolMacro>) | undefined>;
}

declare module '../../core/services' {
  interface ServiceMap {
    macrosManagerFactory: MacrosManagerFactory;
  }
}

const notifications = () => Services.notificationsManager;
const suggestName = (): string => `Macro ${Date.now()}`;

const optionOf = (item: NamedDataItem, selected: boolean): MacroOption => ({
  value: item.token.toString(),
  label: String(item.content['name'] ?? item.name),
  selected,
});

/** Macros were once kept in this browser alone; they move to the user's account. */
async function moveToCloud(items: readonly NamedDataItem[], collection: NamedDataItemsCollection) {
  const options: MacroOption[] = [];
  await Promise.all(
    items.map(async (item) => {
      const moved = await collection.addNewItem(item.content, item.name, 'cloud');
      options.push(optionOf(moved, false));
      await collection.deleteItemByToken(item.token);
    }),
  );
  return options;
}

/** The macros of one panel. */
class MacrosManager<ToolMacro extends Macro> {
  readonly #collection: NamedDataItemsCollection;
  readonly #model: MacrosModel<ToolMacro>;
  readonly #codec: MacroCodec<ToolMacro>;
  readonly #settings: MacrosSettings<ToolMacro>;

  constructor(
    options: MacrosOptions,
    model: object,
    codec: MacroCodec<ToolMacro>,
    settings: MacrosSettings<ToolMacro>,
  ) {
    options.itemType ??= 'macro';
    const storage = Services.defaultStorageService;
    this.#collection = storage.getNamedDataItemsCollectionForToolOrComponent(options.dataScope, options.itemType);
    this.#codec = codec;
    this.#settings = settings;
    const members: MacrosModel<ToolMacro> = {
      ...this.#emptyChoice(),
      macro: codec.makeEmptyMacro(1),
      selectMacro: (choice) => this.#select(choice),
      saveMacro: () => this.#save(),
      clearMacro: () => void Object.assign(this.#model, this.#emptyChoice(), { macro: codec.makeEmptyMacro(1) }),
      deleteSelectedMacro: () => this.#delete(),
      markMacroAsUnsaved: () => this.#markChosen(NONE),
      ...(settings.fileTool ? this.#makeFileActions(settings.fileTool) : {}),
      savedMacros: model,
    };
    this.#model = Object.assign(model, members);
  }

  async build(): Promise<boolean> {
    const collection = this.#collection;
    const progress = collection.isItemsLoaded() ? undefined : this.#openProgress();
    try {
      const items = await collection.getItems(progress);
      const isLocal = ({ storage }: NamedDataItem) => storage === 'local';
      const stored = items.filter((item) => !isLocal(item)).map((item) => optionOf(item, false));
      const moved = await moveToCloud(items.filter(isLocal), collection);
      this.#model.loadedMacros = [this.#none(true), ...stored, ...moved];
      this.#model.macro = this.#codec.makeEmptyMacro(this.#model.loadedMacros.length);
      progress?.markAsCompleted();
      return true;
    } catch (error) {
      globalThis.reportAppError(error);
      progress?.markAsCanceled(reasonOf(error));
      return false;
    }
  }

  #openProgress(): LongOperationState {
    const message = text(this.#settings.loadingMessageId);
    return Services.blockingService.blockForLongOperation(message) as LongOperationState;
  }

  #none = (selected: boolean): MacroOption => ({ value: NONE, label: text('macros/none'), selected });

  #emptyChoice = () => ({
    loadedMacros: [this.#none(true)],
    selectedMacro: NONE,
    canDeleteMacro: false,
    macroName: suggestName(),
  });

  #makeFileActions = (tool: string): MacroFileActions => ({
    downloadMacro: () => {
      const { macro } = this.#model;
      return downloadMacroFile({ ...this.#codec.packMacro(macro), name: macro.name }, tool);
    },
    uploadMacro: ({ target }) =>
      chooseMacroFile(target.closest('tool-macros')?.querySelector<HTMLElement>('input[type="file"]')),
    macroFileChosen: ({ target }) =>
      uploadMacroFile(target, tool, (content) => {
        const macro = this.#codec.unpackMacro({ name: '', content });
        this.#markChosen(NONE);
        this.#show(macro);
        return macro.name;
      }),
  });

  #markChosen(value: string): void {
    const loadedMacros = this.#model.loadedMacros.map((option) => ({ ...option, selected: option.value === value }));
    Object.assign(this.#model, { loadedMacros, selectedMacro: value, canDeleteMacro: value !== NONE });
  }

  #show(macro: ToolMacro): void {
    this.#model.macro = macro;
    this.#settings.macroShown?.(macro);
  }

  async #reload(selected = NONE): Promise<void> {
    const items = (await this.#collection.getItems()).filter(({ storage }) => storage !== 'local');
    const options = items.map((item) => optionOf(item, item.token.toString() === selected));
    this.#model.loadedMacros = [this.#none(selected === NONE), ...options];
    this.#model.selectedMacro = selected;
  }

  /** Whoever has chosen another macro meanwhile goes on with that: the next Save or Delete would take this one. */
  #listSaved(macro: ToolMacro, token: DataItemToken): Promise<void> {
    macro.token = token;
    return this.#reload(this.#model.macro === macro ? token.toString() : this.#model.selectedMacro);
  }

  #tokenOf = (value: string): DataItemToken => Services.defaultStorageService.resolveDataLinkAsToken(value);

  #isLoadingRefused(): boolean {
    const isPlaying = Services.tutorialModeService.isTutorialMode();
    const isRecording = Services.tutorialRecordService.getTutorialRecordingStatus();
    if (isPlaying) {
      const action = text('macros/load');
      notifications().warning(text('messages/tutorials/actionBlockedByTutorial', { action }));
    } else if (isRecording && this.#settings.blockLoadInTutorials) {
      notifications().warning(text('messages/tutorials/functionalityBlockedByTutorial'));
    } else {
      return false;
    }
    return true;
  }

  async #select({ value = NONE, target }: MacroChoice): Promise<void> {
    const chosen = target?.dataset?.macro === undefined ? value : NONE;
    const macro = this.#isLoadingRefused() ? undefined : await this.#load(chosen);
    // One that can't be loaded must not stay chosen: Save would overwrite it with the one that is shown.
    this.#markChosen(macro ? chosen : NONE);
    if (macro) this.#show(macro);
  }

  async #load(value: string): Promise<ToolMacro | undefined> {
    if (value === NONE) return this.#codec.makeEmptyMacro(this.#model.loadedMacros.length);
    // Save would give this macro the values that still show.
    const progress = this.#openProgress();
    try {
      // Another window may have changed it since the list was loaded: Save would put the old values back.
      return this.#codec.unpackMacro(await this.#collection.reloadItemByToken(this.#tokenOf(value)));
    } catch (error) {
      notifications().error(text('messages/macros/loadError', { message: reasonOf(error) }));
      return undefined;
    } finally {
      progress.markAsCompleted();
    }
  }

  async #save(): Promise<void> {
    const model = this.#model;
    const isNew = model.selectedMacro === NONE;
    try {
      const name = isNew ? await this.#addNew() : await this.#update();
      model._isNew = false;
      model.canDeleteMacro = model.selectedMacro !== NONE;
      notifications().success(text(isNew ? 'messages/macros/savedNew' : 'messages/macros/saved', { name }));
    } catch (error) {
      globalThis.reportAppError(error);
      const key = isNew ? 'messages/macros/failedToSaveNew' : 'messages/macros/failedToSave';
      notifications().error(text(key, { name: model.macro.name, message: reasonOf(error) }));
    }
  }

  async #addNew(): Promise<string> {
    const { macro } = this.#model;
    this.#model.macroOption = NONE;
    macro.name = macro.name.trim() || suggestName();
    const item = await this.#collection.addNewItem(this.#codec.packMacro(macro), macro.name, 'cloud');
    macro.name = String(item.content['name'] ?? item.name);
    await this.#listSaved(macro, item.token);
    return macro.name;
  }

  async #update(): Promise<string> {
    const { macro, selectedMacro, loadedMacros } = this.#model;
    const token = this.#tokenOf(selectedMacro);
    macro.name =
      macro.name.trim() || (loadedMacros.find(({ value }) => value === selectedMacro)?.label ?? suggestName());
    const item = await this.#collection.updateItemByToken(token, this.#codec.packMacro(macro), macro.name);
    macro.name = item.name;
    await this.#listSaved(macro, item.token);
    return item.name;
  }

  async #delete(): Promise<void> {
    const { selectedMacro, macro } = this.#model;
    if (selectedMacro === NONE) {
      notifications().warning(text('messages/macros/noMacroSelectedForDeletion'));
      return;
    }
    const macroName = macro.name;
    try {
      const message = text('messages/macros/confirmMacroDeletion', { macroName });
      if (!(await Services.dialogsHelper.confirmAction({ message }))) return;
      await this.#collection.deleteItemByToken(this.#tokenOf(selectedMacro));
      await this.#reload();
      await this.#select({ value: NONE });
      notifications().info(text('messages/macros/macroDeleted', { macroName }));
    } catch (error) {
      globalThis.reportAppError(error);
      const errorMessage = reasonOf(error) || text('messages/unknownError');
      notifications().error(text('messages/macros/failedToDeleteMacro', { errorMessage }));
    }
  }
}

Services.addFactory('macrosManagerFactory', () => ({
  async integrateMacrosManagerIntoUI<Model extends object, ToolMacro extends Macro>(
    options: MacrosOptions,
    model: Model,
    codec: MacroCodec<ToolMacro>,
    settings: MacrosSettings<ToolMacro>,
  ) {
    const manager = new MacrosManager(options, model, codec, settings);
    return (await manager.build()) ? (model as Model & MacrosModel<ToolMacro>) : undefined;
  },
}));
