/*
 * Checks the style sheets and inline styles of the modules folder in two ways. The first test
 * collects declarations and reports those that spell out a colour or a length. The second reads
 * the tokens of each theme and computes the contrast of text colours on the grounds they may stand
 * on. Both gather all offenders into one list, so a failure shows them together.
 */
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';

const modules = fileURLToPath(new URL('../../modules', import.meta.url));
const NAMED = 'white|black|red|green|blue|yellow|orange|purple|pink|gr[ae]y|cyan|magenta|silver|navy|teal';
/**
 * A name counts only when no letter, digit or hyphen adjoins it, so `white-space` passes and
 * `color: white` does not.
 */
const COLOUR = new RegExp(`#[0-9a-f]{3,8}\\b|\\b(?:rgb|hsl|oklch|lab)a?\\(|(?<![\\w-])(?:${NAMED})(?![\\w-])`, 'i');
/**
 * Relative units such as em and % pass. The lookbehind skips digits within a name, as in
 * `--gap-4px`.
 */
const LENGTH = /(?<![\w.#-])-?(?:\d*\.)?\d+(?:px|rem|pt|cm|mm)\b/i;

/** The declarations of a style sheet, without comments, addresses and conditions of media queries. */
function readDeclarations(css: string): string[] {
  // Media conditions have to go because custom properties do not work in them, so their lengths
  // must be written out.
  const plain = css
    .replace(/\/\*[\s\S]*?\*\//g, '')
    .replace(/url\([^)]*\)/g, '')
    .replace(/@(?:media|container)[^{]*\{/g, '{');
  // A match must end before a semicolon or a closing brace. A selector such as `a:hover` is
  // followed by an opening brace and is left out.
  return [...plain.matchAll(/[\w-]+\s*:\s*[^;{}]+(?=[;}])/g)].map(([declaration]) => declaration);
}

async function readStyles(): Promise<[string, string[]][]> {
  const files = (await readdir(modules, { recursive: true })).filter((file) => /\.(css|html)$/.test(file));
  return Promise.all(
    files
      .filter((file) => path.basename(file) !== 'tokens.css')
      .map(async (file): Promise<[string, string[]]> => {
        const text = await readFile(path.join(modules, file), 'utf8');
        if (file.endsWith('.css')) return [file, readDeclarations(text)];
        return [file, [...text.matchAll(/\sstyle="([^"]*)"/g)].flatMap(([, style]) => style?.split(';') ?? [])];
      }),
  );
}

test('colours, radii and distances stand in tokens.css only', async () => {
  const strays = (await readStyles()).flatMap(([file, declarations]) =>
    declarations.filter((text) => COLOUR.test(text) || LENGTH.test(text)).map((text) => `${file}: ${text}`),
  );
  expect(strays).toEqual([]);
});

type Colour = [red: number, green: number, blue: number, alpha: number];

function parseColour(text: string): Colour {
  const short = text.slice(1);
  // Short forms double each digit: #fa0 becomes ffaa00, which is 255, 170, 0. Without an alpha
  // pair the colour is opaque.
  const digits = short.length < 6 ? [...short].map((digit) => digit + digit).join('') : short;
  const [red = 0, green = 0, blue = 0, alpha = 255] = (digits.match(/../g) ?? []).map((pair) =>
    Number.parseInt(pair, 16),
  );
  return [red, green, blue, alpha / 255];
}

/**
 * The relative luminance of WCAG, from 0 for black to 1 for white. Alpha is ignored, so a
 * transparent colour must go through `cover` first.
 */
function lightness([red, green, blue]: Colour): number {
  const linear = (value: number) => (value <= 10 ? value / 255 / 12.92 : ((value / 255 + 0.055) / 1.055) ** 2.4);
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

/**
 * Sorting makes the order of the arguments irrelevant. The result runs from 1 for equal colours to
 * 21 for black and white.
 */
function contrast(one: Colour, other: Colour): number {
  const [dark = 0, light = 0] = [lightness(one), lightness(other)].sort((a, b) => a - b);
  return (light + 0.05) / (dark + 0.05);
}

/** What a colour with transparency looks like on another one. */
function cover(top: Colour, ground: Colour): Colour {
  // At an alpha of 0.25, 200 over 100 gives 50 + 75 = 125.
  const mix = (index: 0 | 1 | 2) => top[index] * top[3] + ground[index] * (1 - top[3]);
  return [mix(0), mix(1), mix(2), 1];
}

test.each(['dark', 'light'])('text is readable on every ground of the %s theme', async (theme) => {
  const css = await readFile(path.join(modules, 'central/tokens.css'), 'utf8');
  // Takes the text from the theme's `color-scheme` line to the next closing brace, so the tokens
  // have to follow that line within the same rule.
  const rule = css.slice(css.indexOf(`color-scheme: ${theme};`)).split('}')[0] ?? '';
  const token = (name: string) => parseColour(rule.match(new RegExp(`--${name}: (#\\w+);`))?.[1] ?? '');
  const grounds = ['canvas', 'panel', 'raised', 'hover', 'field'].map((name): [string, Colour] => [name, token(name)]);
  grounds.push(['selected', cover(token('accent-soft'), token('panel'))]);
  const pairs = ['text', 'quiet', 'faint', 'accent', 'good', 'warn', 'bad', 'x', 'y', 'z'].flatMap((name) =>
    grounds.map(([ground, colour]) => ({ pair: `${name} on ${ground}`, ratio: contrast(token(name), colour) })),
  );
  pairs.push({ pair: 'accent-ink on accent', ratio: contrast(token('accent-ink'), token('accent')) });
  pairs.push({ pair: 'bad-ink on bad', ratio: contrast(token('bad-ink'), token('bad')) });
  // 4.5 is the WCAG minimum for normal text. The negated comparison also catches NaN, which `ratio
  // < 4.5` would let through.
  expect(pairs.filter(({ ratio }) => !(ratio >= 4.5))).toEqual([]);
});
