/*
 * Builds two upright solids centred on y = 0, an L of two arms and a star, and offers both as
 * members of THREEkv. Each builder adds points to a ShapeWriter, keeps the numbers it gets back
 * and writes faces from them, counter-clockwise as seen from outside. The L is skinned ring by
 * ring along each arm and capped at its two open ends; the star is a fan below, a fan above and a
 * band of sides. Loading the module is what puts the classes on THREEkv.
 */
import { THREEkv } from '../base/namespace';
import { makeShapeClass, type ShapeWriter } from './shapeWriter';

type Place = readonly [x: number, z: number];

/** The end of an arm as a grid of faces. */
function addEndCap(
  writer: ShapeWriter,
  columns: number,
  rows: number,
  height: number,
  placeOf: (i: number) => Place,
): void {
  // Row 0 is the top edge. placeOf has to run from left to right as seen from outside, or the
  // faces below would turn inwards.
  const grid = Array.from({ length: rows + 1 }, (_, row) =>
    Array.from({ length: columns + 1 }, (_, column) => {
      const [x, z] = placeOf(column / columns);
      return writer.addPoint(x, height / 2 - (row * height) / rows, z);
    }),
  );
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      const [upper, lower] = [grid[row], grid[row + 1]];
      writer.addFace([upper[column], lower[column], lower[column + 1], upper[column + 1]]);
    }
  }
}

/** A ring around an arm: along the bottom from the first side to the second, up, back along the top and down. */
function addLoop(
  writer: ShapeWriter,
  first: Place,
  second: Place,
  across: number,
  upright: number,
  height: number,
): number[] {
  const loop: number[] = [];
  // Each walk leaves out its end point, because the next walk starts there. The loop so closes
  // without a double point and holds 2 * (across + upright) numbers.
  const walk = (from: Place, to: Place, fromY: number, toY: number, pieces: number) => {
    for (let piece = 0; piece < pieces; piece++) {
      const share = piece / pieces;
      const [x, z] = [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share];
      loop.push(writer.addPoint(x, fromY + (toY - fromY) * share, z));
    }
  };
  const [low, high] = [-height / 2, height / 2];
  walk(first, second, low, low, across);
  walk(second, second, low, high, upright);
  walk(second, first, high, high, across);
  walk(first, first, high, low, upright);
  return loop;
}

type LshapeSizes = [
  frontWidth: number,
  frontLength: number,
  sideWidth: number,
  sideLength: number,
  height: number,
  frontSegments?: number,
  sideSegments?: number,
  widthSegment?: number,
  heightSegment?: number,
];

export const LshapeGeometry = makeShapeClass<LshapeSizes>(
  'LshapeGeometry',
  9,
  (
    writer,
    frontWidth,
    frontLength,
    sideWidth,
    sideLength,
    height,
    frontSegments,
    sideSegments,
    widthSegment,
    heightSegment,
  ) => {
    const counts = [frontSegments, sideSegments, widthSegment, heightSegment];
    // Only undefined becomes 1 through the default; 0 and negative counts are raised to 1, and 2.6
    // is rounded to 3.
    const [front, side, across, upright] = counts.map((count = 1) => Math.max(1, Math.round(count)));
    const [halfFront, halfSide] = [frontWidth / 2, sideWidth / 2];
    addEndCap(writer, across, upright, height, (share) => [share * frontWidth - halfFront, frontLength + halfSide]);
    // This cap looks along +x, where left to right means falling z, so the share is subtracted
    // here and added in the cap above.
    addEndCap(writer, across, upright, height, (share) => [sideLength + halfFront, halfSide - share * sideWidth]);

    const addArm = (slices: number, loopAt: (share: number) => [Place, Place], isMirrored: boolean) => {
      const loops = Array.from({ length: slices + 1 }, (_, slice) =>
        addLoop(writer, ...loopAt(slice / slices), across, upright, height),
      );
      for (let slice = 1; slice <= slices; slice++) {
        const [before, here] = [loops[slice - 1], loops[slice]];
        for (let place = 0; place < here.length; place++) {
          const next = (place + 1) % here.length;
          // The side arm is the mirror image of the front arm, so the same walk round its loops
          // needs the opposite corner order to face outwards.
          const [from, to] = isMirrored ? [place, next] : [next, place];
          writer.addFace([before[from], before[to], here[to], here[from]]);
        }
      }
    };
    // At share 0 the loop stands on the diagonal from the inner corner of the L to the outer one,
    // and at share 1 it is square to the arm. With widths 4 and 2 and a front length of 10, the
    // first side runs from z = 1 to 11 and the second from -1 to 11.
    const frontLoop = (share: number): [Place, Place] => [
      [halfFront, halfSide + frontLength * share],
      [-halfFront, -halfSide + (frontLength + sideWidth) * share],
    ];
    // Starts on the same diagonal as the front arm, so the two skins meet there and no wall is
    // needed between them.
    const sideLoop = (share: number): [Place, Place] => [
      [halfFront + sideLength * share, halfSide],
      [-halfFront + (sideLength + frontWidth) * share, -halfSide],
    ];
    addArm(front, frontLoop, false);
    addArm(side, sideLoop, true);
  },
);

type StarSizes = [radius: number, innerRadius: number, height: number, corners: number];

export const StarGeometry = makeShapeClass<StarSizes>(
  'StarGeometry',
  4,
  (writer, radius, innerRadius, height, corners) => {
    const [low, high] = [-height / 2, height / 2];
    const centres = [writer.addPoint(0, low, 0), writer.addPoint(0, high, 0)];
    const addOutline = (y: number) =>
      Array.from({ length: corners }, (_, corner) => {
        const angle = (corner / corners) * 2 * Math.PI;
        // Odd corners are the tips and even ones the notches, so a star with five tips needs 10
        // corners. Corner 0 is a notch on the +z axis.
        const reach = corner % 2 === 1 ? radius : innerRadius;
        return writer.addPoint(reach * Math.sin(angle), y, reach * Math.cos(angle));
      });
    const bottom = addOutline(low);
    const top = addOutline(high);
    const forEachSide = (add: (here: number, next: number) => void) => {
      for (let corner = 0; corner < corners; corner++) add(corner, (corner + 1) % corners);
    };
    // Every corner can be seen from the centre, so a fan fills the outline although it isn't
    // convex. The bottom goes round the other way than the top, to face down.
    forEachSide((here, next) => writer.addFace([centres[0], bottom[next], bottom[here]]));
    forEachSide((here, next) => writer.addFace([centres[1], top[here], top[next]]));
    forEachSide((here, next) => writer.addFace([bottom[here], bottom[next], top[next], top[here]]));
  },
);

/**
 * Both the declared types and the assignment below are taken from this object, so a class added
 * here appears in both.
 */
const classes = { LshapeGeometry, StarGeometry };

declare module '../base/namespace' {
  interface KernelMembers extends Readonly<typeof classes> {}
}

Object.assign(THREEkv, classes);
