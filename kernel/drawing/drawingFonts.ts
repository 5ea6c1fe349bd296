import { hooks } from '../base/hooks';
import { THREEkv } from '../base/namespace';
import { BUILT_IN_FONTS, DEFAULT_FONT, FONTS_FOLDER } from './builtInFonts';
import { convert, parseTypeface, type Typeface } from './typeface';
import { TypefaceFont } from './typefaceFont';

interface FontEntry {
  id: string;
  label: string;
  isCustom: boolean;
  fontType: TypefaceFont;
}

const fontData = BUILT_IN_FONTS.map(({ id, file, family, style }) => ({
  id,
  label: `${family} ${style}`,
  url: `~currentDeployment/${FONTS_FOLDER}/${file}`,
}));
const fonts: Record<string, FontEntry | undefined> = Object.create(null);
let loading: Promise<void> | undefined;

async function loadBuiltIn({ id, label, url }: (typeof fontData)[number]): Promise<void> {
  try {
    const response = await fetch(hooks.resolveAddress(url));
    if (!response.ok) throw new Error(`The server answered ${response.status}.`);
    fonts[id] = { id, label, isCustom: false, fontType: new TypefaceFont(parseTypeface(await response.text())) };
  } catch (error) {
    hooks.reportWarning(`The font "${label}" could not be loaded and is left out.`, error);
  }
}

/** The outline fonts that texts are drawn with, by their ids. */
export const DrawingFonts = {
  fontData,
  fonts,
  convert,

  /** Loads the built-in fonts, once; whoever draws text awaits it. */
  init(): Promise<void> {
    loading ??= Promise.all(fontData.map(loadBuiltIn)).then(() => {});
    return loading;
  },

  addCustomFont(id: string, label: string, typeface: Typeface): void {
    fonts[id] = { id, label, isCustom: true, fontType: new TypefaceFont(typeface) };
  },

  removeCustomFont(id: string): void {
    if (DrawingFonts.canFontBeRemoved(id)) delete fonts[id];
  },

  /** The id of a built-in font is taken before that font has arrived. */
  canFontBeAdded: (id: string): boolean => !fonts[id] && !fontData.some((font) => font.id === id),

  canFontBeRemoved: (id: string): boolean => fonts[id]?.isCustom === true,

  /** By their labels, the user's own last. */
  getFontStylesList(): { value: string; label: string }[] {
    return Object.values(fonts)
      .filter((font) => font !== undefined)
      .sort((one, other) => Number(one.isCustom) - Number(other.isCustom) || one.label.localeCompare(other.label))
      .map(({ id, label }) => ({ value: id, label }));
  },

  /** The default font stands in for one that is gone; there is none before `init` has ended. */
  getFontType: (id: string): TypefaceFont | undefined => (fonts[id] ?? fonts[DEFAULT_FONT])?.fontType,
};

declare module '../base/namespace' {
  interface KernelMembers {
    DrawingFonts: typeof DrawingFonts;
  }
}

THREEkv.DrawingFonts = DrawingFonts;
