import { Vector3 } from 'three';
import type { PlainPoint } from '../geometry/contracts';
import { ImprovedFranetFrames, type PathFrames } from '../mesh/paths/pathFrames';

const SHORTEST_RANGE = 0.1;

/** 1 at the centre of the taper, and the full growth at the end of the range that lies farther from it. */
export function scaleAt(distance: number, length: number, taper: number, centre: number): number {
  if (length <= SHORTEST_RANGE) return Math.max(0, 1 + taper / 100);
  const away = Math.abs((length * centre) / 100 - distance) / length;
  return Math.max(0, 1 + (away * taper) / (50 + Math.abs(centre - 50)));
}

export interface SweepOptions {
  closed: boolean;
  /** The section turns with the path. */
  follow: boolean;
  /** Per cent, as in `scaleAt`. */
  taper: number;
  taperCentre: number;
  /** Of the range that the taper runs over; that of the path when absent. */
  length?: number;
}

/** Carries the points of a section along a path. */
export class PathSweep {
  readonly frames: PathFrames;
  readonly #scales: number[];

  constructor(
    readonly samples: readonly Vector3[],
    { closed, follow, taper, taperCentre, length }: SweepOptions,
  ) {
    this.frames = ImprovedFranetFrames(samples, closed, follow);
    const { distances } = this.frames;
    this.#scales = distances.map((distance) =>
      scaleAt(distance, length ?? distances[distances.length - 1], taper, taperCentre),
    );
  }

  /** A point of the section, with x and y in its plane, as it stands at one of the samples. */
  place({ x, y, z }: PlainPoint, ring: number, target = new Vector3()): Vector3 {
    const { tangents, normals, binormals } = this.frames;
    const scale = this.#scales[ring];
    target.copy(this.samples[ring]).addScaledVector(tangents[ring], z);
    return target.addScaledVector(normals[ring], x * scale).addScaledVector(binormals[ring], y * scale);
  }
}
