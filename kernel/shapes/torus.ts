/*
 * Builds the points and faces of a torus around the y axis, or of an arc of one. The points form a
 * grid whose rows run round the tube and whose columns run along the ring, and quads with texture
 * coordinates join each point to its neighbours. Where an end is to be filled, one more point is
 * added there and a fan of triangles closes it.
 */
import { THREEkv } from '../base/namespace';
import { type Flag, makeShapeClass } from './shapeWriter';

type TorusSizes = [
  ringRadius: number,
  tubeRadius: number,
  radialSegments: number,
  tubularSegments: number,
  arc?: number,
  fillLeft?: Flag,
  fillRight?: Flag,
];

export const TorusGeometry = makeShapeClass<TorusSizes>(
  'TorusGeometry',
  7,
  (writer, ringRadius, tubeRadius, radialSegments, tubularSegments, arc = 2 * Math.PI, fillLeft, fillRight) => {
    // The radial segments divide the arc of the ring, the tubular ones the circle of the tube.
    const [columns, rows] = [radialSegments, tubularSegments];
    const placeOf = (row: number, column: number): [number, number, number] => {
      const [around, along] = [(2 * Math.PI * row) / rows, (column * arc) / columns];
      const reach = ringRadius + tubeRadius * Math.cos(around);
      return [reach * Math.cos(along), tubeRadius * Math.sin(around), reach * Math.sin(along)];
    };
    // One more row and column than segments: row 0 and the last row share a place but have
    // different u, 0 and 1.
    const tube = Array.from({ length: rows + 1 }, (_, row) =>
      Array.from({ length: columns + 1 }, (_, column) => writer.addPoint(...placeOf(row, column))),
    );
    /** A little off the middle, towards the first row, which counts twice. */
    const addCentre = (column: number): number => {
      const sum = [0, 0, 0];
      for (let row = 0; row <= rows; row++) {
        for (const [axis, value] of placeOf(row, column).entries()) sum[axis] += value;
      }
      return writer.addPoint(sum[0] / (rows + 1), sum[1] / (rows + 1), sum[2] / (rows + 1));
    };
    // The -1 is never used, since the same flag guards the fan below.
    const left = fillLeft ? addCentre(0) : -1;
    const right = fillRight ? addCentre(columns) : -1;

    for (let row = 1; row <= rows; row++) {
      const [u0, u1] = [(row - 1) / rows, row / rows];
      for (let column = 1; column <= columns; column++) {
        // v falls along the ring: with 4 columns the first quad runs from 1 to 0.75.
        const [v0, v1] = [1 - (column - 1) / columns, 1 - column / columns];
        const [before, here] = [tube[row - 1], tube[row]];
        const corners = [before[column - 1], here[column - 1], here[column], before[column]];
        writer.addFace(corners, [u0, v0, u1, v0, u1, v1, u0, v1]);
      }
    }
    if (fillLeft) {
      writer.addPolygon([left, ...tube.map((row) => row[0])], () => {
        for (let row = 1; row <= rows; row++) writer.addFace([left, tube[row][0], tube[row - 1][0]]);
      });
    }
    if (fillRight) {
      writer.addPolygon([right, ...tube.map((row) => row[columns])], () => {
        // The order is the reverse of the left fan's, so that both caps face outwards.
        for (let row = 1; row <= rows; row++) writer.addFace([tube[row - 1][columns], tube[row][columns], right]);
      });
    }
  },
);

declare module '../base/namespace' {
  interface KernelMembers {
    TorusGeometry: typeof TorusGeometry;
  }
}

THREEkv.TorusGeometry = TorusGeometry;
