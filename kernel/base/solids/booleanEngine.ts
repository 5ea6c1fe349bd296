import type { Manifold, ManifoldToplevel } from 'manifold-3d';
import { type TracedTriangles, triangleOf } from './triangles';

/** The loaded module of `manifold-3d`, after its `setup`. */
export type BooleanEngine = ManifoldToplevel;

export type EngineOperation = 'add' | 'subtract' | 'intersect';

/**
 * The engine computes in 64 bits, but its meshes hold 32 and are tidied on the way in. So they travel with stand-in
 * positions, whose x is the number of the vertex, and the true ones are written and read in place. The stand-ins are tiny
 * because the engine takes its tolerance from their size.
 */
const STAND_IN_STEP = 2 ** -40;

function scatter(seed: number): number {
  const once = Math.imul(seed ^ (seed >>> 16), 0x85ebca6b);
  const twice = Math.imul(once ^ (once >>> 13), 0xc2b2ae35);
  return ((twice ^ (twice >>> 16)) >>> 0) / 2 ** 32;
}

function writeStandIns(positions: Float32Array | Float64Array): void {
  const amount = positions.length / 3;
  for (let vertex = 0; vertex < amount; vertex++) {
    positions[vertex * 3] = vertex * STAND_IN_STEP;
    positions[vertex * 3 + 1] = scatter(vertex * 2 + 1) * amount * STAND_IN_STEP;
    positions[vertex * 3 + 2] = scatter(vertex * 2 + 2) * amount * STAND_IN_STEP;
  }
}

/** The true positions of the vertices whose stand-ins are given. */
function lookUp(standIns: Float32Array | Float64Array, truePositions: Float64Array): Float64Array {
  return new Float64Array(standIns.length).map((_, at) => {
    const vertex = Math.round(standIns[triangleOf(at) * 3] / STAND_IN_STEP);
    return truePositions[vertex * 3 + (at % 3)];
  });
}

/** What the engine makes lives in its own memory until it is deleted. */
type Own = (solid: Manifold) => Manifold;

function toEngine(engine: BooleanEngine, { positions, triangles, sources }: TracedTriangles, own: Own): Manifold {
  const vertProperties = new Float32Array(positions.length);
  writeStandIns(vertProperties);
  const mesh = new engine.Mesh({ numProp: 3, vertProperties, triVerts: triangles, faceID: sources });
  return own(own(new engine.Manifold(mesh)).warpBatch((standIns) => standIns.set(lookUp(standIns, positions))));
}

function fromEngine(solid: Manifold, own: Own): TracedTriangles {
  let truePositions = new Float64Array(0);
  const numbered = solid.warpBatch((positions) => {
    truePositions = positions.slice();
    writeStandIns(positions);
  });
  const { vertProperties, triVerts, faceID } = own(numbered).getMesh();
  return { positions: lookUp(vertProperties, truePositions), triangles: triVerts, sources: faceID };
}

/** One operation on two closed surfaces, exactly as they are. */
export function runEngine(
  engine: BooleanEngine,
  subject: TracedTriangles,
  tool: TracedTriangles,
  operation: EngineOperation,
): TracedTriangles {
  const made: Manifold[] = [];
  const own: Own = (solid) => {
    made.push(solid);
    return solid;
  };
  try {
    return fromEngine(own(toEngine(engine, subject, own)[operation](toEngine(engine, tool, own))), own);
  } finally {
    for (const solid of made) solid.delete();
  }
}
