import { Matrix4, TorusKnotGeometry, Vector2, Vector3 } from 'three';
import { describe } from 'vitest';
import '../../kernel/threekv';
import { DrawingPlane } from '../../kernel/drawing/drawingPlane';
import { createGeometries, type FillSettings } from '../../kernel/drawing/freehand/finishing';
import { FreehandContent } from '../../kernel/drawing/freehand/freehandContent';
import { HandleCubes, listHandles } from '../../kernel/drawing/freehand/pointHandles';
import { findSilhouette } from '../../kernel/drawing/freehand/silhouette';
import { pathOffsetter, uniteByWinding } from '../../kernel/profile/outlines/clip';
import { circle, customPath } from '../../kernel/profile/outlines/pathShapes';
import { PATH_SCALE, type PathSet } from '../../kernel/profile/outlines/paths';
import { bench } from './figures';

const SOLID: FillSettings = { height: 5, holes: false, fill: {}, surfaceFill: { polygons: false } };
SOLID.fill = { top: true, bottom: true };

const floor = new DrawingPlane('xz', 'floor', 'Bottom / Top', true, true, 700, 50, 'mm');

/** As many stars or discs side by side, each of ten corners. */
const makeGrid = (side: number): PathSet =>
  Array.from({ length: side * side }, (_, at) => {
    const center = new Vector2((at % side) * 16 - 320, Math.floor(at / side) * 16 - 320);
    return [...circle(center, 6, 10)][0];
  });

function makeContent(paths: PathSet): FreehandContent {
  const content = new FreehandContent();
  content.addShapes(paths, { plane: floor });
  return content;
}

describe('a brush stroke', () => {
  for (const [count, aim] of [
    [200, 16],
    [2000, 100],
  ]) {
    const points = Array.from(
      { length: count },
      (_, at) => new Vector2(Math.sin(at / 9) * 200 + at / 20, Math.cos(at / 13) * 200),
    );
    bench(
      `one step at ${count} points`,
      () => {
        const outline: PathSet = [];
        pathOffsetter.clear();
        pathOffsetter.addPaths(customPath(points), 'round', 'round');
        pathOffsetter.execute(outline, 5 * PATH_SCALE);
        uniteByWinding(outline);
      },
      { aim },
    );
  }
});

describe('a drawing of many shapes', () => {
  const many = makeContent(makeGrid(40));
  const plate = makeContent([
    [-350, -350, 350, -350, 350, 350, -350, 350].reduce<PathSet[number]>((path, value, at, all) => {
      if (at % 2 === 0) path.push({ X: value * PATH_SCALE, Y: all[at + 1] * PATH_SCALE });
      return path;
    }, []),
    ...makeGrid(40),
  ]);
  const large = makeContent(makeGrid(44));
  const handles = listHandles(large.sheets);
  const cubes = new HandleCubes(handles);

  bench('apply 1,600 discs', () => createGeometries(many, SOLID), { aim: 3000 });
  bench('apply a plate with 1,600 holes', () => createGeometries(plate, SOLID), { aim: 3000 });
  bench(
    'the end of a stroke among 20,000 corners',
    () => {
      large.addShapes([[...circle(new Vector2(), 3, 60)][0]], { plane: floor });
      large.pack();
      large.redraw();
    },
    { aim: 100 },
  );
  bench(
    `a drag step among ${handles.length} handles`,
    () => {
      cubes.follow([0, 1, 2]);
      large.pointsMoved();
      large.redraw();
    },
    { aim: 50 },
  );
  const lines = new FreehandContent();
  const vertices = Array.from({ length: 5001 }, (_, at) =>
    lines.addVertex(new Vector3((at % 71) * 9 - 320, 0, Math.floor(at / 71) * 9 - 320 + (at % 2)), { plane: floor }),
  );
  for (let at = 1; at < vertices.length; at++) lines.addEdge(at - 1, at, { plane: floor });
  bench('apply 5,000 edges', () => createGeometries(lines, SOLID), { aim: 3000 });
});

describe('a dragged solid', () => {
  const knot = new TorusKnotGeometry(40, 12, 1250, 40).toNonIndexed().getAttribute('position').array;
  bench(`the outline of ${knot.length / 9} triangles`, () => findSilhouette(knot, new Matrix4(), floor, {}, () => {}), {
    aim: 3000,
  });
});
