import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';

const BAGS = ['common-templates', 'core-dialogs-templates'] as const;

/** Joins one bag: each file becomes a template named by its place in the bag's folder. */
async function joinBag(folder: string, bag: string): Promise<string> {
  const files = existsSync(folder) ? (await readdir(folder, { recursive: true })).sort() : [];
  const templates = await Promise.all(
    files
      .filter((file) => file.endsWith('.html'))
      .map(async (file) => {
        const markup = (await readFile(path.join(folder, file), 'utf8')).trim();
        if (markup.includes('</script')) throw new Error(`The template ${file} holds a script, which would end it.`);
        const name = file.replaceAll('\\', '/');
        return `<script type="text/html" class="template" data-src="${name}">${markup}</script>`;
      }),
  );
  return `${templates.join('\n')}
<script>Corvane.Templates.captureNewTemplatesFromTheBag("${bag}");</script>
`;
}

/** Writes the two files that bring the editor's small templates into the page in one go. */
export async function writeTemplateBags(root: string, folder: string): Promise<void> {
  const views = path.join(folder, 'modules/central/views');
  await mkdir(views, { recursive: true });
  for (const bag of BAGS) {
    await writeFile(path.join(views, `${bag}.html`), await joinBag(path.join(root, 'modules/bags', bag), bag));
  }
}
