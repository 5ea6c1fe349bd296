import { enclosedVolume } from './enclosed';
import { type Body, labelPieces, layerBodies, sortIntoBodies } from './shells';
import type { Triangles } from './triangles';

export interface Substance {
  /** 0 of an open surface. Where bodies overlap, no more than what they fill together. */
  volume: number;
  /** How many parts have no common vertex. */
  pieces: number;
}

const volumeOfBody = ([outer, ...cavities]: Body) =>
  cavities.reduce((rest, { volume }) => rest - Math.abs(volume), Math.abs(outer.volume));

export function measureSubstance({ positions, triangles }: Triangles): Substance {
  const pieces = labelPieces(triangles, 3, positions.length / 3).sizes.length;
  if (enclosedVolume({ positions, triangles }) === 0) return { volume: 0, pieces };
  // Sorting may turn triangles round.
  const layers = layerBodies(sortIntoBodies({ positions, triangles: triangles.slice() }), 0);
  const volumes = layers.map((bodies) => bodies.reduce((sum, body) => sum + volumeOfBody(body), 0));
  return { volume: Math.max(...volumes, 0), pieces };
}
