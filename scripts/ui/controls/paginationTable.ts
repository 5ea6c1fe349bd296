import { Services } from '../../core/services';
import { registerBinder } from '../binding/registry';
import { openHistoryPicture } from '../dialogs/historyPicture';
import type { BoundView } from '../templatesManager';
import { fireControlEvent } from '../widgets/controlEvent';
import { findState, keepState } from './controlTemplate';

const PAGE_SIZE = 10;
const BUILD_DELAY = 500;
const DEFAULT_ROW = `
  <div class="page-row" data-index="[[index]]">
    <span class="obj-action" title="[[action]]">[[action]]</span>
    <span class="obj-name" title="[[names]]">[[name]]</span>
    <span class="obj-time">[[time]]</span>
    <span class="obj-restore"><i class="crv-icon-restore"></i></span>
  </div>`;

/** One change of the project, as the history panel lists it. */
interface HistoryRow {
  index: number;
  action: string;
  objectData: { name?: string; names?: readonly string[] };
  time: string;
  toolIcon?: string;
}

type RowValues = Readonly<Record<string, string>>;

function readValues({ index, action, objectData, time, toolIcon = '' }: HistoryRow): RowValues {
  const { name = '', names = [] } = objectData;
  return { index: String(index), action, name, names: names.join(', '), time, toolIcon };
}

const fill = (text: string, values: RowValues) => text.replace(/\[\[(\w+)\]\]/g, (_, key: string) => values[key] ?? '');

/** Values in bindings stand between quotes, which they must not end. */
function fillAttributes(element: Element, values: RowValues): void {
  for (const { name, value } of [...element.attributes]) {
    if (!value.includes('[[')) continue;
    const isBinding = name.startsWith('rv-');
    const given = Object.entries(values).map(([key, text]) => [key, isBinding ? text.replace(/['"]/g, '') : text]);
    element.setAttribute(name, fill(value, Object.fromEntries(given)));
  }
}

/** Makes a row; its texts are filled in by the answered function, once the row is bound: names are no bindings. */
function makeRow(markup: string, row: HistoryRow): { content: DocumentFragment; writeTexts: () => void } {
  const template = document.createElement('template');
  template.innerHTML = markup.replaceAll(' xrv-', ' rv-');
  const { content } = template;
  const values = readValues(row);
  for (const element of content.querySelectorAll('*')) fillAttributes(element, values);
  const texts: Text[] = [];
  const walker = document.createTreeWalker(content, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    if (walker.currentNode instanceof Text && walker.currentNode.data.includes('[[')) texts.push(walker.currentNode);
  }
  const writeTexts = () => {
    for (const text of texts) text.data = fill(text.data, values);
  };
  return { content, writeTexts };
}

/** Turns the pages of the history panel. */
class HistoryPager {
  readonly #strip: HTMLElement;
  readonly #count: number;
  readonly #pageWidth: number;
  #page = 0;

  constructor(strip: HTMLElement, count: number, pageWidth: number) {
    this.#strip = strip;
    this.#count = count;
    this.#pageWidth = pageWidth;
    const panel = document.getElementById('history-panel');
    const next = panel?.querySelector<HTMLElement>('.next-page-btn');
    const previous = panel?.querySelector<HTMLElement>('.prev-page-btn');
    const update = () => {
      const info = panel?.querySelector('.page-info');
      if (info) info.textContent = this.#describe();
      for (const button of [next, previous]) button?.classList.toggle('hidden', count <= PAGE_SIZE);
      previous?.classList.toggle('disabled', this.#page === 0);
      next?.classList.toggle('disabled', this.#page === this.#lastPage);
    };
    const turn = (step: number) => () => {
      this.#page = Math.min(Math.max(this.#page + step, 0), this.#lastPage);
      this.#strip.style.marginLeft = `${-this.#page * this.#pageWidth}px`;
      update();
    };
    // Assigned, not added: a click turns one page, however often the table has been built.
    if (next) next.onclick = turn(1);
    if (previous) previous.onclick = turn(-1);
    update();
  }

  get #lastPage(): number {
    return Math.max(0, Math.ceil(this.#count / PAGE_SIZE) - 1);
  }

  #describe(): string {
    if (this.#count === 0) return Services.localizationService.tryResolveString('historyPages/empty');
    if (this.#count <= PAGE_SIZE) return '';
    const first = this.#page * PAGE_SIZE;
    return `${first + 1}-${Math.min(first + PAGE_SIZE, this.#count)} of ${this.#count}`;
  }
}

function takeRowMarkup(table: HTMLElement): string {
  const template = table.querySelector('.row-template');
  if (template) keepState(table, 'inlinedTemplateMarkup', template.innerHTML);
  return findState<string>(table, 'inlinedTemplateMarkup') ?? DEFAULT_ROW;
}

function openSnapshot(picture: HTMLElement): void {
  const { objName = '', hqImage = '', actionName = '' } = picture.dataset;
  openHistoryPicture({ objName, hqImage, actionName });
}

function hearClicks(table: HTMLElement): void {
  table.onclick = ({ target }) => {
    const element = target instanceof Element ? target : null;
    const picture = element?.closest<HTMLElement>('.image-container-scene-snapshot');
    if (picture) openSnapshot(picture);
    const row = element?.closest('.obj-restore')?.closest<HTMLElement>('[data-index]');
    if (row) fireControlEvent(table, 'row:select', { value: Number(row.dataset['index']) });
  };
}

function unbindRows(table: HTMLElement): void {
  findState<BoundView>(table, 'latestDataView')?.unbind();
  table.classList.remove('bound');
}

function build(table: HTMLElement, strip: HTMLElement, markup: string, rows: readonly HistoryRow[]): void {
  const pageWidth = document.querySelector('.history-grid')?.clientWidth ?? table.clientWidth;
  const pages = Math.ceil(rows.length / PAGE_SIZE);
  const made = rows.map((row) => makeRow(markup, row));
  strip.style.width = `${pages * pageWidth}px`;
  for (let page = 0; page < pages; page++) {
    const element = document.createElement('div');
    element.className = 'history-page';
    element.style.width = `${pageWidth}px`;
    element.append(...made.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE).map(({ content }) => content));
    strip.append(element);
  }
  new HistoryPager(strip, rows.length, pageWidth);
  hearClicks(table);
  if (rows.length === 0) return;
  keepState(table, 'latestDataView', Services.templatesManager.bindMarkup(strip, {}));
  for (const { writeTexts } of made) writeTexts();
  table.classList.add('bound');
}

const timers = new WeakMap<HTMLElement, ReturnType<typeof setTimeout>>();

registerBinder<readonly HistoryRow[] | undefined>('pagination-table', {
  block: true,
  unbind(table) {
    clearTimeout(timers.get(table));
    unbindRows(table);
  },
  routine(table, rows) {
    const markup = takeRowMarkup(table);
    const strip = document.createElement('div');
    strip.className = 'history-table full-width';
    unbindRows(table);
    table.replaceChildren(strip);
    clearTimeout(timers.get(table));
    timers.set(
      table,
      setTimeout(() => build(table, strip, markup, rows ?? []), BUILD_DELAY),
    );
  },
});
