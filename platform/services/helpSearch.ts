import MiniSearch from 'minisearch';

/** What a search looks through. */
interface Searched {
  title: string;
  /** HTML. */
  description: string;
  /** Other words for what it is about. */
  aliases: readonly string[];
}

/** Words that stand in every other question. */
const FILLERS = new Set(
  'a an and are as at be can do does for from how i in into is it make my of on or the to what when where which why with'.split(
    ' ',
  ),
);

const toPlainText = (html: string) => html.replace(/<[^>]*>/g, ' ').replace(/&#?\w+;/g, ' ');

/** Finds answers by any of their words, also by misspelled or unfinished ones; the best come first. */
export function createHelpSearch<Answer extends Searched>(answers: readonly Answer[]): (words: string) => Answer[] {
  const search = new MiniSearch({
    fields: ['title', 'aliases', 'text'],
    processTerm(term) {
      const word = term.toLowerCase();
      return FILLERS.has(word) ? null : word;
    },
    searchOptions: { boost: { title: 4, aliases: 3 }, prefix: true, fuzzy: 0.2 },
  });
  search.addAll(
    answers.map(({ title, aliases, description }, id) => ({
      id,
      title: toPlainText(title),
      aliases: aliases.join(' '),
      text: toPlainText(description),
    })),
  );
  return (words) => search.search(words).map(({ id }) => answers[id]);
}
