/*
 * Judges how much of a solid survived its rebuilding and puts that into words for the user. Volume
 * and number of pieces are measured on both sides; if either is worse, the solid is rebuilt at
 * rising levels until one suffices. This search can cost several full rebuilds, so it stops when
 * the progress is aborting.
 */
import { measureSubstance, type Substance } from '../../../kernel/base/solids/substance';
import type { Geometry } from '../../../kernel/geometry/contracts';
import type { VolumeMesh } from '../../../libs/openvdb/core';
import { text } from '../../core/texts';
import type { WorkProgress } from '../../tools/longWork';

const LEAST_SHARE = 0.95;
const HIGHEST_LEVEL = 100;
const LEVEL_STEP = 10;

/** Rebuilds the original at a level of detail. */
type Remesh = (detailLevel: number) => Promise<VolumeMesh>;

const measure = ({ vertices, triangles }: VolumeMesh) =>
  measureSubstance({ positions: Float64Array.from(vertices), triangles });

/**
 * Of a volume of 1000, 950 still passes. More pieces than before mean that a thin link has broken.
 */
const isWhole = (result: Substance, original: Substance) =>
  result.volume >= LEAST_SHARE * original.volume && result.pieces <= original.pieces;

async function findSufficientLevel(original: Substance, above: number, remesh: Remesh, progress: WorkProgress) {
  // From level 85 this tries 95 and then 105, cut to 100. From 100 it tries nothing.
  for (let level = above + LEVEL_STEP; level < HIGHEST_LEVEL + LEVEL_STEP && !progress.aborting; level += LEVEL_STEP) {
    const tried = Math.min(level, HIGHEST_LEVEL);
    if (tried > above && isWhole(measure(await remesh(tried)), original)) return tried;
  }
  return undefined;
}

/** Walls that are thinner than a voxel disappear: says what that has cost, and which level of detail would keep them. */
export async function describeLoss(
  source: Geometry,
  result: VolumeMesh,
  detailLevel: number,
  remesh: Remesh,
  progress: WorkProgress,
): Promise<string> {
  const triangles = source._faceData.computeTrianglesFromFaces();
  const original = measureSubstance({ positions: source.getVertices(), triangles });
  const found = measure(result);
  if (isWhole(found, original)) return '';
  const level = await findSufficientLevel(original, detailLevel, remesh, progress);
  // Rounded down, so a loss of volume never reads as 95 percent: 94.9 becomes 94.
  const share = Math.floor((100 * found.volume) / original.volume);
  return [
    found.volume < LEAST_SHARE * original.volume && text('magicFix/loss/volume', { share }),
    found.pieces > original.pieces && text('magicFix/loss/pieces', { pieces: found.pieces, before: original.pieces }),
    level ? text('magicFix/loss/level', { level }) : text('magicFix/loss/noLevel'),
  ]
    .filter(Boolean)
    .join(' ');
}
