import type { Page } from 'playwright-core';
import { test } from 'vitest';
import type { Figure } from './figures';
import { walkWithMaterials } from './materialRoads';
import { MODEL_SIZES } from './models';
import {
  addCubes,
  type Measure,
  openProjectForRoads,
  timeRoad,
  walkWithLargeModel,
  walkWithManyObjects,
  watchRest,
} from './roads';

const AIMS: Record<string, number> = {
  '1000 cubes: first save': 2000,
  '1000 cubes: reopen': 1500,
  '1000 cubes: added one by one': 6000,
  '1000 cubes: undo of a move': 250,
  '1,000,000 triangles: drop an STL': 1400,
  '1,000,000 triangles: drop an OBJ': 3000,
  '1,000,000 triangles: reopen': 1200,
  '1,000,000 triangles: undo of a colour': 200,
  '1,000,000 triangles: typed rotate': 200,
  '1,000,000 triangles: undo of a rotate': 250,
  '1,000,000 triangles: export as binary STL': 1000,
  '1,000,000 triangles: open Material': 1000,
  '1,000,000 triangles: 100 colours': 3000,
  '1,000,000 triangles: second projection': 1000,
  '1,000,000 triangles: save Material': 3000,
};

function walk(name: string, size: number, roads: (page: Page, size: number, measure: Measure) => Promise<void>): void {
  test(name, async ({ task }) => {
    const figures: Figure[] = [];
    task.meta.figures = figures;
    const { page, close } = await openProjectForRoads();
    const measure: Measure = async (road, act) => {
      const { milliseconds, longestHold, pageWork } = await timeRoad(page, road, act);
      const note = `page held for ${longestHold} ms at most, ${pageWork} ms of work`;
      figures.push({ name: road, milliseconds, aim: AIMS[road], note });
    };
    await roads(page, size, measure).finally(close);
  });
}

for (const count of [250, 1000]) walk(`${count} cubes`, count, walkWithManyObjects);
for (const count of [1, 1000]) {
  test(`${count} cubes at rest`, async ({ task }) => {
    const { page, close } = await openProjectForRoads();
    try {
      await addCubes(page, count);
      const rest = await watchRest(page);
      await page.evaluate(() => Corvane.Services.saveScenesManagerService.openUIAtSidebar());
      const behindList = await watchRest(page);
      task.meta.figures = [
        { name: `a second at rest: ${count} cubes`, aim: 10, ...rest },
        { name: `a second behind the list of projects: ${count} cubes`, aim: 10, ...behindList },
      ];
    } finally {
      await close();
    }
  });
}
for (const size of MODEL_SIZES) walk(`${size} triangles`, size, walkWithLargeModel);
walk('materials', 1_000_000, walkWithMaterials);
