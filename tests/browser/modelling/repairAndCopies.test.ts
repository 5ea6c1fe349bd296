/*
 * Tries the repair tools and the copy panel on small solids whose corners, volumes and places are
 * known beforehand. One editor page serves all tests: it is opened once, and the scene starts
 * afresh before each test. A test adds its objects, opens a tool, works its panel as a user would,
 * and then reads the scene and the number of undo steps. Units and collected console errors
 * outlive a single step of this kind, so the tests that touch them put them back themselves.
 */
import type { Page } from 'playwright-core';
import { ConeGeometry, CylinderGeometry, PlaneGeometry } from 'three';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { addCube, describeObjects } from '../../editorPage';
import { countUndoSteps, listScene, readDownload, undo, waitForNotice, waitUntilFree } from '../../exchangeHands';
import { boxSolid, cubeSolid, errorOf, trianglesOf } from '../../kernel/solids';
import {
  activeTool,
  addSolids,
  applyTool,
  flipSetting,
  panelButton,
  pressToolbarEntry,
  startAfresh,
  typeSetting,
} from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { chooseMode } from '../../pickingHands';

let editor: OpenEditor;
let page: Page;

const cube = { name: 'Cube', ...cubeSolid(-20, 0, -50) };
const start = (command: string) => pressToolbarEntry(page, 'Tools', command);
const selectAll = () =>
  page.evaluate(() =>
    Corvane.Services.threejsService.selectObjects(Corvane.Services.threejsService.getAllRealObjects()),
  );
/**
 * Reads the first object only, so it suits scenes that hold a single one.
 */
const countVertices = () =>
  page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects()[0].geometry.getVertexAmount());

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
afterAll(() => editor.close());
beforeEach(() => startAfresh(page));

describe('Magic Fix and Magic Blocks', () => {
  test('Apply alone closes an open cube where it stands, as one step', async () => {
    // Leaving out the first six entries opens the cube. The closed result must again hold nearly
    // 1e6, the volume of a cube with sides of 100.
    await addSolids(page, { ...cube, triangles: cube.triangles.slice(6) });
    const before = await listScene(page);
    await start('magicFix');
    await applyTool(page);
    const [fixed] = await listScene(page);
    expect(fixed).toMatchObject({
      name: 'Cube',
      isClosed: true,
      min: before[0].min.map((at) => expect.closeTo(at, 0)),
    });
    expect(errorOf(fixed.volume, 1e6)).toBeLessThan(0.005);
    await undo(page);
    await expect.poll(() => listScene(page)).toEqual(before);
  });

  test('Cancel gives back geometry, paint and rendering mode', async () => {
    // A material may be single or a list; flat() makes both a list, so the two looks can be
    // compared.
    const readLook = () =>
      page.evaluate(() => {
        const [{ material }] = Corvane.Services.threejsService.getAllRealObjects();
        return [
          THREEkv.RENDERING_MODE,
          [material].flat().map(({ vertexColors, uniforms }) => [vertexColors, uniforms['wireframe'].value]),
        ];
      });
    await addCube(page, 'Painted');
    await selectAll();
    const before = [await describeObjects(page), await readLook()];
    await start('magicFix');
    await typeSetting(page, 'detailLevel', 5);
    // A plain cube has eight corners, so more than eight shows that the preview has replaced the
    // geometry.
    await expect.poll(countVertices).toBeGreaterThan(8);
    // Proves that the preview really changed the look. Without this, the comparison after Cancel
    // could pass though nothing had ever needed restoring.
    expect(await readLook()).toEqual(['combined', [[false, 1]]]);
    await panelButton(page, 'cancel').click();
    await expect.poll(() => activeTool(page)).toBeUndefined();
    expect([await describeObjects(page), await readLook()]).toEqual(before);
  });

  test('a flat sheet warns of no volume, and the tool stays open', async () => {
    await addSolids(page, { name: 'Sheet', ...trianglesOf(new PlaneGeometry(50, 50)) });
    await start('magicFix');
    await panelButton(page, 'apply').click();
    await waitForNotice(page, 'has no volume');
    // The four corners of the plane are untouched, and a refused Apply leaves no undo step.
    expect([await activeTool(page), await countVertices(), await countUndoSteps(page)]).toEqual(['magicFix', 4, 0]);
  });

  test('an Apply that would lose thin walls asks first, and names the detail level that keeps them', async () => {
    await addSolids(page, { name: 'Rod', ...trianglesOf(new CylinderGeometry(2, 2, 100, 24)) });
    const before = await listScene(page);
    await start('magicFix');
    await panelButton(page, 'apply').click();
    await page.getByRole('dialog').getByText('91 % of the volume is left. A detail level of 80 keeps it').waitFor();
    // Two cancels are needed: the first answers the question, the second leaves the tool, and only
    // then is the scene compared.
    await page.getByRole('dialog').getByText('Cancel').click();
    await panelButton(page, 'cancel').click();
    await expect.poll(() => listScene(page)).toEqual(before);
  });

  test('a cube becomes fifteen blocks each way, and with merged faces has eight corners', async () => {
    await addSolids(page, cube);
    await start('magicBlocks');
    await panelButton(page, 'preview').click();
    // Fifteen blocks in a row have 16 grid points along a side. Only points on the surface count,
    // so the inner 14 × 14 × 14 drop out: 4096 − 2744 = 1352.
    await expect.poll(countVertices).toBe(16 ** 3 - 14 ** 3);
    await flipSetting(page, 'mergeCoplanarFaces');
    await applyTool(page);
    // Merging leaves just the corners of the whole. The blocks span 104.17, about 6.94 apiece,
    // slightly more than the cube they stand for.
    expect(await listScene(page)).toMatchObject([
      { vertices: 8, isClosed: true, size: Array(3).fill(expect.closeTo(104.17, 2)) },
    ]);
  });

  test('the gap of a sketch is closed within the distance, and previews never move the sketch', async () => {
    const countEdges = () =>
      page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects()[0].geometry.getEdges().length);
    await page.evaluate(async () => {
      const { threejsService, materialService } = Corvane.Services;
      const sketch = new THREEkv.Profile(undefined, materialService.prepareShaderMaterialForProfile());
      sketch.name = 'Sketch';
      // The two edges join vertices 0–1 and 2–3, that is x from 0 to 40 and from 51 to 90, which
      // leaves a gap of 11.
      sketch.geometry.setVertices(
        [0, 40, 51, 90].map((x, _ID) => Object.assign(new THREEkv.ProfileVertex(x, 0, 0), { _ID })),
      );
      sketch.geometry.setEdges(
        [0, 1].map((_ID) => Object.assign(new THREEkv.ProfileEdge(_ID * 2, _ID * 2 + 1), { _ID })),
      );
      sketch.geometry.drawGeometry();
      await threejsService.addProfileToScene(sketch, { skipUndo: true });
      // Imports of the test are out of reach inside the page, so a matrix is cloned from the
      // sketch just to have one; makeTranslation overwrites all its values. The shift comes before
      // min is read, so a tool that moved the sketch would show in the last check.
      sketch.geometry.applyMatrixTopology(sketch.matrix.clone().makeTranslation(7, 0, 0));
      threejsService.selectObject(sketch);
    });
    const [{ min }] = await listScene(page);
    await start('magicFix');
    await panelButton(page, 'preview').click();
    await panelButton(page, 'preview').waitFor({ state: 'hidden' });
    // The distance set at the start is too short for the gap, so the preview adds nothing. A
    // distance of 12 spans the 11 and brings the third edge.
    expect(await countEdges()).toBe(2);
    await typeSetting(page, 'distance', 12);
    await expect.poll(countEdges).toBe(3);
    await applyTool(page);
    expect([(await listScene(page))[0].min, await countEdges(), await countUndoSteps(page)]).toEqual([min, 3, 1]);
  });
});

describe('Copy Offsets', () => {
  const block = { name: 'Block', ...boxSolid([0, 0, 0], [10, 10, 10]) };
  // Several steps have inputs of the same name; last() picks the one in the newest step.
  const field = (name: string) => page.locator(`.copy-offset-panel input[name="${name}"]`).last();
  // Rounding to three decimals keeps floating-point noise out of the exact comparisons.
  const listPlaces = async () => (await listScene(page)).map(({ min }) => Number(min[0].toFixed(3)));
  const upload = (content: object) =>
    page.setInputFiles('#macroFileInput', {
      name: 'macro.json',
      mimeType: 'application/json',
      buffer: Buffer.from(JSON.stringify(content)),
    });

  // Opens the last matching list, then looks for the label in the visible menu only, since other
  // menus may be in the page too.
  async function choose(list: string, label: string): Promise<void> {
    await page.locator(`${list} .select-toggle`).last().click();
    await page.locator('.select-menu:visible').getByText(label).click();
  }

  // Takes the number of objects expected in the whole scene, originals included, not the number of
  // copies. The scene is read only after the notice has come and the editor is free again.
  async function copy(objects: number): Promise<void> {
    await panelButton(page, 'copy').click();
    await waitForNotice(page, 'Copies made');
    await waitUntilFree(page);
    expect(await listScene(page)).toHaveLength(objects);
  }

  // Runs after the outer hook has started the scene afresh, so a test opens the panel anew instead
  // of finding that of the test before.
  beforeEach(() => page.evaluate(() => Corvane.Services.copyOffsetService.closePanel()));

  test('a row of five is one step, and a number out of range makes none', async () => {
    await addSolids(page, block);
    await start('copyOffsetPanel');
    await field('x').fill('20');
    await field('amountOfCopies').fill('101');
    // 101 is out of range. Had this press made copies, the count of six objects below would not
    // hold.
    await panelButton(page, 'copy').click();
    await field('amountOfCopies').fill('5');
    await copy(6);
    expect(await listPlaces()).toEqual([0, 20, 40, 60, 80, 100]);
    await undo(page);
    await expect.poll(listPlaces).toEqual([0]);
  });

  test('copies that are asked for right after Undo take the place of those that go', async () => {
    await addSolids(page, block);
    await start('copyOffsetPanel');
    await field('x').fill('20');
    await copy(2);
    await field('x').fill('30');
    // Undo is started but not awaited before the click, both within one call in the page, so the
    // copy is asked for while Undo is still under way. The promise is returned so that the test
    // waits for Undo to end. The copy at 20 must go and the one at 30 remain, as a single step.
    await panelButton(page, 'copy').evaluate((button: HTMLElement) => {
      const undoing = Corvane.Services.undoRedoService.undo();
      button.click();
      return undoing;
    });
    await expect.poll(async () => [await listPlaces(), await countUndoSteps(page)]).toEqual([[0, 30], 1]);
  });

  test('only the copies that came are counted', async () => {
    await addSolids(page, block);
    await start('copyOffsetPanel');
    await choose('.copy-offset-step', 'Scale');
    await field('x').fill('-4');
    await field('amountOfCopies').fill('5');
    // Steps of −4 take the width from 10 to 6 and then 2; a third would go below zero. Two of the
    // five copies come, which makes three objects with the block.
    await copy(3);
    expect(await page.locator('#toast-container').innerText()).toContain('Copies made: 2');
  });

  test('picked faces are copied, as soon as no vertex is picked any more', async () => {
    const pick = (kind: 'vertex' | 'face') =>
      page.evaluate((kind) => {
        const { threejsService, regionSelectionService } = Corvane.Services;
        regionSelectionService.selectRegion(threejsService.getSelectedObjects()[0], [0, 1], kind);
      }, kind);
    await addSolids(page, block);
    await chooseMode(page, 'vertex');
    await pick('vertex');
    await start('copyOffsetPanel');
    await field('x').fill('20');
    await field('amountOfCopies').fill('2');
    // While a vertex is picked the button stays disabled, although the fields are filled in.
    expect(await panelButton(page, 'copy').isEnabled()).toBe(false);
    await chooseMode(page, 'face');
    await pick('face');
    await copy(3);
    const [, first, second] = await listScene(page);
    // Both copies hold just the two picked faces, and they stand one step of 20 apart.
    expect([first.faces, second.faces, second.min[0] - first.min[0]]).toEqual([2, 2, 20]);
  });

  test('in inches 1 moves by 25.4, and a mirror step still mirrors', async () => {
    // Turned and shifted, the cone has its tip at x = 0 and its base at x = 20, so a mirrored copy
    // can be told from a plain one.
    await addSolids(page, {
      name: 'Cone',
      ...trianglesOf(new ConeGeometry(10, 20, 4).rotateZ(Math.PI / 2).translate(10, 10, 0)),
    });
    await page.evaluate(() => Corvane.Services.mainService.setUnits('in'));
    await start('copyOffsetPanel');
    await field('x').fill('1');
    await panelButton(page, 'addOption').click();
    await expect.poll(() => page.locator('.copy-offset-step').count()).toBe(2);
    await choose('.copy-offset-step', 'Mirror');
    await page.locator('.copy-offset-step .axis-inputs label:has(.checkbox-control)').first().click();
    await copy(2);
    await page.evaluate(() => Corvane.Services.mainService.setUnits('mm'));
    // Every third number is an x. Measured from the middle of the cone, its low end lies at −10:
    // there the original has its tip, one vertex, and the mirrored copy its base, four corners and
    // a centre.
    const tips = (await describeObjects(page)).map(
      ({ vertices }) => vertices.filter((x, at) => at % 3 === 0 && x < -9).length,
    );
    expect([await listPlaces(), tips]).toEqual([
      [0, 25.4],
      [1, 5],
    ]);
  });

  test('after a failure the copies so far stay, as a step that can be undone', async () => {
    await addSolids(page, block);
    await page.evaluate(() => {
      const { threejsService } = Corvane.Services;
      const { duplicateObjects } = threejsService;
      // Lets two copies through and fails on the third. The real method is put back before the
      // throw, so later tests get it again.
      threejsService.duplicateObjects = (...args) => {
        if (args[2] !== 3) return duplicateObjects(...args);
        threejsService.duplicateObjects = duplicateObjects;
        throw new Error('No room');
      };
    });
    await start('copyOffsetPanel');
    await field('amountOfCopies').fill('5');
    await panelButton(page, 'copy').click();
    await waitForNotice(page, 'Unable to copy objects due ot an error: No room');
    expect([(await listScene(page)).length, await countUndoSteps(page)]).toEqual([3, 1]);
    // The failure was provoked, so the errors collected on its account are emptied out, in place,
    // as the array belongs to the editor object.
    editor.consoleErrors.length = 0;
  });

  test('a macro comes back from its file and from the storage; that of another tool is refused', async () => {
    const readFields = () => Promise.all(['name', 'y', 'amountOfCopies'].map((name) => field(name).inputValue()));
    await addSolids(page, block);
    await start('copyOffsetPanel');
    await page.click('.copy-offset-macros summary');
    await choose('.copy-offset-step', 'Rotate');
    for (const [name, value] of Object.entries({ name: 'Fan', y: '30', amountOfCopies: '11' }))
      await field(name).fill(value);
    const downloading = page.waitForEvent('download');
    await panelButton(page, 'download').click();
    const macro = JSON.parse(new TextDecoder().decode((await readDownload(await downloading)).content));
    expect(macro.steps).toEqual([{ operationId: 'rotate', x: 0, y: 30, z: 0 }]);

    // Zero in the y field shows that the panel was really cleared, so the values read next must
    // come from the stored macro.
    await panelButton(page, 'clear').click();
    await page.click('.modal button[name="saveAndClear"]');
    await expect.poll(() => field('y').inputValue()).toBe('0');
    await choose('.copy-offset-macros', 'Fan');
    await expect.poll(readFields).toEqual(['Fan', '30', '11']);
    await panelButton(page, 'reset').click();
    await upload(macro);
    await waitForNotice(page, 'Macro "Fan" loaded');
    await expect.poll(readFields).toEqual(['Fan', '30', '11']);
    await page.evaluate(() => Corvane.Services.mainService.setUnits('in'));
    // Lengths in a macro are in millimetres whatever unit is shown: 50.8 / 25.4 = 2 inches.
    await upload({ ...macro, steps: [{ operationId: 'move', x: 50.8, y: 0, z: 0 }] });
    await expect.poll(() => field('x').inputValue()).toBe('2');
    await page.evaluate(() => Corvane.Services.mainService.setUnits('mm'));
    // Only the tool named in the macro differs, so the refusal can have no other cause.
    await upload({ ...macro, meta: { tool: 'extrusion' } });
    await waitForNotice(page, 'Cannot load macro: Wrong macro type – expected copy-offset, got extrusion');
    editor.consoleErrors.length = 0;
  });
});
