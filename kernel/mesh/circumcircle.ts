import { Box2, Vector2 } from 'three';
import { THREEkv } from '../base/namespace';

declare module '../base/namespace' {
  interface KernelMembers {
    Triangle: typeof Triangle;
  }
}

const bounds = new Box2();

/** Three points of a plane and the circle through them. */
export class Triangle {
  a = new Vector2();
  b = new Vector2();
  c = new Vector2();
  center = new Vector2();
  radius = 0;

  /** Points on one line have no circle: they get the one around their box. */
  computeCircle(): void {
    const { a, b, c } = this;
    const [sx, sy, tx, ty] = [b.x - a.x, b.y - a.y, c.x - a.x, c.y - a.y];
    const alongS = sx * (a.x + b.x) + sy * (a.y + b.y);
    const alongT = tx * (a.x + c.x) + ty * (a.y + c.y);
    const doubled = 2 * (sx * (c.y - b.y) - sy * (c.x - b.x));
    if (Math.abs(doubled) < 1e-6) {
      bounds.setFromPoints([a, b, c]).getCenter(this.center);
      this.radius = bounds.min.distanceTo(bounds.max) / 2;
      return;
    }
    this.center.set((ty * alongS - sy * alongT) / doubled, (sx * alongT - tx * alongS) / doubled);
    this.radius = this.center.distanceTo(a);
  }
}

THREEkv.Triangle = Triangle;
