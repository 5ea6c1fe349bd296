/** A list of things of one type, perhaps within a scope such as the object whose faces they are. */
export class UIContextItemsList<Item = unknown> {
  #scopeType: string | undefined;
  #scope: unknown;
  readonly #itemsType: string;
  #items: Item[];

  constructor(itemsType: string, items: Item[] = [], scopeType?: string, scope?: unknown) {
    this.#itemsType = itemsType;
    this.#items = items;
    this.#scopeType = scopeType;
    this.#scope = scope;
  }

  itemsType = (): string => this.#itemsType;
  scopeType = (): string | undefined => this.#scopeType;
  scope = (): unknown => this.#scope;
  hasScope = (): boolean => this.#scope !== undefined && this.#scope !== null;

  setScope(scopeType?: string, scope?: unknown): this {
    this.#scopeType = scopeType;
    this.#scope = scope;
    return this;
  }

  get = (index: number): Item | undefined => this.#items[index];
  /** The list itself, not a copy. */
  exposeItemsToToPipeline = (): Item[] => this.#items;

  add(item: Item): this {
    this.#items.push(item);
    return this;
  }

  clear(): this {
    return this.replaceItems([]);
  }

  updateItems(items: readonly Item[]): this {
    return this.replaceItems([...items]);
  }

  /** Takes the given list over without copying it. */
  replaceItems(items: Item[]): this {
    this.#items = items;
    return this;
  }

  size = (): number => this.#items.length;
  isEmpty = (): boolean => this.#items.length === 0;
  hasItems = (): boolean => this.#items.length > 0;

  forEach(visit: (item: Item, index: number) => void, receiver?: unknown): this {
    this.#items.forEach(visit, receiver);
    return this;
  }

  filter(accept: (item: Item, index: number) => boolean, receiver?: unknown): UIContextItemsList<Item> {
    return this.#withItems(this.#items.filter(accept, receiver));
  }

  slice = (begin?: number, end?: number): UIContextItemsList<Item> => this.#withItems(this.#items.slice(begin, end));
  spawn = (): UIContextItemsList<Item> => this.slice();

  /** A list of what the mapper makes of the items; nothing is dropped, a list gives its elements. */
  transformTo<Made>(
    scopeType: string | undefined,
    scope: unknown,
    itemsType: string,
    mapper: (...args: never[]) => Made | readonly Made[] | null | undefined,
    receiver?: unknown,
  ): UIContextItemsList<Made> {
    const make = (item: Item) => Reflect.apply(mapper, receiver, receiver ? (item as unknown[]) : [item]);
    const made = this.#items.flatMap((item) => make(item) ?? []) as Made[];
    return new UIContextItemsList(itemsType, made, scopeType, scope);
  }

  #withItems(items: Item[]): UIContextItemsList<Item> {
    return new UIContextItemsList(this.#itemsType, items, this.#scopeType, this.#scope);
  }
}
