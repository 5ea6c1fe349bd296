import { Matrix4 } from 'three';
import type { Mesh } from '../../../kernel/geometry/contracts';
import { readIdAt } from '../../../kernel/region/colorIds';
import { allIds } from '../../../kernel/region/idLists';
import { findTinyFaces } from '../../../kernel/region/tinyFaces';
import { listFreeFaces } from '../../../kernel/scene/partTree';
import { Services } from '../../core/services';
import type { Corners } from '../frustumSelectionService';
import { measureRectangle } from './pickingScene';

/** From the mesh to the pixels of the ordered rectangle, counted from its lowest row as they are read. */
function leadToPixels(mesh: Mesh, corners: Corners): Matrix4 {
  const viewport = Services.mainService.getViewport();
  const camera = viewport.getActiveCamera();
  const [left, top] = corners.map(Math.trunc);
  const bottom = viewport.height - top - measureRectangle(...corners).height;
  const [halfWidth, halfHeight] = [viewport.width / 2, viewport.height / 2];
  return new Matrix4()
    .makeTranslation(halfWidth - left, halfHeight - bottom, 0)
    .multiply(new Matrix4().makeScale(halfWidth, halfHeight, 1))
    .multiply(camera.projectionMatrix)
    .multiply(camera.matrixWorldInverse)
    .multiply(mesh.matrixWorld);
}

/**
 * The faces of a mesh that show in a picture of ids without a pixel of their own, each with the pixel where it lies.
 * Ask in the turn in which the picture was taken, before the camera moves.
 */
export function findSmallFaces(mesh: Mesh, corners: Corners, pixels: Uint8Array, firstId = 0): Map<number, number> {
  const { geometry } = mesh;
  const amount = geometry.getFaceAmount();
  const faceAt = (pixel: number) => {
    const face = (readIdAt(pixels, pixel) ?? -1) - firstId;
    return face >= 0 && face < amount ? face : undefined;
  };
  const surface = {
    vertices: geometry.getVertices().subarray(0, geometry.getVertexAmount() * 3),
    faces: geometry.getFaces(),
    toPixels: leadToPixels(mesh, corners).elements,
    ...measureRectangle(...corners),
    faceAt,
  };
  return findTinyFaces(surface, listFreeFaces(geometry) ?? allIds(amount));
}
