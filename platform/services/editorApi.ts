import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { Router } from 'express';

const texts = fileURLToPath(new URL('./texts', import.meta.url));

/** The lists of every area's file, one after the other. */
async function readLists(folder: string): Promise<unknown[]> {
  const files = (await readdir(path.join(texts, folder))).filter((file) => file.endsWith('.json')).sort();
  const lists = await Promise.all(files.map((file) => readFile(path.join(texts, folder, file), 'utf8')));
  return lists.flatMap((list) => JSON.parse(list));
}

/** What the editor asks of its maker while it runs. */
export function createEditorApi(): Router {
  const router = Router();
  router.get('/dictionaries/en-us/newbie/load', async (_request, response) => {
    response.json(JSON.parse(await readFile(path.join(texts, 'dictionary.json'), 'utf8')));
  });
  router.get('/features', async (_request, response) => {
    response.json(await readLists('features'));
  });
  return router;
}
