/*
 * Answers keys and templates with the text to show, taken from one dictionary for each pair of
 * locale and interface level. Loading and adding fill the dictionaries through dictionaryOf, while
 * reading picks one through findDictionary, which falls back step by step to "en-us" and "newbie".
 * Factories made from a stringId keep the text they have read and compare its edition with the
 * shared counter, so a change in the dictionaries reaches them only after that counter has moved
 * on. A context change and the end of a bulk load therefore raise it before they call the refresh
 * delegate and broadcast.
 */
import { Delegate } from './delegate';
import { isTemplate, type TextGenerator } from './expressions/Expressions';
import { isTree, LocalizationDictionary } from './localizationDictionary';
import { type ServiceMap, Services } from './services';

export type TextFactory = (scope?: unknown, data?: unknown) => string;

/** Where a shown text comes from: a dictionary key, a code reference, or the text itself with parts in double braces. */
export type TextTemplate =
  string | { readonly stringId?: string; readonly factory?: unknown; readonly generator?: unknown };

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

const Interfaces = { Newbie: 'newbie', ExperiencedUser: 'experienced', Professional: 'pro' } as const;
/**
 * Widened to plain strings on purpose: includes would otherwise accept only the three literal ids,
 * not an id that still has to be checked.
 */
const INTERFACE_IDS: readonly string[] = Object.values(Interfaces);
const DEFAULT_LOCALE = 'en-us';

type CodeReference = Parameters<ServiceMap['codeService']['resolveFunction']>[0];

function isInterfaceId(id: string): boolean {
  return INTERFACE_IDS.includes(id);
}

/** The files that "data/localization.json" lists, with the locale and the interface level they belong to. */
function* listDictionaryFiles(localization: unknown): Generator<[localeId: string, interfaceId: string, file: string]> {
  // Only a missing "locales" node is an error; a locale without interfaces or a level without
  // files yields nothing. For example
  // {"locales":{"de":{"interfaces":{"pro":{"files":["a.json"]}}}}} yields "de", "pro", "a.json".
  // Where a level has both lists, "dictionaries" wins over "files".
  const locales = isTree(localization) ? localization['locales'] : undefined;
  if (!isTree(locales)) throw new Error('Expected locales as root node at data/localization.json file');
  for (const [localeId, locale] of Object.entries(locales)) {
    const levels = isTree(locale) ? locale['interfaces'] : undefined;
    for (const [interfaceId, level] of Object.entries(levels ?? {})) {
      const files = isTree(level) ? (level['dictionaries'] ?? level['files']) : undefined;
      for (const file of Array.isArray(files) ? files : []) yield [localeId, interfaceId, String(file)];
    }
  }
}

/** Replaces every "@name" by the value of that name; what was put in is not looked through again. */
function fillNames(text: string, scope: object): string {
  // The replacement is passed as a function because replaceAll would read "$&" or "$$" in a plain
  // replacement text as a pattern; this way such a value goes in unchanged.
  return Object.entries(scope).reduce(
    (filled, [name, value]) => filled.replaceAll(`@${name}`, () => String(value)),
    text,
  );
}

export function createLocalizationService(
  events: Pick<ServiceMap['eventManagerService'], 'Central' | 'Localization'>,
  expressions: ServiceMap['Expressions'],
  http: Pick<ServiceMap['HttpService'], 'getJSON'>,
  services: Pick<ServiceMap, 'siteLoader' | 'codeService'>,
): LocalizationService {
  const dictionaries = new Map<string, LocalizationDictionary>();
  const templates = new Map<string, TextGenerator>();
  const RefreshUIDelegate = new Delegate<[]>();
  let localeId = DEFAULT_LOCALE;
  let interfaceId: string = Interfaces.Newbie;
  let loading = false;
  /** Counts the announcements: text factories read their text again when it has moved on. */
  let edition = 0;

  // Creates the dictionary on first use, so reading may leave an empty one behind, and callers
  // never get undefined. An empty level and "default" both mean "newbie": addValue('de',
  // 'default', …) writes where a newbie with locale "de" reads.
  function dictionaryOf(locale: string, level: string): LocalizationDictionary {
    const id = !level || level === 'default' ? Interfaces.Newbie : level;
    const key = `${locale} ${id}`;
    const dictionary = dictionaries.get(key) ?? new LocalizationDictionary(locale, id);
    dictionaries.set(key, dictionary);
    return dictionary;
  }

  // With "de" and "pro" selected, a key is sought in de/pro, de/newbie, en-us/pro and finally
  // en-us/newbie. The locale thus counts for more than the level. The last dictionary is returned
  // without asking whether it has the key, so what a missing key resolves to is decided there.
  function findDictionary(key: string): LocalizationDictionary {
    const places = [
      [localeId, interfaceId],
      [localeId, Interfaces.Newbie],
      [DEFAULT_LOCALE, interfaceId],
    ] as const;
    for (const [locale, level] of places) {
      const dictionary = dictionaryOf(locale, level);
      if (dictionary.hasValue(key)) return dictionary;
    }
    return dictionaryOf(DEFAULT_LOCALE, Interfaces.Newbie);
  }

  function announceLoaded(): void {
    if (loading) return;
    // Raised before the broadcasts, so that a text factory called by a listener already reads the
    // new text.
    edition++;
    events.Localization.DictionariesLoaded.broadcast();
    events.Central.DictionariesLoaded.broadcast();
  }

  function makeStringFactory(stringId: string): TextFactory {
    // Lower than any edition, so the first call always reads. Until then nothing is looked up, and
    // the factory may be created before its dictionary is loaded.
    let readAt = -1;
    let generate: TextFactory = () => '';
    return (scope) => {
      if (readAt !== edition) {
        generate = compileReferences(service.tryResolveString(stringId));
        readAt = edition;
      }
      return generate(scope);
    };
  }

  /** Texts of the dictionary name code references between their braces, not plain expressions. */
  function compileReferences(text: string): TextFactory {
    if (!isTemplate(text)) return () => text;
    // Splitting at the double braces puts plain text at even places and references at odd ones:
    // "Hi {{a.b}}!" becomes "Hi ", "a.b", "!". References are resolved once here, and each call of
    // the factory only runs the resolved functions with its scope.
    const pieces = text.split(/[{}]{2}/).map((piece, index): TextFactory => {
      if (index % 2 === 0) return () => piece;
      const resolved = services.codeService.resolveFunction(piece);
      return (scope) => String(resolved(scope));
    });
    return (scope) => pieces.map((piece) => piece(scope)).join('');
  }

  const service: LocalizationService = {
    Interfaces,
    RefreshUIDelegate,
    getLocaleId: () => localeId,
    getInterfaceId: () => interfaceId,

    setLocalizationContext(newLocaleId, newInterfaceId) {
      // Selecting the current context again causes no refresh and no events.
      if (newLocaleId === localeId && newInterfaceId === interfaceId) return;
      // Checked before anything is assigned, so a wrong level throws and leaves the old context in
      // force. The locale is not checked; an unknown one just finds its texts in the fallback
      // dictionaries.
      if (!isInterfaceId(newInterfaceId)) {
        const valid = INTERFACE_IDS.join(', ');
        throw new Error(`Invalid interface id: ${newInterfaceId}. Only these interfaces are valid: ${valid}`);
      }
      localeId = newLocaleId;
      interfaceId = newInterfaceId;
      edition++;
      RefreshUIDelegate.call(service);
      events.Localization.DictionarySelected.broadcast();
      events.Central.DictionarySelected.broadcast();
    },

    beginDataLoading() {
      loading = true;
      return () => {
        // Has to be cleared before announceLoaded, which returns at once while loading is set. The
        // edition also moves before the refresh, since the redrawn parts call their text factories
        // again.
        loading = false;
        edition++;
        RefreshUIDelegate.call(service);
        announceLoaded();
      };
    },

    addValuesMap(locale, level, values) {
      dictionaryOf(locale, level).merge(values);
      announceLoaded();
    },

    integrateValuesTree(locale, level, tree, prefix) {
      dictionaryOf(locale, level).integrateValuesTree(tree, prefix);
      announceLoaded();
    },

    // Announces nothing and leaves the edition alone, unlike addValuesMap: a text factory that has
    // already read its text keeps it until something else moves the edition on.
    addValue: (locale, level, key, value) => dictionaryOf(locale, level).mapValue(key, value),

    tryResolveString(key) {
      // One leading slash is dropped, so "/buttons/yes" and "buttons/yes" are the same key.
      // Choosing the dictionary and reading from it must both use the shortened path. The three
      // lookups below take their key as given.
      const path = key.replace(/^\//, '');
      return findDictionary(path).resolveString(path);
    },
    tryResolveObject: (key) => findDictionary(key).resolveObject(key),
    tryResolveOrNull: (key) => findDictionary(key).resolveOrNull(key),
    tryResolveValue: (key) => findDictionary(key).getValue(key),

    tryResolveTemplateString(keyOrText, scope) {
      // A single "/" or "." makes the whole argument a key, so "Hello {{name}}" is used as text,
      // whereas "Saved." is looked up in the dictionaries.
      const text = /[/.]/.test(keyOrText) ? service.tryResolveString(keyOrText) : keyOrText;
      if (!text || !scope) return text;
      // Compiled templates are kept by their text and not by their key. After a change of locale
      // the same key gives another text and so another entry, which is why nothing has to be
      // cleared.
      let generate = templates.get(text);
      if (!generate) {
        generate = expressions.interpolate(text);
        templates.set(text, generate);
      }
      return text.includes('@') ? fillNames(generate(scope), scope) : generate(scope);
    },

    createTextFactory(template) {
      // An empty string ends here too. Of an object, factory is taken before generator and both
      // before stringId; one that has none of them throws now, not when the text is first shown.
      if (!template) return () => '';
      if (typeof template === 'string') return expressions.interpolate(template);
      const reference = template.factory ?? template.generator;
      if (reference) return services.codeService.resolveFunction<string>(reference as CodeReference);
      if (template.stringId) return makeStringFactory(template.stringId);
      throw new Error('Text template lacks of the generate id (stringId property)');
    },

    async initialize() {
      const { siteLoader } = services;
      const localization = await http.getJSON(
        siteLoader.resolveDeploymentUrl('~currentDeployment/data/localization.json'),
      );
      const loads = [...listDictionaryFiles(localization)].map(async ([locale, level, file]) => {
        const tree = await http.getJSON(siteLoader.resolveDeploymentUrl(file));
        if (isTree(tree)) dictionaryOf(locale, level).integrateValuesTree(tree);
      });
      // One file that fails to load rejects the whole initialization, and the edition then stays
      // as it was. Success moves the edition but broadcasts nothing.
      await Promise.all(loads);
      edition++;
      return true;
    },

    async loadDictionaryByUrl(url) {
      const collection = await http.getJSON(url);
      if (!isTree(collection)) throw new Error('no data to parse');
      for (const [locale, levels] of Object.entries(collection)) {
        for (const [level, values] of Object.entries(levels ?? {})) {
          // The file maps locale to level to values. Levels other than the three known ids are
          // skipped, "default" included. Nothing is announced here; loadDictionariesCollection
          // does that for its whole batch.
          if (isInterfaceId(level)) dictionaryOf(locale, level).merge(isTree(values) ? values : {});
        }
      }
    },

    async loadDictionariesCollection(urls) {
      const endDataLoading = service.beginDataLoading();
      // The failure is reported rather than passed on, so that endDataLoading still runs. Without
      // that call the loading flag would stay set and hold back every later announcement.
      await Promise.all(urls.map((url) => service.loadDictionaryByUrl(url))).catch((error: unknown) => {
        globalThis.reportAppWarning('A dictionary could not be loaded', error);
      });
      endDataLoading();
    },
  };
  return service;
}

// The names stand in the order of the parameters of createLocalizationService, which comes last; a
// change to one list needs the same change in the other.
Services.addFactory('localizationService', [
  'eventManagerService',
  'Expressions',
  'HttpService',
  'Services',
  createLocalizationService,
]);
