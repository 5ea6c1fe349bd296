import type { DrawingPlane } from '../../kernel/drawing/drawingPlane';
import { Services } from '../core/services';
import { warn } from '../core/texts';

/** The least cosine between a plane's normal and the view for clicks to reach it. */
const EDGE_ON = 0.05;

/** After a click that met nothing: when all planes that show are seen from their edges, names those that face the user. */
export function explainEdgeOnPlanes(planes: readonly DrawingPlane[]): void {
  const { position, _lookAt } = Services.cameraService.getCamera();
  const view = _lookAt.clone().sub(position).normalize();
  const isFacing = ({ _normal }: DrawingPlane) => Math.abs(_normal.dot(view)) > EDGE_ON;
  const shown = planes.filter(({ _isVisible }) => _isVisible);
  const facing = planes.filter(isFacing);
  if (shown.length === 0 || shown.some(isFacing) || facing.length === 0) return;
  const listNames = (some: readonly DrawingPlane[]) => some.map(({ _name }) => `"${_name}"`).join(', ');
  warn('messages/planeSeenEdgeOn', { shown: listNames(shown), facing: listNames(facing) });
}
