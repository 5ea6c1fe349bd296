import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  ExtrudeGeometry,
  Shape,
  TorusGeometry,
} from 'three';
import { mergeGeometries } from 'three/addons/utils/BufferGeometryUtils.js';

type Corner = readonly [x: number, z: number];

const THICKNESS = 0.4;

function merge(...parts: BufferGeometry[]): BufferGeometry {
  return mergeGeometries(
    parts.map((part) => {
      const plain = part.index ? part.toNonIndexed() : part;
      return plain.deleteAttribute('uv');
    }),
  );
}

/** A plate in the XZ plane with the given outline. */
function plate(corners: readonly Corner[], thickness = THICKNESS): BufferGeometry {
  const outline = new Shape();
  for (const [index, [x, z]] of corners.entries()) index === 0 ? outline.moveTo(x, z) : outline.lineTo(x, z);
  outline.closePath();
  return new ExtrudeGeometry(outline, { depth: thickness, bevelEnabled: false })
    .translate(0, 0, -thickness / 2)
    .rotateX(Math.PI / 2);
}

const bar = (width: number, from: number, to: number, thickness?: number) =>
  plate(
    [
      [-width / 2, from],
      [width / 2, from],
      [width / 2, to],
      [-width / 2, to],
    ],
    thickness,
  );

const arrowHead = (halfWidth: number, from: number, to: number) =>
  plate([
    [-halfWidth, from],
    [halfWidth, from],
    [0, to],
  ]);

/** An arrow towards +Z whose tail is a plus or a minus; the middle of the shape is solid. */
const flatArrow = (sign: 'plus' | 'minus') =>
  merge(
    arrowHead(1, -0.2, 1.3),
    bar(0.32, sign === 'plus' ? -1.3 : -0.7, -0.2),
    bar(1.1, sign === 'plus' ? -0.96 : -0.85, sign === 'plus' ? -0.64 : -0.53),
  );

/** The same with a block for a head, twice as large: its handles are scaled less. */
const flatBlock = (sign: 'plus' | 'minus') =>
  merge(
    new BoxGeometry(2.6, 1.4, 2.6).translate(0, 0, 0.7),
    bar(0.6, sign === 'plus' ? -2.6 : -1.7, -0.5, 0.6),
    bar(2.2, sign === 'plus' ? -1.9 : -1.8, sign === 'plus' ? -1.3 : -1.2, 0.6),
  );

const rod = (radius: number, from: number, to: number) =>
  new CylinderGeometry(radius, radius, to - from, 24).translate(0, (from + to) / 2, 0);

const cone = (from: number, to: number) =>
  new ConeGeometry(1.2, Math.abs(to - from), 32).rotateX(to > from ? 0 : Math.PI).translate(0, (from + to) / 2, 0);

const disc = () => new CylinderGeometry(1.5, 1.5, 0.5, 48);

/** The shape of each file. Upright ones run from the origin to +Y, flat ones lie in XZ and point to +Z. */
export const SHAPES: Readonly<Record<string, () => BufferGeometry>> = {
  gizmoTopArrow: () => merge(rod(0.35, 0, 2.6), cone(2.5, 5)),
  gizmoBottom: () => merge(disc()),
  gizmoBottomSnap: () => merge(new TorusGeometry(1.4, 0.3, 12, 48).rotateX(Math.PI / 2), rod(0.8, -0.3, 0.3)),
  gizmoArrow: () => arrowHead(1, -0.7, 0.9),
  gizmoArrow_plus: () => flatArrow('plus'),
  gizmoArrow_minus: () => flatArrow('minus'),
  scaleGizmoArrow: () => merge(new BoxGeometry(2, 2, 2)),
  scaleGizmoArrow_plus: () => flatBlock('plus'),
  scaleGizmoArrow_minus: () => flatBlock('minus'),
  scaleGizmoTop: () => merge(rod(0.35, 0, 3.5), new BoxGeometry(2.4, 2, 2.4).translate(0, 4.5, 0)),
  rotateGizmo: () => merge(new TorusGeometry(8, 0.6, 12, 96).rotateX(Math.PI / 2)),
  doubleArrow: () => merge(rod(0.35, -2.5, 2.5), cone(2.4, 4.8), cone(-2.4, -4.8)),
};
