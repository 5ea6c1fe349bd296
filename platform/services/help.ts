import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import express, { type Request, Router } from 'express';
import { type Article, readArticles, texts } from './articles';
import { createHelpSearch } from './helpSearch';

interface Feature {
  /** "tools:", the tool's type and its id. */
  featureId: string;
  /** A list of names, as text. */
  aliases: string;
}

const PICTURES = '/faq-pictures';

async function readFeatures(): Promise<Feature[]> {
  const folder = path.join(texts, 'features');
  const files = (await readdir(folder)).sort();
  const lists = files.map(async (file) => JSON.parse(await readFile(path.join(folder, file), 'utf8')));
  return (await Promise.all(lists)).flat();
}

/** An article is also found by the other names of its tools. */
function addToolNames(article: Article, features: readonly Feature[]): Article {
  const own = features.filter(({ featureId }) => article.tools.includes(featureId.replace('tools:', '')));
  const names = own.flatMap(({ aliases }) => JSON.parse(aliases) as { name: string }[]).map(({ name }) => name);
  return { ...article, aliases: [...article.aliases, ...names] };
}

async function prepare() {
  const [categories, features] = await Promise.all([readArticles(), readFeatures()]);
  const articles = categories.flatMap(({ questions }) => questions).map((article) => addToolNames(article, features));
  return { categories, search: createHelpSearch(articles) };
}

const readQuery = (request: Request, name: string) => String(request.query[name] ?? '');

/** As many as were asked for. Their pictures get whole addresses, since the page that shows them lies elsewhere. */
function answerPage(request: Request, articles: readonly Article[]) {
  const size = Number(request.query['pageSize']) || articles.length;
  const root = `${request.protocol}://${request.get('host')}${request.baseUrl}${PICTURES}/`;
  return articles.slice(0, size).map(({ title, description }) => ({
    title,
    description: description.replaceAll('src="pictures/', `src="${root}`),
  }));
}

/** What the editor shows its users to read: texts, features and answers to common questions. */
export function createHelp(): Router {
  const router = Router();
  /** Made at the first question: the texts stay as they are while the services run. */
  let help: ReturnType<typeof prepare> | undefined;
  const getHelp = () => {
    help ??= prepare();
    return help;
  };
  router.get('/dictionaries/en-us/newbie/load', async (_request, response) => {
    response.json(JSON.parse(await readFile(path.join(texts, 'dictionary.json'), 'utf8')));
  });
  router.get('/features', async (_request, response) => void response.json(await readFeatures()));
  router.get('/get-faq-categories', async (_request, response) => {
    const { categories } = await getHelp();
    response.json(categories.map(({ questions: _, ...category }) => category));
  });
  router.get('/get-faq-question-by-category-id', async (request, response) => {
    const { categories } = await getHelp();
    const category = categories.find(({ id }) => id === readQuery(request, 'categoryId'));
    if (category) response.json({ ...category, questions: answerPage(request, category.questions) });
    else response.status(404).json({ message: 'There is no such category of questions.' });
  });
  router.get('/faq-search', async (request, response) => {
    const { search } = await getHelp();
    response.json({ results: answerPage(request, search(readQuery(request, 'keywords'))) });
  });
  router.use(PICTURES, express.static(path.join(texts, 'faq/pictures'), { index: false }));
  return router;
}
