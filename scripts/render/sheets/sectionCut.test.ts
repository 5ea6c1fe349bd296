import { BoxGeometry, Mesh, Scene } from 'three';
import { expect, test } from 'vitest';
import { cutOpen } from './sectionCut';

test.each([
  ['a closed box gets a face where it is cut', 36, 2],
  ['an open one is left as it is', 30, 0],
])('%s', (_, corners, counters) => {
  const box = new Mesh(new BoxGeometry(1, 2, 3).toNonIndexed());
  box.geometry.setDrawRange(0, corners);
  cutOpen(new Scene().add(box), [box], 0);
  expect(box.children.length).toBe(counters);
});
