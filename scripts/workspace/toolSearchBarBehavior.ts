import { storeText } from '../core/localStore';
import { Services } from '../core/services';
import type { Tool } from '../tools/tool';
import type { BoundView } from '../ui/templatesManager';
import { swallowKeyUp, swallowSecondClick } from '../ui/widgets/floating';
import { featureIdOf, listSearchEntries, type SearchEntry } from './searchEntries';
import { findRows, type SearchRow, suggestRows } from './searchRows';

const SUBSCRIBER = 'toolSearchBarBehavior';
const FAVORITES = 'toolFavorites';
const SEARCH_DELAY = 300;
const RECENT_TOOLS = 3;
const PICKING_TOOL = 'Pick Objects';
const HIGHLIGHT = 'top-menu-drop-container-highlight-search';
const GROUP_HIGHLIGHT = 'top-menu-drop-container-search';

function readFavorites(): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(FAVORITES) ?? '[]');
    return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];
  } catch {
    return [];
  }
}

async function readAliases(): Promise<ReadonlyMap<string, readonly string[]>> {
  const features = await Services.featuresManager.getAllFeatures();
  return new Map(features.map(({ featureId, aliasesJson }) => [featureId, aliasesJson]));
}

/** Shows where in the toolbar a tool sits. */
function highlightInToolbar(tool: Tool | undefined, on: boolean): void {
  if (!tool) return;
  const groups = [...document.querySelectorAll(`[data-alias-group-id="${CSS.escape(tool.getToolbarName())}"]`)];
  const ending = `${CSS.escape(tool.id)}" i]`;
  const row = `[data-submenu-fullid$="${ending}`;
  const own = groups.find((group) => group.matches(`[data-group-id$="${ending}`) || group.querySelector(row));
  (own ?? groups[0])?.classList.toggle(GROUP_HIGHLIGHT, on);
  own?.querySelector(row)?.classList.toggle(HIGHLIGHT, on);
}

/** Finds tools and commands by their names, and keeps the user's favourites. */
class ToolSearch {
  readonly model = {
    searchKeyword: '',
    searchResult: [] as SearchRow[],
    aliases: [] as SearchRow[],
    foundResult: false,
    buildHelpCenterHtml: () => this.searchSoon(),
    buildHelpCenterHtmlBySubmit: (event: Event) => {
      event.preventDefault();
      this.searchSoon();
    },
    clearSelectionAndSearchItems: () => this.#clearOnceOutside(),
    focusField: () => this.#field.focus(),
    enterRow: (_: Event, { row }: { row: SearchRow }) => this.#highlight(row),
    leaveRow: () => this.#highlight(),
    clickRow: (event: Event, { row }: { row: SearchRow }) => this.#use(row, event),
    pressRow: (event: KeyboardEvent, { row }: { row: SearchRow }) => this.#press(row, event),
  };
  readonly #element: HTMLElement;
  readonly #field: HTMLInputElement;
  readonly #list: HTMLElement;
  readonly #view: BoundView;
  #favorites = readFavorites();
  #recent: string[] = [];
  #aliases: ReadonlyMap<string, readonly string[]> | undefined;
  #entries: SearchEntry[] | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #highlighted: SearchRow | undefined;

  constructor(element: HTMLElement) {
    this.#element = element;
    this.#view = Services.templatesManager.bindMarkup(element, this.model);
    const field = element.querySelector<HTMLInputElement>('#helpSearchFeatures');
    const list = element.querySelector<HTMLElement>('#searchResult');
    if (!field || !list) throw new Error("The search's markup has no field or no list.");
    this.#field = field;
    this.#list = list;
    const lastUsed = Services.toolsAPI.getLastUsedTool();
    if (lastUsed) this.rememberTool(lastUsed);
    this.#listen();
    readAliases()
      .then((aliases) => {
        this.#aliases = aliases;
      })
      .catch(globalThis.reportAppError);
  }

  rememberTool(tool: Tool): void {
    if (tool.getName() === PICKING_TOOL) return;
    const id = featureIdOf(tool);
    this.#recent = [id, ...this.#recent.filter((one) => one !== id)].slice(0, RECENT_TOOLS);
  }

  searchSoon(): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      this.#search();
      // The list would stay where it was scrolled to for another word.
      this.#list.scrollTop = 0;
    }, SEARCH_DELAY);
  }

  clear(): void {
    clearTimeout(this.#timer);
    this.model.searchKeyword = '';
    this.#show([], []);
  }

  /** The pointer also leaves when it rests and the list grows shorter, while the user types: only a move counts. */
  #clearOnceOutside(): void {
    const check = ({ target }: Event) => {
      if (!(target instanceof Node && this.#element.contains(target))) this.clear();
    };
    window.addEventListener('mousemove', check, { once: true, capture: true });
  }

  #search(): void {
    if (document.activeElement !== this.#field || !this.#aliases) return;
    this.#entries ??= listSearchEntries(this.#aliases);
    const word = this.model.searchKeyword.trim();
    if (!word) {
      this.#show(suggestRows(this.#entries, this.#favorites, this.#recent), []);
      return;
    }
    const nothing = Services.localizationService.tryResolveString('search/nothingFound');
    const { main, aliases } = findRows(this.#entries, word, this.#favorites, nothing);
    this.#show(main, aliases);
  }

  #show(rows: SearchRow[], aliases: SearchRow[]): void {
    // A row that goes away under the pointer is never left.
    this.#highlight();
    Object.assign(this.model, { searchResult: rows, aliases, foundResult: rows.length > 0 });
    this.#view.update();
  }

  #use({ entry }: SearchRow, event: Event): void {
    swallowSecondClick();
    entry?.run(event);
    if (entry && !entry.tool && this.model.searchKeyword) return;
    this.#leave();
  }

  /** The keyboard returns to the view. */
  #leave(): void {
    Services.hotKeysService.activateViewportScope();
    this.clear();
  }

  #press(row: SearchRow, event: KeyboardEvent): void {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    swallowKeyUp(event.key);
    if (event.key === 'Enter') this.#use(row, event);
    else this.#leave();
  }

  #highlight(row?: SearchRow): void {
    highlightInToolbar(this.#highlighted?.entry?.tool, false);
    this.#highlighted = row;
    const names = row?.entry ? [row.entry.name, ...row.entry.aliases] : [];
    for (const element of this.#element.querySelectorAll<HTMLElement>('.result-element-item')) {
      element.classList.toggle(HIGHLIGHT, names.includes(element.dataset['text'] ?? ''));
    }
    highlightInToolbar(row?.entry?.tool, true);
  }

  #toggleFavorite(featureId: string): void {
    const isFavorite = this.#favorites.includes(featureId);
    // Another window may have changed the others.
    const others = readFavorites().filter((one) => one !== featureId);
    this.#favorites = isFavorite ? others : [...others, featureId];
    storeText(FAVORITES, JSON.stringify(this.#favorites));
    this.#field.focus();
    this.#search();
  }

  #listen(): void {
    const field = this.#field;
    for (const name of ['focus', 'click', 'input', 'change', 'keydown']) {
      field.addEventListener(name, () => this.searchSoon());
    }
    field.addEventListener('keydown', (event) => {
      // The results that Tab goes to are those of the word as it stands.
      if (event.key === 'Tab' && !event.shiftKey) this.#search();
      if (event.key !== 'Escape') return;
      // Its release would clear the selection in the view.
      swallowKeyUp(event.key);
      this.#leave();
    });
    this.#element.addEventListener('focusout', ({ relatedTarget }) => {
      if (!(relatedTarget instanceof Node && this.#element.contains(relatedTarget))) queueMicrotask(() => this.clear());
    });
    // The field keeps the focus while a row is clicked.
    this.#list.addEventListener('mousedown', (event) => event.preventDefault());
    window.addEventListener(
      'click',
      (event) => {
        const star = event.target instanceof Element ? event.target.closest<HTMLElement>('.favorite-star') : null;
        const featureId = star?.dataset['toolId'];
        if (!featureId) return;
        event.stopImmediatePropagation();
        event.preventDefault();
        this.#toggleFavorite(featureId);
      },
      { capture: true },
    );
  }
}

Services.behaviorsManager.registerBehavior('toolSearchBarBehavior', {
  dependencies: ['eventManagerService', 'toolsAPI'],
  attach(element, events, toolsAPI) {
    const search = new ToolSearch(element);
    events.ApplicationTools.StateChanged.subscribe(() => {
      const tool = toolsAPI.activeTool();
      if (tool) search.rememberTool(tool);
    }, SUBSCRIBER);
  },
});
