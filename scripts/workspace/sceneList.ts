import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';
import { text } from '../core/texts';
import { makeObjectOptions } from './objectOptions';
import { RenderingBar } from './renderingBar';
import { SceneListRow } from './sceneListRow';

const ORDERS = ['newest', 'oldest', 'alphabetically', 'reverseAlphabetically'] as const;
type Order = (typeof ORDERS)[number];

/** Rows kept ready above and below those in view. */
const SPARE_ROWS = 8;
/** Shown before a row has been measured. */
const FIRST_ROWS = 40;

/** As people count: part 2 before part 10. */
const names = new Intl.Collator(undefined, { numeric: true });
const byName = (one: SceneListRow, other: SceneListRow) => names.compare(one.name, other.name);

/** The rows of the scene's objects, of which only those in view stand in the page. */
export class SceneList {
  emptySceneMessage = text('scene/emptyScene');
  readonly orders = ORDERS.map((value) => ({
    value,
    label: text(`scene/sort/${value}`),
    isActive: value === 'newest',
    click: () => this.sort(value),
  }));
  readonly #renderingBar = new RenderingBar(THREEkv.RENDERING_MODE);
  readonly renderingModes = this.#renderingBar.buttons;
  readonly settingItems = makeObjectOptions(() => this.refresh());
  readonly #rows = new Map<string, SceneListRow>();
  #element: HTMLElement | undefined;
  /** The rows that the search leaves, in their order. */
  objects: SceneListRow[] = [];
  /** Those of them that stand in the page. */
  shownObjects: SceneListRow[] = [];
  totalObjectsCount = 0;
  selectedObjectsCount = 0;
  sceneObjectsSearchFilter = '';
  sortValue: Order = 'newest';
  isSearchBox = false;
  isMaximum = true;
  isDropdownItemIsActiveForTutorials = false;
  isRenderingHighlighted = false;

  /** The element that scrolls. */
  attach(element: HTMLElement): void {
    this.#element = element;
    element.addEventListener('scroll', () => this.#showRowsInView(), { passive: true });
    new ResizeObserver(() => this.#showRowsInView()).observe(element);
  }

  refresh(): void {
    const selected = new Set(Services.threejsService.getSelectedObjectUUIDs());
    const objects = Services.threejsService.getAllRealObjects();
    const isOther = objects.length !== this.#rows.size || objects.some(({ uuid }) => !this.#rows.has(uuid));
    const rows = objects.map((object) => this.#makeRow(object, selected.has(object.uuid)));
    this.#rows.clear();
    for (const row of rows) this.#rows.set(row.uuid, row);
    this.selectedObjectsCount = selected.size;
    this.#arrange(isOther);
  }

  /** The objects are still the same ones; what the rows say of them has changed. */
  refreshRows(): void {
    for (const object of Services.threejsService.getAllRealObjects()) {
      this.#rows.get(object.uuid)?.refresh(object, this.#rows.get(object.uuid)?.selected ?? false);
    }
  }

  refreshSelection(): void {
    const selected = new Set(Services.threejsService.getSelectedObjectUUIDs());
    for (const row of this.#rows.values()) row.refreshSelection(selected.has(row.uuid));
    this.selectedObjectsCount = selected.size;
    this.highlightRows();
  }

  sort(order: Order): void {
    this.sortValue = order;
    for (const entry of this.orders) entry.isActive = entry.value === order;
    this.#arrange(true);
  }

  readonly search = (event: Event): void => {
    if (event.target instanceof HTMLInputElement) this.sceneObjectsSearchFilter = event.target.value;
    this.#arrange(true);
  };

  readonly toggleSearch = (): void => {
    this.isSearchBox = !this.isSearchBox;
    if (this.isSearchBox || !this.sceneObjectsSearchFilter) return;
    this.sceneObjectsSearchFilter = '';
    this.#arrange(true);
  };

  readonly toggleMaximum = (): void => {
    this.isMaximum = !this.isMaximum;
    this.#element?.closest('#sidebar-wrapper-right')?.classList.toggle('list-maximised', !this.isMaximum);
  };

  showRenderingMode(mode: string): void {
    this.#renderingBar.showMode(mode);
  }

  useRenderingModeByName(name: string): void {
    this.#renderingBar.useByName(name);
  }

  highlightForTutorial(): void {
    const { tutorialModeService } = Services;
    for (const item of this.settingItems) {
      item.isHightlightedByTutorial = tutorialModeService.isButtonPressAvailable(item.buttonId);
    }
    this.isDropdownItemIsActiveForTutorials = this.settingItems.some((item) => item.isHightlightedByTutorial);
    this.isRenderingHighlighted = this.#renderingBar.highlightForTutorial();
    this.highlightRows();
  }

  highlightRows(): void {
    const isPlaying = Services.tutorialModeService.isTutorialMode();
    let isAny = false;
    for (const row of this.#rows.values()) {
      row.highlightForTutorial(isPlaying);
      isAny ||= row.highlightedByTutorialSelect || row.highlightedByTutorialDeselect;
    }
    this.#element?.classList.toggle('highlight-tutorial', isAny);
  }

  #makeRow(object: SceneObject, isSelected: boolean): SceneListRow {
    const row = this.#rows.get(object.uuid);
    if (!row) return new SceneListRow(object, isSelected);
    row.refresh(object, isSelected);
    return row;
  }

  /** Puts the rows in order; the list goes back to its top when it holds others than before. */
  #arrange(toTop: boolean): void {
    // A Mac's file manager writes an accent as a sign of its own.
    const wanted = this.sceneObjectsSearchFilter.normalize().toUpperCase();
    const rows = [...this.#rows.values()].filter((row) => row.name.normalize().toUpperCase().includes(wanted));
    if (this.sortValue === 'newest') rows.reverse();
    else if (this.sortValue !== 'oldest') rows.sort(byName);
    if (this.sortValue === 'reverseAlphabetically') rows.reverse();
    this.objects = rows;
    this.totalObjectsCount = rows.length;
    this.emptySceneMessage = this.#rows.size ? text('projects/objects/nothingFound') : text('scene/emptyScene');
    this.highlightRows();
    if (toTop) this.#element?.scrollTo({ top: 0 });
    this.#showRowsInView();
  }

  #showRowsInView(): void {
    const element = this.#element;
    const list = element?.querySelector<HTMLElement>('.scene-objects');
    if (!element || !list) return;
    const rowHeight = list.querySelector<HTMLElement>('.scene-object')?.offsetHeight;
    const { length } = this.objects;
    const first = rowHeight ? Math.max(0, Math.floor(element.scrollTop / rowHeight) - SPARE_ROWS) : 0;
    const amount = rowHeight ? Math.ceil(element.clientHeight / rowHeight) + 2 * SPARE_ROWS : FIRST_ROWS;
    const last = Math.min(length, first + amount);
    const height = rowHeight ?? 0;
    list.style.paddingTop = `${first * height}px`;
    list.style.paddingBottom = `${(length - last) * height}px`;
    const shown = this.objects.slice(first, last);
    const isSame = shown.length === this.shownObjects.length && shown.every((row, at) => row === this.shownObjects[at]);
    if (!isSame) this.shownObjects = shown;
    requestAnimationFrame(() => {
      for (const picture of list.querySelectorAll<HTMLElement>('.scene-object-image')) {
        const { uuid } = picture.dataset;
        if (uuid) Services.objectSnapshotsCache.add(uuid, picture, { type: 'object' });
      }
      if (!rowHeight && length > FIRST_ROWS) this.#showRowsInView();
    });
  }
}
