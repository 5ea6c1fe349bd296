/*
 * Draws two parallel walls of tiny squares without a renderer and checks which squares
 * findTinyFaces adds to those that pixels show. The near wall covers the left half, the far one
 * the whole width.
 */
import { Matrix4 } from 'three';
import { expect, test } from 'vitest';
import { findTinyFaces } from './tinyFaces';

const [WIDTH, HEIGHT, PER_PIXEL] = [12, 6, 3];

test('finds what shows between the middles of the pixels, and nothing far behind it', () => {
  const vertices: number[] = [];
  const faces: number[] = [];
  /** Of each face. */
  const middles: { x: number; y: number; z: number }[] = [];
  /** Nine squares to a pixel, whose corners are their places in the picture; the middle one gives it its colour. */
  function addWall(columns: number, z: number): void {
    for (let place = 0; place < columns * HEIGHT * PER_PIXEL ** 2; place++) {
      // In the near wall a row has 6 * 3 = 18 squares, so place 20 is column 2 of row 1.
      const [left, bottom] = [place % (columns * PER_PIXEL), Math.floor(place / (columns * PER_PIXEL))];
      const corners = [left, bottom, left + 1, bottom, left + 1, bottom + 1, left, bottom + 1];
      for (let at = 0; at < 8; at += 2) {
        faces.push(vertices.length / 3);
        vertices.push(corners[at] / PER_PIXEL, corners[at + 1] / PER_PIXEL, z);
      }
      middles.push({ x: (left + 0.5) / PER_PIXEL, y: (bottom + 0.5) / PER_PIXEL, z });
    }
  }
  addWall(WIDTH / 2, 0);
  addWall(WIDTH, -5);

  const faceAt = (pixel: number) => {
    const [x, y] = [(pixel % WIDTH) + 0.5, Math.floor(pixel / WIDTH) + 0.5];
    // The near wall was added first, so findIndex prefers it where both walls lie behind a pixel.
    return middles.findIndex((middle) => Math.hypot(middle.x - x, middle.y - y) < 0.1);
  };
  // With the identity matrix, x and y are already pixel coordinates and the depth is 1.
  const surface = { vertices, faces, toPixels: new Matrix4().elements, width: WIDTH, height: HEIGHT, faceAt };
  const colored = new Set(Array.from({ length: WIDTH * HEIGHT }, (_, pixel) => faceAt(pixel)));
  const found = findTinyFaces(surface, middles.keys());

  const pixelsOfShown = middles.flatMap(({ x, y, z }, face) =>
    colored.has(face) || (z < 0 && x < WIDTH / 2) ? [] : [[face, Math.floor(y) * WIDTH + Math.floor(x)]],
  );
  expect([...found]).toEqual(expect.arrayContaining(pixelsOfShown));
  // The last column before the near wall's edge is left out: far squares there lie beside a pixel
  // that shows the far wall, so they may be found.
  const hidden = [...found.keys()].filter((face) => middles[face].z < 0 && middles[face].x < WIDTH / 2 - 1);
  expect(hidden).toEqual([]);
});
