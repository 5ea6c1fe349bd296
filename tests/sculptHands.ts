/*
 * Drives the sculpting tool in a browser page as a user would, with mouse, keys and panel buttons.
 * A test shows a shape with `showShape`, enters the tool with `openSculpt`, draws with `stroke`
 * and compares what `readShape` tells before and after. The helpers wait for the editor to show
 * the outcome before they return; `dragBrush` is the exception, for tests that look at the time in
 * between.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { countUndoSteps, waitUntilFree } from './exchangeHands';
import { activeTool, panelButton, startAfresh, waitForToolbar } from './modellingHands';
import { lookFrom, setScene, showPoints, waitForScene } from './pickingHands';

/** Pixels from where the middle of the shape shows, to the right and down. */
export type Offset = readonly [x: number, y: number];

/**
 * Half as many segments from pole to pole as around: 32 gives 32 by 16.
 */
export const ball = (segments: number) => ({
  kind: 'sphere',
  parameters: { horizontalSegments: segments, verticalSegments: segments / 2 },
});

/** One shape, seen from the front. */
export async function showShape(page: Page, shape: Parameters<typeof setScene>[1]): Promise<void> {
  await startAfresh(page);
  await setScene(page, shape);
  // Straight in front of the point [0, 50, 0], from which `dragBrush` measures its offsets.
  await lookFrom(page, [0, 50, 260]);
}

/**
 * Returns while the question about details is still open; the caller has to answer it.
 */
export async function pressSculpt(page: Page): Promise<void> {
  await waitForToolbar(page);
  await page.click('[data-group-id="sculpt"]');
  await page.waitForSelector('.sculpting-detail');
}

/** With the standard brush, and all folds of the panel open. */
export async function openSculpt(page: Page, answer: 'add' | 'keep' = 'keep'): Promise<void> {
  await pressSculpt(page);
  if (answer === 'add') await page.click('.sculpting-detail [name="add"]');
  else await page.keyboard.press('Escape');
  await page.waitForSelector('.sculpting-panel');
  await waitUntilFree(page);
  if ((await activeTool(page)) !== 'brush') await chooseBrush(page, 'brush');
  // A click toggles a fold, so this counts on their being closed when the panel opens.
  for (const name of ['options', 'alpha', 'mask', 'whole']) await page.click(`[data-fold="${name}"] summary`);
}

export async function waitForBrush(page: Page, id: string): Promise<void> {
  // The tool and its button are waited for separately, as the panel may be redrawn later than the
  // tool changes.
  await expect.poll(() => activeTool(page)).toBe(id);
  await page.waitForSelector(`.sculpting-brushes .active[name="${id}"]`);
}

export async function chooseBrush(page: Page, id: string): Promise<void> {
  await page.click(`.sculpting-brushes [name="${id}"]`);
  await waitForBrush(page, id);
}

export async function cancelSculpt(page: Page): Promise<void> {
  await panelButton(page, 'cancel').click();
  await expect.poll(() => activeTool(page)).toBeUndefined();
  await waitUntilFree(page);
}

type HeldKey = 'Shift' | 'Control' | 'Alt';

/** The shape may still have to wait for its turn. */
export async function dragBrush(page: Page, way: readonly Offset[], key?: HeldKey): Promise<void> {
  // With the middle at (400, 300), the way [-20, 0], [20, 0] presses at (380, 300) and lets go at
  // (420, 300). The key goes down before the mouse button and up after it, so that it holds for
  // the whole stroke.
  const [[x, y]] = await showPoints(page, [[0, 50, 0]]);
  for (const [index, [right, down]] of way.entries()) {
    await page.mouse.move(x + right, y + down);
    if (index === 0 && key) await page.keyboard.down(key);
    if (index === 0) await page.mouse.down();
  }
  await page.mouse.up();
  if (key) await page.keyboard.up(key);
}

export async function stroke(page: Page, way: readonly Offset[], key?: HeldKey): Promise<void> {
  await dragBrush(page, way, key);
  await waitForScene(page);
}

/** Waits until the step has been made. */
export async function pressUndo(page: Page, key: 'z' | 'y' = 'z'): Promise<void> {
  // Counted before the key is pressed: from 3 steps, 'z' waits for 2 and 'y' for 4. With nothing
  // to undo the wait fails.
  const steps = await countUndoSteps(page);
  // Otherwise a focused field of the panel could take the keys.
  await page.evaluate(() => Corvane.Services.rendererService.canvas.focus());
  await page.keyboard.press(`Control+${key}`);
  await expect.poll(() => countUndoSteps(page)).toBe(steps + (key === 'z' ? -1 : 1));
  await waitUntilFree(page);
}

/** Of the first solid. Each array is told by a number that changes with any of its bits. */
export const readShape = (page: Page) =>
  page.evaluate(() => {
    const [mesh] = Corvane.Services.threejsService.getAllRealObjects();
    if (!(mesh instanceof THREEkv.Mesh)) throw new Error('There is no solid.');
    const { geometry } = mesh;
    const [vertexCount, faceCount] = [geometry.getVertexAmount(), geometry.getFaceAmount()];
    // `slice` copies the part, because the buffer of a subarray is still the whole array's. The
    // bytes 1 and 2 give 1 * 31 + 2 = 33; the sum wraps at 32 bits.
    const digest = (values?: { slice(): { buffer: ArrayBufferLike } } | null) =>
      values && new Uint8Array(values.slice().buffer).reduce((sum, byte) => (Math.imul(sum, 31) + byte) | 0, 0);
    // The arrays may be longer than what is in use. A face takes four entries, and a triangle's
    // fourth is negative, so counting negatives counts triangles.
    const faces = geometry.getFaces().subarray(0, faceCount * 4);
    const masks = geometry._sculptActive ? geometry._vertexData._materials?.subarray(0, vertexCount * 3) : undefined;
    // `front` is the greatest z of these, but at least 0, where the search begins.
    const vertices = geometry.getVertices().subarray(0, vertexCount * 3);
    return {
      faceCount,
      triangles: faces.filter((vertex) => vertex < 0).length,
      masked: masks?.filter((weight, at) => at % 3 === 2 && weight < 1).length ?? 0,
      front: vertices.reduce((most, value, at) => (at % 3 === 2 ? Math.max(most, value) : most), 0),
      vertices: digest(vertices),
      faces: digest(faces),
      colors: geometry.areVertexColorsUsed() && digest(geometry.getVertexColors()?.subarray(0, vertexCount * 3)),
      uvs: digest(geometry.getFaceUVs()),
      slots: digest(mesh.getMaterialColors()),
      place: mesh.position.toArray(),
    };
  });
