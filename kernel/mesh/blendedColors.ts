import { Color, type Vector3 } from 'three';

export interface PaintedPlace {
  place: Vector3;
  color: Color;
}

const blend = new Color();
const share = new Color();

/** The colour between painted places: the nearer one is, the more it counts. The next call writes into the answer. */
export function blendColorAt(place: Vector3, painted: readonly PaintedPlace[]): Color {
  blend.setScalar(0);
  let total = 0;
  for (const one of painted) {
    const weight = 1 / Math.max(place.distanceToSquared(one.place), 1e-9);
    blend.add(share.copy(one.color).multiplyScalar(weight));
    total += weight;
  }
  return blend.multiplyScalar(1 / total);
}
