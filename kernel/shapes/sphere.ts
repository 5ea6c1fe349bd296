import { THREEkv } from '../base/namespace';
import { type Flag, makeShapeClass } from './shapeWriter';

type SphereSizes = [radius: number, horizontalSegments: number, verticalSegments: number, arc?: number, fill?: Flag];

export const SphereGeometry = makeShapeClass<SphereSizes>(
  'SphereGeometry',
  5,
  (writer, radius, horizontalSegments, verticalSegments, arc = 2 * Math.PI, fill) => {
    const [columns, rows] = [horizontalSegments, Math.max(2, verticalSegments)];
    const rings: number[][] = [];
    const axis: number[] = [];
    for (let row = 0; row <= rows; row++) {
      const polar = (row * Math.PI) / rows;
      const [reach, y] = [radius * Math.sin(polar), radius * Math.cos(polar)];
      const ring = Array.from({ length: columns + 1 }, (_, column) => {
        const angle = (column * arc) / columns;
        return writer.addPoint(-reach * Math.cos(angle), y, reach * Math.sin(angle));
      });
      rings.push(ring);
      if (fill) axis.push(writer.addPoint(0, y, 0));
    }
    for (let row = 0; row < rows; row++) {
      const [upper, lower] = [rings[row], rings[row + 1]];
      const [top, bottom] = [1 - row / rows, 1 - (row + 1) / rows];
      for (let column = 0; column < columns; column++) {
        const next = column + 1;
        const [left, right] = [column / columns, next / columns];
        if (row === 0) {
          writer.addFace([upper[0], lower[column], lower[next]], [left, top, left, bottom, right, bottom]);
        } else if (row === rows - 1) {
          writer.addFace([upper[next], upper[column], lower[0]], [right, top, left, top, right, bottom]);
        } else {
          const corners = [upper[next], upper[column], lower[column], lower[next]];
          writer.addFace(corners, [right, top, left, top, left, bottom, right, bottom]);
        }
      }
    }
    for (let row = 0; fill && row < rows; row++) {
      const [upper, lower] = [rings[row], rings[row + 1]];
      const [above, below] = [axis[row], axis[row + 1]];
      const [pole, end] = [upper[0], columns];
      if (row === 0) {
        writer.addFace([below, lower[0], pole]);
        writer.addFace([pole, lower[end], below]);
      } else if (row === rows - 1) {
        writer.addFace([above, below, upper[0]]);
        writer.addFace([upper[end], below, above]);
      } else {
        writer.addFace([above, below, lower[0], upper[0]]);
        writer.addFace([above, upper[end], lower[end], below]);
      }
    }
  },
);

declare module '../base/namespace' {
  interface KernelMembers {
    SphereGeometry: typeof SphereGeometry;
  }
}

THREEkv.SphereGeometry = SphereGeometry;
