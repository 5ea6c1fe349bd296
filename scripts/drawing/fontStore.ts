import { DEFAULT_FONT } from '../../kernel/drawing/builtInFonts';
import { DrawingFonts } from '../../kernel/drawing/drawingFonts';
import { type ParsedFont, parseTypeface, readFontNames } from '../../kernel/drawing/typeface';
import { Services } from '../core/services';
import type { NamedDataItem, NamedDataItemsCollection } from '../storage/defaultStorageService';
import { KnownStorageIdentifiers } from '../storage/storedContent';

/** The fonts that the user has added, kept in the browser's database, and the font that each sketch tool used last. */
interface FontStore {
  /** Fills the catalogue with the stored fonts alone, once: the built-in ones are large, and wait for their first use. */
  loadStoredFonts(): Promise<void>;
  /** Fills the catalogue with the built-in and the stored fonts, once. */
  init(): Promise<void>;
  /** The new font's id, false when it is there already. When storing fails, the font stays for this page. */
  addCustomFont(font: ParsedFont): Promise<string | false>;
  /** The font leaves the catalogue at once. */
  removeCustomFont(id: string): Promise<void>;
  getLastUsedFont(isFreehand: boolean): string;
  setLastUsedFont(isFreehand: boolean, id: string): void;
}

declare module '../core/services' {
  interface ServiceMap {
    fontStore: FontStore;
  }
}

const capitalize = (word: string) => word.charAt(0).toUpperCase() + word.slice(1);

function register({ name, content }: NamedDataItem): void {
  try {
    DrawingFonts.addCustomFont(String(content.id), String(content.name), parseTypeface(String(content.font)));
  } catch (error) {
    globalThis.reportAppWarning(`The stored font "${name}" could not be read and is left out.`, error);
  }
}

async function registerAll(stored: NamedDataItemsCollection): Promise<void> {
  try {
    for (const item of await stored.getItems()) register(item);
  } catch (error) {
    globalThis.reportAppWarning('The stored fonts could not be read.', error);
  }
}

function createFontStore(stored: NamedDataItemsCollection): FontStore {
  const lastUsed = [DEFAULT_FONT, DEFAULT_FONT];
  let loading: Promise<void> | undefined;
  const store: FontStore = {
    loadStoredFonts() {
      loading ??= registerAll(stored);
      return loading;
    },
    async init() {
      await Promise.all([DrawingFonts.init(), store.loadStoredFonts()]);
    },
    async addCustomFont(font) {
      await store.init();
      const { family, style } = readFontNames(font);
      const id = `${family}_${style}`.toLowerCase();
      if (!DrawingFonts.canFontBeAdded(id)) return false;
      const name = `${capitalize(family)} ${capitalize(style)}`;
      const typeface = DrawingFonts.convert(font);
      DrawingFonts.addCustomFont(id, name, typeface);
      await stored.addNewItem({ id, name, font: JSON.stringify(typeface) }, id, KnownStorageIdentifiers.LocalStorage);
      return id;
    },
    async removeCustomFont(id) {
      DrawingFonts.removeCustomFont(id);
      for (const [tool, used] of lastUsed.entries()) if (used === id) lastUsed[tool] = DEFAULT_FONT;
      const items = (await stored.getItems()).filter(({ name }) => name === id);
      await Promise.all(items.map(({ token }) => stored.deleteItemByToken(token)));
    },
    getLastUsedFont: (isFreehand) => lastUsed[Number(isFreehand)],
    setLastUsedFont(isFreehand, id) {
      lastUsed[Number(isFreehand)] = id;
    },
  };
  return store;
}

Services.addFactory('fontStore', [
  'defaultStorageService',
  (storage) =>
    createFontStore(storage.getNamedDataItemsCollectionForToolOrComponent('services/drawingService', 'font')),
]);
Services.eventManagerService.Central.Application.Loaded.subscribe(
  'services/fontStore',
  () => void Services.fontStore.loadStoredFonts(),
);
