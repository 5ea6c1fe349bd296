import type { Page } from 'playwright-core';
import { afterAll, beforeAll, bench, describe } from 'vitest';
import { buildEditor } from '../../tools/build';
import { walkWithMaterials } from './materialRoads';
import { MODEL_SIZES } from './models';
import {
  type Measure,
  openProjectForRoads,
  type RoadTime,
  timeRoad,
  walkWithLargeModel,
  walkWithManyObjects,
} from './roads';

const ONCE = { iterations: 1, time: 0, warmupIterations: 0, warmupTime: 0, throws: true };
const times = new Map<string, RoadTime>();

beforeAll(async () => void (await buildEditor()), 600_000);
afterAll(() => console.table([...times.values()]));

/** The bench calls its work once more, to see whether it answers a promise: the roads are walked only once. */
function walk(size: number, roads: (page: Page, size: number, measure: Measure) => Promise<void>): () => Promise<void> {
  let walked: Promise<void> | undefined;
  const run = async () => {
    const { page, close } = await openProjectForRoads();
    await roads(page, size, async (road, act) => void times.set(road, await timeRoad(page, road, act))).finally(close);
  };
  return () => {
    walked ??= run();
    return walked;
  };
}

describe('the roads of a user; their times are in the table', () => {
  for (const count of [250, 1000]) bench(`${count} cubes`, walk(count, walkWithManyObjects), ONCE);
  for (const size of MODEL_SIZES) bench(`${size} triangles`, walk(size, walkWithLargeModel), ONCE);
  bench('materials', walk(1_000_000, walkWithMaterials), ONCE);
});
