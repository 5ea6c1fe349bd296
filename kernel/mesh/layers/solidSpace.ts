import { Matrix3, Vector3 } from 'three';
import { type LongOperation, runInSlices } from '../../base/slices';
import type { Triangles } from '../../base/solids/triangles';
import { countUp } from '../../base/sorting';
import { ViewedPlaces } from './viewedPlaces';

const SLICE = 10_000;
/** In millimetres. */
const ON_SURFACE = 1e-6;
/** Slanted, so that hardly a side of a drawn shape runs along them. */
const VIEWS = [
  [0.31, 0.72, 0.62],
  [-0.83, 0.22, 0.51],
  [0.12, -0.53, 0.84],
].map((direction) => {
  const depth = new Vector3(...direction).normalize();
  const width = new Vector3(1, 0, 0).cross(depth).normalize();
  const height = depth.clone().cross(width);
  return new Matrix3().set(...width.toArray(), ...height.toArray(), ...depth.toArray());
});

/** Points as a view shows them: from left to right, upwards, and into the depth. */
function turn(points: Float64Array, { elements: [a, b, c, d, e, f, g, h, i] }: Matrix3): Float64Array {
  const turned = new Float64Array(points.length);
  for (let at = 0; at < points.length; at += 3) {
    const x = points[at];
    const y = points[at + 1];
    const z = points[at + 2];
    turned[at] = a * x + d * y + g * z;
    turned[at + 1] = b * x + e * y + h * z;
    turned[at + 2] = c * x + f * y + i * z;
  }
  return turned;
}

/** By place, of those that are asked about: in how many bodies it lies. The way out leaves so many more than it enters. */
async function countBodies(
  { positions, triangles }: Triangles,
  { places, asked, view, slack }: { places: Float64Array; asked: Uint32Array; view: Matrix3; slack: number },
  operation?: LongOperation,
): Promise<Int32Array> {
  const viewed = new ViewedPlaces(turn(positions, view), turn(places, view), asked, slack);
  const look = (from: number, to: number) => {
    for (let at = from * 3; at < to * 3; at += 3) viewed.cover(triangles[at], triangles[at + 1], triangles[at + 2]);
  };
  await runInSlices(triangles.length / 3, SLICE, look, operation);
  return viewed.bodies;
}

/** The places inside a closed surface, whose bodies may stick in each other; none on it. */
export async function listInside(
  mesh: Triangles,
  places: Float64Array,
  operation?: LongOperation,
): Promise<Uint32Array> {
  const all = countUp(places.length / 3);
  const bodies = await countBodies(mesh, { places, asked: all, view: VIEWS[0], slack: -ON_SURFACE }, operation);
  return all.filter((place) => bodies[place] !== 0);
}

/** Those outside; none on the surface. A way through a corner may tell anything, but hardly all views have one. */
export async function listOutside(
  mesh: Triangles,
  places: Float64Array,
  operation?: LongOperation,
): Promise<Uint32Array> {
  let outside = countUp(places.length / 3);
  for (const view of VIEWS) {
    if (outside.length === 0) break;
    const bodies = await countBodies(mesh, { places, asked: outside, view, slack: ON_SURFACE }, operation);
    outside = outside.filter((place) => bodies[place] === 0);
  }
  return outside;
}
