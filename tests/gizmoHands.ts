import type { Page } from 'playwright-core';
import { waitForPicture } from './openEditor';
import { clearNoticesAt, waitForScene } from './pickingHands';

type Way = readonly [x: number, y: number, z: number];

interface DragOptions {
  button?: 'left' | 'right';
  /** Ends the drag; without it the button stays down. */
  release?: boolean;
}

/** Starts a transformation mode on what is selected, as its button does. */
export const startMode = (page: Page, mode: string): Promise<void> =>
  page.evaluate((mode) => Corvane.Services.objectTransformationsService.setCurrentTransformationMode(mode), mode);

/** Where the middle of a handle's shape shows, and where a spot the given way off in the scene does. */
function findHandle(page: Page, direction: string, way: Way): Promise<{ from: Way; to: Way }> {
  return page.evaluate(
    ([direction, [x, y, z]]) => {
      const { mainService } = Corvane.Services;
      const controller = mainService.getTransformations();
      const view = mainService.getViewport().activeView;
      const shown = controller._activeTransformation?.children.filter(
        (handle) => handle.visible && handle.direction === direction,
      );
      const handle = shown?.at(-1);
      if (!handle) throw new Error(`No handle ${direction} shows.`);
      handle.updateWorldMatrix(true, false);
      const box = handle.geometry.boundingBox;
      if (!box) throw new Error('The shapes of the handles have not arrived.');
      const isRing = box.max.x > 5;
      const middle = isRing ? box.max.clone().set(8, 0, 0) : box.min.clone().add(box.max).multiplyScalar(0.5);
      const start = middle.applyMatrix4(handle.matrixWorld);
      const canvas = document.querySelector('#corvane-canvas')?.getBoundingClientRect();
      if (!canvas) throw new Error('The page has no canvas.');
      const show = (point: typeof start) => {
        const { x, y } = point.clone().project(view.camera);
        const across = view.left + ((x + 1) / 2) * view.width;
        const down = view.top + ((1 - y) / 2) * view.height;
        return [canvas.left + across * canvas.width, canvas.top + down * canvas.height, 0] as const;
      };
      const end = start.clone();
      end.set(end.x + x, end.y + y, end.z + z);
      return { from: show(start), to: show(end) };
    },
    [direction, way] as const,
  );
}

/** Puts the pointer on the handle; a panel that opens moves the picture meanwhile. */
async function reachHandle(page: Page, direction: string, way: Way): Promise<{ from: Way; to: Way }> {
  for (let attempt = 0; attempt < 100; attempt++) {
    const places = await findHandle(page, direction, way);
    await clearNoticesAt(page, [[places.from[0], places.from[1]]]);
    await page.mouse.move(places.from[0], places.from[1]);
    await waitForPicture(page);
    const reached = await page.evaluate(
      () => Corvane.Services.mainService.getTransformations()._selectedGizmo?.direction,
    );
    const { from } = await findHandle(page, direction, way);
    if (reached === direction && from[0] === places.from[0] && from[1] === places.from[1]) return places;
  }
  throw new Error(`The pointer does not find the handle ${direction}.`);
}

/** Takes a handle in the middle of its shape and drags it to where a spot that way off in the scene shows; answers that place. */
export async function dragHandle(
  page: Page,
  direction: string,
  way: Way,
  { button = 'left', release = true }: DragOptions = {},
): Promise<[x: number, y: number]> {
  await waitForScene(page);
  const { from, to } = await reachHandle(page, direction, way);
  await page.mouse.down({ button });
  await page.mouse.move((from[0] + to[0]) / 2, (from[1] + to[1]) / 2);
  await page.mouse.move(to[0], to[1]);
  if (release) await page.mouse.up({ button });
  return [to[0], to[1]];
}

/** Picks faces of the selected solid. */
export const pickFaces = (page: Page, faces: readonly number[]): Promise<void> =>
  page.evaluate((faces) => {
    const { threejsService, regionSelectionService } = Corvane.Services;
    regionSelectionService.selectRegion(threejsService.getSelectedObjects()[0], faces, 'face');
  }, faces);
