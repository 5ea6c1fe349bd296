/*
 * Turns elements into choice boxes with a list menu. The choices are kept on the element and come
 * from the bound value, from the select-options binder or from the markup's own options; the
 * menu's entries are built from that kept list. A multi select records a choice in the items'
 * selected flags, while a single select keeps its chosen value apart, as text. Both announce a
 * pick with a control event, and the single select also publishes it to the model.
 */
import { Services } from '../../core/services';
import { type Binding, registerBinder } from '../binding/registry';
import { fireControlEvent, readTold } from '../widgets/controlEvent';
import { ListMenu, type ListMenuEntry } from '../widgets/listMenu';
import { dropState, findState, keepState } from './controlTemplate';

const ITEMS = 'currentCollection';
const MENU = 'selectMenu';

/** One choice as a select's model lists it. */
export interface OptionItem {
  value: unknown;
  label?: string;
  selected?: boolean;
  /** A playing tutorial asks for it. */
  highlighted?: boolean;
  image?: string;
  target?: { img?: string | null };
}

interface SelectionRecord {
  items: OptionItem[];
  selectedItems: OptionItem[];
  selectedValues: unknown[];
}

function getItems(select: HTMLElement): OptionItem[] {
  return findState<OptionItem[]>(select, ITEMS) ?? [];
}

/** A list of values or of records both make choices. */
function toItems(value: unknown): OptionItem[] | undefined {
  // Undefined stands for "not a list" and differs from an empty list: the routines keep the old
  // choices for the first and clear them for the second.
  if (!Array.isArray(value)) return undefined;
  return value.map((item) => (typeof item === 'object' && item !== null ? item : { value: item, label: String(item) }));
}

function readSelection(select: HTMLElement): SelectionRecord {
  const items = getItems(select);
  const selectedItems = items.filter((item) => item.selected);
  return { items, selectedItems, selectedValues: selectedItems.map((item) => item.value) };
}

/** Markup may write the choices as options instead of giving a list. */
function adoptOptions(select: HTMLElement): void {
  // A list that is already kept wins over the markup, even an empty one, since an empty array is
  // truthy.
  if (findState(select, ITEMS) || !(select instanceof HTMLSelectElement)) return;
  const items = [...select.options].map(({ value, text, selected }) => ({ value, label: text, selected }));
  keepState(select, ITEMS, items);
}

function placeMenu(menu: ListMenu, select: HTMLElement, ...classes: string[]): void {
  menu.group.classList.add(...classes);
  const { customClass } = select.dataset;
  // An empty class name makes classList.add throw, so a missing or empty data-custom-class ends
  // here.
  if (!customClass) return;
  menu.group.classList.add(customClass);
  menu.menu.classList.add(customClass);
}

function registerMultiSelect(name: string, hasButton: boolean): void {
  registerBinder<unknown>(name, {
    bind(select: HTMLElement) {
      const { minSelection = '0', multiple, withImage } = select.dataset;
      // Without the button the box takes several choices whatever its markup says; with it,
      // data-multiple="false" limits it to one.
      const isMultiple = !hasButton || multiple !== 'false';
      select.toggleAttribute('multiple', isMultiple);
      adoptOptions(select);
      const menu = new ListMenu(select, {
        multiple: isMultiple,
        placeholder: select.dataset['noneSelectedText'] ?? Services.localizationService.tryResolveString('select/none'),
        readEntries() {
          const { items, selectedItems } = readSelection(select);
          // At the minimum the chosen entries are disabled, so that none can be taken away. With
          // data-min-selection="2" and two of five items chosen, those two are locked; choosing a
          // third makes three and unlocks them all.
          const isLeast = Number(minSelection) > 0 && selectedItems.length === Number(minSelection);
          return items.map(
            (item): ListMenuEntry => ({
              value: String(item.value),
              label: item.label ?? String(item.value),
              selected: Boolean(item.selected),
              highlighted: item.highlighted,
              disabled: isLeast && Boolean(item.selected),
              ...(withImage !== undefined && !hasButton ? { image: item.image } : {}),
            }),
          );
        },
        // Entries carry their value as text, so items are compared as text too: an item with value
        // 3 answers to entry '3'. With a single choice allowed, the flags of the other items are
        // cleared in the same pass.
        choose(entry, selected) {
          for (const item of getItems(select)) {
            if (String(item.value) === entry.value) item.selected = selected;
            else if (!isMultiple) item.selected = false;
          }
          // Fired after the flags are set, because readSelection works the selection out from
          // them.
          fireControlEvent(select, 'select', readSelection(select));
        },
        closed: () => fireControlEvent(select, 'closed', readSelection(select)),
        footer: hasButton ? makeButtonRow(select) : undefined,
      });
      placeMenu(menu, select, 'multiselect-parent');
      menu.hear('refreshHighlight', () => menu.refresh());
      keepState(select, MENU, menu);
    },
    unbind: dropMenu,
    routine(select, value) {
      const items = toItems(value);
      if (items) keepState(select, ITEMS, items);
      findState<ListMenu>(select, MENU)?.refresh();
    },
    getValue: (select) => readSelection(select).selectedValues,
  });
}

function makeButtonRow(select: HTMLElement): HTMLElement {
  const row = document.createElement('div');
  row.className = 'dropdown-button-container';
  const button = document.createElement('button');
  // The default type, submit, would send a form that the button stands in.
  button.type = 'button';
  button.className = 'btn';
  button.textContent = select.dataset['buttonlabel'] ?? '';
  button.classList.toggle('tutorial-dropdown-highlight', select.dataset['buttonhighlighted'] === 'true');
  button.addEventListener('click', () => fireControlEvent(select, 'multiselectbuttonclick'));
  row.append(button);
  return row;
}

function dropMenu(select: HTMLElement): void {
  findState<ListMenu>(select, MENU)?.destroy();
  dropState(select, MENU);
  dropState(select, ITEMS);
}

registerMultiSelect('multi-select', false);
registerMultiSelect('multi-select-with-button', true);

/**
 * The selected mark comes from the kept single value and not from the item's own flag, which
 * choosing an entry leaves unchanged.
 */
function toSingleEntry(select: HTMLElement, item: OptionItem, withPictures: boolean): ListMenuEntry {
  const picture = withPictures ? item.target?.img : undefined;
  const pictureParts = picture
    ? { image: picture, imageClass: 'scene-object-image select-object-image' }
    : { labelClass: 'select-object-text' };
  return {
    value: String(item.value),
    label: item.label ?? String(item.value),
    selected: String(item.value) === findState<SingleSelect>(select, 'singleSelect')?.value,
    highlighted: item.highlighted,
    ...(withPictures ? pictureParts : {}),
  };
}

interface SingleSelect {
  value: string | undefined;
}

registerBinder<unknown>('single-select', {
  bind(select: HTMLElement, binding: Binding) {
    adoptOptions(select);
    const state = keepState<SingleSelect>(select, 'singleSelect', { value: undefined });
    const menu = new ListMenu(select, {
      multiple: false,
      placeholder: select.dataset['noneSelectedText'] ?? Services.localizationService.tryResolveString('select/none'),
      showsPicture: select.dataset['showIcon'] !== 'false',
      readEntries() {
        const items = getItems(select);
        const withPictures = select.dataset['showObjectImage'] !== undefined && items.length > 1;
        return items.map((item) => toSingleEntry(select, item, withPictures));
      },
      choose(entry) {
        state.value = entry.value;
        // An index selector publishes a number, '2' as 2, but the kept state stays text because
        // entries are compared as text.
        const value = select.classList.contains('index-selector') ? Number.parseInt(entry.value, 10) : entry.value;
        binding.publish(binding.model, binding.keypath, value);
        fireControlEvent(select, 'singleselect:change', { items: getItems(select), value });
      },
    });
    placeMenu(menu, select, 'single-select-parent');
    menu.hear('select.options.update', (event) => {
      const options = toItems(readTold(event, 'newOptions')) ?? getItems(select);
      // The last item marked as selected wins. If none is marked, the earlier value stays, so new
      // options alone don't clear the choice.
      const chosen = options.findLast((item) => item.selected);
      if (chosen) state.value = String(chosen.value);
      menu.refresh();
    });
    keepState(select, MENU, menu);
  },
  unbind(select) {
    dropMenu(select);
    dropState(select, 'singleSelect');
  },
  routine(select, value) {
    const state = findState<SingleSelect>(select, 'singleSelect');
    const items = toItems(value);
    if (items) keepState(select, ITEMS, items);
    // A list brings both the choices and the value, taken from its last selected item. Anything
    // else is the value itself and leaves the choices alone: 5 selects the entry '5'.
    if (state) state.value = items ? String(items.findLast((item) => item.selected)?.value) : String(value);
    findState<ListMenu>(select, MENU)?.refresh();
  },
  getValue: (select) => findState<SingleSelect>(select, 'singleSelect')?.value,
});

/** Gives a select box its choices. */
registerBinder<unknown>('select-options', (select, value) => {
  const items = toItems(value) ?? [];
  // The list must be kept before the event goes out, since a single select refreshes its menu on
  // hearing it and reads the kept items. A value that is no list empties the box.
  keepState(select, ITEMS, items);
  fireControlEvent(select, 'select.options.update', { newOptions: items });
});
