import { Services } from '../core/services';
import type { DataItemToken, StorageId } from '../storage/storedContent';
import type { ListedItem } from './browsableList';

export interface ProjectActions {
  load(item: ProjectListItemModel): Promise<void>;
  rename(item: ProjectListItemModel): void;
  delete(item: ProjectListItemModel): Promise<void>;
  openMenu(item: ProjectListItemModel): void;
  closeMenu(item?: ProjectListItemModel): void;
}

/** One project as the projects panel shows it. */
export class ProjectListItemModel {
  readonly name: string;
  readonly id: ListedItem['id'];
  readonly storage: StorageId;
  openedCount: number;
  readonly folderKey: string | undefined;
  readonly created: Date;
  readonly createdDate: Date;
  readonly updated: Date;
  readonly token: DataItemToken;
  readonly uniqueKey: string;
  /** Whether this project is being edited. */
  readonly loaded: boolean;
  readonly imageUrl: string;
  readonly timeString = '';
  readonly dateText: string;
  menuOpen = false;
  readonly tryLoad: () => Promise<void>;
  readonly tryRename: () => void;
  readonly tryDelete: () => Promise<void>;
  readonly openMenu: (event?: Event) => void;
  readonly closeMenu: () => void;

  constructor(item: ListedItem, actions: ProjectActions) {
    this.name = item.name;
    this.id = item.id;
    this.storage = item.storage;
    this.openedCount = item.openedCount;
    this.folderKey = item.folderKey;
    this.created = item.created ?? new Date(0);
    this.createdDate = this.created;
    this.updated = item.updated ?? this.created;
    this.token = item.token.clone();
    this.uniqueKey = this.token.toString();
    this.loaded = this.token.equals(Services.sceneService.getCurrentSceneToken());
    this.imageUrl = (item.imageUrl ?? '').replaceAll('text/xml', 'image/png');
    this.dateText = this.updated.toLocaleDateString(undefined, { dateStyle: 'medium' });
    this.tryLoad = () => actions.load(this);
    this.tryRename = () => actions.rename(this);
    this.tryDelete = () => actions.delete(this);
    this.openMenu = (event) => {
      event?.stopPropagation();
      actions.openMenu(this);
    };
    this.closeMenu = () => actions.closeMenu();
  }
}

type ProjectOrder = 'favorite' | 'oldest' | 'newest' | 'recentEdited' | 'alphabetically';

type Comparison = (one: ProjectListItemModel, other: ProjectListItemModel) => number;

const byName: Comparison = (one, other) => one.name.localeCompare(other.name);
const oldestFirst: Comparison = (one, other) => one.created.getTime() - other.created.getTime();
const newestFirst: Comparison = (one, other) => oldestFirst(other, one);

const ORDERS: Record<ProjectOrder, [first: Comparison, second: Comparison]> = {
  favorite: [(one, other) => other.openedCount - one.openedCount, newestFirst],
  oldest: [oldestFirst, byName],
  newest: [newestFirst, byName],
  recentEdited: [(one, other) => other.updated.getTime() - one.updated.getTime(), byName],
  alphabetically: [byName, newestFirst],
};

export function sortProjects(items: ProjectListItemModel[], order: string): ProjectListItemModel[] {
  if (!Object.hasOwn(ORDERS, order)) return items;
  const [first, second] = ORDERS[order as ProjectOrder];
  if (order === 'favorite') for (const item of items) item.openedCount ||= 1;
  return [...items].sort((one, other) => first(one, other) || second(one, other));
}

/** Every word searched for has to be part of a word of the name. */
export function searchProjects(items: ProjectListItemModel[], keyword: string): ProjectListItemModel[] {
  const searched = keyword.toUpperCase().split(/\s+/).filter(Boolean);
  return items.filter(({ name }) => {
    const words = name.toUpperCase().split(/\s+/);
    return searched.every((part) => words.some((word) => word.includes(part)));
  });
}
