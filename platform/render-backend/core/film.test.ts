import { expect, test } from 'vitest';
import { BLOCK_SIDE, createFilm, isBlockFinished } from './film';

test.each([
  ['still finds rare light', { samples: 64, error: 0.2 }, false],
  ['has had fewer samples', { samples: 16, error: 0.2 }, true],
  ['is finished itself', { samples: 64, error: 0.09 }, true],
  ['has had all its samples', { samples: 100, error: 0.2 }, true],
])('an even block is finished or not when the one beside it %s', (_, beside, isFinished) => {
  const film = createFilm(2 * BLOCK_SIDE, BLOCK_SIDE);
  film.blockSamples.set([32, beside.samples]);
  film.blockErrors.set([0.05, beside.error]);
  expect(isBlockFinished(film, 0, 0.1)).toBe(isFinished);
});
