import { closeWhenLeft, keepBeside, swallowSecondClick } from './floating';

export interface ListMenuEntry {
  value: string;
  label: string;
  selected: boolean;
  image?: string | undefined;
  imageClass?: string;
  labelClass?: string;
  /** A playing tutorial asks for it. */
  highlighted?: boolean | undefined;
  disabled?: boolean;
}

interface ListMenuOptions {
  /** Several entries can be chosen: the list stays open and shows boxes to tick. */
  multiple: boolean;
  /** What the button says while nothing is chosen. */
  placeholder: string;
  readEntries(): readonly ListMenuEntry[];
  choose(entry: ListMenuEntry, selected: boolean): void;
  opened?(menu: HTMLElement): void;
  closed?(): void;
  /** Whether the button shows the picture of what is chosen; true unless told otherwise. */
  showsPicture?: boolean;
  /** Called when the list is scrolled to within 10 pixels of its end. */
  reachedEnd?(): void;
  footer?: HTMLElement | undefined;
}

const KEY_STEPS: Record<string, number> = {
  ArrowDown: 1,
  ArrowUp: -1,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
};

/** A button that names what is chosen, and below it the list to choose from. It stands in place of a select element. */
export class ListMenu {
  readonly group = document.createElement('div');
  readonly button = document.createElement('button');
  readonly menu = document.createElement('div');
  readonly #select: HTMLElement;
  readonly #options: ListMenuOptions;
  readonly #listeners = new AbortController();
  #stop: (() => void) | undefined;
  #typed = '';
  #typedAt = 0;

  constructor(select: HTMLElement, options: ListMenuOptions) {
    this.#select = select;
    this.#options = options;
    this.group.className = 'select-box';
    this.button.type = 'button';
    this.button.className = 'select-toggle crv-form-control';
    this.button.setAttribute('aria-haspopup', 'listbox');
    this.menu.className = 'dropdown-menu select-menu block-hotkeys';
    this.menu.setAttribute('role', 'listbox');
    this.menu.setAttribute('aria-multiselectable', String(options.multiple));
    this.group.append(this.button);
    this.button.addEventListener('click', () => (this.isOpen() ? this.close() : this.open()));
    this.button.addEventListener('keydown', (event) => this.#openByKey(event));
    this.menu.addEventListener('keydown', (event) => this.#useKey(event));
    this.menu.addEventListener('scroll', () => this.#noticeEnd());
    select.classList.add('select-field');
    select.after(this.group);
    this.refresh();
  }

  isOpen(): boolean {
    return this.#stop !== undefined;
  }

  /** Reads the entries again. */
  refresh(): void {
    const entries = this.#options.readEntries();
    const chosen = entries.filter((entry) => entry.selected);
    this.button.replaceChildren(...this.#nameChosen(chosen), makeIcon('crv-icon-chevron-down'));
    this.button.classList.toggle('nothing-chosen', chosen.length === 0);
    if (!this.isOpen()) return;
    const focused = this.#rows().indexOf(document.activeElement as HTMLElement);
    const { scrollTop } = this.menu;
    this.menu.replaceChildren(...entries.map((entry) => this.#makeRow(entry)));
    if (this.#options.footer) this.menu.append(this.#options.footer);
    this.menu.scrollTop = scrollTop;
    this.#rows()[focused]?.focus({ preventScroll: true });
  }

  open(): void {
    if (this.isOpen() || this.button.disabled) return;
    document.body.append(this.menu);
    const stopPlacing = keepBeside(this.button, this.menu, { matchWidth: true });
    const stopWatching = closeWhenLeft([this.group, this.menu], (byKey) => {
      this.close();
      if (byKey) this.button.focus();
    });
    this.#stop = () => {
      stopPlacing();
      stopWatching();
    };
    this.button.setAttribute('aria-expanded', 'true');
    this.refresh();
    this.#options.opened?.(this.menu);
    const rows = this.#rows();
    (rows.find((row) => row.ariaSelected === 'true') ?? rows[0])?.focus();
  }

  close(): void {
    if (!this.#stop) return;
    this.#stop();
    this.#stop = undefined;
    this.menu.remove();
    this.button.setAttribute('aria-expanded', 'false');
    this.#options.closed?.();
  }

  /** Listens to the element that the list stands for, as long as it does. */
  hear(type: string, listener: (event: Event) => void): void {
    this.#select.addEventListener(type, listener, { signal: this.#listeners.signal });
  }

  destroy(): void {
    this.close();
    this.#listeners.abort();
    this.group.remove();
    this.#select.classList.remove('select-field');
  }

  #nameChosen(chosen: readonly ListMenuEntry[]): Node[] {
    const text = document.createElement('span');
    text.className = 'select-value';
    text.textContent = chosen.map((entry) => entry.label).join(', ') || this.#options.placeholder;
    const [only] = chosen;
    const { showsPicture = true } = this.#options;
    return chosen.length === 1 && only?.image && showsPicture ? [makeImage(only), text] : [text];
  }

  #makeRow(entry: ListMenuEntry): HTMLElement {
    const row = document.createElement('div');
    row.className = 'menu-row select-row';
    row.tabIndex = -1;
    row.setAttribute('role', 'option');
    row.ariaSelected = String(entry.selected);
    row.dataset['value'] = entry.value;
    row.classList.toggle('active', entry.selected);
    row.classList.toggle('disable', Boolean(entry.disabled));
    row.classList.toggle('tutorial-dropdown-highlight', Boolean(entry.highlighted));
    if (this.#options.multiple) {
      const box = document.createElement('span');
      box.className = 'checkbox-control';
      row.append(box);
    }
    if (entry.image) row.append(makeImage(entry));
    const label = document.createElement('span');
    label.className = ['select-label', entry.labelClass].filter(Boolean).join(' ');
    label.textContent = entry.label;
    row.append(label);
    row.addEventListener('click', () => this.#choose(entry));
    return row;
  }

  #choose(entry: ListMenuEntry): void {
    if (entry.disabled) return;
    this.#options.choose(entry, this.#options.multiple ? !entry.selected : true);
    if (!this.#options.multiple) {
      this.close();
      swallowSecondClick();
      this.button.focus();
    }
    this.refresh();
  }

  #rows(): HTMLElement[] {
    return [...this.menu.querySelectorAll<HTMLElement>('.select-row')];
  }

  #openByKey(event: KeyboardEvent): void {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    event.stopPropagation();
    this.open();
  }

  #useKey(event: KeyboardEvent): void {
    const rows = this.#rows();
    const current = rows.indexOf(document.activeElement as HTMLElement);
    const steps = KEY_STEPS[event.key];
    event.stopPropagation();
    if (steps !== undefined) rows[Math.min(Math.max(current + steps, 0), rows.length - 1)]?.focus();
    else if (event.key === 'Enter' || event.key === ' ') rows[current]?.click();
    else if (event.key === 'Tab') this.close();
    else if (event.key.length === 1) this.#findByLetters(event.key, rows);
    else return;
    if (event.key !== 'Tab') event.preventDefault();
  }

  /** Letters typed within a second find the entry that begins with them. */
  #findByLetters(letter: string, rows: readonly HTMLElement[]): void {
    this.#typed = performance.now() - this.#typedAt < 1000 ? this.#typed + letter : letter;
    this.#typedAt = performance.now();
    const start = this.#typed.toLowerCase();
    rows.find((row) => row.textContent?.trim().toLowerCase().startsWith(start))?.focus();
  }

  #noticeEnd(): void {
    const { scrollTop, clientHeight, scrollHeight } = this.menu;
    if (scrollHeight - scrollTop - clientHeight <= 10) this.#options.reachedEnd?.();
  }
}

function makeIcon(name: string): HTMLElement {
  const icon = document.createElement('i');
  icon.className = name;
  return icon;
}

function makeImage({ image, imageClass }: ListMenuEntry): HTMLImageElement {
  const picture = document.createElement('img');
  picture.className = imageClass ?? 'dropdown-image';
  picture.src = image ?? '';
  picture.alt = '';
  return picture;
}
