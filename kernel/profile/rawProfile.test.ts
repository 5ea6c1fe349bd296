/*
 * Checks that turning a profile into straight edges keeps the drawn shape of its curves, using one
 * closed figure of a line and an arc.
 */
import { expect, test } from 'vitest';
import { ProfileArc, ProfileEdge, ProfileVertex } from '../geometry/sketch/profileElements';
import { ProfileGeometry } from '../geometry/sketch/profileGeometry';
import { createRawProfileGeometry } from './rawProfile';

/** A straight line with an arc from its end back to its start. */
function makeHalfMoon(): ProfileGeometry {
  const profile = new ProfileGeometry();
  profile.setVertices([new ProfileVertex(0, 0, 0), new ProfileVertex(20, 0, 0), new ProfileVertex(10, 0, 10)]);
  profile.setEdges([Object.assign(new ProfileEdge(0, 1), { _selected: true })]);
  profile.setArcs([Object.assign(new ProfileArc(), { vertexIds: [1, 2, 0] })]);
  // Fills the positions that the test counts.
  profile.drawGeometry();
  return profile;
}

test('a profile of straight edges keeps curves as they are drawn, closed where they were', () => {
  const raw = createRawProfileGeometry(makeHalfMoon());
  // Six numbers make one drawn segment, the straight line included.
  const drawn = makeHalfMoon().getPositions().length / 6;
  expect([raw.getEdgeAmount(), raw.getArcAmount()]).toEqual([drawn, 0]);
  // In a closed loop there are as many vertices as edges; an unwelded end would add one.
  expect(raw.getVertexAmount()).toBe(drawn);
  expect(raw.hasOnlyClosedPaths()).toBe(true);
  // Only the line is selected, so the arc leaves no edges.
  const selected = createRawProfileGeometry(makeHalfMoon(), true, true);
  expect(selected.getEdges().map(({ a, b, _selected }) => [a, b, _selected])).toEqual([[0, 1, true]]);
});
