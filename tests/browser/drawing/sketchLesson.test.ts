/*
 * Drives the sketch tool in a browser page, to check what becomes of an author's drawing, undo and
 * redo while a lesson is recorded. All tests share one editor, so each begins with the page as the
 * test before it left it. The first four pass a run of author actions to proveLesson. The others
 * call startRecording and finishRecording themselves, which lets them read undo counts, recorded
 * steps or visibility while the recording is still going on. Waits for rest between actions let
 * the next one meet a settled editor.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { chooseSketchMode, draw, openSketch, openSketchSection, readSketches, typeValues } from '../../drawingHands';
import { countUndoSteps, undo } from '../../exchangeHands';
import { openFreehand } from '../../freehandHands';
import { fillControl } from '../../learnerHands';
import { flipSetting, waitForToolbar } from '../../modellingHands';
import { type OpenEditor, openEditor } from '../../openEditor';
import { chooseMode, clickPoint, hoverPoint, type WorldPoint } from '../../pickingHands';
import {
  answer,
  chooseFromMenu,
  dropShape,
  finishRecording,
  listRecordedSteps,
  proveLesson,
  startRecording,
  waitForRest,
} from '../../tutorialHands';

let editor: OpenEditor;

beforeAll(async () => {
  editor = await openEditor();
});

// If openEditor fails, editor is still undefined, and the optional call keeps a second error from
// covering the first.
afterAll(() => editor?.close());

test('a typed line and an arc are the same from wherever the learner looks', async () => {
  const { page } = editor;
  await proveLesson(page, async () => {
    await openSketch(page);
    await waitForRest(page);
    // Taking back the opening of the sketch must lead to the 'objects' tool. The poll waits for
    // that change, so that the second openSketch starts from a closed sketch and not from one that
    // is still closing.
    await undo(page);
    await expect.poll(() => page.evaluate(() => Corvane.Services.toolsAPI.activeToolId())).toBe('objects');
    await openSketch(page);
    await draw(page, [-100, 0, 0]);
    // The pointer rests about 53.9 from the first point (50 along x, 20 along z), so the typed 60
    // gives another result than the hover alone would.
    await hoverPoint(page, [-50, 0, 20]);
    await typeValues(page, 60);
    await draw(page, [20, 0, 80]);
    await page.keyboard.press('Escape');
    await waitForRest(page);
    const edges = page.locator('[data-setting="edges"]');
    // The count is taken after the line is finished. Waiting for exactly one more step makes sure
    // that the undo below takes back the change of edges and not the line.
    const steps = await countUndoSteps(page);
    await fillControl(page, edges, 3);
    await expect.poll(() => countUndoSteps(page)).toBe(steps + 1);
    await undo(page);
    // The box may show the number with or without decimals: "1" and "1.00" match, "10" and "1.5"
    // do not.
    await expect.poll(() => edges.locator('.numeric-box input').inputValue()).toMatch(/^1(\.0+)?$/);
    await waitForRest(page);
    await fillControl(page, edges, 2);
    await draw(page, [-100, 0, 100], [0, 0, 100]);
    await flipSetting(page, 'symmetry');
    await waitForRest(page);
    await draw(page, [-150, 0, -50], [-100, 0, -50]);
    await page.keyboard.press('Escape');
    await waitForRest(page);
    await chooseSketchMode(page, 'arcDrawing');
    // The second and third points both lie 40 from the first, one along x and one along z, so they
    // fit a quarter circle of radius 40.
    await draw(page, [50, 0, -50], [90, 0, -50], [50, 0, -10]);
  });
});

test('a lesson teaches to copy, name, move, remove and span a plane, and to draw over an edge', async () => {
  const { page } = editor;
  // A locator is looked up again at each use. It can therefore be made before the sketch is open,
  // and it means whichever plane is first at that moment, also after planes are saved or removed.
  const plane = page.locator('.drawing-plane').first();
  const press = async (name: string) => {
    await plane.locator(`[name="${name}"]`).click();
    await waitForRest(page);
  };
  // Filling a field fires an input event but leaves the focus in it. Tab moves the focus away, so
  // that a field which takes its value on change or blur gets it too.
  const typeInto = async (field: string, value: string) => {
    await plane.locator(field).fill(value);
    await plane.locator(field).press('Tab');
    await waitForRest(page);
  };
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await openSketch(page, 'circleDrawing');
    await openSketchSection(page, 'planes');
    await press('savePlane');
    await typeInto('.plane-name', 'Shelf');
    await typeInto('[data-setting="offset"] .numeric-box input', '20');
    await press('magnet');
    await clickPoint(page, [48, 100, 48]);
    await waitForRest(page);
    await typeInto('[data-setting="rotateX"] .numeric-box input', '15');
    await press('removePlane');
    await page.click('.sketch-panel [name="setPlaneFromPoints"]');
    // These points lie about 2 to 3 from three corners of the cube's side at z = 50. The circle
    // drawn next has both its points at z = 50, on that side, 20 apart.
    await draw(page, [-48, 100, 48], [48, 100, 48], [48, 2, 50]);
    await waitForRest(page);
    await draw(page, [0, 50, 50], [0, 70, 50]);
    await waitForRest(page);
    await chooseSketchMode(page, 'lineDrawing');
    await page.click('.sketch-panel button[name="Objects"]');
    await waitForRest(page);
    await openSketchSection(page, 'precision');
    await page.locator('[data-setting="snapToActiveProfile"]:visible span > label').click();
    await waitForRest(page);
    // The line starts on the top of the cube (y = 100) and ends on its side (z = 50), so it has to
    // cross the edge between them. The text further down runs from top to side in the same way.
    await draw(page, [20, 100, 20], [30, 60, 50]);
    await waitForRest(page);
    await page.keyboard.press('Escape');
    await waitForRest(page);
    await chooseSketchMode(page, 'textDrawing');
    await draw(page, [-40, 100, 30], [-10, 70, 50]);
    await waitForRest(page);
    await page.click('.sketch-panel button[name="Planes"]');
    await waitForRest(page);
  });
});

test('a lesson teaches outlines of every kind, another sketch, a stroke taken back, a font, and two pauses', async () => {
  const { page } = editor;
  // The same button leaves the sketch and enters it again, so an even number of presses ends where
  // it began. The four presses below leave the sketch open for the spline that follows.
  const pressSketch = async () => {
    await waitForToolbar(page);
    await page.click('[data-group-id="sketch"] button');
    await waitForRest(page);
  };
  // Choosing the mode comes first because the points mean different things in each: the rectangle
  // below takes two for a side of 50 and a third for its depth of 40, while a line just joins its
  // points.
  const drawOutline = async (mode: string, ...points: WorldPoint[]) => {
    await chooseSketchMode(page, mode);
    await draw(page, ...points);
    await waitForRest(page);
  };
  await proveLesson(page, async () => {
    await openSketch(page);
    await drawOutline('rectangleDrawing', [-150, 0, 0], [-100, 0, 0], [-100, 0, 40]);
    await openSketchSection(page, 'profile');
    await page.click('[data-button-id="createNewProfile"]');
    await waitForRest(page);
    await drawOutline('ellipseDrawing', [-50, 0, 0], [0, 0, 0], [0, 0, 20]);
    await drawOutline('donutDrawing', [50, 0, 0], [100, 0, 0], [100, 0, 20]);
    // The ellipse and the donut are drawn before this switch, the next lines after it, so the
    // lesson has to carry the change of profile as well as the outlines.
    await fillControl(page, page.locator('[data-setting="activeProfile"]'), 'profile_1');
    await waitForRest(page);
    await drawOutline('lineDrawing', [-150, 0, -60], [-100, 0, -60]);
    await page.keyboard.press('Escape');
    // This point is taken back while its line is still unfinished. If it stayed, the next line
    // would start at (-150, -90) instead of (-100, -120).
    await draw(page, [-150, 0, -90]);
    await page.keyboard.press('Control+z');
    await draw(page, [-100, 0, -120], [-50, 0, -120]);
    await page.keyboard.press('Escape');
    await waitForRest(page);
    // It pauses, goes on, and does both again.
    for (let press = 0; press < 4; press++) await pressSketch();
    await drawOutline('splineDrawing', [-100, 0, 100], [-50, 0, 120], [0, 0, 100]);
    await page.keyboard.press('Escape');
    await waitForRest(page);
    // The mode is chosen before the font and the smoothness are filled in, because these settings
    // belong to text. drawOutline then chooses the same mode once more before it places the
    // points.
    await chooseSketchMode(page, 'textDrawing');
    await fillControl(page, page.locator('[data-setting="font"]'), 'helvetiker');
    await fillControl(page, page.locator('[data-setting="smoothness"]'), 2);
    await drawOutline('textDrawing', [0, 0, -150], [100, 0, -150]);
    await page.click('.close-link:visible');
    await waitForRest(page);
  });
});

test('a lesson teaches to leave a sketch for the faces of a solid', async () => {
  const { page } = editor;
  await proveLesson(page, async () => {
    await dropShape(page, 'cube');
    await openSketch(page, 'arcDrawing');
    // The mode changes while the sketch is still open, without its close link, so switching to
    // faces has to end the sketch by itself.
    await chooseMode(page, 'face');
    await waitForRest(page);
    await clickPoint(page, [0, 100, 0]);
    await chooseFromMenu(page, '/edit/delete');
    await answer(page, 'Yes');
    await waitForRest(page);
  });
});

test('an undo that opens the sketch again for a lesson can be redone', async () => {
  const { page } = editor;
  await startRecording(page);
  await openSketch(page);
  await draw(page, [-100, 0, 0], [0, 0, 0]);
  await page.click('.close-link:visible');
  await waitForRest(page);
  const steps = await countUndoSteps(page);
  await undo(page);
  // The reopened sketch is awaited first and the count read once at rest. A count of exactly one
  // less shows that opening the sketch again added no undo step of its own.
  await expect.poll(() => page.evaluate(() => Corvane.Services.drawingToolsService.isActive())).toBe(true);
  await waitForRest(page);
  expect(await countUndoSteps(page)).toBe(steps - 1);
  await finishRecording(page);
});

test('a sketch that an undo closes for a lesson opens again with a quick redo', async () => {
  const { page } = editor;
  await startRecording(page);
  await dropShape(page, 'cube');
  await openSketch(page);
  await waitForRest(page);
  const steps = await countUndoSteps(page);
  await undo(page);
  // The redo follows the undo with no wait for rest between them. Such a wait would let the
  // closing finish first and take away the case that this test is for.
  await page.keyboard.press('Control+y');
  await expect.poll(() => countUndoSteps(page)).toBe(steps);
  await waitForRest(page);
  expect(await page.evaluate(() => Corvane.Services.drawingToolsService.isActive())).toBe(true);
  await finishRecording(page);
});

test('an undo of "On objects" lets the author draw on planes again', async () => {
  const { page } = editor;
  await startRecording(page);
  await openSketch(page);
  const steps = await countUndoSteps(page);
  await page.click('.sketch-panel button[name="Objects"]');
  // Without this wait the undo could come before the switch to objects has become a step, and
  // would take back the opening of the sketch instead.
  await expect.poll(() => countUndoSteps(page)).toBe(steps + 1);
  await undo(page);
  await page.locator('.sketch-panel button[name="Planes"].active').waitFor();
  await waitForRest(page);
  await draw(page, [100, 0, 0], [100, 0, 50]);
  await expect.poll(() => readSketches(page)).toHaveLength(1);
  await finishRecording(page);
});

test('an undo leaves a lesson the steps between a line that was given up and the next one', async () => {
  const { page } = editor;
  await startRecording(page);
  await openSketch(page);
  // One point makes no line yet, so closing the sketch here gives the line up. The cube and the
  // second sketch are the steps in between that must outlast the later undo.
  await draw(page, [100, 0, 0]);
  await page.click('.close-link:visible');
  await dropShape(page, 'cube');
  await openSketch(page);
  const steps = await listRecordedSteps(page);
  await draw(page, [-100, 0, 0], [-100, 0, 50]);
  await undo(page);
  // The whole list is compared and not its length, so a lost step that another one replaces would
  // fail too.
  await expect.poll(() => listRecordedSteps(page)).toEqual(steps);
  await finishRecording(page);
});

// Each row pairs the name shown in the title with the function that opens the tool, so the same
// check runs for both ways of hiding objects.
test.each([
  ['3D Sketch', openSketch],
  ['Freehand', openFreehand],
])('a lesson begins with all objects in view, also where %s has hidden them before', async (_, open) => {
  const { page } = editor;
  await open(page);
  await flipSetting(page, 'hideOthers');
  await startRecording(page);
  await dropShape(page, 'cube');
  await open(page);
  // Playwright sends this function to the page as source text, so it can use page globals such as
  // Corvane but no variable of the test. The expected [true] asks for exactly one object, and for
  // that one to be visible.
  const readVisible = () => Corvane.Services.threejsService.getAllRealObjects().map(({ visible }) => visible);
  expect(await page.evaluate(readVisible)).toEqual([true]);
  await finishRecording(page);
});
