import type { Delegate } from './delegate';

export type TextFactory = (scope?: unknown) => string;

/** Where a shown text comes from: a dictionary key, a code reference, or the text itself with parts in double braces. */
export type TextTemplate = string | { stringId: string } | { factory: unknown } | { generator: unknown };

export interface LocalizationService {
  readonly Interfaces: {
    readonly Newbie: 'newbie';
    readonly ExperiencedUser: 'experienced';
    readonly Professional: 'pro';
  };
  /** Called when texts on screen have to be written anew. */
  readonly RefreshUIDelegate: Delegate<[]>;
  getLocaleId(): string;
  getInterfaceId(): string;
  setLocalizationContext(localeId: string, interfaceId: string): void;
  /** Holds back the announcements until the returned function is called. */
  beginDataLoading(): () => void;
  addValuesMap(localeId: string, interfaceId: string, values: Readonly<Record<string, unknown>>): void;
  integrateValuesTree(localeId: string, interfaceId: string, tree: unknown, prefix?: string): void;
  addValue(localeId: string, interfaceId: string, key: string, value: unknown): void;
  /** The text of a key such as "buttons/yes", or an empty text. */
  tryResolveString(key: string): string;
  tryResolveObject(key: string): unknown;
  tryResolveOrNull(key: string): unknown;
  tryResolveValue(key: string): unknown;
  /** The text of a key, or the text itself when it holds neither "/" nor ".", with "{{name}}" and "@name" filled in. */
  tryResolveTemplateString(keyOrText: string, scope?: object): string;
  createTextFactory(template?: TextTemplate | null): TextFactory;
  initialize(): Promise<true>;
  loadDictionaryByUrl(url: string): Promise<void>;
  loadDictionariesCollection(urls: readonly string[]): Promise<void>;
}

declare module './services' {
  interface ServiceMap {
    localizationService: LocalizationService;
  }
}
