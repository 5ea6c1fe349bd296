import { Color, Vector3 } from 'three';
import { PointTable } from '../../base/weld';
import type { Geometry, Mesh } from '../../geometry/contracts';
import { readVertex } from '../../geometry/meshElements';
import { blendColorAt, type PaintedPlace } from '../../mesh/blendedColors';

const CELLS_PER_UNIT = 1e4;

const place = new Vector3();

const cellOf = (point: Vector3) =>
  point.toArray().map((value) => Math.round(value * CELLS_PER_UNIT)) as [number, number, number];

/** The painted corners of a solid that a bridge in the scene's coordinates touches. */
function listRim(bridge: Geometry, { geometry, position }: Pick<Mesh, 'geometry' | 'position'>, colors: Float32Array) {
  const points = new PointTable(bridge.getVertexAmount());
  for (let vertex = 0; vertex < bridge.getVertexAmount(); vertex++)
    points.add(...cellOf(readVertex(bridge, vertex, place)));
  const rim: PaintedPlace[] = [];
  for (let corner = 0; corner < geometry.getVertexAmount(); corner++) {
    readVertex(geometry, corner, place).add(position);
    if (points.find(...cellOf(place)) < 0) continue;
    rim.push({ place: place.clone(), color: new Color().fromArray(colors, corner * 3) });
  }
  return rim;
}

/**
 * Paints a bridge like the openings of a painted solid, with the colours between them where it is between: merged with a
 * plain one, the solid would lose its paint.
 */
export function paintLikeRims(bridge: Geometry, solid: Pick<Mesh, 'geometry' | 'position'>): void {
  const colors = solid.geometry.areVertexColorsUsed() ? solid.geometry.getVertexColors() : null;
  if (!colors) return;
  const rim = listRim(bridge, solid, colors);
  const painted = new Float32Array(bridge.getVertexAmount() * 3).fill(1);
  for (let vertex = 0; rim.length > 0 && vertex < bridge.getVertexAmount(); vertex++) {
    blendColorAt(readVertex(bridge, vertex, place), rim).toArray(painted, vertex * 3);
  }
  bridge.setVertexColorsUsed(true);
  bridge.setVertexColors(painted);
}
