import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const read = (file: string) => readFileSync(fileURLToPath(new URL(file, import.meta.url)), 'utf8');

/** A page of the runtime's own, whole in itself. Its scripts find `data` as `pageData`; texts from outside go there. */
export function localPage(name: string, title: string, data: unknown): string {
  const pageData = JSON.stringify(data).replaceAll('<', '\\u003c');
  const shownTitle = title.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  return `<!doctype html>
<html lang="en">
<head><meta charset="utf-8"><title>${shownTitle}</title>
<style>${read('../../modules/central/tokens.css')}${read('pages/local.css')}</style></head>
<body class="dark-mode"><script>const pageData = ${pageData};</script>${read(`pages/${name}.html`)}</body>
</html>`;
}
