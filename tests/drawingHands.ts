import type { Page } from 'playwright-core';
import { waitForToolbar } from './modellingHands';
import { clickPoint, settle, type WorldPoint, waitForScene } from './pickingHands';

/** Opens the 3D sketch by its button, and chooses a mode in its panel. */
export async function openSketch(page: Page, mode = 'lineDrawing'): Promise<void> {
  if (!(await page.locator('.sketch-panel').isVisible())) {
    await waitForToolbar(page);
    await page.click('[data-group-id="sketch"] button');
  }
  await page.locator('.sketch-panel').waitFor();
  await chooseSketchMode(page, mode);
}

export async function chooseSketchMode(page: Page, mode: string): Promise<void> {
  const button = page.locator(`.sketch-panel button[name="${mode}"]`);
  if (!(await button.getAttribute('class'))?.includes('active')) await button.click();
  await page.waitForFunction((mode) => Corvane.Services.toolsAPI.activeToolId() === mode, mode, { polling: 20 });
  await settle(page);
}

export async function closeSketch(page: Page): Promise<void> {
  await page.evaluate(async () => void (await Corvane.Services.toolsAPI.dynamicTransform.tryMakeInactive()));
  await settle(page);
}

/** Clicks one point after the other, as a user does who waits for the picture. */
export async function draw(page: Page, ...points: readonly WorldPoint[]): Promise<void> {
  for (const point of points) await clickPoint(page, point);
}

/** The sketches of the scene, in its coordinates, rounded to thousandths. */
export const readSketches = (page: Page) =>
  page.evaluate(() =>
    Corvane.Services.threejsService.getAllRealObjects().flatMap(({ geometry, matrix, name }) => {
      if (geometry.isMesh()) return [];
      const points = geometry.getVertices().map((vertex) => {
        const place = vertex.clone().applyMatrix4(matrix);
        return place.toArray().map((value) => Math.round(value * 1000) / 1000 + 0);
      });
      return {
        name,
        color: geometry.getColor().getHexString(),
        points,
        edges: geometry.getEdges().map(({ a, b }) => [a, b] as const),
        splines: geometry.getSplines().map(({ vertexIds }) => [...vertexIds]),
        arcs: geometry.getArcs().map(({ vertexIds }) => [...vertexIds]),
      };
    }),
  );

/** Types into the box that has the focus, as a user who leaves the mouse alone. */
export async function typeValues(page: Page, ...values: readonly (string | number)[]): Promise<void> {
  for (const [index, value] of values.entries()) {
    if (index > 0) await page.keyboard.press('Tab');
    await page.keyboard.type(String(value));
  }
  await page.keyboard.press('Enter');
  await waitForScene(page);
}

export const openSketchSection = (page: Page, name: 'planes' | 'profile' | 'precision'): Promise<void> =>
  page.click(`.sketch-panel .segments button[name="${name}"]`);

/** Of the last sketch: the lengths of its edges, and the angles between neighbours in the order of drawing. */
export async function measureSketch(page: Page): Promise<{ lengths: number[]; angles: number[] }> {
  const sketch = (await readSketches(page)).at(-1);
  if (!sketch) throw new Error('Nothing is drawn.');
  const ways = sketch.edges.map(([a, b]) => sketch.points[b].map((value, axis) => value - sketch.points[a][axis]));
  const lengths = ways.map((way) => Math.hypot(...way));
  const angles = ways.slice(1).map((way, at) => {
    const cosine = way.reduce((sum, value, axis) => sum - value * ways[at][axis], 0) / lengths[at] / lengths[at + 1];
    return Math.round((Math.acos(cosine) * 180) / Math.PI);
  });
  return { lengths: lengths.map((length) => Math.round(length * 100) / 100), angles };
}
