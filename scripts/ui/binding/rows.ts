import { returnFocus } from '../keys/reachedButtons';
import { NameScope } from './expression';

/** The bound markup of one row or branch; its root may be exchanged while it is bound. */
export interface Branch {
  readonly root: ChildNode;
  update(): void;
  unbind(): void;
}

type BindBranch = (element: Element, scope: NameScope) => Branch;

interface Row {
  readonly item: unknown;
  readonly names: Record<string, unknown>;
  readonly branch: Branch;
  /** Where the row stood before this change; -1 for a new one. */
  oldIndex: number;
}

/** One element per item of a list, kept with its item wherever that moves. */
export class Rows {
  #rows: Row[] = [];
  readonly #marker: Comment;
  readonly #template: Element;
  readonly #itemName: string;
  readonly #scope: NameScope;
  readonly #bindBranch: BindBranch;

  constructor(marker: Comment, template: Element, itemName: string, scope: NameScope, bindBranch: BindBranch) {
    this.#marker = marker;
    this.#template = template;
    this.#itemName = itemName;
    this.#scope = scope;
    this.#bindBranch = bindBranch;
  }

  show(items: readonly unknown[]): void {
    const old = this.#rows;
    const shortest = Math.min(old.length, items.length);
    let start = 0;
    while (start < shortest && Object.is(old[start]?.item, items[start])) start++;
    let oldEnd = old.length;
    let newEnd = items.length;
    while (oldEnd > start && newEnd > start && Object.is(old[oldEnd - 1]?.item, items[newEnd - 1])) {
      oldEnd--;
      newEnd--;
    }
    if (start === oldEnd && start === newEnd) return;
    const next = old[oldEnd]?.branch.root ?? this.#marker;
    const { activeElement: focused } = document;
    const place = old.findIndex(({ branch }) => branch.root === focused);
    const giveBackChoice = readChoice(this.#marker);
    const changed = this.#match(old.slice(start, oldEnd), items.slice(start, newEnd), start);
    this.#rows = [...old.slice(0, start), ...changed, ...old.slice(oldEnd)];
    placeRows(changed, next);
    giveBackChoice?.();
    for (let index = start; index < this.#rows.length; index++) {
      const names = this.#rows[index]?.names;
      if (names && names['$index'] !== index) names['$index'] = index;
    }
    if (focused && !focused.isConnected) returnFocus(focused, this.#rows[place]?.branch.root);
  }

  update(): void {
    for (const { branch } of this.#rows) branch.update();
  }

  clear(): void {
    for (const row of this.#rows) dropRow(row);
    this.#rows = [];
  }

  /** Takes each item's old row, makes the missing ones and drops the rest. */
  #match(old: Row[], items: readonly unknown[], start: number): Row[] {
    const free = new Map<unknown, Row[]>();
    for (const [index, row] of old.entries()) {
      row.oldIndex = index;
      const same = free.get(row.item);
      if (same) same.push(row);
      else free.set(row.item, [row]);
    }
    const rows = items.map((item, index) => free.get(item)?.shift() ?? this.#makeRow(item, start + index));
    for (const left of free.values()) for (const row of left) dropRow(row);
    return rows;
  }

  #makeRow(item: unknown, index: number): Row {
    const names: Record<string, unknown> = { [this.#itemName]: item, $index: index };
    const element = this.#template.cloneNode(true) as Element;
    // A root needs a parent while it is bound: a condition on it may exchange it.
    document.createDocumentFragment().append(element);
    return { item, names, branch: this.#bindBranch(element, new NameScope(names, this.#scope)), oldIndex: -1 };
  }
}

/** A select box whose options are made anew would choose one of them by itself, and not the first. */
function readChoice({ parentNode: list }: Comment): (() => void) | undefined {
  if (!(list instanceof HTMLSelectElement)) return undefined;
  const { value } = list;
  return () => {
    const option = [...list.options].find((option) => option.value === value) ?? list.options[0];
    if (option) option.selected = true;
  };
}

function dropRow({ branch }: Row): void {
  branch.unbind();
  branch.root.remove();
}

/** Moves as few rows as possible: the longest run that is in order already stays, and with it the focus. */
function placeRows(rows: readonly Row[], next: ChildNode): void {
  const staying = longestRising(rows.map((row) => row.oldIndex));
  let anchor = next;
  for (let index = rows.length - 1; index >= 0; index--) {
    const root = rows[index]?.branch.root;
    if (!root) continue;
    if (!staying.has(index)) anchor.before(root);
    anchor = root;
  }
}

/** The positions of a longest rising subsequence; negative values never belong to it. */
function longestRising(values: readonly number[]): Set<number> {
  const tails: number[] = [];
  const previous = new Int32Array(values.length).fill(-1);
  for (const [index, value] of values.entries()) {
    if (value < 0) continue;
    let low = 0;
    let high = tails.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((values[tails[middle] ?? 0] ?? 0) < value) low = middle + 1;
      else high = middle;
    }
    if (low > 0) previous[index] = tails[low - 1] ?? -1;
    tails[low] = index;
  }
  const rising = new Set<number>();
  for (let index = tails.at(-1) ?? -1; index >= 0; index = previous[index] ?? -1) rising.add(index);
  return rising;
}
