import { THREEkv } from '../base/namespace';
import { addRoundBody } from './roundBody';
import { type Flag, makeShapeClass } from './shapeWriter';

type SphereSizes = [radius: number, horizontalSegments: number, verticalSegments: number, arc?: number, fill?: Flag];

export const SphereGeometry = makeShapeClass<SphereSizes>(
  'SphereGeometry',
  5,
  (writer, radius, horizontalSegments, verticalSegments, arc = 2 * Math.PI, fill) => {
    const [columns, rows] = [horizontalSegments, Math.max(2, verticalSegments)];
    const outline = Array.from({ length: rows + 1 }, (_, row) => {
      const polar = (row * Math.PI) / rows;
      return [radius * Math.sin(polar), radius * Math.cos(polar)] as const;
    });
    addRoundBody(writer, outline, columns, arc, fill);
  },
);

declare module '../base/namespace' {
  interface KernelMembers {
    SphereGeometry: typeof SphereGeometry;
  }
}

THREEkv.SphereGeometry = SphereGeometry;
