/*
 * Makes the surface of a body of revolution, whole or cut to an arc. The outline becomes one ring
 * of points per entry, the skin joins neighbouring rings, and a filled body also gets two flat
 * cuts along the axis. The outline has to run from the top pole down, since the corner order of
 * the faces relies on it.
 */
import type { Flag, ShapeWriter } from './shapeWriter';

/** A ring's distance from the axis and its height. */
type Ring = readonly [reach: number, y: number];

/** Turns an outline that runs from pole to pole about the y axis; a filled body is closed where an arc ends. */
export function addRoundBody(
  writer: ShapeWriter,
  outline: readonly Ring[],
  columns: number,
  arc: number,
  fill: Flag | undefined,
): void {
  const rings: number[][] = [];
  const axis: number[] = [];
  for (const [reach, y] of outline) {
    // One point more than there are columns: the last stands at the full arc, so the texture can
    // end at 1 there.
    const ring = Array.from({ length: columns + 1 }, (_, column) => {
      const angle = (column / columns) * arc;
      return writer.addPoint(-reach * Math.cos(angle), y, reach * Math.sin(angle));
    });
    rings.push(ring);
    // One axis point per ring, so that both lists share their index.
    if (fill) axis.push(writer.addPoint(0, y, 0));
  }
  addSkin(writer, rings, columns);
  if (fill) addCuts(writer, rings, axis, columns);
}

function addSkin(writer: ShapeWriter, rings: readonly number[][], columns: number): void {
  const rows = rings.length - 1;
  for (let row = 0; row < rows; row++) {
    const [upper, lower] = [rings[row], rings[row + 1]];
    // The texture runs from 1 at the first ring to 0 at the last: row 1 of 4 spans 0.75 to 0.5.
    const [top, bottom] = [1 - row / rows, 1 - (row + 1) / rows];
    for (let column = 0; column < columns; column++) {
      const next = column + 1;
      const [left, right] = [column / columns, next / columns];
      // At a pole the ring has shrunk to one place, so a quad would have a side without length.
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
}

function addCuts(writer: ShapeWriter, rings: readonly number[][], axis: readonly number[], columns: number): void {
  const rows = rings.length - 1;
  for (let row = 0; row < rows; row++) {
    const [upper, lower] = [rings[row], rings[row + 1]];
    const [above, below] = [axis[row], axis[row + 1]];
    if (row === 0) {
      // At the poles the axis point coincides with the ring, which leaves a triangle. The cut at
      // column 0 and the one at the last column run in opposite orders, as they face opposite
      // ways.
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
}
