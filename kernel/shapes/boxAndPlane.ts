import { THREEkv } from '../base/namespace';
import { makeShapeClass, type ShapeWriter } from './shapeWriter';

/** One side of a box: the axes it spans, their senses, its extents and where it lies on the third axis. */
interface Side {
  axes: readonly [u: 0 | 1 | 2, v: 0 | 1 | 2, w: 0 | 1 | 2];
  senses: readonly [u: 1 | -1, v: 1 | -1];
  extents: readonly [u: number, v: number];
  offset: number;
  segments: readonly [u: number, v: number];
}

const X = 0;
const Y = 1;
const Z = 2;

const wholeCount = (count = 1) => Math.max(1, Math.floor(count) || 1);
const fiveDecimals = (value: number) => Math.round(value * 1e5) / 1e5;

function addSide(
  writer: ShapeWriter,
  { axes, senses, extents, offset, segments }: Side,
  round = (v: number) => v,
): void {
  const [columns, rows] = segments;
  const grid: number[][] = [];
  for (let row = 0; row <= rows; row++) {
    grid.push([]);
    for (let column = 0; column <= columns; column++) {
      const point: [number, number, number] = [0, 0, 0];
      point[axes[0]] = round(((column * extents[0]) / columns - extents[0] / 2) * senses[0]);
      point[axes[1]] = round(((row * extents[1]) / rows - extents[1] / 2) * senses[1]);
      point[axes[2]] = offset;
      grid[row].push(writer.addPoint(...point));
    }
  }
  for (let row = 0; row < rows; row++) {
    const [top, bottom] = [1 - row / rows, 1 - (row + 1) / rows];
    for (let column = 0; column < columns; column++) {
      const [left, right] = [column / columns, (column + 1) / columns];
      const corners = [grid[row][column], grid[row + 1][column], grid[row + 1][column + 1], grid[row][column + 1]];
      writer.addFace(corners, [left, top, left, bottom, right, bottom, right, top]);
    }
  }
}

type BoxSizes = [
  width: number,
  height: number,
  depth: number,
  widthSegments?: number,
  heightSegments?: number,
  depthSegments?: number,
];

export const BoxGeometry = makeShapeClass<BoxSizes>(
  'BoxGeometry',
  6,
  (writer, width, height, depth, widthSegments, heightSegments, depthSegments) => {
    const [sw, sh, sd] = [widthSegments, heightSegments, depthSegments].map(wholeCount);
    const toX = { axes: [Z, Y, X], extents: [depth, height], segments: [sd, sh] } as const;
    const toY = { axes: [X, Z, Y], extents: [width, depth], segments: [sw, sd] } as const;
    const toZ = { axes: [X, Y, Z], extents: [width, height], segments: [sw, sh] } as const;
    addSide(writer, { ...toX, senses: [-1, -1], offset: width / 2 });
    addSide(writer, { ...toX, senses: [1, -1], offset: -width / 2 });
    addSide(writer, { ...toY, senses: [1, 1], offset: height / 2 });
    addSide(writer, { ...toY, senses: [1, -1], offset: -height / 2 });
    addSide(writer, { ...toZ, senses: [1, -1], offset: depth / 2 });
    addSide(writer, { ...toZ, senses: [-1, -1], offset: -depth / 2 });
  },
);

type PlaneSizes = [width: number, height: number, widthSegments?: number, heightSegments?: number];

export const PlaneGeometry = makeShapeClass<PlaneSizes>(
  'PlaneGeometry',
  4,
  (writer, width, height, widthSegments, heightSegments) => {
    const segments = [wholeCount(widthSegments), wholeCount(heightSegments)] as const;
    const side: Side = { axes: [X, Y, Z], senses: [1, -1], extents: [width, height], offset: 0, segments };
    addSide(writer, side, fiveDecimals);
  },
);

const classes = { BoxGeometry, PlaneGeometry };

declare module '../base/namespace' {
  interface KernelMembers extends Readonly<typeof classes> {}
}

Object.assign(THREEkv, classes);
