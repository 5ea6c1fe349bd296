import { countUp } from '../sorting';
import { type BooleanEngine, cutOut } from './booleanEngine';
import type { JudgedWall } from './layerFit';
import { findShells, keepShells } from './shells';
import { collapseShortEdges } from './shortEdges';
import type { TracedTriangles } from './triangles';
import { cutWall } from './walls';

/** With more of both, the engine takes longer than anybody waits. */
const MOST_PIECES = 3000;
const MOST_TRIANGLES = 60_000;

/**
 * What a solid has inside of its wall, each triangle traced to the one that it faces. Where there is no room for two walls
 * it is full, and a hollow smaller than a cube of the thickness is none.
 */
export function findHollow(engine: BooleanEngine, wall: JudgedWall): TracedTriangles {
  const { solids, flats, hulls, amount } = cutWall(wall);
  if (amount > MOST_PIECES && solids.sources.length + flats.sources.length > MOST_TRIANGLES)
    throw new Error(`The walls where the layer is wrong have ${amount} pieces.`);
  const solid = { ...wall, sources: countUp(wall.triangles.length / 3) };
  const hollow = collapseShortEdges(cutOut(engine, solid, [flats, solids], hulls), () => 0);
  return keepShells(
    hollow,
    findShells(hollow).filter(({ volume }) => Math.abs(volume) > wall.thickness ** 3),
  );
}
