import type { Page } from 'playwright-core';
import type { RegionListName } from '../kernel/tutorial/regionLists';
import { clickPoint, lookFrom, showPoints, type WorldPoint } from './pickingHands';

/** The place that the page marks for the learner. */
export const findCube = (page: Page): Promise<WorldPoint> =>
  page.evaluate(() => {
    const { parent, position } = Corvane.Services.mainService.getTutorialPreviewHelper()._tutorialPreviewCube;
    if (!parent) throw new Error('No place is marked.');
    return position.toArray();
  });

/** Turns the view so that the point shows in its middle, seen from that side. */
export async function lookAt(page: Page, point: WorldPoint, [x, y, z]: WorldPoint = [0.5, 0.7, 0.6]): Promise<void> {
  const far = 500 / Math.hypot(x, y, z);
  await lookFrom(page, [point[0] + x * far + 20, point[1] + y * far + 30, point[2] + z * far + 40], point);
  await page.evaluate(() => Corvane.Services.cameraService.updatePreviewHelperCamera());
}

export async function reachCube(page: Page): Promise<WorldPoint> {
  const cube = await findCube(page);
  await lookAt(page, cube);
  return cube;
}

export const findDrawnPoint = (page: Page, id: number): Promise<WorldPoint> =>
  page.evaluate((id) => {
    const point = Corvane.Services.freehandEngine.drawing?.update._drawingPoints[id];
    if (!point) throw new Error(`Point ${id} is not drawn.`);
    return point.position.toArray();
  }, id);

/** A press soon after the last one is part of a double click and drags nothing. The page's own timer runs behind that. */
const waitForNextPress = (page: Page) => page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 500)));

/** Takes what is under the pointer to a point of the scene. */
export async function dragTo(page: Page, point: WorldPoint): Promise<void> {
  const [[x, y]] = await showPoints(page, [point]);
  await waitForNextPress(page);
  await page.mouse.down();
  await page.mouse.move(x + 30, y + 30, { steps: 3 });
  await page.mouse.move(x, y, { steps: 2 });
  await page.mouse.up();
}

/** A point on the element, and the side from which nothing of a plain solid hides it. */
function findElement(page: Page, uuid: string, list: RegionListName, id: number) {
  return page.evaluate(
    ([uuid, list, id]) => {
      const { threejsService } = Corvane.Services;
      const object = threejsService.getObjectByUUID(uuid) ?? threejsService.getSelectedObjects()[0];
      const { geometry, position } = object;
      let corners: number[][];
      if (geometry.isMesh()) {
        const faceOf = {
          polygons: geometry.facesFromPolygons([id])[0],
          materials: geometry.getFaceTextures()?.indexOf(id),
        };
        const face = list === 'polygons' || list === 'materials' ? (faceOf[list] ?? 0) : id;
        const ofFace = [...geometry.getFaces().subarray(face * 4, face * 4 + 4)].filter((vertex) => vertex >= 0);
        const ids = list === 'edges' ? [...geometry.getEdges().subarray(id * 6, id * 6 + 2)] : ofFace;
        corners = (list === 'vertices' ? [id] : ids).map((at) => [
          ...geometry.getVertices().subarray(at * 3, at * 3 + 3),
        ]);
      } else {
        const curves = { splines: geometry.getSplines(), arcs: geometry.getArcs() };
        const middle = list === 'splines' || list === 'arcs' ? curves[list][id].vertexIds[1] : id;
        const { a, b } = list === 'edges' ? geometry.getEdges()[id] : { a: middle, b: middle };
        corners = [a, b].map((at) => geometry.getVertices()[at].toArray());
      }
      const points = corners.map((corner) => object.localToWorld(position.clone().fromArray(corner)));
      const middle = points
        .reduce((sum, point) => sum.add(point), position.clone().setScalar(0))
        .divideScalar(points.length);
      const [first, second, third] = points;
      const side = third ? second.sub(first).cross(third.sub(first)) : middle.clone().sub(position);
      if (!geometry.isMesh()) side.set(0.3, 1, 0.4);
      // Just inside the outline of a solid, which a click on the very edge may miss.
      const point = geometry.isMesh() && !third ? middle.lerp(position, 0.002) : middle;
      return { point: point.toArray(), side: side.toArray() };
    },
    [uuid, list, id] as const,
  );
}

export async function clickElement(page: Page, uuid: string, list: RegionListName, id: number): Promise<void> {
  const { point, side } = await findElement(page, uuid, list, id);
  await lookAt(page, point, side);
  await clickPoint(page, point);
}

/** Where faces or an edge of an island lie in the layout, which then is the view that points belong to. */
export async function findOnIsland(
  page: Page,
  island: number,
  part: { face: number } | { edge: number },
): Promise<WorldPoint> {
  await page.waitForFunction(() => {
    const { position } = Corvane.Services.mainService.getViewport().views[0].camera;
    return Math.hypot(position.x, position.z) < position.y / 10;
  });
  return page.evaluate(
    ([island, part]) => {
      const { uvUnwrappingService, mainService } = Corvane.Services;
      const { profile, corners, meshFaceMap } = uvUnwrappingService.getPreviewObjects()[island];
      const vertices = profile.geometry.getVertices();
      mainService.getViewport().setActiveViewIndex(0);
      const place = 'face' in part ? meshFaceMap.indexOf(part.face) : -1;
      const { a, b } = 'edge' in part ? profile.geometry.getEdges()[part.edge] : { a: 0, b: 0 };
      const ids = 'edge' in part ? [a, b] : [...corners.subarray(place * 4, place * 4 + 4)].filter((id) => id >= 0);
      const middle = ids.reduce((sum, id) => sum.add(vertices[id]), vertices[0].clone().setScalar(0));
      return middle.divideScalar(ids.length).applyMatrix4(profile.matrixWorld).toArray();
    },
    [island, part] as const,
  );
}

/** Where the handles of a picture on the walls lie. */
export const findPictureHandle = (page: Page, imageIndex: number, name: string): Promise<WorldPoint> =>
  page.evaluate(
    ([imageIndex, name]) => {
      const image = Corvane.Services.mainService.getReferenceImages().images.children[imageIndex];
      if (!(image instanceof THREEkv.ReferenceImage)) throw new Error(`There is no picture ${imageIndex}.`);
      return image.gizmos[name as 'move'].getWorldPosition(image.position.clone()).toArray();
    },
    [imageIndex, name] as const,
  );
