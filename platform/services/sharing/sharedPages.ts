import { type Request, type Response, Router } from 'express';
import type { User } from '../accounts';
import { type Collection, idOf, type SharedItem, type SharedItems } from './sharedItems';

const PLACES = [
  { collection: 'sharedObjects', address: '/shared-objects', parameter: 'object' },
  { collection: 'sharedTutorials', address: '/tutorials', parameter: 'tutorial' },
] as const satisfies { collection: Collection; address: string; parameter: string }[];

const NOTHING_SHARED =
  'You have shared none yet. Choose "Record Tutorial" in the editor\'s Tutorials menu, then press "Share".';

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
const toText = (value: unknown): string => String(value).replace(/[&<>"']/g, (sign) => ENTITIES[sign]);

const createPage = (title: string, content: string): string => `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <title>${toText(title)}</title>
    <link rel="icon" href="/pages/logo.png">
    <link rel="stylesheet" href="/pages/site.css">
  </head>
  <body>
    <main>
${content}
    </main>
  </body>
</html>
`;

function describeItem({ name, description, tags, imageUrl }: SharedItem, opening: string): string {
  const picture = imageUrl && `      <p><img class="shared-picture" src="${toText(imageUrl)}" alt=""></p>\n`;
  const tagLine = tags.length > 0 ? `      <p class="or">${toText(tags.join(', '))}</p>\n` : '';
  return `      <h1>${toText(name)}</h1>
${picture}      <p class="description">${toText(description)}</p>
${tagLine}      <p><a class="button main" href="${toText(opening)}">Open in Corvane</a></p>`;
}

const send = (response: Response, page: string, status = 200): void => {
  // Names and texts come from users, so nothing on the page may run.
  response.set('Content-Security-Policy', "default-src 'none'; img-src 'self' data:; style-src 'self'");
  response.status(status).type('html').send(page);
};

/** A page for each shared item, for anybody who has its link. */
export function createSharedPages(
  items: SharedItems,
  editorUrl: string,
  findUser: (request: Request) => Promise<User | undefined>,
): Router {
  const wayBack = `      <p class="or"><a href="${editorUrl}">Back to the editor</a></p>`;
  const router = Router({ strict: true });
  for (const { collection, address, parameter } of PLACES) {
    router.get(`${address}/:key`, async ({ params }, response) => {
      const item = await items.findByKey(collection, params.key);
      if (!item?.isFinished)
        return send(
          response,
          createPage('Nothing here', `      <h1>There is nothing under this link.</h1>\n${wayBack}`),
          404,
        );
      send(response, createPage(item.name, describeItem(item, `${editorUrl}?${parameter}=${idOf(item)}`)));
    });
  }
  router.get('/my-tutorials', async (request, response) => {
    const user = await findUser(request);
    if (!user) return response.redirect('/login');
    const own = (await items.listOf('sharedTutorials', user.id)).filter(({ isFinished }) => isFinished);
    const rows = own.map(({ key, name }) => `        <li><a href="/tutorials/${key}">${toText(name)}</a></li>`);
    const list = rows.length > 0 ? `      <ul>\n${rows.join('\n')}\n      </ul>` : `      <p>${NOTHING_SHARED}</p>`;
    send(response, createPage('Your tutorials', `      <h1>Your tutorials</h1>\n${list}\n${wayBack}`));
  });
  return router;
}
