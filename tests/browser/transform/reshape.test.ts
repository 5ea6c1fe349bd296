import { afterAll, beforeAll, expect, test } from 'vitest';
import { checkSolid } from '../../../kernel/base/solidCheck';
import { PointTable } from '../../../kernel/base/weld';
import { describeObjects } from '../../editorPage';
import { countUndoSteps, exportAs, undo } from '../../exchangeHands';
import { flipSetting, pressToolbarEntry } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import {
  checkSolids,
  chooseMode,
  clickPoint,
  lookFrom,
  setScene,
  setSketch,
  settle,
  showPoints,
  type WorldPoint,
} from '../../pickingHands';

let editor: OpenEditor;

beforeAll(async () => {
  editor = await openEditor();
});

afterAll(() => editor?.close());

const inPanel = (selector: string) => editor.page.locator(`.reshape-panel ${selector}`);
const label = (number: 1 | 2) => editor.page.locator(`#measurementsLabel${number}input`);
const turnOn = (setting: string) => flipSetting(editor.page, setting);
const choose = (mode: string) => inPanel(`button[name=${mode}]`).click();

async function openReshape(): Promise<void> {
  await settle(editor.page);
  await pressToolbarEntry(editor.page, 'deform', 'transformationReshape');
  await inPanel('').waitFor();
  await settle(editor.page);
}

const closeReshape = () =>
  editor.page.evaluate(async () => void (await Corvane.Services.toolsAPI.activateObjectsSelection()));

async function type(number: 1 | 2, value: string): Promise<void> {
  const steps = await countUndoSteps(editor.page);
  await label(number).click();
  // The field selects its text in a later turn.
  await editor.page.evaluate(() => new Promise((resolve) => setTimeout(resolve)));
  await label(number).pressSequentially(value);
  await label(number).press('Enter');
  expect(await countUndoSteps(editor.page)).toBe(steps + 1);
}

/** In the scene: the vertices of each path, and the control points. */
const readPaths = () =>
  editor.page.evaluate(() => {
    const { reshapeService, regionSelectionService, mainService } = Corvane.Services;
    const object = regionSelectionService.getSelectionContainer();
    if (!object) throw new Error('Nothing is picked.');
    const { geometry, position, matrixWorld } = object;
    const placeOf = (id: number) =>
      (geometry.isMesh()
        ? position.clone().fromArray(geometry.getVertices(), id * 3)
        : position.clone().copy(geometry.getVertices()[id])
      )
        .applyMatrix4(matrixWorld)
        .toArray();
    const handles: WorldPoint[] = [];
    mainService.getSceneHelpers().traverse((helper) => {
      if ('transformationObject' in helper) handles.push(helper.getWorldPosition(position.clone()).toArray());
    });
    return { paths: (reshapeService.getPaths() ?? []).map(({ indices }) => indices.map(placeOf)), handles };
  });

const distance = (a: WorldPoint, b: WorldPoint) => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
const lengthOf = (path: WorldPoint[]) => path.slice(1).reduce((sum, point, at) => sum + distance(point, path[at]), 0);

/** Takes a control point and moves it; the button stays down. */
async function pull(from: WorldPoint, way: WorldPoint): Promise<void> {
  const [start, end] = await showPoints(editor.page, [from, [from[0] + way[0], from[1] + way[1], from[2] + way[2]]]);
  await editor.page.mouse.move(...start);
  await editor.page.mouse.down();
  await editor.page.mouse.move(...end, { steps: 3 });
}

function checkStl({ buffer }: Uint8Array) {
  const file = new DataView(buffer);
  const points = new PointTable();
  const cornerAt = (at: number) =>
    points.add(file.getFloat32(at, true), file.getFloat32(at + 4, true), file.getFloat32(at + 8, true));
  const faces = Array.from({ length: file.getUint32(80, true) }, (_, face) =>
    [96, 108, 120].map((at) => cornerAt(at + face * 50)),
  );
  return checkSolid(
    points.coordinates,
    faces.flatMap((corners) => [...corners, -1]),
  );
}

async function fitPlanes(): Promise<void> {
  if (!(await inPanel('[data-setting=planeFinding] input').isChecked())) await turnOn('planeFinding');
}

async function tickTop(): Promise<void> {
  await fitPlanes();
  await inPanel('.corvane-checkbox').click();
}

async function openTopOfCube(parameters?: Record<string, number>): Promise<void> {
  await closeReshape();
  await setScene(editor.page, { parameters });
  await lookFrom(editor.page, [200, 300, 260]);
  await chooseMode(editor.page, 'polygon');
  await clickPoint(editor.page, [10, 100, 10]);
  await openReshape();
  await tickTop();
}

test('the top of a cube becomes a smaller rectangle, and after undo a circle', async () => {
  const { page } = editor;
  await openTopOfCube();
  const cube = await describeObjects(page);
  const steps = await countUndoSteps(page);
  await choose('rectangle');
  expect([await label(1).inputValue(), await label(2).inputValue()]).toEqual(['100.0', '100.0']);
  for (const key of ['8', '0', 'Backspace', 'Backspace', 'Enter']) await label(1).press(key);
  expect([await label(1).inputValue(), await countUndoSteps(page)]).toEqual(['100.0', steps]);
  await type(1, '50');
  await type(2, '50');
  const [{ content }] = await exportAs(page, 'stlb');
  expect(checkStl(content)).toMatchObject({ closed: true, volume: expect.closeTo(583_333, -1) });
  const slopes = () =>
    page.evaluate(() => {
      const [{ geometry }] = Corvane.Services.threejsService.getAllRealObjects();
      return geometry.isMesh()
        ? geometry.getFaceNormals().filter((value) => Math.abs(value - 0.2425) < 0.001).length
        : 0;
    });
  expect(await slopes()).toBe(4);
  for (let step = 0; step < 2; step++) await undo(page);
  expect(await describeObjects(page)).toEqual(cube);
  await settle(page);
  expect(await label(1).isVisible()).toBe(false);
  await tickTop();
  await choose('circle');
  expect(await checkSolids(page)).toMatchObject([{ closed: true, volume: expect.closeTo(735_702, -1) }]);
});

test('a control point of a shape picked from above follows the hand in the front view', async () => {
  const { page } = editor;
  await openTopOfCube();
  await lookFrom(page, [0, 900, 0.01]);
  await tickTop();
  await tickTop();
  await choose('circle');
  const [from] = (await readPaths()).handles;
  await lookFrom(page, [0, 150, 900]);
  await pull(from, [20, 15, 0]);
  await page.mouse.up();
  const [to] = (await readPaths()).handles;
  for (const [axis, way] of [20, 15, 0].entries()) expect(to[axis] - from[axis]).toBeCloseTo(way, -0.7);
});

test('the control points of a shape go when a key moves what it was made of', async () => {
  const { page } = editor;
  await openTopOfCube();
  await choose('circle');
  await page.keyboard.press('Shift+C');
  await expect.poll(async () => (await readPaths()).handles).toEqual([]);
  expect((await readPaths()).paths[0].map(([, height]) => height)).toEqual(new Array(4).fill(0));
});

test('a circle is typed in either unit and dragged, also on a cube that is stretched by its matrix', async () => {
  const { page } = editor;
  await openTopOfCube({ widthSegment: 4, heightSegment: 4, depthSegment: 4 });
  await page.evaluate(() => {
    const [cube] = Corvane.Services.threejsService.getAllRealObjects();
    cube.scale.x = 1.5;
    cube.updateMatrixWorld();
  });
  const expectRadius = async (radius: number) => {
    const [path] = (await readPaths()).paths;
    expect(path.map((point) => distance(point, [0, 100, 0]))).toEqual(new Array(16).fill(expect.closeTo(radius)));
  };
  await choose('circle');
  await type(1, '40');
  await expectRadius(40);

  const steps = await countUndoSteps(page);
  const [handle] = (await readPaths()).handles;
  await pull(handle, [handle[0] / 2, 0, handle[2] / 2]);
  const shown = Number(await label(1).inputValue());
  expect([shown > 45, await countUndoSteps(page)]).toEqual([true, steps]);
  await page.mouse.up();
  expect(await countUndoSteps(page)).toBe(steps + 1);

  await page.evaluate(() => Corvane.Services.mainService.setUnits('in'));
  await type(1, '0.5');
  await page.evaluate(() => Corvane.Services.mainService.setUnits('mm'));
  await expectRadius(12.7);
});

test('lines of a sketch are picked in the view, straightened, bent and dragged together', async () => {
  const { page } = editor;
  const zigzag = (z: number, step: number) =>
    [0, 1, 2, 3, 4].map((at): WorldPoint => [at * step - 40, 0, z + (at % 2) * 10]);
  const tee: WorldPoint[] = [-40, 0, 40].map((x) => [x, 0, 60]);
  const chains = [0, 1, 2, 3, 5, 6, 7, 8, 10, 11].map((from): [number, number] => [from, from + 1]);
  await closeReshape();
  await setSketch(page, {
    points: [...zigzag(-40, 20), ...zigzag(0, 15), ...tee, [0, 0, 90]],
    edges: [...chains, [11, 13]],
  });
  await lookFrom(page, [0, 400, 0.01], [0, 0, 0]);
  await chooseMode(page, 'edge');
  await page.keyboard.press('Control+a');
  await openReshape();
  await expect.poll(() => inPanel('.reshape-unresolved').textContent()).toContain('(3)');
  const ticked = () => inPanel('.checkbox-open').evaluateAll((boxes) => boxes.map((box) => box.matches(':checked')));
  const colorAt = (segment: number) =>
    page.evaluate((segment) => {
      const drawn = Corvane.Services.mainService.getSceneHelpers().getObjectsByProperty('renderOrder', 0.7);
      const lines = drawn.find((helper) => helper instanceof THREEkv.Profile);
      return [...(lines?.geometry.getColors().subarray(segment * 6, segment * 6 + 3) ?? [])];
    }, segment);
  await turnOn('manuallySelection');
  for (const point of [
    [-30, 0, -35],
    [20, 0, 60],
    [70, 0, 30],
  ] as const)
    await clickPoint(page, point);
  expect([await ticked(), await colorAt(0), await colorAt(9)]).toEqual([
    [true, false],
    [0, 1, 0],
    [1, 0, 0],
  ]);
  await turnOn('manuallySelection');

  await choose('line');
  await type(1, '30');
  const [line] = (await readPaths()).paths;
  expect([lengthOf(line), distance(line[0], line[4])]).toEqual([expect.closeTo(30), expect.closeTo(30)]);
  await choose('arc');
  expect(distance((await readPaths()).paths[0][2], line[2])).toBeCloseTo(10);

  await inPanel('#selectAllOpened').click();
  await turnOn('connectSimilar');
  await lookFrom(page, [200, 300, 260], [0, 0, 0]);
  await fitPlanes();
  await choose('line');
  await pull((await readPaths()).handles[0], [-15, 0, -20]);
  await page.mouse.up();
  const { paths } = await readPaths();
  const [first, second] = paths.map(lengthOf);
  expect([first !== 30, second]).toEqual([true, expect.closeTo(first)]);
  expect(paths.flat().filter(([, height]) => Math.abs(height) > 0.01)).toEqual([]);

  await page.evaluate(() =>
    document.body.insertAdjacentHTML('beforeend', '<input type="checkbox" id="other" checked hidden>'),
  );
  await choose('reset');
  expect([await ticked(), await page.locator('#other').isChecked()]).toEqual([[false, false], true]);
  await closeReshape();
  expect(await page.evaluate(() => Corvane.Services.interactionService.layers.tool.hasFilter('mousedown'))).toBe(false);
});

test('a fit or a drag that fails leaves the object and the history as they were', async () => {
  const { page } = editor;
  await openTopOfCube();
  const expectFailureOf = async (act: () => Promise<void>) => {
    const before = [await describeObjects(page), await countUndoSteps(page)];
    await page.evaluate(() => {
      const [{ geometry }] = Corvane.Services.threejsService.getAllRealObjects();
      geometry.updateRenderingBuffers = () => {
        Reflect.deleteProperty(geometry, 'updateRenderingBuffers');
        throw new Error(`No room ${Corvane.Services.undoRedoLogService.getUndoCounter()}`);
      };
    });
    await act();
    expect([await describeObjects(page), await countUndoSteps(page)]).toEqual(before);
    await expect.poll(() => page.getByText(`No room ${before[1]}`).count()).toBe(1);
    await expect.poll(() => editor.consoleErrors.splice(0).join()).toContain('No room');
  };
  await expectFailureOf(() => choose('circle'));
  await choose('circle');
  const [handle] = (await readPaths()).handles;
  await expectFailureOf(() => pull(handle, [20, 0, 0]).then(() => page.mouse.up()));
  await choose('rectangle');
  expect(await checkSolids(page)).toMatchObject([{ closed: true }]);
});

test('outlines are triangulated in a worker that ends, also after an error', async () => {
  const { page } = editor;
  const box = (from: number, to: number) => [from, from, to, from, to, to, from, to];
  const triangulate = (polygons: number[][]) =>
    page.evaluate(
      (polygons) => THREEkv.SvgUtils.cgal2dTriangulation(polygons).then(({ length }) => length / 3, String),
      polygons,
    );
  expect(await triangulate([box(0, 100), box(30, 70)])).toBe(8);
  expect(await triangulate([box(0, 100), box(30, 170)])).toMatch(/must not cross/);
  await expect.poll(() => page.workers().filter((worker) => worker.url().includes('triangulator')).length).toBe(0);
});
