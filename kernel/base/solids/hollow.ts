import { countUp } from '../sorting';
import { type BooleanEngine, cutOut } from './booleanEngine';
import { findShells, keepShells } from './shells';
import { collapseShortEdges } from './shortEdges';
import type { TracedTriangles } from './triangles';
import { cutWall, type Wall } from './walls';

/** With more, the engine takes longer than anybody waits. Each vertex without room for its way is in several. */
export const MOST_HULLS = 4000;

/**
 * What a solid has inside of its wall, each triangle traced to the one that it faces. Where there is no room for two walls
 * it is full, and a hollow smaller than a cube of the thickness is none.
 */
export function findHollow(engine: BooleanEngine, wall: Wall): TracedTriangles {
  const { solids, hulls } = cutWall(wall);
  if (hulls.length > MOST_HULLS) throw new Error(`There are ${hulls.length} places without room for two walls.`);
  const solid = { ...wall, sources: countUp(wall.triangles.length / 3) };
  const hollow = collapseShortEdges(cutOut(engine, solid, solids, hulls), () => 0);
  return keepShells(
    hollow,
    findShells(hollow).filter(({ volume }) => Math.abs(volume) > wall.thickness ** 3),
  );
}
