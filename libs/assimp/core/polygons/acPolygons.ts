/*
 * Rewrites the surfaces of more than four corners as triangles, in the text of the file. One pass
 * copies the lines to `divided` and remembers the latest points and where the latest `numsurf` and
 * `SURF` stand, so that these lines can still be changed. The points and the count must therefore
 * come before their surfaces.
 */
import type { Bytes } from '../../../native/messages';
import { triangulate } from '../readers/polygons';
import { bytesOfText, textOfBytes } from '../textForm';

/** Of the flags of a surface: anything else in these bits is a line. */
const KIND_BITS = 15;

const numbersOf = (line: string) => line.trim().split(/\s+/).map(Number);

/** The format is one of lines: some name what follows, and how many lines that takes. */
export function divideAcPolygons(bytes: Bytes): Bytes {
  const lines = textOfBytes(bytes).split(/\r?\n/);
  const divided: string[] = [];
  let points: number[] = [];
  let [amount, amountAt, surfaceAt] = [0, 0, 0];
  for (let at = 0; at < lines.length; at++) {
    const [keyword, value] = lines[at].trim().split(/\s+/);
    divided.push(lines[at]);
    if (keyword === 'numvert') points = lines.slice(at + 1, at + 1 + Number(value)).flatMap(numbersOf);
    if (keyword === 'numsurf') [amount, amountAt] = [Number(value), divided.length - 1];
    if (keyword === 'SURF') surfaceAt = divided.length - 1;
    if (keyword !== 'refs') continue;
    const head = divided.slice(surfaceAt, -1);
    const corners = lines.slice(at + 1, at + 1 + Number(value));
    // The corner lines are dealt with here, so the loop skips them.
    at += corners.length;
    const isLine = (Number(head[0].trim().split(/\s+/)[1]) & KIND_BITS) !== 0;
    if (isLine || corners.length <= 4) {
      divided.push(...corners);
      continue;
    }
    const places = triangulate(
      points,
      corners.map((corner) => numbersOf(corner)[0]),
    );
    // Takes the surface back out, from `SURF` on; its head is then repeated for each triangle.
    divided.length = surfaceAt;
    for (let triangle = 0; triangle < places.length; triangle += 3)
      divided.push(...head, 'refs 3', ...places.slice(triangle, triangle + 3).map((place) => corners[place]));
    // One surface gives way to several: with six corners it becomes 4 triangles, which adds 3.
    amount += places.length / 3 - 1;
    divided[amountAt] = `numsurf ${amount}`;
  }
  return bytesOfText(divided.join('\n'));
}
