/*
 * Checks how objects, tutorials and files get from one place to another: by a published link, by a
 * broadcast channel between pages of one address, and through an add-on inside the page. All tests
 * share one editor and its page, so each begins by starting the scene afresh. The link tests
 * publish from that page and follow the link, two of them with another account. The hand-over
 * tests let a second page answer requests for files while a tool is open. The order of the tests
 * matters, since a page opened by the first is counted in the second.
 */
import { readdir } from 'node:fs/promises';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { TutorialV2 } from '../../../kernel/tutorial/tutorialV2';
import { makeBoxStl } from '../../exchangeFiles';
import { countUndoSteps, undo, waitForNotice, waitUntilFree } from '../../exchangeHands';
import { boxSolid } from '../../kernel/solids';
import { dragTo } from '../../learnerPlaces';
import { activeTool, addSolids, panelButton, pressToolbarEntry, startAfresh, typeSetting } from '../../modellingHands';
import { type OpenEditor, openAccount, openEditor } from '../../openEditor';
import { openPanel, playByNextStep, recordControl } from '../../tutorialHands';

let editor: OpenEditor;
let page: Page;

beforeAll(async () => {
  editor = await openEditor();
  page = editor.page;
  // Sharing puts the link on the clipboard and a test reads it back, which the browser may refuse
  // without these permissions.
  await editor.context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await setClickRecent(true);
});
afterAll(() => editor.close());

/** For how long a click counts as such is the browser's business, and an upload takes as long as the machine needs. */
const setClickRecent = (isActive: boolean) =>
  page.evaluate(
    (isActive) => void Object.defineProperty(navigator, 'userActivation', { value: { isActive }, configurable: true }),
    isActive,
  );

/**
 * Gives plain data that can be compared between windows. Matrices are rounded to three decimals,
 * so 19.99996 and 20 count as equal. The color is the first three numbers of the material colors,
 * or false for an object that has none.
 */
const readObjects = (from: Page) =>
  from.evaluate(() =>
    Corvane.Services.threejsService.getAllRealObjects().map((object) => ({
      name: object.name,
      matrix: object.matrixWorld.toArray().map((value) => Math.round(value * 1000) / 1000),
      vertices: [...object.geometry.getVertices()],
      color: 'getMaterialColors' in object && [...object.getMaterialColors().subarray(0, 3)],
    })),
  );

test('an object is shared by a link that opens it in the editor of another account', async () => {
  await startAfresh(page);
  // The markup in the name has to come through as text. If a dialog took it for HTML, it would
  // read "Box one" and the search for the full name below would fail.
  await addSolids(page, { ...boxSolid([0, 0, 0], [60, 20, 40]), name: 'Box <b>one</b>', color: [0.8, 0.2, 0.1] });
  const shared = await readObjects(page);
  await page.click('.header-dropdown > button');
  await page.click('.header-list .menu-row');
  // Tags are cleaned before they are published: "Gear" and "gear!" become one "gear", the double
  // space in "a  b" shrinks to one, and "??" has nothing left and drops out. The item page
  // therefore shows "gear, a b".
  await page.fill('.modal [name="tags"]', 'Gear, gear!, a  b, ??');
  await page.waitForSelector('.sharing-picture[src^="data:image"]');
  // The wait begins before anything can open the page, as an event that fires earlier would be
  // missed.
  const opened = editor.context.waitForEvent('page');
  // Without a recent click the dialog doesn't open the item page by itself but offers a button for
  // it. The later tests keep the click recent and get the page straight away.
  await setClickRecent(false);
  await page.click('.modal [type="submit"]');
  await page.getByRole('button', { name: 'Open its page' }).click();
  await setClickRecent(true);
  const itemPage = await opened;
  await waitForNotice(page, 'on the clipboard');
  await page.waitForSelector('#shareObjectUrlInput', { state: 'detached' });
  const link = await page.evaluate(() => navigator.clipboard.readText());
  await itemPage.waitForLoadState();
  expect(itemPage.url()).toBe(link);
  expect(await itemPage.innerText('main')).toContain('gear, a b');

  const other = await openAccount(editor, 'ben');
  await other.goto(link);
  await other.click('text=Open in Corvane');
  // The other account is asked for a project first. Only when "Mine" exists does the question
  // about the object itself follow.
  await other.waitForSelector('.modal:has-text("project")');
  await other.click('.modal .btn-main');
  await other.fill('#new-project-name', 'Mine');
  await other.click('.new-project-form [type=submit]');
  await other.waitForSelector('.modal:has-text("Box <b>one</b>")');
  await other.click('.modal .btn:has-text("Yes")');
  await waitForNotice(other, 'Object imported successfully');
  // The address is the plain one of the editor again, with nothing of the link left in it.
  expect(other.url()).toBe(`${editor.address}app/`);
  expect(await readObjects(other)).toEqual(shared);
  // The whole import is a single step, so one undo empties the scene.
  expect(await countUndoSteps(other)).toBe(1);
  await undo(other);
  expect(await readObjects(other)).toEqual([]);
});

test('an upload that breaks leaves nothing behind, and the dialog shares again', async () => {
  await startAfresh(page);
  await addSolids(page, { ...boxSolid([0, 0, 0], [10, 10, 10]), name: 'Small' });
  // Counts the files in the server's own folder, so a leftover shows even if no page lists it.
  const listStored = async () => (await readdir(path.join(editor.dataFolder, 'shared-files'))).length;
  const before = await listStored();
  // The route reads this flag at each request, so setting it to false mends the upload without
  // touching the route.
  let isBroken = true;
  // It stays to the end: while a driver stops looking through requests, it can miss the next answer.
  await page.route('**/uploadObjectFile', (route) => (isBroken ? route.abort() : route.continue()));
  // After the failed upload the page itself asks for the removal. The wait is set up before the
  // submit so that the answer can't slip by.
  const removed = page.waitForResponse((response) => response.request().method() === 'DELETE');
  await page.click('.header-dropdown > button');
  await page.click('.header-list .menu-row');
  await page.click('.modal [type="submit"]');
  expect((await removed).status()).toBe(200);
  await waitForNotice(page, 'nothing was published');
  isBroken = false;
  // The broken upload was meant to fail, so what it logged is dropped. Setting the length empties
  // the array itself, for everyone who holds it.
  editor.consoleErrors.length = 0;
  // The two pages are the editor and the item page that the first test left open. A third would
  // mean that the failed share had opened one.
  expect([await listStored(), editor.context.pages().length]).toEqual([before, 2]);
  await waitUntilFree(page);
  await page.click('.modal [type="submit"]');
  await waitForNotice(page, 'on the clipboard');
  expect(await listStored()).toBe(before + 1);
});

test('a tutorial goes with its files to whoever opens its link', async () => {
  await startAfresh(page);
  await addSolids(page, { ...boxSolid([0, 0, 0], [10, 10, 10]), name: 'Carried' });
  const objectEntry = await page.evaluate(() => {
    const { tutorialService, threejsService } = Corvane.Services;
    return tutorialService.packObjetForTutorial(threejsService.getSelectedObjects()[0]);
  });
  // The matrix is written column by column, so 120, 50 and 0 near the end are the shift along x, y
  // and z.
  const matrix = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 120, 50, 0, 1];
  const tutorial = new TutorialV2();
  tutorial.addStep('Import', '', '', 'pressButton', { buttonId: 'importObject' });
  // The object travels inside this step: its packed form and its place are part of the step's
  // data, so the learner needs nothing from the author's scene.
  tutorial.addStep('Load', '', '', 'pressToolButton', {
    buttonId: 'loadObjectUrlLoadButton',
    additionalData: { objects: { object_0: { name: 'Carried', matrix, objectEntry } } },
  });
  await openPanel(page, 'record');
  await page.evaluate((saved) => Corvane.Services.tutorialRecordService.setFromString(saved), tutorial.packToString());
  await recordControl(page, 'share').click();
  await page.fill('.modal [name="name"]', 'One box');
  const opened = editor.context.waitForEvent('page');
  await page.click('.modal [type="submit"]');
  const itemPage = await opened;
  await itemPage.waitForLoadState();

  const learner = await openAccount(editor, 'lea');
  await learner.goto(itemPage.url());
  await learner.click('text=Open in Corvane');
  await learner.waitForSelector('body.app-loaded', { state: 'attached' });
  // Playing may only begin once the tutorial from the link has reached its first step.
  await learner.waitForFunction(() => Corvane.Services.tutorialModeService.getActiveStep()?.title === 'Import');
  expect(learner.url()).toBe(`${editor.address}app/`);
  await playByNextStep(learner);
  expect(await readObjects(learner)).toMatchObject([{ name: 'Carried' }]);
});

/** Another page of this address answers for any file. The editor has a box, and a tool that tries this on it. */
async function prepareHandOver(extrusion: number): Promise<Page> {
  await startAfresh(page);
  await addSolids(page, { ...boxSolid([100, 0, 0], [160, 20, 40]), name: 'Own' });
  await page.evaluate(() => Corvane.Services.threejsService.selectAllObjects());
  await pressToolbarEntry(page, 'Modify', 'extrusion');
  await panelButton(page, 'apply').waitFor();
  // A typed value gives the tool something that is not applied yet, which is why an incoming file
  // leads to the question "Discard" or "Go on".
  await typeSetting(page, 'extrusionAmount', extrusion);
  // A broadcast channel only joins pages of the same origin, so the sender has to be a page of
  // this address in the same context.
  const source = await editor.context.newPage();
  await source.goto(`${editor.address}login`);
  await source.evaluate(
    (bytes) => {
      const channel = new BroadcastChannel('open-with-corvane');
      // The bytes came over as a plain list of numbers and are made into a typed array again here.
      const buffer = Uint8Array.from(bytes);
      // The answer repeats the fields of the request, its id among them, and names the file after
      // it: a2 gets "a2.stl". A channel doesn't hear its own messages, so the answer can't set off
      // another one.
      channel.onmessage = ({ data }) =>
        channel.postMessage({ ...data, name: 'Bracket', filename: `${data.id}.stl`, buffer });
    },
    [...makeBoxStl()],
  );
  // The caller has to close this page. Left open, it would answer the requests of later tests as
  // well.
  return source;
}

/**
 * The imports are started together and not awaited, because they may depend on a dialog that the
 * test answers afterwards.
 */
const handOver = (...ids: string[]) =>
  page.evaluate((ids) => {
    for (const id of ids) void Corvane.Services.openWithCorvaneService.import(id);
  }, ids);

test('another page of this address hands over a file, which no open tool takes for its own', async () => {
  const source = await prepareHandOver(7);
  const own = await readObjects(page);
  await handOver('a1');
  await page.click('.modal.in :text-is("Discard")');
  await waitForNotice(page, 'Object imported successfully');
  // The box must be as it was read while the tool was open: discarding keeps the extrusion out of
  // it, and the file comes in as an object of its own.
  expect(await readObjects(page)).toMatchObject([...own, { name: 'Bracket' }]);
  expect(await activeTool(page)).toBeFalsy();
  await undo(page);
  expect(await readObjects(page)).toEqual(own);
  await source.close();
});

test('files that are handed over wait for a tool that the user goes on with, and go into no other project', async () => {
  const source = await prepareHandOver(8);
  await handOver('a2', 'a3');
  await page.click('.modal.in :text-is("Go on")');
  // One "Go on" covers both files. Each gets its own notice, and no second dialog may be left
  // open.
  for (const name of ['a2', 'a3']) await waitForNotice(page, `"${name}.stl" from the other program comes in when`);
  expect(await page.locator('.modal.in').count()).toBe(0);
  await pressToolbarEntry(page, 'Modify', 'resolution');
  await page.click('.modal.in :text-is("Discard")');
  // The files now wait for the tool that took the place of the first one, so the notice names that
  // one, beginning with "Res".
  for (const name of ['a2', 'a3']) await waitForNotice(page, `"${name}.stl" from the other program comes in when Res`);
  // Closing the tool without a successor ends the wait, and both files come in. They share the
  // name "Bracket", since the sender calls every file that.
  await panelButton(page, 'cancel').click();
  await expect
    .poll(async () => (await readObjects(page)).map(({ name }) => name))
    .toEqual(['Own', 'Bracket', 'Bracket']);

  await waitUntilFree(page);
  await pressToolbarEntry(page, 'Modify', 'extrusion');
  await typeSetting(page, 'extrusionAmount', 9);
  await handOver('a4');
  await page.click('.modal.in :text-is("Go on")');
  await waitForNotice(page, '"a4.stl" from the other program comes in when');
  // Kept as a promise, since the new scene waits for the dialog that is answered next. Awaiting it
  // here would block the test for good.
  const leaving = page.evaluate(() =>
    Corvane.Services.sceneService.newBlankScene('Next', {
      gridSize: 700,
      gridStep: 50,
      orientation: 'XZY',
      units: 'mm',
    }),
  );
  await page.click('.modal.in .btn-danger, .modal.in .btn-main');
  await leaving;
  // The file was asked for in the project that has just been left, so it is given up with a notice
  // and the new scene stays empty.
  await waitForNotice(page, '"a4.stl" from the other program has not come in');
  expect(await readObjects(page)).toEqual([]);
  await source.close();
});

test('an add-on is connected once, and what it shows can be dragged into the scene and edited', async () => {
  await startAfresh(page);
  await addSolids(page, { ...boxSolid([0, 0, 0], [60, 20, 40]), name: 'Box', color: [0.8, 0.2, 0.1] });
  const connections = await page.evaluate(async () => {
    const calls: string[] = [];
    // Filled when the page connects: it hands over its operations, and the test then calls them as
    // an add-on would.
    let share: Record<string, (...values: unknown[]) => void> = {};
    const api = (name: string, operations: typeof share) => {
      calls.push(name);
      share = operations;
    };
    const announce = () => {
      // Listeners on one target run in the order they were added. Those the page had before have
      // therefore seen the message by the time this promise resolves.
      const heard = new Promise((resolve) => addEventListener('message', resolve, { once: true }));
      postMessage({ CorvaneRtcLoaded: true });
      return heard;
    };
    // The first message comes while there is no Corvane_API and must connect nothing. Of the two
    // after it only one may connect, so "share" stands in the list once.
    await announce();
    Object.assign(globalThis, { Corvane_API: { api, broadcast: (event: string) => calls.push(event) } });
    await announce();
    await announce();
    // Leads to the broadcast that makes the second entry in `calls`.
    share.sendSelectedObjects();
    const [uuid] = Corvane.Services.threejsService.getSelectedObjectUUIDs();
    // The object's data is fetched first, then an image is made, and its id ties the data to it.
    // Nothing here waits for the callbacks; the hover below does, by looking for the class that is
    // added last.
    share.serializeObject(uuid, (data: unknown) =>
      share.createDnDImage((id: unknown) => {
        share.updateDnDImageScope(id, { data, imageSrc: document.createElement('canvas').toDataURL() });
        const image = document.getElementById(String(id));
        // A fixed place in front of everything else lets the mouse get hold of the image.
        image?.setAttribute('style', 'position:fixed; left:20px; top:500px; width:40px; height:40px; z-index:9');
        image?.classList.add('shared-object');
      }),
    );
    return calls;
  });
  expect(connections).toEqual(['share', 'share.selectedObjectsLengthChanged']);
  await page.hover('.shared-object');
  await dragTo(page, [200, 0, 100]);
  await expect.poll(async () => (await readObjects(page)).length).toBe(2);
  const [original, copy] = await readObjects(page);
  expect([copy.vertices.length, copy.color]).toEqual([original.vertices.length, original.color]);
});
