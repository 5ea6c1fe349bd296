import { BufferAttribute, type Vector3 } from 'three';
import type { PreviewHelper } from '../../../kernel/scene/previewHelper';
import { Services } from '../../core/services';
import type { SnappedPoint } from './snappedPoint';

export const SNAPPED_COLOR = 0x44ff44;
export const POINT_COLOR = 0xff4444;
const PICKED_LINE_COLOR = 0x009933;
/** Distance at which a marker has its plain size. */
export const MARKER_DISTANCE = 230;

type Marker = PreviewHelper['_previewCube'];
type ThinLine = PreviewHelper['_previewLine'];

const helper = () => Services.mainService.getPreviewHelper();

/** Borrows a marker of the preview helper; it is hidden until it gets a place. */
export function prepareMarker(marker: Marker, color = POINT_COLOR, renderOrder = 1): Marker {
  marker.material.wireframe = true;
  marker.material.color.setHex(color);
  marker.renderOrder = renderOrder;
  marker.visible = false;
  helper().add(marker);
  return marker;
}

/** Borrows a line of so many points, which is seen through everything. */
export function prepareLine(line: ThinLine, color = PICKED_LINE_COLOR, points = 2): ThinLine {
  line.geometry.setAttribute('position', new BufferAttribute(new Float32Array(points * 3), 3));
  line.material.color.setHex(color);
  line.material.depthTest = false;
  line.renderOrder = 1;
  line.visible = false;
  helper().add(line);
  return line;
}

export function showMarker(marker: Marker, point: Vector3): void {
  marker.position.copy(point);
  marker.visible = true;
  // A marker keeps its size on the screen, which depends on where it is.
  helper().updateToCamera();
}

export function drawLine(line: ThinLine, ...points: readonly Vector3[]): void {
  const positions = line.geometry.getAttribute('position');
  for (const [index, { x, y, z }] of points.entries()) positions.setXYZ(index, x, y, z);
  positions.needsUpdate = true;
  line.geometry.computeBoundingSphere();
  line.visible = true;
}

/** Makes the preview helper ready for a tool's markers. */
export function borrowPreviewHelper(): PreviewHelper {
  const borrowed = helper();
  borrowed.scaleFactor = MARKER_DISTANCE;
  borrowed.visible = true;
  Services.cameraService.updatePreviewHelperCamera();
  return borrowed;
}

/** Every tool that borrowed the preview helper does this when it ends, or the next one finds its markers. */
export function returnPreviewHelper(): void {
  const borrowed = helper();
  borrowed.clear();
  borrowed.reset();
}

/** Lights up the dot of the vertex, where the dots of its object show. */
export function highlightSnappedVertex({ object, vertexId }: SnappedPoint): void {
  const { _vertexPoints } = Services.mainService.getTransformations();
  if (object && vertexId >= 0 && _vertexPoints.visible && _vertexPoints.userData.relatedObjectUUID === object.uuid)
    Services.vertexSelectionService.highlightVertex(object, vertexId);
}
