/*
 * Makes the object that shows line segments, and the number lists to fill such an object with. A
 * segment is six numbers, x, y and z of both ends, whether it comes from closed paths or from
 * edges and sampled curves. The object starts hidden and shows once it is given a list that is not
 * empty.
 */
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { Profile } from '../../geometry/profile';
import { BufferProfileGeometry } from '../../geometry/sketch/profileGeometry';
import { processContourHoleRelationsForMultiplePlanes } from '../../profile/outlines/contourRelations';
import type { PathSet } from '../../profile/outlines/paths';
import { projectClippedPathsForMultiplePlanes } from '../../profile/planes/planeUtils';
import type { Lines, Sheet, SplineSamples } from './sheets';

const LINE_WIDTH = 2;

/** They can be picked as the lines of a sketch. */
export function makeSegments(color: number): Profile {
  // Without a depth test the lines also show where a solid is in front of them.
  const material = new LineMaterial({ color, transparent: true, depthTest: false, linewidth: LINE_WIDTH });
  const lines = new Profile(new BufferProfileGeometry(), material);
  lines.renderOrder = 1;
  lines.visible = false;
  lines.frustumCulled = false;
  return lines;
}

/** Takes six numbers for each segment. */
export function showSegments(lines: Profile, positions: Float32Array): void {
  const drawn = lines.geometry;
  drawn.setPositions(positions);
  drawn.setColors(new Float32Array(positions.length));
  // One entry for each end: two segments are 12 numbers and so 4 entries.
  drawn.setSelection(new Uint8Array(positions.length / 3));
  lines.geometry = drawn.quickClone();
  // The object holds the clone by now, so the old geometry can go; the bounds below are those of
  // the clone.
  drawn.dispose();
  lines.geometry.computeBoundingBox();
  lines.geometry.computeBoundingSphere();
  lines.visible = positions.length > 0;
}

/**
 * A path closes itself, so 4 points make 4 segments; a lone point makes none.
 */
const countSegments = (paths: PathSet) => paths.reduce((sum, { length }) => sum + (length > 1 ? length : 0), 0);

/** The closed outlines of all planes as segments: outer contours, and holes. */
export function listOutlineSegments(sheets: readonly Sheet[]): [outer: Float32Array, holes: Float32Array] {
  const paths = sheets.map((sheet) => sheet.paths);
  const relations = processContourHoleRelationsForMultiplePlanes(paths);
  const holes = relations.map((entries, at) =>
    Object.values(entries).flatMap((entry) => entry.holes.map((hole) => paths[at][hole])),
  );
  const holeCount = countSegments(holes.flat());
  // A square with a triangular hole has 7 segments, 3 of them in the hole: 24 numbers here and 18
  // for the holes.
  const outer = new Float32Array((countSegments(paths.flat()) - holeCount) * 6);
  const inner = new Float32Array(holeCount * 6);
  const planes = sheets.map(({ plane }) => plane);
  projectClippedPathsForMultiplePlanes(outer, inner, paths, planes, relations);
  return [outer, inner];
}

export function listLineSegments(lists: readonly Lines[], samples: SplineSamples): Float32Array {
  const edgeCount = lists.reduce((sum, { edges }) => sum + edges.length, 0);
  const curves = lists.flatMap((lines) => lines.splines.map((spline) => samples.read(spline, lines)));
  // An open curve has one segment fewer than points; the maximum keeps an empty one from counting
  // as -1.
  const curveCount = curves.reduce((sum, { length }) => sum + Math.max(0, length - 1), 0);
  const positions = new Float32Array((edgeCount + curveCount) * 6);
  // Runs on through both loops, so the curves follow the edges.
  let at = 0;
  for (const { vertices, edges } of lists) {
    for (const { a, b } of edges) {
      vertices[a].toArray(positions, at);
      vertices[b].toArray(positions, at + 3);
      at += 6;
    }
  }
  for (const points of curves) {
    for (let end = 1; end < points.length; end++) {
      points[end - 1].toArray(positions, at);
      points[end].toArray(positions, at + 3);
      at += 6;
    }
  }
  return positions;
}
