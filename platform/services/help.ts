import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Request, Router } from 'express';
import { createHelpSearch, type Question } from './helpSearch';

const texts = fileURLToPath(new URL('./texts', import.meta.url));

interface Category {
  id: string;
  urlName: string;
  title: string;
  questions: Question[];
}

async function readTexts<Content>(folder: string): Promise<Content[]> {
  const files = (await readdir(path.join(texts, folder))).filter((file) => file.endsWith('.json')).sort();
  return Promise.all(files.map(async (file) => JSON.parse(await readFile(path.join(texts, folder, file), 'utf8'))));
}

const readQuery = (request: Request, name: string) => String(request.query[name] ?? '');

function takePage<Item>(request: Request, items: Item[]): Item[] {
  const size = Number(request.query['pageSize']);
  return size > 0 ? items.slice(0, size) : items;
}

/** What the editor shows its users to read: texts, features and answers to common questions. */
export function createHelp(): Router {
  const router = Router();
  /** Made at the first search: the texts stay as they are while the services run. */
  let search: Promise<ReturnType<typeof createHelpSearch>> | undefined;
  const prepareSearch = async () =>
    createHelpSearch((await readTexts<Category>('faq')).flatMap(({ questions }) => questions));
  router.get('/dictionaries/en-us/newbie/load', async (_request, response) => {
    response.json(JSON.parse(await readFile(path.join(texts, 'dictionary.json'), 'utf8')));
  });
  router.get('/features', async (_request, response) => {
    response.json((await readTexts<unknown[]>('features')).flat());
  });
  router.get('/get-faq-categories', async (_request, response) => {
    const categories = await readTexts<Category>('faq');
    response.json(categories.map(({ questions: _, ...category }) => category));
  });
  router.get('/get-faq-question-by-category-id', async (request, response) => {
    const category = (await readTexts<Category>('faq')).find(({ id }) => id === readQuery(request, 'categoryId'));
    if (category) response.json({ ...category, questions: takePage(request, category.questions) });
    else response.status(404).json({ message: 'There is no such category of questions.' });
  });
  router.get('/faq-search', async (request, response) => {
    search ??= prepareSearch();
    response.json({ results: takePage(request, (await search)(readQuery(request, 'keywords'))) });
  });
  return router;
}
