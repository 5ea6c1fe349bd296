import { refuseStrayFiles } from '../shared/strayFiles';

/** For whom no other printer fits. */
const GENERAL_PRINTER = 'Custom FFF printer';

const search = document.querySelector<HTMLInputElement>('#search-printer');
const noMatch = document.querySelector<HTMLElement>('#no-printer');

/** "Ender-3", "ender 3" and "ender3" are the same. */
const readWords = (text: string): string[] => text.toLowerCase().split(/[\s_-]+/);

function readPattern(text: string): RegExp | undefined {
  try {
    return new RegExp(text, 'i');
  } catch {
    return undefined;
  }
}

function filterTiles(): void {
  const wanted = search?.value.trim() ?? '';
  const pattern = readPattern(wanted);
  const words = readWords(wanted);
  const tiles = [...document.querySelectorAll<HTMLElement>('.grid .module')];
  const nameOf = (tile: HTMLElement) => tile.querySelector('.name')?.textContent ?? '';
  const isMatch = (tile: HTMLElement) => {
    const name = nameOf(tile);
    return pattern?.test(name) || words.every((word) => readWords(name).join('').includes(word));
  };
  const matches = tiles.filter(isMatch);
  // An open bracket is the beginning of a pattern.
  if (!pattern && matches.length === 0) return;
  const shown = matches.length > 0 ? matches : tiles.filter((tile) => nameOf(tile) === GENERAL_PRINTER);
  for (const tile of tiles) tile.hidden = !shown.includes(tile);
  if (noMatch) noMatch.hidden = matches.length > 0;
}

search?.addEventListener('input', filterTiles);
filterTiles();
refuseStrayFiles(window);
