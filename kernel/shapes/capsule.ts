import { THREEkv } from '../base/namespace';
import { type Flag, makeShapeClass } from './shapeWriter';

/** The share of the half turn from pole to pole at which a ring lies. */
function polarShare(row: number, rows: number): number {
  const share = row / rows;
  // With an even count both hemispheres have a ring at their equator, and the band between them is upright.
  if (share <= 0.5 || rows % 2 === 1) return share;
  return 0.5 + (0.5 * (row - rows / 2 - 1)) / (rows / 2 - 1);
}

type CapsuleSizes = [
  topRadius: number,
  bottomRadius: number,
  height: number,
  horizontalSegments: number,
  verticalSegments: number,
  arc?: number,
  fill?: Flag,
];

export const CapsuleGeometry = makeShapeClass<CapsuleSizes>(
  'CapsuleGeometry',
  7,
  (writer, topRadius, bottomRadius, height, horizontalSegments, verticalSegments, arc = 2 * Math.PI, fill) => {
    const [columns, rows] = [horizontalSegments, Math.max(3, verticalSegments)];
    const band = height - topRadius - bottomRadius;
    const rings: number[][] = [];
    const axis: number[] = [];
    for (let row = 0; row <= rows; row++) {
      const isUpper = row / rows <= 0.5;
      const radius = isUpper ? topRadius : bottomRadius;
      const polar = polarShare(row, rows) * Math.PI;
      const [reach, y] = [radius * Math.sin(polar), radius * Math.cos(polar) + (isUpper ? band : 0)];
      const ring = Array.from({ length: columns + 1 }, (_, column) => {
        const angle = (column / columns) * arc;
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
          writer.addFace([upper[column], lower[column], lower[next]], [left, top, left, bottom, right, bottom]);
        } else if (row === rows - 1) {
          writer.addFace([upper[next], upper[column], lower[next]], [right, top, left, top, right, bottom]);
        } else {
          const corners = [upper[next], upper[column], lower[column], lower[next]];
          writer.addFace(corners, [right, top, left, top, left, bottom, right, bottom]);
        }
      }
    }
    for (let row = 0; fill && row < rows; row++) {
      const [upper, lower] = [rings[row], rings[row + 1]];
      const [above, below] = [axis[row], axis[row + 1]];
      if (row === 0) {
        writer.addFace([below, lower[0], upper[0]]);
        writer.addFace([upper[columns], lower[columns], below]);
      } else if (row === rows - 1) {
        writer.addFace([above, lower[0], upper[0]]);
        writer.addFace([upper[columns], lower[columns], above]);
      } else {
        writer.addFace([above, below, lower[0], upper[0]]);
        writer.addFace([above, upper[columns], lower[columns], below]);
      }
    }
  },
);

declare module '../base/namespace' {
  interface KernelMembers {
    CapsuleGeometry: typeof CapsuleGeometry;
  }
}

THREEkv.CapsuleGeometry = CapsuleGeometry;
