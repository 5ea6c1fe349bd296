import type { Delegate } from '../../core/delegate';
import { Services } from '../../core/services';
import { registerBinder } from '../binding/registry';
import { ListMenu } from '../widgets/listMenu';
import { dropState, findState, keepState, registerWithTemplate } from './controlTemplate';

const PAGE_SIZE = 20;
/** Pixels before the end of a list at which its next page is loaded. */
const NEAR_END = 10;
const STATE = 'categorySelect';

interface Category {
  id: number;
  name: string;
}

/** What the panel hands to the select as the element's "selectEvent". */
interface CategoryEvents {
  categorySelected?(category: Category): void;
  loadCategoryInit?: Delegate<[]>;
}

/** A list of categories that loads page by page. */
class CategorySelect {
  readonly menu: ListMenu;
  value = '';
  readonly #categories: Category[] = [];
  readonly #loadFirst = () => void this.#loadPage();
  readonly #events: CategoryEvents | undefined;
  #page = 1;
  #loading = false;

  constructor(element: HTMLElement, select: HTMLSelectElement) {
    this.#events = Services.uiHelper.getElementData<CategoryEvents>(element, 'selectEvent');
    this.menu = new ListMenu(select, {
      multiple: false,
      placeholder: select.options[0]?.text ?? '',
      readEntries: () =>
        this.#categories.map(({ id, name }) => ({
          value: String(id),
          label: name,
          selected: String(id) === this.value,
        })),
      choose: ({ value }) => {
        this.value = value;
        const category = this.#categories.find(({ id }) => String(id) === value);
        if (category) this.#events?.categorySelected?.(category);
      },
      reachedEnd: () => void this.#loadPage(),
    });
    this.menu.menu.classList.add('make-scrolling');
    this.#events?.loadCategoryInit?.add(this.#loadFirst);
  }

  destroy(): void {
    this.#events?.loadCategoryInit?.remove(this.#loadFirst);
    this.menu.destroy();
  }

  /** One page at a time; a page that fails is asked for again at the next scroll to the end. */
  async #loadPage(): Promise<void> {
    if (this.#loading) return;
    this.#loading = true;
    try {
      const paging = { page: this.#page, per_page: PAGE_SIZE };
      const { items } = await Services.myMiniFactoryService.getCategoryData(paging);
      this.#categories.push(...items);
      this.#page++;
      this.menu.refresh();
    } catch (error) {
      globalThis.reportAppWarning('The categories of the marketplace could not be loaded.', error);
    } finally {
      this.#loading = false;
    }
  }
}

registerWithTemplate('ui/controls/infinite-scroll-select.html', (markup) =>
  registerBinder<unknown>('infinite-scroll-select', {
    block: true,
    bind(element: HTMLElement) {
      element.innerHTML = markup;
      const select = element.querySelector('select');
      if (select) keepState(element, STATE, new CategorySelect(element, select));
    },
    unbind(element) {
      findState<CategorySelect>(element, STATE)?.destroy();
      dropState(element, STATE);
    },
    getValue: (element) => findState<CategorySelect>(element, STATE)?.value,
  }),
);

function loadMore(list: HTMLElement): void {
  if (list.scrollHeight - list.scrollTop - list.clientHeight > NEAR_END) return;
  const panel = Services.myMiniFactoryPanelService;
  const model = panel.getModelData();
  if (!model?.haveMoreObjects && !model?.category?.haveMoreObjects) return;
  if (list.dataset['listType'] === 'browse') panel.loadMoreCategoryObjects();
  else model.loadMore?.();
}

const hearScroll = ({ currentTarget }: Event) => {
  if (currentTarget instanceof HTMLElement) loadMore(currentTarget);
};

registerBinder<unknown>('infinite-scroll-mmf-objects', {
  bind: (list: HTMLElement) => list.addEventListener('scroll', hearScroll, { passive: true }),
  unbind: (list) => list.removeEventListener('scroll', hearScroll),
});

registerBinder<string | number | undefined>('set-object-date', (element, date) => {
  const day = date === undefined ? undefined : new Date(date);
  element.textContent = day && !Number.isNaN(day.getTime()) ? day.toLocaleDateString() : '';
});

registerBinder<unknown>('set-object-complexity', (element, complexity) => {
  element.textContent = complexity === undefined || complexity === null ? '' : String(complexity);
});

registerBinder<readonly Category[] | undefined>('set-object-categories', (element, categories) => {
  element.textContent = (categories ?? []).map(({ name }) => name).join(', ');
});
