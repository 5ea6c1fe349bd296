/*
 * Runs modelling tools in a real editor page and checks what the user and the undo history are
 * left with after preview, Apply, Cancel, failure and overlapping requests. One page serves the
 * whole run; before each test the sample is reset and the start state awaited: a selected object
 * 100 high, no undo steps and no notices. Tests act through clicks and keys, or through services
 * inside the page, and then poll a snapshot of the state until it fits. The sample tools have a
 * switchable behavior and activation, which lets a test provoke errors, delays and work that never
 * ends.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { drawSketch } from '../../editorPage';
import { pressToolbarEntry } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { addSampleTools, type SampleBehavior } from '../../sampleTools';

let editor: OpenEditor;
let page: Page;

/** What the user has before them, as text, so that a test can wait for it. */
function readState() {
  const { threejsService, toolsAPI, undoRedoLogService, blockingService, panelsManager } = Corvane.Services;
  const [object] = threejsService.getAllRealObjects();
  const mesh = object?.geometry.isMesh() ? object.geometry : undefined;
  // Vertices lie in one flat array as x, y, z, so the indexes 1, 4, 7 and so on hold the y values.
  const heights = Array.from(mesh?.getVertices() ?? []).filter((_, at) => at % 3 === 1);
  return {
    tool: toolsAPI.activeToolId(),
    pending: toolsAPI.complexTransform.tryGetId(),
    height: Math.round((Math.max(...heights) - Math.min(...heights)) * 1000) / 1000,
    selected: threejsService.getSelectedObjects().length,
    history: undoRedoLogService.getUndoRedoHistoryContent().undo.length,
    undo: undoRedoLogService.getUndoCounter(),
    redo: undoRedoLogService.getRedoCounter(),
    isBlocked: blockingService.getBlockState(),
    isSidebarClosing: panelsManager.isToolSidebarClosing(),
  };
}

type State = ReturnType<typeof readState>;

/**
 * Polls because the page works asynchronously. Just the fields that are named get compared, so a
 * test states what matters to it and ignores the rest.
 */
const expectState = (expected: Partial<State>) => expect.poll(() => page.evaluate(readState)).toMatchObject(expected);
/**
 * Gives the exact coordinates without rounding, so comparing two results shows whether the shape
 * came back unchanged. No object, or one that is not a mesh, gives an empty list.
 */
const readVertices = () =>
  page.evaluate(() => {
    const geometry = Corvane.Services.threejsService.getAllRealObjects()[0]?.geometry;
    return geometry?.isMesh() ? Array.from(geometry.getVertices()) : [];
  });
const notices = () => page.locator('.toast').allTextContents();
/** On a busy machine one may have faded before the next comes, so each goes once it was seen. */
async function takeNotice(): Promise<void> {
  // Exactly one notice is awaited, so two that are shown together keep this from passing.
  await expect.poll(notices).toHaveLength(1);
  await page.evaluate(() => document.querySelector('#toast-container')?.replaceChildren());
}
/**
 * The anchors demand the whole label, so "No" does not also find a longer one that starts the same
 * way. The name goes into the pattern unescaped.
 */
const dialogButton = (name: string) => page.locator('.modal-body button', { hasText: new RegExp(`^${name}$`) });

/**
 * Expects a button whose element id is the id of the tool. The tool can be active before its panel
 * is drawn, hence the extra wait for the field.
 */
async function openTool(id: string): Promise<void> {
  await page.click(`#${id}`);
  await expectState({ tool: id });
  await page.locator('input[name=height]').waitFor();
}

async function typeHeight(height: string): Promise<void> {
  const input = page.locator('input[name=height]');
  await input.fill(height);
  // Tab leaves the field, which makes the browser fire the change event that filling alone does
  // not.
  await input.press('Tab');
}

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
  await addSampleTools(page);
});
afterAll(() => editor.close());

beforeEach(async () => {
  // The reset has to come before the waits: a panel that is still closing or a notice of the
  // previous test would otherwise disturb the next one.
  await page.evaluate(() => sample.reset());
  await expectState({ tool: 'objects', height: 100, selected: 1, undo: 0, isSidebarClosing: false });
  await page.locator('.toast').waitFor({ state: 'detached' });
});

test('a tool previews, applies as one step, and the step is undone and redone by hot key', async () => {
  const before = await readVertices();
  await openTool('sampleLift');
  const group = (name: string) => page.locator(`[markup-group=${name}]`).getAttribute('class');
  expect(await group('transformations')).toBe('disabled');
  await typeHeight('20');
  // The preview already shows 100 + 20 on the object, but nothing has been added to the undo steps
  // before Apply.
  await expectState({ height: 120, undo: 0 });
  await page.click('.finalize-link:visible');
  await expectState({ tool: 'objects', pending: undefined, undo: 1, height: 120 });
  expect([await group('transformations'), await group('saveComplexTransform')]).toEqual(['enabled', 'hide']);
  await page.keyboard.press('Control+z');
  await expectState({ undo: 0, redo: 1, selected: 1, height: 100, isBlocked: false });
  expect(await readVertices()).toEqual(before);
  await page.keyboard.press('Control+y');
  await expectState({ undo: 1, redo: 0, height: 120, isBlocked: false });
  // With no tool open, Space is expected to start the last one again.
  await page.keyboard.press('Space');
  await expectState({ tool: 'sampleLift' });
});

test('pending work is kept, dropped or not asked about again when another tool is started', async () => {
  const before = await readVertices();
  await openTool('sampleLift');
  await typeHeight('20');
  await expectState({ height: 120 });
  await page.click('#sampleSink');
  await dialogButton('Discard').waitFor();
  // Escape answers the question with neither choice: the tool and its preview of 120 must stay, so
  // the second click below asks again.
  await page.keyboard.press('Escape');
  await dialogButton('Discard').waitFor({ state: 'detached' });
  await expectState({ tool: 'sampleLift', height: 120 });
  await page.click('#sampleSink');
  // Forced, so that Playwright does not first check whether the box can receive a click.
  await page.locator('.dialog-check input').check({ force: true });
  // The second press falls into the view, where it means nothing.
  await dialogButton('Discard').dblclick();
  await expectState({ tool: 'sampleSink', pending: 'sampleSink', undo: 0, selected: 1, isSidebarClosing: false });
  expect(await readVertices()).toEqual(before);
  // No dialog is answered here, so a question would leave the other tool active and the poll below
  // would fail.
  await page.click('#sampleLift');
  await expectState({ tool: 'sampleLift' });
});

test('a name that is given while a tool is open stays through its preview, Apply and Undo', async () => {
  const readName = () => page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects()[0].name);
  await openTool('sampleLift');
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    threejsService.renameObject(threejsService.getAllRealObjects()[0], 'Table');
  });
  await typeHeight('20');
  await expectState({ height: 120 });
  expect(await readName()).toBe('Table');
  await page.click('.finalize-link:visible');
  // Two steps: the renaming done while the tool was open, and the applied height. The single undo
  // that follows takes back the height alone, which is why the name must remain.
  await expectState({ tool: 'objects', undo: 2 });
  await page.keyboard.press('Control+z');
  await expectState({ undo: 1, height: 100, isBlocked: false });
  expect(await readName()).toBe('Table');
});

test('a double click among the tools at hand starts the tool once', async () => {
  await openTool('sampleLift');
  // A handle keeps the counter alive in the page, so its value can be read after the double click
  // instead of being copied now, while it is still zero.
  const starts = await page.evaluateHandle(async () => {
    const { toolsAPI } = Corvane.Services;
    await toolsAPI.complexTransform.tryCancelChanges();
    await toolsAPI.activateObjectsSelection();
    const service = toolsAPI.resolveTool('toolkit', 'sampleLift').getToolService();
    // The method is taken off its service and later called without it, so this wrapper suits an
    // activate that does not use "this".
    const { activate } = service;
    const counted = { amount: 0 };
    service.activate = (tool, wasPaused) => {
      counted.amount++;
      return activate?.(tool, wasPaused);
    };
    // The slow start makes the second click of the pair arrive while the first is still being
    // handled, which is the case to be tested.
    sample.activation = 'takes 300 ms';
    return counted;
  });
  await expectState({ tool: 'objects', isSidebarClosing: false });
  await page.dblclick('.most-used-tools [aria-label="Sample Lift"]');
  await expectState({ tool: 'sampleLift' });
  expect(await starts.evaluate(({ amount }) => amount)).toBe(1);
});

test('the view changes its mode once the tool that is still opening stands', async () => {
  await page.evaluate(async () => {
    const { toolsAPI, sceneViewService } = Corvane.Services;
    sample.activation = 'takes 300 ms';
    document.getElementById('sampleLift')?.click();
    // While the new tool opens there is no active tool. The loop waits for that gap, giving way to
    // other work on each turn, so that the change of mode is requested right inside it.
    while (toolsAPI.activeTool()) await new Promise((resolve) => setTimeout(resolve));
    sceneViewService.tryActivateRenderMode('combined');
  });
  await expect.poll(() => page.evaluate(() => THREEkv.RENDERING_MODE)).toBe('combined');
  expect(await notices()).toEqual([]);
  await page.keyboard.press('Alt+1');
});

test('the panel shows the last value again after the page was loaded anew', async () => {
  await openTool('sampleLift');
  await typeHeight('12.34567');
  // 100 + 12.34567 is 112.34567, which the snapshot rounds to 112.346. The field shows 12.346
  // after the reload for the same typed value.
  await expectState({ height: 112.346 });
  await page.reload();
  await page.waitForFunction(() => document.body.classList.contains('app-loaded'));
  await page.evaluate(() => Corvane.Events.hideProjectsList());
  await page.waitForSelector('.project-detail-container[data-state="ready"]', { state: 'attached' });
  // The reload has thrown away what was set up inside the page, so the sample tools have to be
  // added and the object selected again before a tool can be opened.
  await addSampleTools(page);
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    threejsService.selectObjects(threejsService.getAllRealObjects());
  });
  await openTool('sampleLift');
  await expect.poll(() => page.locator('input[name=height]').inputValue()).toBe('12.346');
});

test('work that fails or is cancelled leaves the object as it was and the tool open', async () => {
  const before = await readVertices();
  await openTool('sampleLift');
  await page.evaluate(() => {
    sample.behavior = 'fails';
  });
  await typeHeight('20');
  // The preview itself fails first. Apply then fails with the same value and must report it once
  // more, which is why the first notice is removed before the click.
  await takeNotice();
  await expectState({ tool: 'sampleLift', height: 100, undo: 0, isBlocked: false });
  await page.click('.finalize-link:visible');
  await takeNotice();
  await expectState({ tool: 'sampleLift', height: 100, undo: 0, isBlocked: false });
  await page.evaluate(() => {
    sample.behavior = 'never answers';
  });
  await typeHeight('30');
  await page.locator('.progress-dialog').waitFor();
  // The work never ends by itself, so Escape on the progress dialog is the way out. It counts as a
  // cancel that is reported, and the vertices must be the old ones.
  await page.keyboard.press('Escape');
  await takeNotice();
  await page.locator('.progress-dialog').waitFor({ state: 'detached' });
  expect(await readVertices()).toEqual(before);
  await page.evaluate(() => {
    sample.behavior = 'works';
  });
  // The 30 typed before the cancel is still in the field, so Apply can now finish with it: 100 +
  // 30 = 130 in one step.
  await page.click('.finalize-link:visible');
  await expectState({ tool: 'objects', height: 130, undo: 1 });
  // The errors were provoked on purpose, so they are dropped from the list that the editor handle
  // keeps for the whole run.
  editor.consoleErrors.length = 0;
});

/** What a tool that was cancelled or has failed must leave as it was. */
function readUntouched() {
  const { threejsService, regionSelectionService, undoRedoLogService, mainService } = Corvane.Services;
  const objects = threejsService.getAllRealObjects().map(({ uuid, geometry, visible, matrix }) => ({
    uuid,
    visible,
    geometry: geometry.uuid,
    matrix: matrix.toArray().map((value) => Math.round(value * 1e9) / 1e9 + 0),
    picked: geometry.isMesh() ? Array.from(geometry.getFaceSelectionFlags(), Boolean) : [],
  }));
  return {
    objects,
    selected: threejsService.getSelectedObjectUUIDs(),
    regions: regionSelectionService.getAllSelectionIds(),
    history: undoRedoLogService.getUndoRedoHistoryContent().undo.length,
    helpers: mainService.getSceneHelpers().children.length,
    versions: threejsService
      .getObjectMetadataForScene(threejsService.getAllRealObjects())
      .map((one) => one.geometryTimestamp),
  };
}

/**
 * Runs inside the page, so it can use nothing from the test's own scope. It changes the picking
 * mode of the shared page, which the test using it has to set back.
 */
function pickTwoFaces(): void {
  const { threejsService, regionSelectionService, mainService } = Corvane.Services;
  regionSelectionService.setPickingMode('findFace', true);
  regionSelectionService.selectRegion(threejsService.getAllRealObjects()[0], [0, 1], 'face');
  mainService.getTransformations().setSelectionMode('region');
}

const behave = (behavior: SampleBehavior) =>
  page.evaluate((wanted) => Object.assign(sample, { behavior: wanted }), behavior);

test.each(['sampleSwap', 'sampleLate'])('%s: failures and Cancel leave all as it was, Apply one step', async (id) => {
  await page.evaluate(pickTwoFaces);
  const before = await page.evaluate(readUntouched);
  // Guards the comparisons below: had the picking not worked, they would hold without showing that
  // a selection of faces survives.
  expect(before.regions.faces).toEqual([0, 1]);
  await openTool(id);
  await typeHeight('20');
  // Unlike the lift, these tools leave the object at 100 while open; the typed value is seen in
  // the undo counter alone.
  await expectState({ undo: 1, height: 100 });
  for (const behavior of ['fails to complete', 'fails'] as const) {
    await behave(behavior);
    await page.click('.finalize-link:visible');
    await takeNotice();
    await expectState({ tool: id, isBlocked: false });
    // The behavior is given as the message, so a failed comparison tells which round of the loop
    // it belongs to.
    expect(await page.evaluate(readUntouched), behavior).toEqual(before);
  }
  await behave('works');
  await typeHeight('30');
  // The failed attempts have not used up the first change, so the new value makes two. Closing
  // with such changes asks for confirmation, hence the two clicks below.
  await expectState({ undo: 2 });
  await page.click('.close-link:visible');
  await page.click('#discard-confirmation-modal .btn-main');
  await expectState({ tool: 'objects', isSidebarClosing: false });
  expect(await page.evaluate(readUntouched)).toEqual(before);

  await openTool(id);
  await typeHeight('40');
  await expectState({ undo: 1 });
  await page.keyboard.press('Control+z');
  // The tool opened with the 30 of the cancelled round as its last value. Typing 40 made one step,
  // and undoing that inside the tool brings 30 back, so Apply leads to 130.
  await expect.poll(() => page.locator('input[name=height]').inputValue()).toBe('30');
  await page.click('.finalize-link:visible');
  await expectState({ tool: 'objects', history: 1, height: 130, selected: 1 });
  expect((await page.evaluate(readUntouched)).regions.faces).toEqual([]);
  await page.keyboard.press('Control+z');
  await expectState({ history: 0, height: 100, isBlocked: false });
  // Compared in part, since the round of Apply and undo has to restore the object's id, its
  // visibility and the picked faces, while the ids of geometry and other details are left open.
  expect(await page.evaluate(readUntouched)).toMatchObject({
    objects: [{ uuid: before.objects[0].uuid, visible: true }],
    regions: before.regions,
  });
  await page.evaluate(() => Corvane.Services.regionSelectionService.setPickingMode('findObject', true));
  editor.consoleErrors.length = 0;
});

test('a newer preview and Cancel stop the running one without a word; a baked turn comes back', async () => {
  await page.evaluate(() => {
    const [cube] = Corvane.Services.threejsService.getAllRealObjects();
    cube.rotation.y = 0.5;
    // The snapshot reads the matrix, not the rotation, so the matrix must be brought up to date
    // before it is taken.
    cube.updateMatrixWorld();
  });
  const before = await page.evaluate(readUntouched);
  await openTool('sampleLift');
  // Opening the tool has moved the turn of 0.5 into the geometry, so the rotation reads 0. Cancel
  // must bring the old matrix and geometry back.
  expect(await page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects()[0].rotation.y)).toBe(0);
  await behave('never answers');
  await page.evaluate(async () => {
    const { toolsAPI } = Corvane.Services;
    for (const height of [10, 20]) {
      toolsAPI.activeTool()?.setParameter('height', height);
      // Giving way once lets the preview for 10 start before 20 is set. The second preview then
      // stops the first and the cancel stops the second, which makes the two stops expected below.
      await new Promise((resolve) => setTimeout(resolve));
    }
    await toolsAPI.complexTransform.tryCancelChanges();
  });
  await expectState({ tool: 'objects', isBlocked: false });
  expect([await page.evaluate(() => sample.stopped), await notices()]).toEqual([2, []]);
  expect(await page.evaluate(readUntouched)).toEqual(before);
});

test('changes inside a tool are undone one by one and end as one step of the history', async () => {
  await openTool('sampleSink');
  for (const height of ['10', '20', '30']) {
    await typeHeight(height);
    await expectState({ height: 100 - Number(height) });
  }
  // From 70, three undos lead over 80 and 90 to 100, all within the open tool.
  for (const height of [80, 90, 100]) {
    await page.keyboard.press('Control+z');
    await expectState({ height, selected: 1 });
  }
  // No change is left inside the tool, so a fourth undo asks about the tool itself. With "No" it
  // stays open and keeps its three steps for redo.
  await page.keyboard.press('Control+z');
  await dialogButton('No').click();
  await expectState({ tool: 'sampleSink', undo: 0, redo: 3 });
  for (const height of [90, 80, 70]) {
    await page.keyboard.press('Control+Shift+z');
    await expectState({ height, isBlocked: false });
  }
  await page.click('.finalize-link:visible');
  // The three changes made inside the tool have become a single entry, with 100 - 30 = 70 as the
  // result.
  await expectState({ tool: 'objects', history: 1, undo: 1, redo: 0, height: 70 });
});

test('requests that overlap take one step each, and a save that is cancelled does not count', async () => {
  await openTool('sampleSink');
  for (const height of ['10', '20', '30']) {
    await typeHeight(height);
    await expectState({ height: 100 - Number(height), undo: Number(height) / 10 });
  }
  // Both requests are made before either has finished. Three steps less two leaves one, the height
  // of 10, so the object stands at 90.
  await page.evaluate(() => Promise.all([1, 2].map(() => Corvane.Services.undoRedoService.undo())));
  await expectState({ height: 90, undo: 1, redo: 2 });
  const outcomes = await page.evaluate(async () => {
    const { toolsAPI } = Corvane.Services;
    const { complexTransform, Toolkit } = toolsAPI;
    // Waits for all requests and reports how each ended, so a rejected one becomes a result to
    // compare instead of breaking off the script.
    const outcomesOf = async (...requests: Promise<unknown>[]) =>
      (await Promise.allSettled(requests)).map(({ status }) => status);
    toolsAPI.activeTool()?.setParameter('height', 40, toolsAPI.skipNotification);
    // Both saves of the height 40 succeed, yet they may add one step between them: the object ends
    // at 100 - 40 = 60 with an undo count of 1.
    const twice = await outcomesOf(complexTransform.trySaveChanges(), complexTransform.trySaveChanges());
    await Toolkit.activate('sampleLift', true);
    // Here the cancel overtakes the save, which must be rejected and leave the count as it is.
    return [...twice, ...(await outcomesOf(complexTransform.trySaveChanges(), complexTransform.tryCancelChanges()))];
  });
  expect(outcomes).toEqual(['fulfilled', 'fulfilled', 'rejected', 'fulfilled']);
  await expectState({ tool: 'objects', height: 60, undo: 1 });
});

test('a tool that fails to start gives way to the next, and a quick second click waits', async () => {
  await page.evaluate(() => {
    sample.activation = 'rejects';
  });
  await page.click('#sampleLift');
  await takeNotice();
  await expectState({ tool: 'objects', pending: undefined });
  await page.evaluate(() => {
    // A tool that declines ends like one that rejects, with object selection active and nothing
    // pending, but without a notice.
    sample.activation = 'declines';
  });
  await page.click('#sampleLift');
  await expectState({ tool: 'objects', pending: undefined });
  expect(await notices()).toEqual([]);
  const before = await readVertices();
  await page.evaluate(() => {
    sample.activation = 'takes 300 ms';
  });
  await page.click('#sampleLift');
  // In the first one nothing was changed: it goes without a question.
  await page.click('#sampleSink');
  await expectState({ tool: 'sampleSink', pending: 'sampleSink' });
  expect(await readVertices()).toEqual(before);
  editor.consoleErrors.length = 0;
});

test('a panel that can not be loaded says so, and opens once it can', async () => {
  const isLost = (url: URL) => /\/(simplify|workspace)\.html$/.test(url.pathname);
  // Aborting the requests makes the panel's HTML fail to load. The same function is passed to
  // unroute later, as Playwright finds the route by it.
  await page.route(isLost, (route) => route.abort());
  await page.click('[title="Workspace Settings"]');
  await takeNotice();
  await pressToolbarEntry(page, 'Modify', 'simplifyShape');
  await takeNotice();
  await page.unroute(isLost);
  await page.keyboard.press('Escape');
  await expectState({ tool: 'objects', pending: undefined });
  // The failed attempt must not be remembered: the same entry has to ask for the file again and
  // open now.
  await pressToolbarEntry(page, 'Modify', 'simplifyShape');
  await page.locator('.simplify-panel').waitFor();
  await page.keyboard.press('Escape');
  editor.consoleErrors.length = 0;
});

test('without the question that it begins with a tool does not start, and says why in plain words', async () => {
  const isLost = (url: URL) => url.pathname.endsWith('/sculpting-message-modal.html');
  await page.route(isLost, (route) => route.abort());
  await page.click('[data-group-id="sculpt"]');
  await expect.poll(notices).toContainEqual(expect.stringContaining('The service does not answer'));
  // The notice should speak to the user, so the name of the file that did not load must not be in
  // it.
  expect((await notices()).join()).not.toContain('modal.html');
  await page.unroute(isLost);
  await expectState({ tool: 'objects', pending: undefined });
  editor.consoleErrors.length = 0;
});

test('a tool that is clicked while the last panel still closes opens afterwards', async () => {
  await openTool('sampleLift');
  await page.click('.finalize-link:visible');
  await page.evaluate(async () => {
    const { panelsManager } = Corvane.Services;
    // Checks once per frame until the closing has begun, then clicks both buttons without a pause,
    // so both requests fall into that short time. The later click wins, and as nothing was changed
    // no question may appear.
    while (!panelsManager.isToolSidebarClosing()) await new Promise(requestAnimationFrame);
    for (const id of ['sampleLift', 'sampleSink']) document.getElementById(id)?.click();
  });
  await expectState({ tool: 'sampleSink', pending: 'sampleSink', isSidebarClosing: false });
  await page.locator('input[name=height]').waitFor();
  expect(await page.locator('.modal-body').count()).toBe(0);
});

/** Everything that a step of the history may change, as text. */
function describeScene(): string[] {
  return Corvane.Services.threejsService.getAllRealObjects().map((object) => {
    const { geometry } = object;
    const isMesh = geometry.isMesh();
    // A mesh gives its coordinates as one flat array; other geometry gives vector objects, which
    // are flattened to numbers here so that both can be written as text.
    const vertices = isMesh ? Array.from(geometry.getVertices()) : geometry.getVertices().flatMap((v) => v.toArray());
    const colors = 'getMaterialColors' in object ? Array.from(object.getMaterialColors()) : [];
    const color = isMesh ? '' : geometry.getColor().getHexString();
    // Rounding to six decimals hides float noise from moving back and forth. A -0 needs no care
    // here, because JSON writes it as 0.
    const matrix = object.matrix.toArray().map((value) => Math.round(value * 1e6) / 1e6);
    return JSON.stringify([object.uuid, object.name, object.visible, matrix, vertices, colors, color]);
  });
}

test('every kind of change is taken back to the start and made again to the end', async () => {
  // Playwright sends each function to the page as source, so a step can't share variables with the
  // others and looks up its objects afresh. Each step must add exactly one undo step, or the
  // counts below no longer fit.
  const steps: (() => Promise<unknown> | unknown)[] = [
    async () => {
      const { threejsService } = Corvane.Services;
      const [cube] = threejsService.getAllRealObjects();
      if (!cube?.geometry.isMesh()) throw new Error('no cube');
      const geometry = cube.geometry.topologyClone();
      // Faces alternate between 0 and 1, so both slots are in use.
      geometry.setFaceTextures(Uint8Array.from({ length: geometry.getFaceAmount() }, (_, face) => face % 2));
      geometry.setFaceTexturesUsed(true);
      const mesh = new THREEkv.Mesh(geometry, new THREEkv.PhongMaterial());
      mesh.setMaterialMaps(new Uint8Array(12));
      // The values run from 0 to 17/18 and are all different, so a color that is lost or put in
      // the wrong place shows up in the comparison.
      mesh.setMaterialColors(Float32Array.from({ length: 18 }, (_, at) => at / 18));
      mesh.setMaterialParameters(Float32Array.from([...mesh.getMaterialParameters(), ...mesh.getMaterialParameters()]));
      await THREEkv.GeometryUtils.extractFromVerticesAndFaces(geometry);
      Corvane.Services.materialService.populateMaterialsFromMaterialData(mesh);
      mesh.name = 'Two slots';
      mesh.position.set(150, 50, 0);
      await threejsService.addToScene(mesh);
    },
    () => {
      const { threejsService, undoRedoLogService } = Corvane.Services;
      const mesh = threejsService.getAllRealObjects().find(({ name }) => name === 'Two slots');
      if (!mesh) throw new Error('no mesh');
      // The old state is captured before the object moves, and operationCompleted follows once the
      // change is done. The matrix is updated in between because the description of the scene
      // reads it.
      const usage = undoRedoLogService.beginActionForUndo('move').captureTransformationUpdate(mesh);
      mesh.position.x = -150;
      mesh.updateMatrix();
      usage.operationCompleted();
    },
    () => {
      const { threejsService, undoRedoLogService, materialService } = Corvane.Services;
      const mesh = threejsService.getAllRealObjects().find(({ name }) => name === 'Two slots');
      if (!mesh || !('setMaterialColors' in mesh)) throw new Error('no mesh');
      const usage = undoRedoLogService.beginActionForUndo('changeColor').materialUpdated(mesh);
      mesh.setMaterialColors(mesh.getMaterialColors().map((value) => 1 - value));
      materialService.populateMaterialsFromMaterialData(mesh);
      usage.operationCompleted();
    },
    drawSketch,
    () => {
      const { threejsService, undoRedoLogService } = Corvane.Services;
      const profile = threejsService.getAllRealObjects().find(({ name }) => name === 'Sketch');
      if (!profile || profile.geometry.isMesh()) throw new Error('no sketch');
      const usage = undoRedoLogService.beginActionForUndo('changeColor').materialUpdated(profile);
      // Cloned before it is set, so that the color object handed out by the geometry is not
      // changed in place.
      const blue = profile.geometry.getColor().clone().set(0x0000ff);
      profile.geometry.setColor(blue);
      profile.geometry.computeVertexColors(blue);
      usage.operationCompleted();
    },
    () => {
      const { threejsService } = Corvane.Services;
      const [cube] = threejsService.getAllRealObjects();
      if (cube) threejsService.renameObject(cube, 'Renamed');
    },
    () => {
      const { threejsService, undoRedoLogService } = Corvane.Services;
      const [cube] = threejsService.getAllRealObjects();
      if (!cube) throw new Error('no cube');
      // The capture has to come before the change, or the history would record the object as
      // already hidden.
      undoRedoLogService.captureObjectsVisibility(cube);
      threejsService.setVisibility(cube, false);
    },
    () => {
      const { threejsService, undoRedoLogService } = Corvane.Services;
      const objects = threejsService.getAllRealObjects();
      undoRedoLogService.captureObjectsRemoval(objects);
      threejsService.deleteObjects(objects);
    },
  ];
  // The entry at n describes the scene after n steps, with the untouched scene at 0, so eight
  // steps give nine entries and the undo count serves as the index.
  const stops = [await page.evaluate(describeScene)];
  for (const step of steps) {
    await page.evaluate(step);
    stops.push(await page.evaluate(describeScene));
  }
  // Compares without regard to order, as objects that are deleted and brought back may stand
  // elsewhere in the list. Sorting works on a copy, so the stops stay as recorded.
  const sorted = (scene: string[] | undefined) => [...(scene ?? [])].sort();
  const visit = async (keys: string, undo: number) => {
    await page.keyboard.press(keys);
    await expectState({ undo, isBlocked: false });
    expect(sorted(await page.evaluate(describeScene)), `after ${undo} steps`).toEqual(sorted(stops[undo]));
  };
  // Undo visits 7 down to 0, then redo visits 1 up to 8, comparing the scene at every stop.
  for (let undo = steps.length - 1; undo >= 0; undo--) await visit('Control+z', undo);
  for (let undo = 1; undo <= steps.length; undo++) await visit('Control+y', undo);
});

test('the history panel lists the changes and goes to any of them', async () => {
  await page.evaluate(() => {
    const { threejsService, undoRedoLogService } = Corvane.Services;
    const [cube] = threejsService.getAllRealObjects();
    if (!cube) throw new Error('no cube');
    // Four renamings and the hiding below make five entries. The last name is markup, which the
    // panel has to show as plain text.
    for (const name of ['One', 'Two', 'Three', '<img src=x onerror=a()>']) threejsService.renameObject(cube, name);
    undoRedoLogService.captureObjectsVisibility(cube);
    threejsService.setVisibility(cube, false);
    Corvane.Services.uiManager.handleMenuClick('/file/objectHistory');
  });
  const rows = page.locator('.history-entry');
  await expect.poll(() => rows.count()).toBe(5);
  await rows.first().locator('.image-container-scene-snapshot').click();
  await page.locator('#history-panel-image-modal img.dialog-picture').waitFor();
  await page.locator('#history-panel-image-modal .close').click();
  // Newest first, each with the name the object had before that change: the hiding shows the
  // markup name, and the first renaming shows mesh_1.
  expect(await page.locator('.history-object').allTextContents()).toEqual([
    '<img src=x onerror=a()>',
    'Three',
    'Two',
    'One',
    'mesh_1',
  ]);
  expect(await rows.first().locator('time').textContent()).toMatch(/^\d{1,2}:\d\d [ap]m$/);
  const nameOfCube = () => page.evaluate(() => Corvane.Services.threejsService.getAllRealObjects()[0]?.name);
  await rows.nth(3).hover();
  await rows.nth(3).locator('.history-restore').click();
  // Restoring goes to the state just after the chosen change. With five entries, row 3 is the
  // second change, so two steps remain, three can be redone, and the name is "Two".
  await expectState({ undo: 2, redo: 3, isBlocked: false });
  expect(await nameOfCube()).toBe('Two');
  await rows.nth(0).locator('.history-restore').click();
  await expectState({ undo: 5, redo: 0, isBlocked: false });
  expect(await nameOfCube()).toBe('<img src=x onerror=a()>');
  // The undo is not awaited, so the click on row 3 comes while it may still be running. The result
  // must be the same two steps, not one fewer.
  await rows.nth(3).evaluate((row) => {
    void Corvane.Services.undoRedoService.undo();
    row.querySelector<HTMLElement>('.history-restore')?.click();
  });
  await expectState({ undo: 2, redo: 3, isBlocked: false });
  await rows.nth(0).locator('.history-restore').click();
  await expectState({ undo: 5, redo: 0, isBlocked: false });
  await rows.nth(1).locator('.history-restore').click();
  await expectState({ undo: 4, isBlocked: false });
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    threejsService.selectObjects(threejsService.getAllRealObjects());
  });
  await openTool('sampleLift');
  await page.evaluate(() => Corvane.Services.objectHistoryService.openHistoryPanel());
  await rows.nth(3).locator('.history-restore').click();
  // While a tool is open the history may not be changed from the panel: a notice explains this,
  // and the count stays at 4.
  await expect.poll(notices).toEqual([expect.stringContaining('Please either confirm or cancel changes made with')]);
  await expectState({ tool: 'sampleLift', undo: 4 });
});

test('the open menu follows the history, and a disabled item says why', async () => {
  await page.evaluate(() => {
    const { uiManager, eventManagerService } = Corvane.Services;
    uiManager.createMenuItemAt('/edit', {
      id: 'never',
      text: 'Never',
      hotKey: 'mod+shift+u',
      isEnabled: 'selectedObjectsCount > 99',
      tooltips: [{ when: 'always', text: 'Select a hundred objects' }],
    });
    eventManagerService.menuUpdated();
  });
  await page.hover('#main-menu [data-menu-path="/edit"]');
  const item = page.locator('#main-menu [data-menu-path="/edit/undo"]');
  const counter = item.locator('.counter-value');
  expect(await item.locator('.menu-text').textContent()).toBe('Undo');
  await expect.poll(() => counter.getAttribute('class')).toContain('hidden');
  await page.evaluate(() => {
    const { threejsService } = Corvane.Services;
    const [cube] = threejsService.getAllRealObjects();
    // Duplicating adds one undo step while the menu is open, so the counter has to appear without
    // the menu being opened again.
    return cube && threejsService.duplicateObjects(cube, null, 1, false, true);
  });
  await expect.poll(() => counter.textContent()).toBe('1');
  expect(await counter.getAttribute('class')).not.toContain('hidden');
  await item.click();
  await expectState({ undo: 0, redo: 1 });
  await expect.poll(() => counter.getAttribute('class')).toContain('hidden');
  await page.locator('.status-bar button[aria-label^="Redo"]').click();
  await expectState({ undo: 1, redo: 0 });
  // The hot key of the disabled item must not be silent: the text of its tooltip is expected as a
  // notice.
  await page.keyboard.press('Control+Shift+u');
  await expect.poll(notices).toContainEqual(expect.stringContaining('Select a hundred objects'));
});
