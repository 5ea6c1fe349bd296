/*
 * Drives the sculpting tool in a real browser page and checks shape, mask, selection, camera and
 * undo history after each gesture. The tests share one editor and one page, so they run in order
 * and each first puts its own scene in place. The usual path is to show a shape, open the tool,
 * send strokes as lists of screen offsets, and compare snapshots of the shape taken before and
 * after. Whatever the page helpers can't tell is read from the editor's services inside the page.
 * Several tests end with the tool still open, so the next one relies on its scene helper to cope
 * with that.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { countUndoSteps, holdCall, waitForNotice, waitUntilFree } from '../../exchangeHands';
import { activeTool, applyTool, flipSetting, panelButton, startAfresh, typeSetting } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import {
  checkSolids,
  chooseMode,
  clickPoint,
  countPicked,
  dragThrough,
  groupAndHideSecond,
  lookFrom,
  setScene,
  setSketch,
  showPoints,
} from '../../pickingHands';
import {
  ball,
  cancelSculpt,
  chooseBrush,
  dragBrush,
  type Offset,
  openSculpt,
  pressSculpt,
  pressUndo,
  readShape,
  showShape,
  stroke,
  waitForBrush,
} from '../../sculptHands';
import { waitForRest } from '../../tutorialHands';

/**
 * Brush id to the key typed after "s": twist is "st" and smooth is "ss". The ids also have to
 * match what waitForBrush looks for.
 */
const KEYS = { flatten: 'l', inflate: 'i', smooth: 's', crease: 'c', move: 'm', drag: 'd', pinch: 'p', twist: 't' };
const ACROSS: Offset[] = [
  [0, 0],
  [40, 0],
  [40, 40],
];
/**
 * Far enough from the middle to miss the shapes used here, so a press at this offset tests what
 * happens off the surface.
 */
const BESIDE: Offset = [330, 280];

let editor: OpenEditor;
let page: Page;

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
});
// The optional call matters when openEditor rejects: editor is then still undefined, and a second
// error here would hide the first.
afterAll(() => editor?.close());

const press = (name: string) => panelButton(page, name).click();
/**
 * lookFrom is called with x = 0 in these tests, so any other value means that the view has been
 * turned since.
 */
const readEye = () => page.evaluate(() => Corvane.Services.mainService.getViewport().getActiveCamera().position.x);

test('on a sketch the button says why it is off', async () => {
  await setSketch(page, {
    points: [
      [0, 0, 0],
      [50, 0, 0],
    ],
    edges: [[0, 1]],
  });
  // Playwright's click waits until its target is enabled. An element with the disabled attribute
  // would time out here instead of giving the notice, so "off" has to leave it clickable.
  await page.click('[data-group-id="sculpt"]');
  await waitForNotice(page, 'Select one solid to sculpt');
});

test('the first brush offers detail, shows its circle on the surface, and leaves presses beside it to the view', async () => {
  await showShape(page, {});
  await openSculpt(page, 'add');
  // With added detail each of the box's 6 faces becomes a 64 by 64 grid: 6 * 4096 = 24,576 quads
  // and no triangles. Without "add", below, the box keeps its 6 faces.
  expect(await readShape(page)).toMatchObject({ faceCount: 24_576, triangles: 0 });
  await cancelSculpt(page);
  await openSculpt(page);
  expect((await readShape(page)).faceCount).toBe(6);
  const measureCircle = () =>
    page.evaluate(() => {
      const { mainService, rendererService } = Corvane.Services;
      const { camera, width } = mainService.getViewport().activeView;
      // Children of hidden helpers are dropped, so a circle that is there but not shown counts as
      // missing and measureCircle returns undefined.
      const helpers = mainService.getSceneHelpers().children.flatMap((one) => (one.visible ? one.children : []));
      const circle = helpers.find(({ type }) => type === 'LineLoop');
      if (!circle) return undefined;
      // A point on the circle's edge in world space: 50 units along x in the circle's own
      // geometry, times its scale.
      const rim = circle.position.clone().setX(circle.position.x + circle.scale.x * 50);
      const across = rim.project(camera).x - circle.position.clone().project(camera).x;
      // Projected x runs from -1 to 1, hence the half. The view's width is a share of the canvas:
      // with a full-width view on a 1000 pixel canvas, 0.04 across gives 20 pixels. The second
      // number is the depth at which the circle lies.
      return [(across * width * rendererService.canvas.width) / 2, circle.position.z].map(Math.round);
    });
  // From near and from far the circle must measure the same 20 pixels, so its world size has to
  // follow the camera distance. Its depth of 50 is the front face of the box.
  for (const distance of [260, 700]) {
    await lookFrom(page, [0, 50, distance]);
    await stroke(page, [[distance / 100, 0]]);
    expect(await measureCircle()).toEqual([20, 50]);
  }
  await stroke(page, [BESIDE, [280, 280], [230, 280]]);
  await expect.poll(readEye).not.toBe(0);
  // Puts the camera's x back to 0. Without it the next check would pass on the turn made by the
  // previous drag.
  await lookFrom(page, [0, 50, 700]);
  await dragThrough(page, [
    [0, 50, 50],
    [20, 50, 50],
    [40, 50, 50],
  ]);
  await expect.poll(readEye).not.toBe(0);
  // Zero steps covers all the gestures above: neither turning the view nor the single-point
  // strokes may enter the history.
  expect([await countUndoSteps(page), await activeTool(page)]).toEqual([0, 'brush']);
});

test('every brush comes by its keys, and its stroke is one step that undo and redo give to the bit', async () => {
  await showShape(page, ball(128));
  await openSculpt(page);
  for (const [id, key] of Object.entries({ ...KEYS, masking: 'k', brush: 'b' })) {
    // Typed keys go to whatever has the focus, so the canvas must have it for the shortcut to
    // work.
    await page.evaluate(() => Corvane.Services.rendererService.canvas.focus());
    await page.keyboard.type(`s${key}`);
    await waitForBrush(page, id);
    // Strokes pile up: each brush starts from the shape the previous one left, since its stroke is
    // redone at the end of the round.
    const before = await readShape(page);
    await stroke(page, ACROSS);
    const after = await readShape(page);
    expect(after, id).not.toEqual(before);
    await pressUndo(page);
    expect(await readShape(page), id).toEqual(before);
    await pressUndo(page, 'y');
    expect(await readShape(page), id).toEqual(after);
  }
  // Eight brushes from KEYS plus masking and brush make ten, each leaving one redone stroke.
  expect(await countUndoSteps(page)).toBe(10);
  expect(await page.locator('.sculpting-panel details[open]').count()).toBe(4);
});

test.each(['another stroke', 'Done'])('right after Undo, as later: %s', async (act) => {
  await showShape(page, ball(64));
  await openSculpt(page);
  const before = await readShape(page);
  await stroke(page, ACROSS);
  // As long as a large stroke takes to come back from the browser's database.
  const undo = await holdCall(page, 'toolsAPI', 'tryUndoToolStroke');
  await page.evaluate(() => Corvane.Services.rendererService.canvas.focus());
  await page.keyboard.press('Control+z');
  // goOn is set once the undo has reached the held call. Acting before that would test an undo
  // that has not begun.
  await page.waitForFunction(({ goOn }) => goOn, undo);
  if (act === 'Done') await press('apply');
  else await dragBrush(page, ACROSS.slice(1));
  // Only now may the undo finish, so the stroke or Done above was asked for while it was still
  // under way.
  await undo.evaluate(({ goOn }) => goOn?.());
  if (act === 'Done') await expect.poll(() => activeTool(page)).toBeUndefined();
  else {
    await expect.poll(async () => (await readShape(page)).vertices).not.toBe(before.vertices);
    await pressUndo(page);
  }
  // Both cases end on the first shape. Done must apply the undone state. The second stroke must
  // build on it too, or one undo would lead back to the first stroke's result instead.
  expect((await readShape(page)).vertices).toBe(before.vertices);
  if (act !== 'Done') await cancelSculpt(page);
});

test('held keys smooth, mask and dig, and a bracket changes the size', async () => {
  await showShape(page, ball(64));
  await openSculpt(page);
  await typeSetting(page, 'size', 60);
  const start = await readShape(page);
  for (const key of ['Alt', 'Shift'] as const) {
    await stroke(page, ACROSS, key);
    expect((await readShape(page)).front, key).toBeLessThan(start.front);
    // Takes the stroke back so that Shift is measured from the same start as Alt, and so that the
    // step count below is 1.
    await pressUndo(page);
  }
  // This one is released over the panel.
  await stroke(page, [...ACROSS, [-600, 0]]);
  expect((await readShape(page)).front).toBeGreaterThan(start.front);
  expect(await countUndoSteps(page)).toBe(1);
  const size = page.locator('[data-setting="size"] .numeric-box input');
  // The number is typed without Enter and the field keeps the focus. The stroke that follows has
  // to take 70 over and free the keyboard, or the bracket would not lead to 71.
  await size.click();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('70');
  await stroke(page, ACROSS, 'Control');
  expect((await readShape(page)).masked).toBeGreaterThan(0);
  await page.keyboard.press('BracketRight');
  await expect.poll(() => size.inputValue()).toBe('71');
  await press('clearMasking');
  expect((await readShape(page)).masked).toBe(0);

  await stroke(page, [BESIDE], 'Control');
  await press('inverseMasking');
  await stroke(page, [BESIDE], 'Control');
  const [frozen, steps] = [await readShape(page), await countUndoSteps(page)];
  // The mask must now cover the place of this stroke: it may change nothing, and may not leave an
  // empty step in the history either.
  await stroke(page, ACROSS);
  expect([await readShape(page), await countUndoSteps(page)]).toEqual([frozen, steps]);
  // Dragging with Control wholly beside the shape clears the mask, unlike the single presses
  // above.
  await stroke(page, [BESIDE, [280, 280]], 'Control');
  expect((await readShape(page)).masked).toBe(0);
});

test('a stroke that begins two pixels beside the outline is for the shape, and keeps the mask', async () => {
  await showShape(page, {});
  await openSculpt(page, 'add');
  await stroke(page, ACROSS, 'Control');
  const { masked } = await readShape(page);
  const [[middle], [side]] = await showPoints(page, [
    [0, 50, 0],
    [50, 50, 50],
  ]);
  // Offsets count from the middle of the shape. If the middle is at x = 500 and the right edge at
  // 620, the stroke starts at 122, just outside, and runs in to 90. Taken for a drag beside the
  // shape, it would clear the mask instead of adding to it.
  const beside: Offset = [side - middle + 2, 0];
  await stroke(page, [beside, [side - middle - 30, 0]], 'Control');
  expect((await readShape(page)).masked).toBeGreaterThan(masked);
});

test('picked faces are all that can be sculpted, and are picked again afterwards', async () => {
  await showShape(page, {});
  await chooseMode(page, 'face');
  await clickPoint(page, [10, 60, 50]);
  await expect.poll(() => countPicked(page)).toEqual({ faces: 1 });
  const start = await readShape(page);
  await openSculpt(page, 'add');
  // A closed mesh of 24,576 quads on a box has 24,578 vertices. The picked face keeps 65 * 65 =
  // 4225 of them free, its border included, so 20,353 are masked.
  expect((await readShape(page)).masked).toBe(24_578 - 65 * 65);
  await cancelSculpt(page);
  expect([await readShape(page), await countPicked(page)]).toEqual([start, { faces: 1 }]);

  await openSculpt(page, 'add');
  await stroke(page, ACROSS);
  await applyTool(page);
  // The one picked face has become 64 * 64 faces, and all of them are picked after Apply. Undo has
  // to bring back the single face along with the old shape.
  expect(await countPicked(page)).toEqual({ faces: 4096 });
  await pressUndo(page);
  expect([await readShape(page), await countPicked(page)]).toEqual([start, { faces: 1 }]);
});

test('a picked part is all that can be sculpted, and Cancel picks it again', async () => {
  await showShape(page, {});
  await page.evaluate(() => {
    const { threejsService, partSelectionService } = Corvane.Services;
    const [mesh] = threejsService.getSelectedObjects();
    if (!(mesh instanceof THREEkv.Mesh)) return;
    THREEkv.GroupUtils.groupFaces(mesh.geometry, [0]);
    partSelectionService.selectParts(mesh, [mesh.geometry._groupIndex]);
  });
  await openSculpt(page, 'add');
  // The same count as for a picked face, since the part consists of just one face of the box.
  expect((await readShape(page)).masked).toBe(24_578 - 65 * 65);
  await cancelSculpt(page);
  expect(await page.evaluate(() => Corvane.Services.partSelectionService.getPartIds())).toHaveLength(1);
});

test('a hidden part stays hidden while the shape gets more detail, and after an undo of dynamic topology', async () => {
  const countDrawn = () =>
    page.evaluate(() => {
      const [mesh] = Corvane.Services.threejsService.getAllRealObjects();
      if (!(mesh instanceof THREEkv.Mesh)) return 0;
      // A group without a material index is drawn with material 0. Hiding a part works through its
      // material, so only groups whose material is visible are counted.
      return mesh.geometry.groups.filter(({ materialIndex = 0 }) => mesh.material[materialIndex].visible).length;
    });
  await startAfresh(page);
  await setScene(page, {}, { at: [0, 50, 60] });
  await groupAndHideSecond(page);
  expect(await countDrawn()).toBe(1);
  await openSculpt(page, 'add');
  expect(await countDrawn()).toBe(1);
  await flipSetting(page, 'dynamic');
  await pressUndo(page);
  expect(await countDrawn()).toBe(1);
  await cancelSculpt(page);
});

test('a remesh starts the animation anew, since the keys before it move other vertices', async () => {
  const record = (isOn: boolean) =>
    page.evaluate((isOn) => Corvane.Services.mainService.setAnimationRecordingStatus(isOn), isOn);
  await showShape(page, ball(32));
  await record(true);
  await openSculpt(page);
  await press('registerAnimation');
  await typeSetting(page, 'tolerance', 20);
  await press('remesh');
  await expect.poll(() => countUndoSteps(page)).toBe(1);
  await applyTool(page);
  // Recording is a state of the shared page and would otherwise go on into the next tests.
  await record(false);
  const animation = await page.evaluate(() => {
    const [{ geometry }] = Corvane.Services.threejsService.getAllRealObjects();
    const storedVertices = THREEkv.AnimationUtils.packAnimationGeometryData(geometry)[2];
    // The stored animation data must have the vertex count of the remeshed geometry, not that of
    // the ball the key was registered on.
    return { hasKeys: geometry.hasAnimationsRecorded(), fits: storedVertices === geometry.getVertexAmount() };
  });
  expect(animation).toEqual({ hasKeys: false, fits: true });
});

test('dynamic topology and a remesh are undone with colours and UVs, and Cancel gives back everything', async () => {
  await showShape(page, ball(32));
  await page.evaluate(() => {
    const [mesh] = Corvane.Services.threejsService.getSelectedObjects();
    if (!(mesh instanceof THREEkv.Mesh)) return;
    mesh.enableVertexColorRendering();
    mesh.geometry.getVertexColors()?.fill(0.25, 0, 600);
  });
  const start = await readShape(page);
  await openSculpt(page);
  await flipSetting(page, 'dynamic');
  await typeSetting(page, 'size', 20);
  await stroke(page, ACROSS);
  const refined = await readShape(page);
  expect(refined.triangles).toBeGreaterThan(1100);
  await typeSetting(page, 'tolerance', 30);
  await press('remesh');
  await waitForNotice(page, 'Remeshing is complete');
  // Three steps are on the history: dynamic topology switched on, the stroke and the remesh.
  // Typing a size or tolerance adds none, so one undo gives the refined shape and two more give
  // the start, with the checkbox off again.
  await pressUndo(page);
  expect(await readShape(page)).toEqual(refined);
  await pressUndo(page);
  await pressUndo(page);
  expect(await readShape(page)).toEqual(start);
  expect(await page.isChecked('[data-setting="dynamic"] input')).toBe(false);
  // Redoes all three steps, so that Cancel has the whole work to throw away rather than an already
  // restored shape.
  for (let step = 0; step < 3; step++) await pressUndo(page, 'y');
  await cancelSculpt(page);
  expect([await readShape(page), await countUndoSteps(page)]).toEqual([start, 0]);

  await openSculpt(page);
  // Masking and clearing it again must leave no trace in the object's own vertex colours once
  // applied.
  await stroke(page, ACROSS, 'Control');
  await press('clearMasking');
  await applyTool(page);
  expect((await readShape(page)).colors).toBe(start.colors);
});

test('a sculpted, refined and remeshed ball is a closed solid, and one step of the history', async () => {
  await showShape(page, ball(64));
  const start = await readShape(page);
  await openSculpt(page);
  await press('X');
  await chooseBrush(page, 'drag');
  await typeSetting(page, 'size', 60);
  await flipSetting(page, 'dynamic');
  await stroke(page, [
    [110, -90],
    [190, -170],
  ]);
  await flipSetting(page, 'dynamic');
  const [pulled] = await checkSolids(page);
  await typeSetting(page, 'tolerance', 90);
  await press('remesh');
  await waitForNotice(page, 'Remeshing is complete');
  await press('smoothAll');
  await expect.poll(() => countUndoSteps(page)).toBe(5);
  await flipSetting(page, 'symmetry');
  await applyTool(page);
  const [solid] = await checkSolids(page);
  expect(solid).toMatchObject({ closed: true, outward: true });
  // Remeshing and smoothing may change the volume by less than 3 percent: from 100 it has to stay
  // between 97 and 103.
  expect(Math.abs(solid.volume / pulled.volume - 1)).toBeLessThan(0.03);
  expect(await readShape(page)).toMatchObject({ triangles: 0, colors: false, uvs: expect.any(Number) });
  // Apply folds the five steps made in the tool into one, so a single undo leads back to the
  // untouched ball.
  expect(await countUndoSteps(page)).toBe(1);
  await pressUndo(page);
  expect(await readShape(page)).toEqual(start);
});

test('a failed opening leaves the object as it was, and a failed Apply keeps the work in the tool', async () => {
  const failOnce = () =>
    page.evaluate(() => {
      const { prototype } = THREEkv.Geometry;
      const { populateEdges } = prototype;
      prototype.populateEdges = () => {
        // Put back before throwing, so only the first call fails. The second Apply further down
        // depends on this, as do the tests that come after.
        prototype.populateEdges = populateEdges;
        throw new Error('No room for edges');
      };
    });
  await showShape(page, ball(32));
  const start = await readShape(page);
  await pressSculpt(page);
  // Set between the button press and Escape, so that the failure falls into the preparation that
  // goes on after Escape.
  await failOnce();
  await page.keyboard.press('Escape');
  await waitForNotice(page, 'could not be prepared');
  await waitUntilFree(page);
  expect([await readShape(page), await activeTool(page)]).toEqual([start, undefined]);

  await waitForRest(page);
  await openSculpt(page);
  await typeSetting(page, 'size', 60);
  await stroke(page, ACROSS);
  const sculpted = await readShape(page);
  await failOnce();
  await press('apply');
  await waitForNotice(page, 'could not be applied');
  await waitUntilFree(page);
  expect([await readShape(page), await activeTool(page)]).toEqual([sculpted, 'brush']);
  await applyTool(page);
  expect(await countUndoSteps(page)).toBe(1);
  // splice empties the shared list, which takes out the errors provoked here, while any other
  // error still fails the test.
  expect(editor.consoleErrors.splice(0).filter((error) => !error.includes('No room for edges'))).toEqual([]);
});

test("a user's picture shapes the stamp and stays with the project until it is deleted", async () => {
  await page.reload();
  await page.click('.projects-panel .create-project:visible');
  await page.fill('#new-project-name', 'Stamped');
  await page.click('.new-project-form [type=submit]');
  await page.waitForSelector('.projects-panel', { state: 'hidden' });
  await waitUntilFree(page);
  await showShape(page, { parameters: { widthSegment: 25, heightSegment: 25 } });
  await openSculpt(page);
  const picture = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 32, height: 32 });
    const context = canvas.getContext('2d');
    if (context) context.fillStyle = 'white';
    // Only the left half is painted. The right half stays transparent, as a new canvas is, so a
    // stamp that is mirrored or ignores the picture shows up.
    context?.fillRect(0, 0, 16, 32);
    return canvas.toDataURL().split(',')[1];
  });
  const add = (name: string, buffer = Buffer.from(picture, 'base64')) =>
    page.setInputFiles('.sculpting-panel input[type="file"]', { name, mimeType: 'image/png', buffer });
  await add('half.png');
  await page.waitForSelector('.sculpting-alphas .active[name="half.png"]');
  await flipSetting(page, 'lockPosition');
  await stroke(page, [
    [0, 0],
    [0, -80],
  ]);
  await flipSetting(page, 'lockPosition');
  const sidesRaised = await page.evaluate(() => {
    const vertices = Corvane.Services.sculptingService.getActiveObject()?.geometry.getVertices() ?? [];
    // Vertices are flat x, y, z triples, so every third number is a z and the x is two places
    // before it. Above 50.01 means raised from the front face. Dividing by 8 and rounding turns x
    // = 2 into 0, which the filter below drops as too near the middle, and x = -6 into -1.
    return [...vertices].flatMap((z, at) => (at % 3 === 2 && z > 50.01 ? Math.round(vertices[at - 2] / 8) : []));
  });
  expect(new Set(sidesRaised.filter(Boolean).map(Math.sign))).toEqual(new Set([-1]));
  await add('half.png');
  await waitForNotice(page, 'has been added already');
  await add('broken.png', Buffer.from('no picture'));
  await waitForNotice(page, /broken.png.*can't be read/);

  await applyTool(page);
  const reopen = async () => {
    // Saved by hand before the reload, so that what is read afterwards comes from the stored
    // project.
    await page.evaluate(() => Corvane.Services.defaultStorageService.initiateManualSaving());
    await page.reload();
    await page.click('.projects-panel .project-open');
    await page.waitForFunction(() => Corvane.Services.threejsService.getAllRealObjects().length > 0);
    await waitUntilFree(page);
  };
  const sculpted = await checkSolids(page);
  await reopen();
  expect(await checkSolids(page)).toEqual(sculpted);
  // The reloaded page has to have the object selected again before the tool can be opened on it.
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    threejsService.selectObjects(threejsService.getAllRealObjects());
  });
  await openSculpt(page);
  // The picture came back with the project but is not chosen yet, and there is nothing to delete
  // until it is.
  expect(await panelButton(page, 'deletePicture').isDisabled()).toBe(true);
  await press('half.png');
  await press('deletePicture');
  // Cancel gives up the sculpting but not the deletion: after another save and reload the picture
  // must still be gone.
  await cancelSculpt(page);
  await reopen();
  expect(await page.evaluate(() => THREEkv.ImageMaps.customAlphaBrushes)).toEqual({});
});
