import type { ProfileGeometry } from '../../../kernel/geometry/contracts';
import { createRawProfileGeometry } from '../../../kernel/profile/rawProfile';
import type { ToolTarget } from '../../tools/explicitSaveTool';

/** A copy of the sketch that knows its picked lines; on request its curves are straight edges, picked like them. */
export function copyMarkedSketch(
  original: ProfileGeometry,
  region: ToolTarget['region'],
  straightens: boolean,
): ProfileGeometry {
  const sketch = original.topologyClone();
  for (const edge of region?.edges ?? []) sketch.getEdges()[edge]._selected = true;
  for (const spline of region?.splines ?? []) sketch.getSplines()[spline]._selected = true;
  for (const arc of region?.arcs ?? []) sketch.getArcs()[arc]._selected = true;
  if (!straightens) return sketch;
  for (const spline of sketch.getSplines()) spline.smoothness = 1;
  sketch.drawGeometry();
  return createRawProfileGeometry(sketch, false, true);
}
