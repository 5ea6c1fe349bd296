const search = document.querySelector<HTMLInputElement>('#search-printer');

function readPattern(text: string): RegExp | undefined {
  try {
    return new RegExp(text, 'i');
  } catch {
    return undefined;
  }
}

/** A text that is no pattern yet, as in the middle of typing one, leaves the tiles as they are. */
function filterTiles(): void {
  const pattern = readPattern(search?.value ?? '');
  if (!pattern) return;
  for (const tile of document.querySelectorAll<HTMLElement>('.grid .module')) {
    tile.hidden = !pattern.test(tile.querySelector('.name')?.textContent ?? '');
  }
}

search?.addEventListener('input', filterTiles);
filterTiles();
