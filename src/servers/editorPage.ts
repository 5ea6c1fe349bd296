import { readFile } from 'node:fs/promises';
import path from 'node:path';

interface EditorPageOptions {
  /** Where the server is reached, without a slash at the end. */
  websiteUrl: string;
  apiUrl: string;
  deploymentId: string;
  pageContext: unknown;
  /** Further markers of the template with their values, such as "$auth$". */
  markers?: Record<string, string>;
}

/** Fills the page template. Values go in by function, so that a "$&" in a name stays text. */
export function fillEditorPage(template: string, options: EditorPageOptions): string {
  const context = JSON.stringify(options.pageContext).replaceAll('<', '\\u003c');
  let page = template
    .replaceAll('~website', () => options.websiteUrl)
    .replaceAll('~deployment', () => `/app/deployments/${options.deploymentId}`)
    .replaceAll('$api$', () => options.apiUrl);
  for (const [marker, value] of Object.entries(options.markers ?? {})) page = page.replaceAll(marker, () => value);
  // Last, so that nothing in a user's name is taken for a marker.
  return page
    .replace('{{ pageContextAsJSON() | safe }}', () => context)
    .replace(/<head[^>]*>/, (head) => `${head}\n    <script src="/main_world_pre.js"></script>`);
}

/** The editor itself, unless another page of the build is named. */
export async function buildEditorPage(
  dist: string,
  options: EditorPageOptions,
  page = 'index.njk.html',
): Promise<string> {
  const template = path.join(dist, 'app/deployments', options.deploymentId, page);
  return fillEditorPage(await readFile(template, 'utf8'), options);
}
