import type { Delegate } from '../../core/delegate';
import { Services } from '../../core/services';
import { type Binding, registerBinder } from '../binding/registry';
import { ListMenu } from '../widgets/listMenu';
import { dropState, findState, keepState, registerWithTemplate } from './controlTemplate';

const PAGE_SIZE = 20;
/** Pixels before the end of a list at which its next page is loaded. */
const NEAR_END = 10;
const STATE = 'categorySelect';

interface Category {
  [member: string]: unknown;
  id?: unknown;
  name?: unknown;
}

/** Whom the select tells of a choice, and who asks it to load. */
interface CategoryEvents {
  categorySelected?(category: Category): void;
  loadCategoryInit?: Delegate<[]>;
}

/** A list of categories that loads page by page. */
class CategorySelect {
  readonly menu: ListMenu;
  value = '';
  readonly #categories: Category[] = [];
  readonly #loadFirst = () => {
    if (this.#categories.length === 0) void this.#loadPage();
  };
  readonly #events: CategoryEvents | undefined;
  #page = 1;
  #loading = false;

  constructor(select: HTMLSelectElement, events: CategoryEvents | undefined) {
    this.#events = events;
    this.menu = new ListMenu(select, {
      multiple: false,
      placeholder: select.options[0]?.text ?? '',
      readEntries: () =>
        this.#categories.map(({ id, name }) => ({
          value: String(id),
          label: String(name),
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
  registerBinder<CategoryEvents | undefined>('infinite-scroll-select', {
    block: true,
    bind(element: HTMLElement, binding: Binding<CategoryEvents | undefined>) {
      element.innerHTML = markup;
      const select = element.querySelector('select');
      const events = binding.read() ?? Services.uiHelper.getElementData<CategoryEvents>(element, 'selectEvent');
      if (select) keepState(element, STATE, new CategorySelect(select, events));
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
  if (list.dataset['listType'] === 'browse') void panel.loadMoreCategoryObjects();
  else if (list.dataset['listType'] === 'search') void model.loadMore();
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
