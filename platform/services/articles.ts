import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { Marked } from 'marked';

export const texts = fileURLToPath(new URL('./texts', import.meta.url));
const faq = path.join(texts, 'faq');

/** An answer that users can look for. */
export interface Article {
  /** HTML, as is the description. */
  title: string;
  description: string;
  /** The tools that it is about, as "type:id". */
  tools: string[];
  /** Other words for what it is about. */
  aliases: string[];
}

interface ArticleCategory {
  id: string;
  urlName: string;
  title: string;
  questions: Article[];
}

const marked = new Marked();

const readList = (text: string, name: string): string[] =>
  (new RegExp(`^<!-- ${name}: (.*) -->$`, 'm').exec(text)?.[1] ?? '').split(', ').filter(Boolean);

/** The title is the first heading; comments below it name the tools and other words. */
function readArticle(text: string): Article {
  const [, title = '', body = ''] = /^# (.+)\n([\s\S]*)$/.exec(text) ?? [];
  if (!title) throw new Error(`An article begins with its title as a heading, not with "${text.slice(0, 40)}".`);
  return {
    title: marked.parseInline(title, { async: false }),
    description: marked.parse(body.replace(/^<!-- .* -->\n/gm, ''), { async: false }),
    tools: readList(body, 'tools'),
    aliases: readList(body, 'aliases'),
  };
}

/** The file names give the order within a category. */
async function readCategory({ id, ...rest }: Omit<ArticleCategory, 'questions'>): Promise<ArticleCategory> {
  const folder = path.join(faq, id);
  const files = existsSync(folder) ? (await readdir(folder)).filter((file) => file.endsWith('.md')).sort() : [];
  const questions = files.map(async (file) => readArticle(await readFile(path.join(folder, file), 'utf8')));
  return { id, ...rest, questions: await Promise.all(questions) };
}

/** The help articles by category; an empty category is left out. */
export async function readArticles(): Promise<ArticleCategory[]> {
  const categories = JSON.parse(await readFile(path.join(faq, 'categories.json'), 'utf8'));
  const read: ArticleCategory[] = await Promise.all(categories.map(readCategory));
  return read.filter(({ questions }) => questions.length > 0);
}
