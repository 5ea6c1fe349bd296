/*
 * Decides whether two meshes hold the same stored data. The cheap tests come first: animation
 * state, then the small fields as one JSON string. Only then are the arrays compared pairwise, in
 * passes of at most SLICE numbers, up to the first pair that differs.
 */
import { packAnimationGeometryData } from '../../animation/animationPacking';
import type { Numbers } from '../../base/arrays';
import { runPass } from '../../base/slices';
import type { Geometry } from '../contracts';
import { NUMBERS_PER_FACE } from '../layout';

const SLICE = 1_000_000;

/** What an undo record keeps of a mesh; meshes keep room for further elements, which is left out. */
function listArrays(geometry: Geometry): (Numbers | undefined)[] {
  // Amounts, not array lengths, set the limits: 10 vertices in an array with room for 16 count
  // with 30 of its 48 numbers. The order of the list matters, as arrays are compared by place.
  const [vertices, faces] = [geometry.getVertexAmount(), geometry.getFaceAmount()];
  return [
    geometry.getVertices().subarray(0, vertices * 3),
    geometry.getFaces().subarray(0, faces * NUMBERS_PER_FACE),
    geometry.getFacePolygonsAndGroups()?.subarray(0, faces * 2),
    geometry.areVertexColorsUsed() ? geometry.getVertexColors()?.subarray(0, vertices * 3) : undefined,
    geometry.areFaceTexturesUsed() ? geometry.getFaceTextures()?.subarray(0, faces) : undefined,
    geometry.areFaceUVsUsed() ? geometry.getFaceUVs()?.subarray(0, faces * 8) : undefined,
  ];
}

const describeRest = ({
  _groupIndex,
  _groupObject,
  _prevPoint,
  _lastPoint,
  _lastSymmetricalPoint,
  _lastMode,
}: Geometry) =>
  JSON.stringify([_groupIndex, _groupObject.pack(), _prevPoint, _lastPoint, _lastSymmetricalPoint, _lastMode]);

const isAnimated = (geometry: Geometry) => packAnimationGeometryData(geometry).length > 0;

/**
 * An array that is not in use arrives as undefined and equals an empty one. Different lengths skip
 * the pass; after a mismatch the remaining slices end at once.
 */
async function areEqual(one: Numbers = new Uint8Array(), other: Numbers = new Uint8Array()): Promise<boolean> {
  let isEqual = one.length === other.length;
  await runPass(isEqual ? one.length : 0, SLICE, (from, to) => {
    for (let at = from; at < to && isEqual; at++) isEqual = one[at] === other[at];
  });
  return isEqual;
}

/** Whether one mesh could stand for the other in every respect that is stored. Animated ones never do. */
export async function haveSameContent(one: Geometry, other: Geometry): Promise<boolean> {
  if (isAnimated(one) || isAnimated(other) || describeRest(one) !== describeRest(other)) return false;
  const others = listArrays(other);
  for (const [place, array] of listArrays(one).entries()) if (!(await areEqual(array, others[place]))) return false;
  return true;
}
