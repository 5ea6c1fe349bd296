import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import path from 'node:path';

interface BuildFacts {
  deploymentId: string;
  version: string;
  gitInfo: string;
  environment: string;
}

/** The screens around the editor lie beside the page, the editor's areas with the central module. */
async function readView(root: string, name: string): Promise<string> {
  const besideThePage = path.join(root, `modules/page/${name}.html`);
  const file = existsSync(besideThePage) ? besideThePage : path.join(root, `modules/central/views/${name}.html`);
  return readFile(file, 'utf8');
}

/** The page's own screens show before any style sheet has arrived. */
async function readFirstStyles(root: string): Promise<string> {
  const files = ['modules/central/tokens.css', 'modules/page/screens.css'];
  const sheets = await Promise.all(files.map((file) => readFile(path.join(root, file), 'utf8')));
  return `<style>\n${sheets.join('\n')}</style>`;
}

const readTemplate = (root: string, name: string) =>
  readFile(path.join(root, 'modules/bags/common-templates', name), 'utf8');

/** Puts the file that each marker names in its place. */
async function insertFiles(markup: string, marker: RegExp, read: (name: string) => Promise<string>): Promise<string> {
  const names = [...markup.matchAll(marker)].flatMap((match) => match[1] ?? []);
  const texts = await Promise.all(names.map(read));
  const files = new Map(names.map((name, index) => [name, texts[index]?.trim() ?? '']));
  return markup.replace(marker, (_, name: string) => files.get(name) ?? '');
}

/** Each area has its own file: the areas stand complete when the page comes to life, templates they hold included. */
async function insertViews(root: string, page: string): Promise<string> {
  const areas = await insertFiles(page, /<!-- view ([\w-]+) -->/g, (name) => readView(root, name));
  return insertFiles(areas, /<!-- template ([\w/.-]+) -->/g, (name) => readTemplate(root, name));
}

/** Writes the areas, the page's own scripts, the chunks to load ahead and the build's facts into the page template. */
export async function buildPageTemplate(
  root: string,
  pageScripts: ReadonlyMap<string, string>,
  chunks: readonly string[],
): Promise<string> {
  const template = await insertViews(root, await readFile(path.join(root, 'modules/page/index.njk.html'), 'utf8'));
  const firstStyles = await readFirstStyles(root);
  const preloads = chunks.map((chunk) => `<link rel="modulepreload" href="~deployment/${chunk}">`).join('\n    ');
  return template
    .replace(/<script data-page-script="(\w+)"([^>]*)><\/script>/g, (_, name: string, attributes: string) => {
      const code = pageScripts.get(name);
      if (code === undefined)
        throw new Error(`The page template names the page script "${name}", which does not exist.`);
      return `<script${attributes}>${code}</script>`;
    })
    .replace('<!-- first styles -->', () => firstStyles)
    .replace('<!-- chunks to load ahead -->', () => preloads);
}

export function fillBuildFacts(template: string, facts: BuildFacts): string {
  return template.replace(/\[\[(\w+)\]\]/g, (marker, name: string) => {
    const fact = facts[name as keyof BuildFacts];
    return typeof fact === 'string' ? fact : marker;
  });
}
