import { Services } from '../../core/services';
import { resolveFunction } from '../code/codeReferences';
import type { CodeReference } from '../code/codeService';
import type { ApplicationHotKey, KeyHandler } from './hotKeysService';
import { makeDisplayName } from './keyNames';

export const GLOBAL_CONTEXT = 'global';
const ARROWS = new Set(['up', 'down', 'left', 'right']);

interface BindingOptions {
  description?: string;
  isMenuKey?: boolean;
  allowInInputs?: boolean;
  arrowLike?: boolean;
  hotKeyId?: string;
  isExtraKey?: boolean;
  contextId?: string;
  useInstantHandling?: boolean;
}

/** A hot key known by its id. */
export class NamedHotKey implements ApplicationHotKey {
  readonly id: string;
  readonly contextId: string;
  readonly keyCode: string;
  readonly extraHotkeys: string[] = [];
  readonly #handler: KeyHandler;

  constructor(id: string, handler: KeyHandler, contextId: string, key: string) {
    this.id = id;
    this.#handler = handler;
    this.contextId = contextId || GLOBAL_CONTEXT;
    this.keyCode = key;
  }

  get name(): string {
    return this.#handler.hotKeyName;
  }

  get useInstantHandling(): boolean {
    return this.#handler.useInstantHandling;
  }

  simulate(): unknown {
    return this.#handler.callback();
  }

  isInCurrentContext(): boolean {
    return this.contextId === Services.hotKeysService.getCurrentContextId();
  }

  addExtraKey(keyName: string): void {
    this.extraHotkeys.push(keyName);
  }
}

/** Which key calls what: for the whole editor, per keyboard context, and what returns when a menu shortcut goes. */
export class KeyBindings {
  readonly contexts = new Map<string, Map<string, KeyHandler>>([[GLOBAL_CONTEXT, new Map()]]);
  readonly hotKeys = new Map<string, ApplicationHotKey>();
  readonly #defaults = new Map<string, KeyHandler>();
  readonly #platformKey: string;

  constructor(platformKey: string) {
    this.#platformKey = platformKey;
  }

  get global(): Map<string, KeyHandler> {
    return this.contexts.get(GLOBAL_CONTEXT) ?? new Map();
  }

  makeHandler(key: string, handler: CodeReference, options: BindingOptions): KeyHandler {
    const call = resolveFunction(handler);
    const isArrowKey = options.arrowLike === true || ARROWS.has(key);
    return {
      callback: () => call(),
      isArrowKey,
      allowInInputs: !isArrowKey && options.allowInInputs === true,
      isMenuKey: options.isMenuKey !== false,
      description: options.description ?? '',
      hotKeyName: makeDisplayName(key, this.#platformKey),
      useInstantHandling: options.useInstantHandling ?? false,
    };
  }

  install(keyName: string, reference: CodeReference, options: BindingOptions): KeyHandler {
    const { hotKeyId, isExtraKey, contextId = GLOBAL_CONTEXT } = options;
    const key = keyName.toLowerCase();
    const known = hotKeyId ? this.hotKeys.get(hotKeyId) : undefined;
    if (known && !isExtraKey) throw new Error(`hotKeyId is not unique ${hotKeyId}`);
    const handler = this.makeHandler(key, reference, options);
    const context = contextId || GLOBAL_CONTEXT;
    let keys = this.contexts.get(context);
    if (!keys) {
      keys = new Map();
      this.contexts.set(context, keys);
    }
    keys.set(key, handler);
    if (known) known.addExtraKey(key);
    else if (hotKeyId) this.hotKeys.set(hotKeyId, new NamedHotKey(hotKeyId, handler, context, key));
    return handler;
  }

  setDefault(keyName: string, reference: CodeReference, isMenuKey?: boolean): void {
    const key = keyName.toLowerCase();
    this.#defaults.set(key, this.makeHandler(key, reference, { isMenuKey }));
  }

  removeShortcut(keyName: string): void {
    const key = keyName.toLowerCase();
    const original = this.#defaults.get(key);
    if (original) this.global.set(key, original);
    else this.global.delete(key);
  }
}
