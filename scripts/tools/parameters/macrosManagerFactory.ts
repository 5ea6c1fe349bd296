import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { NamedDataItem, NamedDataItemsCollection } from '../../storage/defaultStorageService';
import type { DataItemToken } from '../../storage/storedContent';
import type { LongOperationState } from '../../ui/dialogs/longOperationState';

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
  unpackMacro(item: NamedDataItem): ToolMacro;
}

interface MacrosSettings {
  loadingMessageId: string;
  /** Loading is refused while a tutorial is being recorded. */
  blockLoadInTutorials?: boolean;
}

interface MacroOption {
  value: string;
  label: string;
  selected?: boolean;
}

/** What the chosen option tells, and the control that it was chosen in. */
type MacroChoice = Partial<MacroOption> & { target?: { dataset?: { macro?: string } } | null };

/** The members that a panel gets. */
export interface MacrosModel<ToolMacro extends Macro = Macro> {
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
}

/** Lets tool panels keep their settings under names. */
interface MacrosManagerFactory {
  /** Resolves with the model once its list is there, and with nothing when the list could not be read. */
  integrateMacrosManagerIntoUI<Model extends object, ToolMacro extends Macro>(
    options: MacrosOptions,
    model: Model,
    codec: MacroCodec<ToolMacro>,
    settings: MacrosSettings,
  ): Promise<(Model & MacrosModel<ToolMacro>) | undefined>;
}

declare module '../../core/services' {
  interface ServiceMap {
    macrosManagerFactory: MacrosManagerFactory;
  }
}

const notifications = () => Services.notificationsManager;
const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error ?? ''));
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
  readonly #settings: MacrosSettings;

  constructor(options: MacrosOptions, model: object, codec: MacroCodec<ToolMacro>, settings: MacrosSettings) {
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
      progress?.markAsCanceled(messageOf(error));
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

  async #reload(selected = NONE): Promise<void> {
    const items = (await this.#collection.getItems()).filter(({ storage }) => storage !== 'local');
    const options = items.map((item) => optionOf(item, item.token.toString() === selected));
    this.#model.loadedMacros = [this.#none(selected === NONE), ...options];
    this.#model.selectedMacro = selected;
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
    if (this.#isLoadingRefused()) return;
    const isReset = target?.dataset?.macro !== undefined;
    if (isReset) this.#model.selectedMacro = NONE;
    const chosen = isReset ? NONE : value;
    this.#model.canDeleteMacro = chosen !== NONE;
    if (chosen === NONE) {
      this.#model.macro = this.#codec.makeEmptyMacro(this.#model.loadedMacros.length);
      return;
    }
    try {
      this.#model.macro = this.#codec.unpackMacro(await this.#collection.getItemByToken(this.#tokenOf(chosen)));
    } catch (error) {
      notifications().error(text('messages/macros/loadError', { message: messageOf(error) }));
    }
  }

  async #save(): Promise<void> {
    const model = this.#model;
    const isNew = model.selectedMacro === NONE;
    try {
      const name = isNew ? await this.#addNew() : await this.#update();
      model._isNew = false;
      model.canDeleteMacro = true;
      notifications().success(text(isNew ? 'messages/macros/savedNew' : 'messages/macros/saved', { name }));
    } catch (error) {
      globalThis.reportAppError(error);
      const key = isNew ? 'messages/macros/failedToSaveNew' : 'messages/macros/failedToSave';
      notifications().error(text(key, { name: model.macro.name, message: messageOf(error) }));
    }
  }

  async #addNew(): Promise<string> {
    const { macro } = this.#model;
    this.#model.macroOption = NONE;
    macro.name ||= suggestName();
    const item = await this.#collection.addNewItem(this.#codec.packMacro(macro), macro.name, 'cloud');
    macro.name = String(item.content['name'] ?? item.name);
    macro.token = item.token;
    await this.#reload(item.token.toString());
    return macro.name;
  }

  async #update(): Promise<string> {
    const { macro, selectedMacro } = this.#model;
    const token = this.#tokenOf(selectedMacro);
    const item = await this.#collection.updateItemByToken(token, this.#codec.packMacro(macro), macro.name);
    macro.name = item.name;
    macro.token = item.token;
    await this.#reload(selectedMacro);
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
      const errorMessage = messageOf(error) || text('messages/unknownError');
      notifications().error(text('messages/macros/failedToDeleteMacro', { errorMessage }));
    }
  }
}

Services.addFactory('macrosManagerFactory', () => ({
  async integrateMacrosManagerIntoUI<Model extends object, ToolMacro extends Macro>(
    options: MacrosOptions,
    model: Model,
    codec: MacroCodec<ToolMacro>,
    settings: MacrosSettings,
  ) {
    const manager = new MacrosManager(options, model, codec, settings);
    return (await manager.build()) ? (model as Model & MacrosModel<ToolMacro>) : undefined;
  },
}));
