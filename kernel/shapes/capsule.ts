import { THREEkv } from '../base/namespace';
import { addRoundBody } from './roundBody';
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
    const outline = Array.from({ length: rows + 1 }, (_, row) => {
      const isUpper = row / rows <= 0.5;
      const radius = isUpper ? topRadius : bottomRadius;
      const polar = polarShare(row, rows) * Math.PI;
      return [radius * Math.sin(polar), radius * Math.cos(polar) + (isUpper ? band : 0)] as const;
    });
    addRoundBody(writer, outline, columns, arc, fill);
  },
);

declare module '../base/namespace' {
  interface KernelMembers {
    CapsuleGeometry: typeof CapsuleGeometry;
  }
}

THREEkv.CapsuleGeometry = CapsuleGeometry;
