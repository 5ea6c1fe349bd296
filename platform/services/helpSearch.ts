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

/** How much more an answer counts when all that is asked for is one of its names. */
const WHOLE_NAME = 3;

const readWord = (term: string): string | null => {
  const word = term.toLowerCase();
  return FILLERS.has(word) ? null : word;
};

const dropFillers = (words: string): string => words.split(/\W+/).map(readWord).filter(Boolean).join(' ');

const toPlainText = (html: string) => html.replace(/<[^>]*>/g, ' ').replace(/&#?\w+;/g, ' ');

/** Finds answers by any of their words, also by misspelled or unfinished ones; the best come first. */
export function createHelpSearch<Answer extends Searched>(answers: readonly Answer[]): (words: string) => Answer[] {
  const search = new MiniSearch({
    fields: ['title', 'aliases', 'text'],
    processTerm: readWord,
    // One letter makes another word of a short one.
    searchOptions: { boost: { title: 4, aliases: 3 }, prefix: true, fuzzy: (term) => term.length > 3 && 0.2 },
  });
  search.addAll(
    answers.map(({ title, aliases, description }, id) => ({
      id,
      title: toPlainText(title),
      aliases: aliases.join(' '),
      text: toPlainText(description),
    })),
  );
  const names = answers.map(({ title, aliases }) => new Set([title.split(':')[0], ...aliases].map(dropFillers)));
  return (words) => {
    const asked = dropFillers(words);
    const boostDocument = (id: number) => (names[id]?.has(asked) ? WHOLE_NAME : 1);
    return search.search(words, { boostDocument }).map(({ id }) => answers[id]);
  };
}
