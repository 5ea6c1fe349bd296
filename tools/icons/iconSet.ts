import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { iconClassOf, readTools } from '../build/toolFiles';

/** One stroke for every icon, in units of the 24 × 24 drawing. */
const STROKE = 1.6;

const PREFIX = 'crv-icon-';
const OWN = 'own:';

/** The drawing of an icon: its lines, and the areas that the coloured set tints. */
interface IconDrawing {
  lines: string;
  areas: string;
}

type IconSet = ReadonlyMap<string, IconDrawing>;

function readShapes(svg: string): string[] {
  return [...svg.matchAll(/<(?:path|circle|rect|line|ellipse|polyline|polygon)\b[^>]*>/g)]
    .map(([shape]) => shape.replace(/\s*\/?>$/, '/>').replace(/\s+/g, ' '))
    .filter((shape) => !shape.includes('M0 0h24v24H0z'));
}

export async function readDrawing(root: string, source: string): Promise<IconDrawing> {
  const file = source.startsWith(OWN)
    ? path.join(root, 'tools/icons/drawings', `${source.slice(OWN.length)}.svg`)
    : path.join(root, 'node_modules/@tabler/icons/icons/outline', `${source}.svg`);
  if (!existsSync(file)) throw new Error(`The icon drawing "${source}" does not exist (${file}).`);
  const shapes = readShapes(await readFile(file, 'utf8'));
  const isArea = (shape: string) => shape.includes('fill-opacity');
  return { lines: shapes.filter((shape) => !isArea(shape)).join(''), areas: shapes.filter(isArea).join('') };
}

/** Every icon class with its drawing: those of the tools' folders, and those that the areas list in `tools/icons/maps`. */
export async function readIconSet(root: string): Promise<IconSet> {
  const folder = path.join(root, 'tools/icons/maps');
  const icons = new Map<string, IconDrawing>();
  const add = async (name: string, source: string, file: string) => {
    if (icons.has(PREFIX + name)) throw new Error(`${file} lists the icon "${name}", which another map has already.`);
    icons.set(PREFIX + name, await readDrawing(root, source));
  };
  for (const file of (await readdir(folder)).sort()) {
    const map: Record<string, string> = JSON.parse(await readFile(path.join(folder, file), 'utf8'));
    for (const [name, source] of Object.entries(map)) await add(name, source, file);
  }
  const tools = await readTools(root);
  for (const { iconName, icon, file } of tools) if (icon) await add(iconName, icon, file);
  const bare = tools.find((tool) => !icons.has(iconClassOf(tool)));
  if (bare) throw new Error(`${bare.file}: "${bare.id}" needs an "icon", or the "iconName" of one that exists.`);
  return icons;
}

export function toSvg(shapes: string): string {
  const attributes = `fill="none" stroke="#000" stroke-width="${STROKE}" stroke-linecap="round" stroke-linejoin="round"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" ${attributes}>${shapes}</svg>`;
}

export function toPicture(shapes: string): string {
  const encoded = toSvg(shapes)
    .replaceAll('currentColor', '#000')
    .replaceAll('"', "'")
    .replace(/[%#<>]/g, encodeURIComponent);
  return `url("data:image/svg+xml,${encoded}")`;
}

/** A name made at run time may have no drawing: it shows nothing, not a full square. */
const NOTHING = 'linear-gradient(transparent, transparent)';

const ANY_ICON = `[class^="${PREFIX}"], [class*=" ${PREFIX}"]`;

/** The icon classes: an icon is as large as its type and has its colour. */
function writeFont(icons: IconSet): string {
  const rules = [...icons].map(([name, { lines, areas }]) => `.${name} { --drawing: ${toPicture(areas + lines)}; }`);
  return `${ANY_ICON} { display: inline-flex; flex: none; width: 1em; height: 1em; line-height: 1; }
:is(${ANY_ICON})::before {
  content: ""; width: 1em; height: 1em; background: currentColor;
  -webkit-mask: var(--drawing, ${NOTHING}) center / contain no-repeat; mask: var(--drawing, ${NOTHING}) center / contain no-repeat;
}
${rules.join('\n')}
`;
}

/** Icons of two tones: the areas take the colour of the state, the lines the colour of the text. */
function writeColored(icons: IconSet): string {
  const tinted = [...icons].filter(([, { areas }]) => areas);
  const rules = tinted.map(
    ([name, { lines, areas }]) =>
      `.multi-colored-icon.${name} { --drawing: ${toPicture(lines)}; --drawing-areas: ${toPicture(areas)}; }`,
  );
  return `.multi-colored-icon { position: relative; color: var(--icon-lines); }
.multi-colored-icon::after {
  content: ""; position: absolute; inset: 0; background: var(--icon-tint);
  -webkit-mask: var(--drawing-areas, ${NOTHING}) center / contain no-repeat;
  mask: var(--drawing-areas, ${NOTHING}) center / contain no-repeat;
}
.active .multi-colored-icon { --icon-lines: var(--accent); --icon-tint: var(--accent); }
${rules.join('\n')}
`;
}

const GREY = `.multi-colored-icon { --icon-lines: var(--text); --icon-tint: var(--quiet); }
`;

const DISABLED = `.disabled .multi-colored-icon { --icon-lines: var(--faint); --icon-tint: var(--faint); }
`;

/** The icon style sheets by their place below "styles/fonts". */
export function writeIconSheets(icons: IconSet): Record<string, string> {
  return {
    'corvane-font-v3/corvane.css': writeFont(icons),
    'multicolor-icons/corvane-grey.css': GREY,
    'multicolor-icons/corvane-colored.css': writeColored(icons),
    'multicolor-icons/corvane-disabled.css': DISABLED,
  };
}
