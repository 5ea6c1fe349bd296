import type { Page, Worker } from 'playwright-core';
import { CylinderGeometry, PlaneGeometry, SphereGeometry } from 'three';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import {
  countUndoSteps,
  dropFiles,
  exportAs,
  listScene,
  undo,
  waitForNotice,
  waitUntilFree,
} from '../../exchangeHands';
import { boxSolid, cubeSolid, errorOf, teapot, trianglesOf } from '../../kernel/solids';
import {
  activeTool,
  addSolids,
  applyTool,
  countPreviews,
  flipSetting,
  markSubtracted,
  panelButton,
  pressToolbarEntry,
  startAfresh,
  type TestSolid,
} from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';

let editor: OpenEditor;
let page: Page;

const red: TestSolid = { name: 'Red', color: [1, 0, 0], ...cubeSolid(-75, 0, -50) };
const blue: TestSolid = { name: 'Blue', color: [0, 0, 1], ...cubeSolid(-25, 0, -50) };
const sheet = (name: string, size: number, x: number) => ({
  name,
  ...trianglesOf(new PlaneGeometry(size, size).rotateX(-Math.PI / 2).translate(x, 1, 0)),
});

const start = (command: string) => pressToolbarEntry(page, 'Boolean', command);
const expectPreviews = (amount: number) => expect.poll(() => countPreviews(page)).toBe(amount);
const listNames = async () => (await listScene(page)).map(({ name }) => name).sort();

const mark = (...names: string[]) => markSubtracted(page, ...names);

async function subtract(...names: string[]): Promise<void> {
  await start('difference');
  await mark(...names);
  await applyTool(page);
}

/** Runs in the page. Each face with its area, its colour, and per corner its place in the scene and in the picture. */
function readFaces() {
  const [mesh] = Corvane.Services.threejsService.getAllRealObjects();
  if (!(mesh instanceof THREEkv.Mesh)) throw new Error('No solid.');
  const { geometry, position } = mesh;
  return Array.from({ length: geometry.getFaceAmount() }, (_, face) => {
    const ids = [...geometry.getFaces().subarray(face * 4, face * 4 + 3)];
    const [a, b, c] = ids.map((id) =>
      position
        .clone()
        .fromArray(geometry.getVertices(), id * 3)
        .add(position),
    );
    const normal = b.clone().sub(a).cross(c.clone().sub(a));
    const slot = geometry.getFaceTextures()?.[face] ?? 0;
    const uvs = [...(geometry.getFaceUVs()?.subarray(face * 8, face * 8 + 6) ?? [])];
    return {
      area: normal.length() / 2,
      up: normal.y,
      red: mesh.getMaterialColors()[slot * 9],
      corners: [a, b, c].map((point) => point.toArray()),
      uvs,
    };
  });
}

const totalArea = async () => (await page.evaluate(readFaces)).reduce((sum, { area }) => sum + area, 0);
const areAllVisible = () =>
  page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects().every(({ visible }) => visible));

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());
beforeEach(() => startAfresh(page));

test('a union is one step: colours stay on their faces, undo gives both cubes back, redo the result', async () => {
  await addSolids(page, red, blue);
  const before = await listScene(page);
  await start('union');
  await expectPreviews(1);
  await page.evaluate(() => Corvane.Services.commandsManager.tryUseCommand('deselectAll'));
  await applyTool(page);
  const result = [{ name: 'union_1', selected: true, isClosed: true, volume: expect.closeTo(1_500_000, -1) }];
  expect(await listScene(page)).toMatchObject(result);
  expect(await totalArea()).toBeCloseTo(80_000, 0);
  for (const { corners, red: isRed } of await page.evaluate(readFaces)) {
    if (corners.some(([x]) => x < -26)) expect(isRed).toBe(1);
    if (corners.some(([x]) => x > 26)) expect(isRed).toBe(0);
  }
  expect(await countUndoSteps(page)).toBe(1);
  await undo(page);
  await expect.poll(async () => (await listScene(page)).sort((a, b) => a.min[0] - b.min[0])).toEqual(before);
  await page.keyboard.press('Control+y');
  await expect.poll(() => listScene(page)).toMatchObject(result);
});

test('a picture on the quads of a turned and scaled cube lies where it lay', async () => {
  await page.evaluate(async () => {
    const { sceneCellBrowserService, threejsService } = Corvane.Services;
    const cube = await sceneCellBrowserService.getFromDndObjects('primitives', 'cube');
    if (!(cube instanceof THREEkv.Mesh)) throw new Error('No cube.');
    await threejsService.addToScene(cube, { skipUndo: true });
    cube.position.set(0, 50, 0);
    cube.rotation.y = Math.PI / 2;
    cube.scale.x = 0.5;
    cube.updateMatrixWorld();
    const { geometry } = cube;
    const placeOf = (id: number) => cube.localToWorld(cube.position.clone().fromArray(geometry.getVertices(), id * 3));
    geometry.setFaceUVs(Float32Array.from([...geometry.getFaces()].flatMap((id) => [placeOf(id).x, placeOf(id).y])));
    threejsService.selectObject(cube);
  });
  await addSolids(page, { name: 'Cutter', ...boxSolid([10, 60, -80], [90, 120, 80]) });
  await subtract('Cutter');
  expect(await listScene(page)).toMatchObject([{ isClosed: true, volume: expect.closeTo(420_000, -1) }]);
  const front = (await page.evaluate(readFaces)).filter(({ corners }) => corners.every(([, , z]) => z > 24));
  expect(front.length).toBeGreaterThan(2);
  for (const { corners, uvs } of front)
    expect(uvs).toEqual(corners.flatMap(([x, y]) => [expect.closeTo(x, 2), expect.closeTo(y, 2)]));
});

test('the panel leads to a difference, which keeps names, on request the cutter, and refuses all objects marked', async () => {
  await addSolids(page, { name: 'Gone', ...boxSolid([40, 10, 0], [50, 20, 10]) }, red, blue);
  await start('booleanOperations');
  await panelButton(page, 'union').click();
  await expectPreviews(1);
  await panelButton(page, 'difference').click();
  await expectPreviews(0);
  await panelButton(page, 'apply').click();
  await waitForNotice(page, 'Select objects to subtract');
  await mark('Gone', 'Red', 'Blue');
  const refusal = page.locator('.toast', { hasText: 'Leave at least one object' });
  await refusal.evaluate((shown) => shown.remove());
  await panelButton(page, 'apply').click();
  await refusal.waitFor();
  expect([await activeTool(page), await areAllVisible()]).toEqual(['difference', true]);
  await mark('Gone', 'Red');
  await expectPreviews(1);
  await flipSetting(page, 'keepSubtractedObject');
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    for (const object of threejsService.getAllRealObjects())
      if (object.name === 'Red') threejsService.renameObject(object, 'Body');
  });
  await applyTool(page);
  expect(await listScene(page)).toMatchObject([
    { name: 'Blue', selected: true, volume: expect.closeTo(1_000_000, -1) },
    { name: 'Body', selected: true, volume: expect.closeTo(500_000, -1) },
  ]);
  expect(await areAllVisible()).toBe(true);
});

test('a sphere minus its copy is empty, says so, and changes nothing', async () => {
  const sphere = trianglesOf(new SphereGeometry(50, 16, 8).translate(0, 50, 0));
  await addSolids(page, { name: 'Ball', ...sphere }, { name: 'Copy', ...sphere });
  await start('difference');
  await mark('Copy');
  await waitForNotice(page, 'Difference leaves nothing');
  await panelButton(page, 'apply').click();
  await waitForNotice(page, 'Difference has no result');
  expect(await page.locator('.toast', { hasText: 'Difference leaves nothing' }).count()).toBeLessThan(2);
  expect([await listNames(), await countUndoSteps(page)]).toEqual([['Ball', 'Copy'], 0]);
});

test('a solid that was pressed flat is told by name, and nothing is changed', async () => {
  const sphere = trianglesOf(new SphereGeometry(50, 16, 8).translate(0, 50, 0));
  await addSolids(page, { name: 'Ball', ...sphere }, { name: 'Sheet', ...sphere });
  await page.evaluate(() => {
    const sheet = Corvane.Services.threejsService.getAllRealObjects(({ name }) => name === 'Sheet')[0];
    sheet.scale.setX(0);
    sheet.updateMatrixWorld(true);
  });
  await start('union');
  await waitForNotice(page, 'Sheet is flat');
  expect([await listNames(), await countUndoSteps(page)]).toEqual([['Ball', 'Sheet'], 0]);
});

test('an open teapot from an STL file is cut into closed halves', async () => {
  await addSolids(page, { name: 'Teapot', ...teapot() });
  const [file] = await exportAs(page, 'stlb');
  const volumes: number[] = [];
  for (const command of ['difference', 'intersection']) {
    await startAfresh(page);
    await dropFiles(page, file);
    await expect.poll(listNames).toHaveLength(1);
    await waitUntilFree(page);
    await addSolids(page, { name: 'Half', ...boxSolid([3, -100, -100], [100, 100, 100]) });
    await page.evaluate(() =>
      Corvane.Services.threejsService.selectObjects(Corvane.Services.threejsService.getAllRealObjects()),
    );
    await start(command);
    if (command === 'difference') await mark('Half');
    await applyTool(page);
    const [half] = await listScene(page);
    expect(half.isClosed).toBe(true);
    volumes.push(half.volume);
  }
  expect(errorOf(volumes[0] + volumes[1], 97_556)).toBeLessThan(0.01);
});

test('a flange: joined, drilled by a ring of copies, and closed also as an STL file', async () => {
  const cylinder = (name: string, radius: number, height: number, x = 0) => ({
    name,
    ...trianglesOf(new CylinderGeometry(radius, radius, height, 24).translate(x, height / 2, 0)),
  });
  await addSolids(page, cylinder('Plate', 50, 10), cylinder('Hub', 20, 30));
  await start('union');
  await applyTool(page);
  await page.evaluate(() => Corvane.Services.threejsService.deselectAllObjects());
  await addSolids(page, cylinder('Bolt', 4, 10, 35));
  await pressToolbarEntry(page, 'Tools', 'copyOffsetPanel');
  await page.click('.copy-offset-step .select-toggle');
  await page.locator('.select-menu:visible').getByText('Pivot').click();
  await page.fill('[name="amountOfCopies"]', '5');
  await panelButton(page, 'copy').click();
  await waitForNotice(page, 'Copies made: 5');
  await page.evaluate(() => Corvane.Services.copyOffsetService.closePanel());
  await addSolids(page, cylinder('Bore', 10, 30));
  await page.evaluate(() =>
    Corvane.Services.threejsService.selectObjects(Corvane.Services.threejsService.getAllRealObjects()),
  );
  await subtract(...(await listNames()).filter((name) => name.startsWith('Bo')));
  const expectFlange = async () => {
    const [{ isClosed, volume, vertices, faces }] = await listScene(page);
    expect([isClosed, vertices - faces / 2, volume]).toEqual([true, -12, expect.closeTo(90_193.3, 0)]);
  };
  await expectFlange();
  const [file] = await exportAs(page, 'stlb');
  await startAfresh(page);
  await dropFiles(page, file);
  await expect.poll(listNames).toHaveLength(1);
  await expectFlange();
});

test.each([
  ['union', sheet('Other', 10, 5), 150],
  ['difference', sheet('Other', 10, 5), 50],
  ['difference', sheet('Other', 4, 0), 84],
])('the %s of flat sheets is flat and looks the same way', async (command, other, area) => {
  await addSolids(page, sheet('Sheet', 10, 0), other);
  await start(command);
  if (command === 'difference') await mark('Other');
  await applyTool(page);
  expect(await totalArea()).toBeCloseTo(area, 3);
  expect((await page.evaluate(readFaces)).every(({ up }) => up > 0)).toBe(true);
  expect((await listScene(page))[0].size[1]).toBeCloseTo(0, 6);
});

test('a group minus a cutter keeps its named parts, hidden ones hidden; alone, its parts are joined', async () => {
  const listParts = () =>
    page.evaluate(() =>
      Corvane.Services.threejsService
        .getAllRealObjects()[0]
        .geometry._groupObject._children.map(({ _name, _visible }) => (_visible ? _name : `(${_name})`)),
    );
  await addSolids(page, red, blue);
  await page.keyboard.press('Control+g');
  await waitForNotice(page, 'Objects grouped');
  const [{ name }] = await listScene(page);
  await page.evaluate(() => {
    const [group] = Corvane.Services.threejsService.getAllRealObjects();
    group.geometry._groupObject._children[1]._visible = false;
  });
  await addSolids(page, { name: 'Cutter', ...boxSolid([50, 50, -60], [90, 110, 60]) });
  await subtract('Cutter');
  expect(await listScene(page)).toMatchObject([{ name, isClosed: true, volume: expect.closeTo(1_875_000, -1) }]);
  expect(await listParts()).toEqual(['Red', '(Blue)']);
  await start('union');
  await applyTool(page);
  expect(await listScene(page)).toMatchObject([{ isClosed: true, volume: expect.closeTo(1_375_000, -1) }]);
});

test('one worker unites all solids, but for an open one, which another heals', async () => {
  const workers: string[] = [];
  const note = (worker: Worker) => workers.push(worker.url().replace(/.*[/]/, ''));
  page.on('worker', note);
  const column = (name: string, x: number) => ({ name, ...boxSolid([x, 0, 0], [x + 10, 100, 10]) });
  const open = column('Open', 10);
  await addSolids(page, column('First', 0), { ...open, triangles: open.triangles.slice(3) });
  await addSolids(page, column('Third', 20), column('Fourth', 30));
  await start('union');
  await expectPreviews(1);
  page.off('worker', note);
  expect(workers).toEqual(['app', 'csg', 'app']);
  await applyTool(page);
  expect(await listScene(page)).toMatchObject([{ isClosed: true, volume: expect.closeTo(40_000, 0) }]);
});

test('without the first worker the union still comes; without both, only open solids are to be repaired', async () => {
  const warnings: string[] = [];
  page.on('console', (message) => warnings.push(message.text()));
  const breakWorker = (name: string) =>
    page.route(`**/libs/carve/${name}`, (route) =>
      route.fulfill({ contentType: 'text/javascript', body: 'throw new Error("Broken")' }),
    );
  await addSolids(page, red, blue);
  await breakWorker('app');
  await start('union');
  await expectPreviews(1);
  await breakWorker('csg*');
  await panelButton(page, 'intersection').click();
  await waitForNotice(page, 'nothing was changed: Intersection could not be computed');
  expect(await areAllVisible()).toBe(true);
  expect(warnings.filter((text) => text.startsWith('The intersection failed'))).toHaveLength(1);
  await panelButton(page, 'cancel').click();
  await addSolids(page, { ...red, name: 'Open', triangles: red.triangles.slice(3) });
  await start('intersection');
  await waitForNotice(page, 'Unable to perform on non-manifold meshes');
  const opening = editor.context.waitForEvent('page');
  await page.click('.toast-help');
  const help = await opening;
  await help.getByText('How Magic Fix mends a mesh').waitFor();
  await help.close();
  await page.unrouteAll();
  await applyTool(page);
  expect(await listScene(page)).toMatchObject([{ volume: expect.closeTo(500_000, -1) }]);
  editor.consoleErrors.length = 0;
});

test('a cancelled run ends its worker and nothing of it arrives; a result that cannot be added leaves all as it was', async () => {
  await addSolids(page, red, blue);
  await page.route('**/libs/carve/app', (route) => route.fulfill({ contentType: 'text/javascript', body: '' }));
  const started = page.waitForEvent('worker', (worker) => worker.url().endsWith('/app'));
  await start('union');
  const ended = (await started).waitForEvent('close');
  await page.locator('.modal').getByRole('button', { name: 'Cancel' }).click();
  await ended;
  await waitForNotice(page, 'Union was canceled');
  expect([await countPreviews(page), await areAllVisible()]).toEqual([0, true]);
  await page.unrouteAll();

  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    const { addToScene } = threejsService;
    threejsService.addToScene = async (...args) => {
      threejsService.addToScene = addToScene;
      await addToScene(...args);
      throw new Error('No room');
    };
  });
  await panelButton(page, 'apply').click();
  await waitForNotice(page, 'No room');
  expect([await listNames(), await countUndoSteps(page), await areAllVisible()]).toEqual([['Blue', 'Red'], 0, true]);
  await applyTool(page);
  expect(await listScene(page)).toMatchObject([{ volume: expect.closeTo(1_500_000, -1) }]);
  editor.consoleErrors.length = 0;
});
