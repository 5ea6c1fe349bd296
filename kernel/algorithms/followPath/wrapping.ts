import { Vector3 } from 'three';
import type { Geometry } from '../../geometry/contracts';
import type { PathWalk } from './pathWalk';

/** One copy of a wrapped solid: where its lowest and its highest layer come to lie along the path. */
export interface WrapSpan {
  start: number;
  end: number;
}

interface WrapOptions {
  follow: boolean;
  /** The size at a distance along the path. */
  scaleAt(distance: number): number;
}

const SAME_PLACE = 1e-6;
const place = new Vector3();

/** The places along the path that the layers of a solid take. */
export function layDistances(layers: readonly number[], { start, end }: WrapSpan): number[] {
  const [low, high] = [layers[0], layers[layers.length - 1]];
  const stretch = high > low ? (end - start) / (high - low) : 0;
  return layers.map((z) => start + (z - low) * stretch);
}

/** Heights of the layers along z, lowest first. */
export function listLayers(geometry: Geometry): number[] {
  const vertices = geometry.getVertices();
  const heights = new Set<number>();
  for (let at = 2; at < vertices.length; at += 3)
    heights.add(Math.round(vertices[at] * geometry.upscale) / geometry.upscale);
  return [...heights].sort((one, other) => one - other);
}

/**
 * Bends solids that stand upright along z onto a path, each with its own span, so that the middle of every layer lies
 * on it. All take their frames from one walk: neighbours meet without a twist.
 */
export function wrapAlong(
  solids: readonly { geometry: Geometry; span: WrapSpan }[],
  walk: PathWalk,
  { follow, scaleAt }: WrapOptions,
): Float64Array[] {
  const laid = solids.map(({ geometry, span }) => {
    const layers = listLayers(geometry);
    return { geometry, layers, distances: layDistances(layers, span) };
  });
  const sorted = laid.flatMap(({ distances }) => distances).sort((one, other) => one - other);
  const stops = sorted.filter((distance, at) => at === 0 || distance - sorted[at - 1] > SAME_PLACE);
  const frames = walk.framesAt(stops, follow);
  const frameOf = (distance: number) => {
    let [low, high] = [0, stops.length - 1];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (stops[middle] < distance - 2 * SAME_PLACE) low = middle + 1;
      else high = middle;
    }
    return low;
  };
  return laid.map(({ geometry, layers, distances }) => {
    const vertices = geometry.getVertices().slice();
    const byHeight = new Map(layers.map((height, at) => [height, frameOf(distances[at])]));
    for (let at = 0; at < vertices.length; at += 3) {
      const height = Math.round(vertices[at + 2] * geometry.upscale) / geometry.upscale;
      const frame = byHeight.get(height) ?? 0;
      place.copy(frames.points[frame]).addScaledVector(frames.normals[frame], vertices[at + 1]);
      place.addScaledVector(frames.binormals[frame], vertices[at] * scaleAt(stops[frame]));
      place.toArray(vertices, at);
    }
    return vertices;
  });
}
