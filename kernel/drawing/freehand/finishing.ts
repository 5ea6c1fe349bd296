import { Vector3 } from 'three';
import type { Geometry } from '../../geometry/geometry';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import type { ProfileGeometry } from '../../geometry/sketch/profileGeometry';
import { type Caps, extrudePlanePaths, extrudeSurfaceFromPlanePaths } from '../../mesh/paths/pathExtrusion';
import {
  type ContourHoleRelations,
  pathsInOrder,
  processContourHoleRelations,
} from '../../profile/outlines/contourRelations';
import type { PathSet } from '../../profile/outlines/paths';
import { placePathPoint } from '../../profile/planes/planeUtils';
import { cellsPerUnit, ProfileBuilder } from '../../profile/profileBuilder';
import type { FreehandContent } from './freehandContent';

/** What a drawing becomes when it is applied. */
export interface FillSettings {
  /** In millimetres along the plane's normal; without one the result is flat. */
  height: number;
  /** Holes are filled. */
  holes: boolean;
  /** The lids of a solid. */
  fill: Caps;
  /** Of a flat result: surfaces in place of sketches. */
  surfaceFill: { polygons: boolean };
}

export type FinishedGeometry = Geometry | ProfileGeometry;

const CELLS_PER_MILLIMETRE = 10_000;

function makeSketch(paths: PathSet, relations: ContourHoleRelations, plane: IntersectionPlane): ProfileGeometry {
  const builder = new ProfileBuilder(cellsPerUnit(CELLS_PER_MILLIMETRE));
  for (const path of pathsInOrder(paths, relations).flat()) {
    const ids = path.map((point) => builder.weld(placePathPoint(point, plane, new Vector3())));
    for (const [at, id] of ids.entries()) builder.join(id, ids[(at + 1) % ids.length]);
  }
  return builder.geometry as ProfileGeometry;
}

/** A geometry for each plane of the drawing, undefined where nothing on it is closed. */
export function createGeometries(content: FreehandContent, settings: FillSettings): (FinishedGeometry | undefined)[] {
  const { height, holes, fill, surfaceFill } = settings;
  return content.handlePrimitives().map((paths, index) => {
    if (paths.length === 0) return undefined;
    const { plane } = content.sheets[index];
    const relations = processContourHoleRelations(paths, holes);
    if (height !== 0) return extrudePlanePaths(paths, relations, plane, height, fill);
    if (surfaceFill.polygons) return extrudeSurfaceFromPlanePaths(paths, relations, plane);
    return makeSketch(paths, relations, plane);
  });
}
