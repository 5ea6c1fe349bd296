import type { Page } from 'playwright-core';
import { waitForNotice, waitUntilFree } from './exchangeHands';
import { choose, openMaterialTool } from './materialHands';
import { dragThrough, setScene, settle } from './pickingHands';

export const uvButton = (page: Page, id: string) =>
  page.locator(`.material-panel button[data-button-id="${id}"]:visible`);

export async function openUvPage(page: Page, mode?: 'unwrapping' | 'editUV'): Promise<void> {
  await openMaterialTool(page);
  await choose(page, 'settings', 'UV');
  if (mode) await page.click(`.material-panel [data-setting="uvGenerateMode"] button[name="${mode}"]`);
}

/** The notice is awaited from the start: it may be gone before the layout has settled. */
export async function pressUvButton(page: Page, id: string, notice?: string): Promise<void> {
  const press = async () => {
    await uvButton(page, id).click();
    await waitUntilFree(page);
    await settle(page);
  };
  await Promise.all([notice && waitForNotice(page, notice), press()]);
}

/** Of each object six numbers for every drawn triangle. */
export const readDrawnUVs = (page: Page): Promise<number[][]> =>
  page.evaluate(() => {
    const meshes = Corvane.Services.threejsService.getAllRealObjects().filter((one) => one instanceof THREEkv.Mesh);
    return meshes.map((mesh) => [...mesh.geometry.getUv()]);
  });

/** Waits for the views of an opened layout: the cameras are turned a while after the views have come. */
export async function waitForLayout(page: Page): Promise<void> {
  await page.waitForFunction(() => {
    const { uvUnwrappingService, mainService } = Corvane.Services;
    const { camera } = mainService.getViewport().views[0];
    const isFromAbove = Math.hypot(camera.position.x, camera.position.z) < camera.position.y / 10;
    return uvUnwrappingService.isActive() && isFromAbove;
  });
  await page.evaluate(() => Corvane.Services.mainService.getViewport().setActiveViewIndex(0));
  await settle(page);
}

/** A flat square of 4 × 4 faces, selected, whose texture coordinates fill the picture. */
export async function setPlane(page: Page): Promise<void> {
  await setScene(page);
  await page.evaluate(async () => {
    const { threejsService, undoRedoLogService } = Corvane.Services;
    const steps = [0, 1, 2, 3, 4];
    const squares = steps.slice(1).flatMap((z) => steps.slice(1).map((x) => [x, z]));
    const geometry = new THREEkv.Geometry();
    geometry.setVertices(Float64Array.from(steps.flatMap((z) => steps.flatMap((x) => [x * 40, 10, z * 40]))));
    const cornersOf = ([x, z]: number[]) => [
      [x - 1, z - 1],
      [x - 1, z],
      [x, z],
      [x, z - 1],
    ];
    geometry.setFaces(Int32Array.from(squares.flatMap(cornersOf), ([x, z]) => z * 5 + x));
    geometry.setFaceUVsUsed(true);
    geometry.setFaceUVs(Float32Array.from(squares.flatMap(cornersOf).flatMap(([x, z]) => [x / 4, 1 - z / 4])));
    const mesh = new THREEkv.Mesh(geometry, new THREEkv.PhongMaterial());
    const record = { mesh, name: 'plane', isVisible: true, isLocked: false, skipUndo: true, skipSnap: true };
    await threejsService.addObjectToSceneByGeometryData(record);
    threejsService.selectObjects(threejsService.getAllRealObjects());
    await undoRedoLogService.clearUndoLogs();
  });
  await settle(page);
}

export const readFaceUVs = (page: Page): Promise<number[]> =>
  page.evaluate(() => {
    const [mesh] = Corvane.Services.threejsService.getAllRealObjects().filter((one) => one instanceof THREEkv.Mesh);
    return [...(mesh.geometry.getFaceUVs() ?? [])];
  });

/** From one point of the layout to others, with the left button. */
export const dragOnLayout = (page: Page, ...points: [x: number, z: number][]): Promise<void> =>
  dragThrough(
    page,
    points.map(([x, z]) => [x, 0, z] as const),
    { button: 'left' },
  );

/** The least and the greatest u, then v, in hundredths. */
export async function readReach(page: Page): Promise<number[]> {
  const uvs = await readFaceUVs(page);
  const [us, vs] = [0, 1].map((axis) => uvs.filter((_, at) => at % 2 === axis));
  return [Math.min(...us), Math.max(...us), Math.min(...vs), Math.max(...vs)].map(
    (value) => Math.round(value * 100) / 100 + 0,
  );
}

/** The islands of the open layout with their faces and their size. */
export const listIslands = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const { uvUnwrappingService: layout } = Corvane.Services;
    const names = layout.getProfilesList().map(({ label }) => label);
    return layout.getPreviewObjects().map(({ profile, meshFaceMap }, island) => {
      const { min, max } = profile.geometry.boundingBox ?? {};
      const size = min && max ? `${Math.floor(max.x - min.x)} × ${Math.floor(max.z - min.z + 1e-3)}` : '';
      return `${names[island]}: ${meshFaceMap.length} faces, ${size}`;
    });
  });
