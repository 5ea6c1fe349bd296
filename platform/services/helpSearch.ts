import MiniSearch from 'minisearch';

/** An answer that users can look for. */
export interface Question {
  title: string;
  description: string;
  /** Other words for what it is about. */
  aliases?: string[];
}

/** Words that stand in every other question. */
const FILLERS = new Set(
  'a an and are as at be can do does for from how i in into is it make my of on or the to what when where which why with'.split(
    ' ',
  ),
);

/** Finds questions by any of their words, also by misspelled or unfinished ones; the best come first. */
export function createHelpSearch(questions: readonly Question[]): (words: string) => Question[] {
  const search = new MiniSearch<Question & { id: number }>({
    fields: ['title', 'aliases', 'description'],
    extractField: (question, field) => String(Reflect.get(question, field) ?? ''),
    processTerm(term) {
      const word = term.toLowerCase();
      return FILLERS.has(word) ? null : word;
    },
    searchOptions: { boost: { title: 4, aliases: 3 }, prefix: true, fuzzy: 0.2 },
  });
  search.addAll(questions.map((question, id) => ({ ...question, id })));
  return (words) => search.search(words).map(({ id }) => questions[id]);
}
