import { Services } from '../core/services';
import { text } from '../core/texts';
import { decodeDataUrl } from '../storage/fileContent';
import { KnownStorageIdentifiers } from '../storage/storedContent';
import type { SidebarClient } from '../ui/panels/panelsManager';
import { openFolderDialog } from './addToFolderDialog';
import type { BrowsableList, ListedItem, ListRecord } from './browsableList';
import { BrowsableListItemEntry } from './browsableListItemEntry';
import {
  createFolder,
  deleteFolder,
  type FolderRecord,
  renameFolder,
  runFolderAction,
  tellAboutFolders,
} from './folders';
import { stopEvent } from './newProjectForm';

type SearchScope = 'allSearching' | 'folderSearching' | 'objectSearching';
type FolderAction = 'Add' | 'Rename' | 'Delete';

const ALL = 'all';
const TEXTS = [
  'editFolder',
  'addFolder',
  'deleteFolder',
  'addToScene',
  'deleteObject',
  'shareObject',
  'toggleView',
] as const;
const SEARCH_SETTINGS: { value: SearchScope; label: string }[] = [
  { value: 'allSearching', label: 'All' },
  { value: 'folderSearching', label: 'Folder' },
  { value: 'objectSearching', label: 'Object' },
];

const includes = (name: string, searched: string) => name.toUpperCase().includes(searched.toUpperCase());
const newestFirst = (one: ListedItem, other: ListedItem) =>
  (other.updated?.getTime() ?? 0) - (one.updated?.getTime() ?? 0);

/** What a menu's click carries of the folder or item it was opened on. */
const clickedData = (event: Event) => (event.currentTarget as HTMLElement | null)?.dataset ?? {};

async function loadPicture({ imageUrl, imageUrlHQ }: ListRecord): Promise<Blob> {
  const url = imageUrlHQ || imageUrl || '';
  return decodeDataUrl(url) ?? Services.defaultStorageService.downloadFileContentByUrl(url);
}

async function downloadPicture(record: ListRecord): Promise<void> {
  const url = URL.createObjectURL(await loadPicture(record));
  Object.assign(document.createElement('a'), { href: url, download: `${record.key}.png` }).click();
  setTimeout(() => URL.revokeObjectURL(url), 60_000);
}

/** The panel of a list in the left sidebar: pages, search, folders. The markup binds its members. */
export class BrowsableListPanel {
  readonly #list: BrowsableList;
  #shownItems: ListedItem[];
  #pageIndex = 0;
  #pageSize: number;

  pageObjects: BrowsableListItemEntry[];
  pageItems: BrowsableListItemEntry[] = [];
  selectedObjectsCount: number;
  hasPreviousPage = false;
  hasNextPage = false;
  pageText = '';
  isEmpty = true;
  emptyText = '';
  savedObjectsSearchFilter = '';
  readonly searchSettings = SEARCH_SETTINGS;
  searchOption: SearchScope = 'allSearching';
  selectedFolder = ALL;
  currentFolderName = 'All ';
  isShowMore = true;
  isObjectFirstView = true;
  isObjectSecondView = false;
  readonly folderOption = {
    settings: [] as FolderRecord[],
    open: (event?: Event) => this.openFolder(event && clickedData(event)),
  };
  readonly renameFolder = (event: Event): void => this.#manageClicked(event, 'Rename');
  readonly removeFolder = (event: Event): void => this.#manageClicked(event, 'Delete');
  readonly dropdownItems = [
    { name: 'Open', action: this.folderOption.open },
    { name: 'Rename', action: this.renameFolder },
    { name: 'Delete', action: this.removeFolder },
  ];
  readonly objectDropdown = [
    this.#objectAction('Add to Scene', 'crv-icon-add-to-scene', (entry) => entry.useThisItem()),
    this.#objectAction('Delete', 'crv-icon-menu-delete', (entry) => entry.askDelete()),
    this.#objectAction('Add to Folder', 'crv-icon-add-to-folder', (entry) => entry.openAddingToFolderModal()),
  ];

  constructor(list: BrowsableList) {
    this.#list = list;
    this.#pageSize = list.getPageSize();
    this.#shownItems = list.getItemsList().sort(newestFirst);
    this.pageObjects = this.#shownItems.slice(0, this.#pageSize).map((item) => new BrowsableListItemEntry(item, list));
    this.selectedObjectsCount = list.getSelectedItemsCount();
    for (const name of TEXTS) Object.assign(this, { [name]: text(`messages/manageFoldersAlerts/${name}`) });
  }

  #objectAction(name: string, iconClass: string, run: (entry: BrowsableListItemEntry) => unknown) {
    return {
      name,
      iconClass,
      action: (_event: Event, scope: { item?: BrowsableListItemEntry }) => void (scope.item && run(scope.item)),
    };
  }

  #render(): void {
    this.#pageSize = this.#list.getPageSize();
    // A search may leave fewer pages than the user has turned.
    this.#pageIndex = Math.min(this.#pageIndex, this.#countPages() - 1);
    const count = this.#shownItems.length;
    const start = this.#pageIndex * this.#pageSize;
    const page = this.#shownItems.slice(start, start + this.#pageSize);
    this.hasPreviousPage = this.#pageIndex !== 0;
    this.hasNextPage = start + this.#pageSize < count;
    this.pageItems = page.map((item) => new BrowsableListItemEntry(item, this.#list));
    this.isEmpty = count === 0;
    this.emptyText = text(`projects/objects/${this.savedObjectsSearchFilter ? 'nothingFound' : 'empty'}`);
    this.pageText = `Page ${this.#pageIndex + 1} of ${this.#countPages()}`;
    for (const pager of document.querySelectorAll('.pagination-info')) pager.textContent = this.pageText;
  }

  #countPages = () => Math.max(1, Math.ceil(this.#shownItems.length / this.#pageSize));

  #showPage(index: number): void {
    this.#pageIndex = index;
    this.#render();
  }

  toNextPage = (): void => {
    if (this.hasNextPage) this.#showPage(this.#pageIndex + 1);
  };
  toPreviousPage = (): void => {
    if (this.#pageIndex > 0) this.#showPage(this.#pageIndex - 1);
  };
  toFirstPage = (): void => this.#showPage(0);
  toLastPage = (): void => this.#showPage(this.#countPages() - 1);
  showTemplateCallback = (): void => this.#render();
  windowResizeCallback = (): void => this.#render();
  beforeHide = (): void => this.#list.logicallyHide();
  afterShow = (): void => this.#list.logicallyShown();

  refreshList = (): void => {
    this.refreshFilteredList(this.#list.getItemsList());
    this.openFolder();
  };

  refreshFilteredList = (items: ListedItem[]): void => {
    this.#shownItems = [...items].sort(newestFirst);
    this.#render();
  };

  #itemsOfFolder(): ListedItem[] {
    const items = this.#list.getItemsList();
    return this.selectedFolder === ALL ? items : items.filter(({ folderKey }) => folderKey === this.selectedFolder);
  }

  openFolder(clicked?: DOMStringMap): void {
    this.#pageIndex = 0;
    if (clicked?.['value']) {
      this.selectedFolder = clicked['value'];
      this.currentFolderName = clicked['name'] ?? '';
    }
    if (this.savedObjectsSearchFilter) this.searchObject();
    else this.refreshFilteredList(this.#itemsOfFolder());
  }

  returnToAll = (): void => {
    this.#forgetFolder();
    this.refreshFilteredList(this.#list.getItemsList());
  };

  #forgetFolder(): void {
    this.selectedFolder = ALL;
    this.currentFolderName = 'All';
  }

  searchObject = (): void => {
    const searched = this.savedObjectsSearchFilter;
    const isSearched = searched !== '' && this.searchOption !== 'folderSearching';
    const items = this.#itemsOfFolder();
    this.filterFolders();
    this.refreshFilteredList(isSearched ? items.filter(({ name }) => includes(name, searched)) : items);
  };

  filterFolders = (): void => {
    const searched = this.savedObjectsSearchFilter;
    const isSearched = searched !== '' && this.searchOption !== 'objectSearching';
    const folders = [...this.#list.folders.values()];
    this.folderOption.settings = isSearched ? folders.filter(({ name }) => includes(name, searched)) : folders;
  };

  changeSearchOption = (event: Event): void => {
    this.searchOption = (event.currentTarget as HTMLSelectElement).value as SearchScope;
    this.filterFolders();
    this.searchObject();
  };

  showMore = (): void => this.#trimFolders(false);
  showLess = (): void => this.#trimFolders(true);
  #trimFolders(trimmed: boolean): void {
    if (this.isShowMore === trimmed) return;
    this.isShowMore = trimmed;
    const toggle = (selector: string, name: string, on: boolean) => {
      for (const element of document.querySelectorAll(selector)) element.classList.toggle(name, on);
    };
    toggle('.folder-category', 'trim-folder-category', trimmed);
    toggle('.show-button', 'hidden', !trimmed);
    toggle('.hide-button', 'hidden', trimmed);
  }

  toggleViewChanged = (): void => {
    this.isObjectFirstView = !this.isObjectFirstView;
    this.isObjectSecondView = !this.isObjectSecondView;
  };

  selectionUpdated = (): void => {
    this.selectedObjectsCount = this.#list.getSelectedItemsCount();
  };

  imageUpdated({ token, imageUrl, imageUrlHQ }: ListRecord): void {
    const entry = this.pageObjects.find((other) => other.token.equals(token));
    if (!entry) return;
    Object.assign(entry, { imageUrl, imageUrlHQ });
    const [image] = this.#list.client.findInContent(`[data-uuid="${CSS.escape(entry.key)}"]`);
    if (image && imageUrl) image.setAttribute('src', imageUrl);
  }

  addNewFolder = (): void => this.manageFolder('Add');

  #manageClicked(event: Event, action: FolderAction): void {
    this.openFolder(clickedData(event));
    this.manageFolder(action);
  }

  manageFolder = (action: FolderAction): void => {
    const hasFolder = this.selectedFolder !== '' && this.selectedFolder !== ALL;
    if (action !== 'Add' && !hasFolder) {
      tellAboutFolders('selectFolderAlert');
      return;
    }
    // Only what the user sees goes with the folder; the service leaves what lies on the computer.
    const shown = this.#shownItems.filter(
      ({ folderKey, token }) => folderKey === this.selectedFolder && token.storage === KnownStorageIdentifiers.Cloud,
    );
    const doomed = action === 'Delete' ? shown.map(({ id }) => id) : [];
    const model = {
      addState: action !== 'Delete',
      deleteState: action === 'Delete',
      folderName: action === 'Add' ? '' : this.currentFolderName,
      objectsToDelete: doomed,
      objectsCounter: doomed.length,
      title: { Add: 'Add folder', Rename: 'Edit folder', Delete: 'Delete folder' }[action],
      folderText: () => model.title,
      save: (event?: Event) => {
        stopEvent(event);
        return this.#saveFolder(action, model.folderName, doomed, close);
      },
      closePopup: () => close(),
    };
    const close = openFolderDialog('addNewFolderModal', 'add-new-folder', model, () => {
      this.#forgetFolder();
      this.openFolder();
    });
    if (doomed.length > 0) Services.notificationsManager.warning(text('messages/manageFoldersAlerts/deleteWarning'));
  };

  async #saveFolder(
    action: FolderAction,
    typed: string,
    doomed: readonly unknown[],
    close: () => Promise<void>,
  ): Promise<void> {
    const name = typed.trim();
    if (action !== 'Delete' && !name) return tellAboutFolders('failedFolderAction');
    const key = this.selectedFolder;
    const notice = { Add: 'Adding folder...', Rename: 'Editing folder...', Delete: 'Deleting folder...' }[action];
    const isDone = await runFolderAction(notice, async () => {
      if (action === 'Add') await createFolder(name);
      if (action === 'Rename') await renameFolder(key, name);
      if (action === 'Delete') await deleteFolder(this.#list.folders.get(key)?.id ?? '', doomed);
    });
    if (!isDone) return tellAboutFolders('failedFolderAction');
    this.#list.forget(doomed.map((id) => `cloud::${id}`));
    await close();
    await this.refreshFolders();
    this.refreshList();
    this.showLess();
    tellAboutFolders(action === 'Add' ? 'createdFolderSuccessfully' : 'updatedFolderSuccessfully');
  }

  refreshFolders = async (): Promise<void> => {
    await this.#list.getFoldersList();
    this.filterFolders();
    this.#list.logicallyShown();
  };

  downloadSelectedAsImage = (): void => {
    const { notificationsManager } = Services;
    for (const record of this.#list.getItemsByKeys(this.#list.getSelectedItemsKeys())) {
      downloadPicture(record).then(
        () => notificationsManager.success(this.#list.settings.loadImagesSuccessMessage),
        (error) => {
          globalThis.reportAppError(error);
          notificationsManager.error(`${record.name}: ${text('messages/manageFoldersAlerts/downloadFailed')}`);
        },
      );
    }
  };
}

/** Loads the folders and shows the list's panel, when it has one. */
export async function openListPanel(list: BrowsableList): Promise<BrowsableListPanel> {
  await list.getFoldersList();
  const panel = new BrowsableListPanel(list);
  const client: SidebarClient = list.client;
  if (list.settings.templateUrl) {
    await client.showTemplate(list.settings.templateUrl, panel);
    panel.filterFolders();
  }
  panel.refreshList();
  return panel;
}
