import { Vector3 } from 'three';

/** Three axes at right angles, the third one given. */
export class Frame {
  readonly x = new Vector3();
  readonly y = new Vector3();
  readonly z = new Vector3();

  around(axis: Vector3): this {
    const sign = axis.z < 0 ? -1 : 1;
    const a = -1 / (sign + axis.z);
    const b = axis.x * axis.y * a;
    this.x.set(1 + sign * axis.x * axis.x * a, sign * b, -sign * axis.x);
    this.y.set(b, sign + axis.y * axis.y * a, -axis.y);
    this.z.copy(axis);
    return this;
  }

  /** With the first axis as near to `first` as can be; any, where that lies along the third. */
  along(axis: Vector3, first: Vector3): this {
    this.x.copy(first).addScaledVector(axis, -first.dot(axis));
    if (!(this.x.lengthSq() > 1e-18 * first.lengthSq())) return this.around(axis);
    this.y.crossVectors(axis, this.x.normalize());
    this.z.copy(axis);
    return this;
  }

  toLocal(direction: Vector3, target: Vector3): Vector3 {
    return target.set(direction.dot(this.x), direction.dot(this.y), direction.dot(this.z));
  }

  toWorld(local: Vector3, target: Vector3): Vector3 {
    const { x, y, z } = this;
    return target.set(
      x.x * local.x + y.x * local.y + z.x * local.z,
      x.y * local.x + y.y * local.y + z.y * local.z,
      x.z * local.x + y.z * local.y + z.z * local.z,
    );
  }
}

/** The direction at that height on the unit sphere, a share of a full turn round the third axis. */
export function directionAt(height: number, turn: number, target: Vector3): Vector3 {
  const radius = Math.sqrt(Math.max(0, 1 - height * height));
  const angle = 2 * Math.PI * turn;
  return target.set(radius * Math.cos(angle), radius * Math.sin(angle), height);
}

/** The share of unpolarised light that a clear surface reflects; `ratio` is the index beyond over the index before. */
export function dielectricFresnel(cosine: number, ratio: number): number {
  const squared = 1 - (1 - cosine * cosine) / (ratio * ratio);
  if (squared <= 0) return 1;
  const beyond = Math.sqrt(squared);
  const across = (cosine - ratio * beyond) / (cosine + ratio * beyond);
  const along = (ratio * cosine - beyond) / (ratio * cosine + beyond);
  return (across * across + along * along) / 2;
}
