import { expect, test } from 'vitest';
import { planFrames, planPicture } from './gifPlan';

test('the canvas covers the picture, of which the middle is kept', () => {
  const size = { width: 1280, height: 720 };
  const whole = { left: 0, right: 1280, top: 0, bottom: 720 };
  expect(planPicture({ width: 1000, height: 801 }, size, whole)).toEqual({
    canvas: { width: 1280, height: 1025 },
    crop: { x: 0, y: 152, width: 1280, height: 720 },
  });
  const trim = { left: 40, right: 280, top: 20, bottom: 220 };
  expect(planPicture({ width: 1200, height: 400 }, { width: 320, height: 240 }, trim)).toEqual({
    canvas: { width: 720, height: 240 },
    crop: { x: 240, y: 20, width: 240, height: 200 },
  });
});

test.each([
  [2, 10, 1, 100, 21, 2],
  [2, 30, 1, 34, 60, 59 / 30],
  [2, 30, 2, 34, 30, 58 / 30],
  [0, 30, 1, 34, 1, 0],
])('%d s at %d fps and speed %d', (total, fps, speed, delay, frames, last) => {
  const plan = planFrames(total, fps, speed);
  expect(plan).toMatchObject({ delay, times: { length: frames } });
  expect(plan.times.at(-1)).toBeCloseTo(last);
});
