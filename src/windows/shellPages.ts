import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

const read = (file: string) => readFile(fileURLToPath(new URL(file, import.meta.url)), 'utf8');

const escapeAttribute = (text: string) => text.replaceAll('&', '&amp;').replaceAll('"', '&quot;');

/** A page of the shell's own: whole in itself, so that it shows without any server. */
async function buildPage(name: string, title: string, websiteUrl = ''): Promise<string> {
  const [body, tokens, styles, logo] = await Promise.all([
    read(`pages/${name}.html`),
    read('../../modules/central/tokens.css'),
    read('pages/shell.css'),
    read('../../data/img/logo.svg'),
  ]);
  const picture = `data:image/svg+xml;base64,${Buffer.from(logo).toString('base64')}`;
  return `<!doctype html>
<html lang="en">
<head><meta charset="utf-8"><title>${title}</title><style>${tokens}${styles}</style></head>
<body class="dark-mode" data-website-url="${escapeAttribute(websiteUrl)}">${body.replace('{{logo}}', picture)}</body>
</html>`;
}

export const loginPage = (websiteUrl: string) => buildPage('login', 'Corvane Login', websiteUrl);
export const loadingPage = () => buildPage('loading', 'Corvane');
export const offlinePage = () => buildPage('offline', 'Internet connection required');
