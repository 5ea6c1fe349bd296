/*
 * Runs thirteen modelling tools on four starting shapes, then all of them again on each usable
 * result, and checks that what comes out is still a proper solid. A `Tool` takes a geometry and
 * gives a new one, or undefined when there is nothing to do. The test hands each tool a fresh
 * copy, passes its result to `findFault` and collects the faults as text, so one run reports them
 * together. The engine is started once while the module loads and shared by the tools that need
 * booleans.
 */
import { BufferAttribute, BufferGeometry } from 'three';
import { expect, test } from 'vitest';
import { combineRecords } from '../../libs/carve/core';
import { subdivide } from '../../libs/subdivision/subdivide';
import { prepare } from '../../tests/kernel/meshes';
import { boxSolid, startEngine } from '../../tests/kernel/solids';
import { runAtOnce } from '../base/slices';
import { checkSolid } from '../base/solidCheck';
import { type BooleanOperation, combineSolids, healAndCombine } from '../base/solids/booleans';
import type { Triangles } from '../base/solids/triangles';
import type { Geometry } from '../geometry/contracts';
import { Geometry as NewGeometry } from '../geometry/geometry';
import { Mesh } from '../geometry/mesh';
import { extrudeWholeMeshManifold } from '../mesh/layers/thickness';
import { geometryOfTriangles } from '../mesh/newGeometry';
import { cutWithExtrusionQuads } from '../region/extrusion/cut';
import { extrudeFaces } from '../region/extrusion/faceExtrusion';
import { overlapsOtherFaces } from '../region/extrusion/overlaps';
import { PickedSurface } from '../region/extrusion/pickedSurface';
import { allIds } from '../region/idLists';
import { BoxGeometry } from '../shapes/boxAndPlane';
import { ConeGeometry } from '../shapes/coneAndCylinder';
import { StarGeometry } from '../shapes/prisms';
import { TorusGeometry } from '../shapes/torus';
import { bevelEdges } from './bevel/bevelEdges';
import { Resolution } from './resolution';

/** Nothing when the tool finds nothing to do. */
type Tool = (solid: Geometry) => Promise<Geometry | undefined>;

const engine = await startEngine();

/**
 * `from` copies both lists, so a tool that changes its input does not change the solid the copy
 * was made from. Faces take four numbers each, and a negative fourth marks a triangle.
 */
function copyOf(vertices: ArrayLike<number>, faces: ArrayLike<number>): Promise<Geometry> {
  const copy = new NewGeometry();
  copy.setVertices(Float64Array.from(vertices));
  copy.setFaces(Int32Array.from(faces));
  return prepare(copy);
}

/**
 * Cuts each quad along its first diagonal and keeps its turning direction: 1 2 3 4 becomes 1 2 3
 * and 1 3 4, while 4 5 6 -1 stays 4 5 6.
 */
function trianglesIn(solid: Geometry): Triangles {
  const faces = solid.getFaces();
  const triangles = allIds(solid.getFaceAmount()).flatMap((face) => {
    const [a, b, c, d] = faces.subarray(face * 4, face * 4 + 4);
    return d < 0 ? [a, b, c] : [a, b, c, a, c, d];
  });
  return { positions: Float64Array.from(solid.getVertices()), triangles: Uint32Array.from(triangles) };
}

const bevel =
  (level: number): Tool =>
  async (solid) => {
    const fill = { fillPolygons: true, fillEdges: true, fillCorners: true, nonManifold: false };
    // Takes nine tenths of the limit, but at most 3: a limit of 2 gives 1.8, a limit of 10 gives
    // 3.
    const sizeWithin = (limit: number) => Math.min(3, limit * 0.9);
    const section = { level, profileOffset: 0.5, profileWeight: 0.5 };
    const result = runAtOnce(bevelEdges(solid, undefined, { ...section, ...fill, sizeWithin }));
    return result && copyOf(result.geometry.getVertices(), result.geometry.getFaces());
  };

/**
 * Moves the whole polygon that holds face 0. When the moved faces run into others, the plain
 * result is dropped and the solid is cut with the extruded volume instead. An inset never takes
 * that second way.
 */
const extrude =
  (distance: number, isInset = false): Tool =>
  async (solid) => {
    const [polygon] = solid.polygonsFromFaces([0]);
    // Compares with `===`, so it counts on `polygonsFromFaces` giving the same value for each face
    // of one polygon.
    const isPicked = (face: number) => solid.polygonsFromFaces([face])[0] === polygon;
    const surface = new PickedSurface(solid, allIds(solid.getFaceAmount()).filter(isPicked));
    const moving = extrudeFaces(surface, { isInset });
    moving.moveTo(distance);
    const made = await prepare(moving.geometry);
    if (isInset || !(await overlapsOtherFaces(made, moving.movingFaces))) return made;
    // Starts again from the picked surface, not from the overlapping result. The callback does the
    // boolean with the shared engine.
    const cut = await cutWithExtrusionQuads(surface, {}, distance, async (mesh_a, mesh_b, operation) =>
      combineRecords(combineSolids, engine, { mesh_a, mesh_b, operation }),
    );
    return prepare(cut.geometry);
  };

/** With a box over the upper right quarter. */
const combine =
  (operation: BooleanOperation): Tool =>
  async (solid) => {
    // Has to come before the box is read on the next line.
    solid.computeBoundingBox();
    const box = solid.boundingBox;
    if (!box) return undefined;
    // Vector methods change the vector they are called on, so the clones keep `min` and `max`
    // whole for the next line. With a side from -50 to 50 the middle is 0 and the second value 2 *
    // 50 - 0 = 100, well beyond the solid.
    const middle = box.min.clone().add(box.max).divideScalar(2);
    const other = boxSolid(middle.toArray(), box.max.clone().multiplyScalar(2).sub(middle).toArray());
    const { positions, triangles } = healAndCombine(engine, trianglesIn(solid), other, operation);
    // A boolean that leaves nothing counts as nothing to do, not as a fault.
    if (triangles.length === 0) return undefined;
    const result = new BufferGeometry()
      .setAttribute('position', new BufferAttribute(Float32Array.from(positions), 3))
      .setIndex(new BufferAttribute(triangles, 1));
    return geometryOfTriangles(result, false);
  };

/**
 * The four-number faces go in as they are, negative fourth numbers of triangles included, and one
 * step is made.
 */
const round =
  (mode: number): Tool =>
  async (solid) => {
    const whole = { steps: 1, selected: new Uint32Array(0), triangulate: false, linear: false };
    const { vertices, quads } = subdivide({
      ...whole,
      mode,
      vertices: Float64Array.from(solid.getVertices()),
      quads: Int32Array.from(solid.getFaces()),
    });
    return copyOf(vertices, quads);
  };

const changeResolution =
  (level: number): Tool =>
  async (solid) => {
    const mesh = new Mesh(solid, []);
    const resolution = new Resolution();
    resolution.init([mesh], level);
    await resolution.applyResolution();
    // Reads the result from the mesh after the wait, not from `solid`, so it also holds if the
    // mesh has been given another geometry.
    return copyOf(mesh.geometry.getVertices(), mesh.geometry.getFaces());
  };

const thicken: Tool = async (solid) => {
  const result = await extrudeWholeMeshManifold(solid, { thickness: 2 });
  // A number instead of an object means that no solid was made.
  return typeof result === 'number' ? undefined : prepare(result.geo);
};

/**
 * The keys also name the steps in the fault texts, and `use` finds a tool by what follows the last
 * comma. A key must therefore hold no comma and no space at either end.
 */
const TOOLS: Readonly<Record<string, Tool>> = {
  chamfer: bevel(1),
  fillet: bevel(4),
  'pull a side': extrude(10),
  'push a side': extrude(-5),
  inset: extrude(1, true),
  thicken,
  'fewest faces': changeResolution(0),
  'more faces': changeResolution(1),
  union: combine('UNION'),
  difference: combine('A_MINUS_B'),
  intersection: combine('INTERSECTION'),
  'Catmull-Clark': round(0),
  'Doo-Sabin': round(2),
};

/** Watertight: a solid that touches itself along an edge has four faces there. */
function isClosed(faces: ArrayLike<number>): boolean {
  // Sums the directions in which faces walk each edge: from 3 to 7 adds 1 to "3 7", from 7 to 3
  // takes 1 away. Two faces that turn the same way round cancel out, and so do four, while a lone
  // face leaves 1 or -1.
  const uses = new Map<string, number>();
  for (let at = 0; at < faces.length; at++) {
    // The place of the face's last corner. For `at` 5 the fourth place is 7, so it is 7 for a quad
    // and 6 for a triangle.
    const last = (at | 3) - (faces[at | 3] < 0 ? 1 : 0);
    if (faces[at] < 0) continue;
    // The last corner joins up with the first, at `at & ~3`: from 6 in that triangle back to 4.
    const [from, to] = [faces[at], faces[at === last ? at & ~3 : at + 1]];
    const edge = `${Math.min(from, to)} ${Math.max(from, to)}`;
    uses.set(edge, (uses.get(edge) ?? 0) + Math.sign(to - from));
  }
  return [...uses.values()].every((sum) => sum === 0);
}

/**
 * The order matters: the sign of a volume says something about the turning of faces only when the
 * surface is closed and its corners are finite. One bad coordinate is enough for the first fault.
 */
function findFault(solid: Geometry): string | undefined {
  const [vertices, faces] = [solid.getVertices(), solid.getFaces()];
  if (!vertices.every(Number.isFinite)) return 'has no finite corners';
  if (!isClosed(faces)) return 'is open';
  // A volume of zero or NaN fails this comparison too and gets the same text.
  return checkSolid(vertices, faces).volume > 0 ? undefined : 'is inside out';
}

test.each<[string, () => Promise<Geometry>]>([
  ['a box of cells', () => new BoxGeometry(100, 50, 30, 3, 2, 2)],
  ['a cone', () => new ConeGeometry(50, 100, 12, 1)],
  ['a star', () => new StarGeometry(100, 60, 50, 5)],
  ['a ring', () => new TorusGeometry(50, 20, 12, 8)],
])('each tool takes what each other makes of %s', async (_, make) => {
  const faults: string[] = [];
  // Gives undefined both for nothing to do and for a faulty result, so no second tool is tried on
  // either. A tool that throws is not collected here: it ends the test for that shape.
  const use = async (way: string, source: Geometry): Promise<Geometry | undefined> => {
    // "fillet, union" gives "union". Without a comma `lastIndexOf` is -1, so the slice starts at 0
    // and takes the whole name.
    const tool = TOOLS[way.slice(way.lastIndexOf(',') + 1).trim()];
    const result = await tool(await copyOf(source.getVertices(), source.getFaces()));
    const fault = result && findFault(result);
    if (fault) faults.push(`${way}: ${fault}`);
    return fault ? undefined : result;
  };
  const shape = await make();
  for (const first of Object.keys(TOOLS)) {
    const result = await use(first, shape);
    // Includes the first tool once more, so a shape can take up to 13 + 13 * 13 = 182 runs.
    if (result) for (const second of Object.keys(TOOLS)) await use(`${first}, ${second}`, result);
  }
  expect(faults).toEqual([]);
});
