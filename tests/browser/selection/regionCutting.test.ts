import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { countUndoSteps, holdCall, undo, waitForNotice } from '../../exchangeHands';
import { dragHandle, startMode } from '../../gizmoHands';
import { flipSetting } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import {
  checkSolids,
  chooseMode,
  clickPoint,
  countPicked,
  dragThrough,
  GRID_CUBE,
  hoverPoint,
  lookFrom,
  type Sketch,
  setScene,
  setSketch,
  type WorldPoint,
} from '../../pickingHands';
import { ringSketch } from '../../sketchShapes';
import { waitForRest } from '../../tutorialHands';

let editor: OpenEditor;
let page: Page;

const TOP: WorldPoint = [5, 100, 5];
const CUBE = { closed: true, volume: 1_000_000, min: [-50, 0, -50], max: [50, 100, 50] };
/** A half circle, closed by an edge. */
const HALF_CIRCLE: Sketch = {
  points: [
    [-50, 0, -25],
    [0, 0, 25],
    [50, 0, -25],
  ],
  edges: [[2, 0]],
  arcs: [[0, 1, 2]],
};

const expectPicked = (counts: Record<string, number>) => expect.poll(() => countPicked(page)).toEqual(counts);
const expectSolids = (...solids: object[]) => expect.poll(() => checkSolids(page)).toMatchObject(solids);

const listObjects = () =>
  page.evaluate(() =>
    Corvane.Services.threejsService.getAllRealObjects().map(({ name, selected, visible, geometry, position }) => ({
      name,
      selected,
      visible,
      place: position.toArray().map((value) => Math.round(value * 1000) / 1000 + 0),
      lines: geometry.isMesh() ? [] : [geometry.getEdgeAmount(), geometry.getArcAmount()],
    })),
  );
const expectObjects = (...objects: object[]) => expect.poll(listObjects).toMatchObject(objects);

/** The next call of the prototype's method throws. */
const breakOnce = (owner: 'KnifeTool' | 'Geometry', method: string) =>
  page.evaluate(
    ([owner, method]) => {
      const { prototype } = THREEkv[owner];
      const original: unknown = Reflect.get(prototype, method);
      Reflect.set(prototype, method, () => {
        Reflect.set(prototype, method, original);
        throw new Error('Broken on purpose');
      });
    },
    [owner, method] as const,
  );

async function expectFailure(notice: string): Promise<void> {
  await waitForNotice(page, notice);
  await expect.poll(() => page.evaluate(() => Corvane.Services.blockingService.getBlockState())).toBe(false);
  editor.consoleErrors.length = 0;
}

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
  await lookFrom(page, [250, 350, 450]);
  await page.evaluate(() => localStorage.setItem('wireframeModeMessage', 'true'));
});
afterAll(() => editor?.close());

describe('the cube selection', () => {
  async function open(sides: Record<string, number>): Promise<void> {
    await page.waitForSelector('.cube-selection', { state: 'hidden' });
    await page.waitForFunction(() => !Corvane.Services.panelsManager.isToolSidebarClosing());
    await page.click('#selectionCubeCubeIcon');
    for (const [side, value] of Object.entries(sides)) {
      await page.fill(`#${side}_editable input`, String(value));
      await page.keyboard.press('Enter');
    }
  }
  const press = (name: string) => page.click(`.cube-selection button[name="${name}"]`);
  const expectSide = (side: string, value: number) =>
    expect.poll(async () => Number(await page.inputValue(`#${side}_editable input`))).toBe(value);

  test('cuts exactly, as one step, also after a cut that failed', async () => {
    await setScene(page, {});
    await open({ left: 30, top: 60 });
    await breakOnce('Geometry', 'populateEdges');
    await press('apply');
    await expectFailure('Broken on purpose');
    await expectSolids({ ...CUBE, faces: 6 });
    await press('apply');
    await expectPicked({ faces: 4 });
    await expectSolids({ ...CUBE, faces: 16 });
    const box = await page.evaluate(() => {
      const { _min, _max } = Corvane.Services.mainService.getTransformations()._regionParameters;
      return [..._min.toArray(), ..._max.toArray()];
    });
    expect(box).toEqual([-20, 0, -50, 50, 60, 50]);
    await page.waitForSelector('.cube-selection', { state: 'hidden' });
    expect(await countUndoSteps(page)).toBe(1);
    await undo(page);
    await expectSolids({ ...CUBE, faces: 6 });
    await expectPicked({});
  });

  test('takes whole faces when it is not exact', async () => {
    await setScene(page, GRID_CUBE);
    await open({ left: 30, top: 60 });
    await flipSetting(page, 'exactSelection');
    await press('apply');
    await expectPicked({ faces: 214 });
  });

  test('the settings of picking are those of the faces that it leaves, and give way to it', async () => {
    await setScene(page, {});
    await chooseMode(page, 'object');
    await page.click('#selectionCubeSettingIcon');
    await open({});
    await press('apply');
    await page.getByText('Click on a face').waitFor();
    await open({ top: 60 });
    await page.getByText('Click on a face').waitFor({ state: 'hidden' });
    await press('cancel');
  });

  test('a drag is one stroke in any unit, and Cancel changes nothing', async () => {
    await setScene(page, {});
    await chooseMode(page, 'face');
    await clickPoint(page, TOP);
    await open({ left: 40 });
    await page.selectOption('#cube_units', 'percentage');
    await dragHandle(page, 'Y+', [0, -25, 0]);
    await expectSide('top', 75);
    await page.keyboard.press('Control+z');
    await expectSide('top', 100);
    await expectSide('left', 40);
    await page.keyboard.press('Control+z');
    await expectSide('left', 0);
    await press('cancel');
    await expectPicked({ faces: 1 });
    await expectObjects({ visible: true });
    await expectSolids({ ...CUBE, faces: 6 });
  });

  test('goes on in the units that the workspace changes to', async () => {
    const changeUnits = (units: 'mm' | 'in') =>
      page.evaluate((to) => Corvane.Services.eventManagerService.unitsChanged(to), units);
    await setScene(page, {});
    await open({ left: 12.7 });
    await changeUnits('in');
    await expectSide('left', 0.5);
    await page.press('.cube-selection .slider-handle', 'ArrowRight');
    await expectSide('left', 0.51);
    await page.keyboard.press('Control+z');
    await page.keyboard.press('Control+z');
    await expectSide('left', 0);
    await changeUnits('mm');
    await expectSide('right', 100);
    await press('cancel');
  });

  test('cuts the lines of a sketch', async () => {
    await setSketch(page, HALF_CIRCLE);
    const [before] = await listObjects();
    await open({ left: 20 });
    await press('apply');
    await expectPicked({ edges: 1, arcs: 1 });
    const [{ place, ...after }] = await listObjects();
    expect(after).toMatchObject({ visible: true, lines: [2, 2] });
    expect(place).toEqual(before.place.map((value) => expect.closeTo(value, 0)));
  });
});

describe('planes', () => {
  const cut = (what: 'solid' | 'section' | 'sketch', planes: [point: WorldPoint, normal: WorldPoint][]) =>
    page.evaluate(
      async ([what, given]) => {
        const { contourFaceSplitService: solids, profileSplitService, threejsService } = Corvane.Services;
        const [object] = threejsService.getSelectedObjects();
        const vector = (values: WorldPoint) => object.position.clone().fromArray(values);
        const planes = given.map(([at, normal]) =>
          new THREEkv.IntersectionPlane().setFromPointAndNormal(vector(at), vector(normal)),
        );
        if (object instanceof THREEkv.Profile)
          await profileSplitService.cutBasedOnPlanes(object, planes, undefined, true, true);
        else if (!(object instanceof THREEkv.Mesh)) return;
        else if (what === 'solid') await solids.cutBasedOnPlanes(object, planes, undefined, true, true);
        else await solids.extractProfilesFromMeshBasedOnPlanes(object, planes);
      },
      [what, planes] as const,
    );

  test('split a solid into closed pieces, also one with a turn in its matrix', async () => {
    await setScene(page, {});
    await page.evaluate(() =>
      Corvane.Services.threejsService
        .getSelectedObjects()[0]
        .rotateY(Math.PI / 2)
        .updateMatrixWorld(),
    );
    await cut('solid', [
      [
        [10, 0, 0],
        [1, 0, 0],
      ],
      [
        [0, 30, 0],
        [0, 1, 0],
      ],
    ]);
    await expectSolids(
      { closed: true, volume: 180_000, min: [-50, 0, -50], max: [10, 30, 50] },
      { closed: true, volume: 420_000 },
      { closed: true, volume: 120_000 },
      { closed: true, volume: 280_000, min: [10, 30, -50], max: [50, 100, 50] },
    );
  });

  test('give the section of a solid, and split a sketch into closed outlines', async () => {
    await setScene(page, {});
    await cut('section', [
      [
        [0, 30, 0],
        [0, 1, 0],
      ],
      [
        [0, 130, 0],
        [0, 1, 0],
      ],
    ]);
    await expectObjects({ name: 'cube0' }, { name: 'cube0_profile_0', place: [0, 30, 0], lines: [4, 0] });
    await setSketch(page, HALF_CIRCLE);
    await cut('sketch', [
      [
        [-20, 0, 0],
        [1, 0, 0],
      ],
    ]);
    await expectObjects({ lines: [2, 1] }, { name: 'sketch_cut_0', lines: [2, 1] });
  });
});

describe('what is picked', () => {
  async function deletePicked(): Promise<void> {
    const steps = await countUndoSteps(page);
    await page.evaluate(() => Corvane.Services.deletionService.requestDeleteSelected('test', true));
    await expect.poll(() => countUndoSteps(page)).toBe(steps + 1);
  }

  test('is deleted, and comes back picked', async () => {
    await setScene(page, {});
    await chooseMode(page, 'polygon');
    await clickPoint(page, TOP);
    await deletePicked();
    await expectSolids({ faces: 5, closed: false, min: CUBE.min, max: CUBE.max });
    await undo(page);
    await expectSolids(CUBE);
    await expectPicked({ polygons: 1 });

    await setSketch(page, HALF_CIRCLE);
    await chooseMode(page, 'edge');
    await clickPoint(page, [0, 0, -25]);
    await deletePicked();
    await expectObjects({ lines: [0, 1] });
  });

  test('is a point of a sketch, which takes its lines along', async () => {
    const square = ringSketch('square', 4, 50, 0);
    await setSketch(page, square);
    await chooseMode(page, 'vertex');
    await clickPoint(page, square.points[0]);
    await deletePicked();
    await expectObjects({ lines: [2, 0] });
  });

  test('is copied: edges of a solid become a sketch', async () => {
    await setScene(page, {});
    await chooseMode(page, 'face');
    await clickPoint(page, TOP);
    await chooseMode(page, 'edge');
    await page.keyboard.press('Control+d');
    await expectObjects({ selected: false }, { selected: true, place: [0, 100, 0], lines: [4, 0] });
  });
});

describe('a drag with Alt', () => {
  /** By the top of a cube, which the copy follows at its height. */
  async function dragBy97(): Promise<void> {
    await waitForRest(page);
    const way: WorldPoint[] = [0, 50, 97].map((x) => [x, 100, 0]);
    await dragThrough(page, way, { button: 'left', key: 'Alt' });
    await waitForRest(page);
  }

  test('copies the object, or its picked face, against the original; a failure leaves nothing', async () => {
    await setScene(page, {});
    await breakOnce('Geometry', 'allocateArrays');
    await dragBy97();
    await expectFailure('Broken on purpose');
    await expectObjects({ selected: true });
    await dragBy97();
    await expectObjects({ selected: false }, { selected: true, place: [100, 50, 0] });
    await undo(page);
    await expectObjects({ selected: true });
    await waitForRest(page);
    await chooseMode(page, 'face');
    await clickPoint(page, TOP);
    await expectPicked({ faces: 1 });
    await dragBy97();
    await expectObjects({ selected: false }, { selected: true, place: [100, 100, 0] });
    await undo(page);
    await expectPicked({ faces: 1 });
  });

  test('keeps the distances of objects that are copied together, also at a wall', async () => {
    await setScene(page, { at: [-170, 50, 0] }, { at: [-290, 50, 0] });
    await waitForRest(page);
    await dragThrough(
      page,
      [-170, -220, -267].map((x): WorldPoint => [x, 100, 0]),
      { button: 'left', key: 'Alt' },
    );
    const copy = { selected: true };
    await expectObjects({}, {}, { ...copy, place: [-180, 50, 0] }, { ...copy, place: [-300, 50, 0] });
    await waitForRest(page);
  });

  test('goes on while slow copies are made: their dialog waits for the release', async () => {
    await setScene(page, {});
    const copying = await holdCall(page, 'threejsService', 'duplicateObjects');
    const isBlocked = () => page.evaluate(() => Corvane.Services.blockingService.isLongOperationInProgress());
    await page.keyboard.down('Alt');
    await hoverPoint(page, [0, 100, 0]);
    await page.mouse.down();
    await hoverPoint(page, [50, 100, 0]);
    // Longer than the dialog keeps quiet, by the page's own timers.
    await page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 1100)));
    expect(await isBlocked()).toBe(false);
    await hoverPoint(page, [97, 100, 0]);
    await page.mouse.up();
    await page.keyboard.up('Alt');
    await expect.poll(isBlocked).toBe(true);
    await copying.evaluate(({ goOn }) => goOn?.());
    await expectObjects({ selected: false }, { selected: true, place: [100, 50, 0] });
    await waitForRest(page);
  });

  test('on a handle keeps to its axis, and without a move leaves picking alive', async () => {
    await setScene(page, {});
    await startMode(page, 'move');
    await page.keyboard.down('Alt');
    await dragHandle(page, 'X', [-150, 0, 30]);
    await expectObjects({ selected: false }, { selected: true, place: [expect.closeTo(-176, -1), 50, 0] });
    await dragHandle(page, 'X', [0, 0, 0]);
    await page.keyboard.up('Alt');
    await clickPoint(page, [40, 100, 40]);
    await expectObjects({ selected: true }, { selected: false });
  });
});
