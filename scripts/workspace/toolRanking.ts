/** A helper of drawing, which nobody starts on purpose. */
const UNSHOWN_TOOL = 'splineMove';

/** Of tools with the number of their uses, in the order of first use: the most used first, of equal ones the newer. */
export function rankTools(counter: Readonly<Record<string, number>>, amount: number): string[] {
  return Object.entries(counter)
    .filter(([id]) => id !== UNSHOWN_TOOL)
    .reverse()
    .sort(([, one], [, other]) => other - one)
    .slice(0, amount)
    .map(([id]) => id);
}
