/*
 * Drives the tutorial recorder and the tutorial player in a browser page and compares the scenes
 * they leave behind. A lesson travels as JSON text: it is saved through a download, read back as a
 * string and handed to the player through a file chooser. Clicks go through the two panels and
 * their dialogs, while progress and results are read from the services on the global Corvane
 * object. Functions given to evaluate or waitForFunction run in the browser, so they can use their
 * arguments and page globals but nothing else from this module.
 */
import { randomUUID } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { errors, type Locator, type Page } from 'playwright-core';
import { expect, inject } from 'vitest';
import type { ActiveTutorialStep } from '../scripts/tutorials/tutorialModeService';
import type { LessonReport } from './browser/lessonReports';
import { readDownload } from './exchangeHands';
import { doStep, LIT, restPointer } from './learnerHands';
import { dragTo } from './learnerPlaces';
import { waitForToolbar } from './modellingHands';
import { isViewLaidOut, lookFrom, settle, type WorldPoint, waitForScene } from './pickingHands';

/**
 * Checks a page condition every 20 milliseconds instead of on each animation frame, which is
 * Playwright's default.
 */
const OFTEN = { polling: 20 };
const PANELS = { record: '#tutorialToolPanel', play: '#tutorialPlayToolPanel' };

export const recordControl = (page: Page, name: string): Locator => page.locator(`${PANELS.record} [name="${name}"]`);
export const playControl = (page: Page, name: string): Locator => page.locator(`${PANELS.play} [name="${name}"]`);

export const answer = (page: Page, label: 'Yes' | 'No'): Promise<void> =>
  page.locator('.modal').getByText(label, { exact: true }).click();

/** Until no dialog, progress or moving panel is in the way, and every signal has been heard. */
export async function waitForRest(page: Page): Promise<void> {
  await settle(page);
  // The undefined fills the argument slot: options come third, and in second place they would be
  // handed to the predicate while the default polling stayed in force.
  await page.waitForFunction(() => !Corvane.Services.blockingService.getBlockState(), undefined, OFTEN);
  await page.waitForFunction(isViewLaidOut, undefined, OFTEN);
  await waitForScene(page);
  await settle(page);
}

/** The path is that of the main menu: "/edit/group". */
export async function chooseFromMenu(page: Page, path: string): Promise<void> {
  await waitForRest(page);
  // "/edit/group" splits into "", "edit" and "group", so index 1 gives the top entry "/edit",
  // which is hovered before the full path is clicked.
  await page.hover(`#main-menu [data-menu-path="/${path.split('/')[1]}"]`);
  await page.click(`#main-menu [data-menu-path="${path}"]`);
  await restPointer(page);
  await waitForRest(page);
}

export async function openPanel(page: Page, panel: keyof typeof PANELS): Promise<void> {
  // A panel that is already visible is left alone, so callers need not know its state.
  if (!(await page.isVisible(PANELS[panel]))) await chooseFromMenu(page, `/tutorials/${panel}Tutorial`);
}

/** Empties the scene. */
export async function startRecording(page: Page): Promise<void> {
  await openPanel(page, 'record');
  await recordControl(page, 'record').click();
  await answer(page, 'Yes');
  // Both locators must match the same button, so this waits until the button itself shows that
  // recording is on.
  await recordControl(page, 'record').and(page.locator('.active')).waitFor();
  await lookFrom(page, [400, 450, 600]);
  await waitForRest(page);
}

export async function finishRecording(page: Page): Promise<void> {
  await waitForRest(page);
  await recordControl(page, 'finishRecording').click();
  await answer(page, 'Yes');
  await recordControl(page, 'record').and(page.locator(':not(.active)')).waitFor();
}

/** Tells the whole run what the lesson teaches. */
async function reportLesson(page: Page): Promise<void> {
  const report: LessonReport = await page.evaluate(() => {
    const { toolsAPI, tutorialRecordService } = Corvane.Services;
    const types = Object.values(toolsAPI.KnownToolsTypes).map((id) => toolsAPI.resolveToolsType(id));
    // Without an active tutorial the lists of steps are simply empty.
    const steps = tutorialRecordService.getActiveTutorial()?.getAllSteps() ?? [];
    // A tool activation is listed twice: tool "a" of type "b" yields "a" and "b/a", the latter in
    // the same form as the recordable tools.
    return {
      recordableTools: types.flatMap((type) =>
        type
          .getTools()
          .flatMap(({ id, typeId, _allowTutorialRecording }) => (_allowTutorialRecording ? `${typeId}/${id}` : [])),
      ),
      tools: steps.flatMap(({ type, stepData: { toolId, typeId } }) =>
        type === 'toolActivation' ? [`${toolId}`, `${typeId}/${toolId}`] : [],
      ),
      stepTypes: steps.map(({ type }) => type),
    };
  });
  // A random name keeps tests that run side by side from overwriting each other's reports in the
  // shared directory.
  await writeFile(path.join(inject('lessonReports'), `${randomUUID()}.json`), JSON.stringify(report));
}

/** Answers the text of the file. */
export async function saveLesson(page: Page, texts: { title?: string; description?: string } = {}): Promise<string> {
  await reportLesson(page);
  await recordControl(page, 'save').click();
  // The keys double as the field names of the dialog; a text that is not given leaves its field
  // untouched.
  for (const [name, text] of Object.entries(texts)) await page.fill(`.modal [name="${name}"]`, text);
  // The wait is set up before the click and awaited after it, since a quick download would
  // otherwise be missed.
  const download = page.waitForEvent('download');
  await page.click('.modal [type="submit"]');
  const { name, content } = await readDownload(await download);
  expect(name).toBe('tutorial.JSON');
  return new TextDecoder().decode(content);
}

/** The types of the steps that are recorded so far; of a tool or a button, with its id. */
export const listRecordedSteps = (page: Page): Promise<string[]> =>
  page.evaluate(() =>
    (Corvane.Services.tutorialRecordService.getActiveTutorial()?.getAllSteps() ?? []).map(({ type, stepData }) =>
      `${type} ${stepData.buttonId ?? stepData.toolId ?? ''}`.trim(),
    ),
  );

export async function giveFile(page: Page, open: () => Promise<unknown>, content: string): Promise<void> {
  // The listener is registered before open runs, because the chooser may appear as soon as the
  // page reacts.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), open()]);
  await chooser.setFiles({ name: 'tutorial.JSON', mimeType: 'application/json', buffer: Buffer.from(content) });
}

export async function loadFile(page: Page, content: string): Promise<void> {
  await openPanel(page, 'play');
  await playControl(page, 'load').click();
  // The answer is passed on unstarted: it is what opens the chooser, so it must not run before
  // giveFile listens.
  await giveFile(page, () => answer(page, 'Yes'), content);
}

/** Answers what the welcome says. */
export async function openLesson(page: Page, lesson: string): Promise<string> {
  await loadFile(page, lesson);
  const welcome = page.locator('.modal', { has: page.locator('.tutorial-welcome') });
  // The text has to be read before Start is clicked, as the dialog then leaves the document.
  const told = await welcome.innerText();
  await welcome.getByText('Start', { exact: true }).click();
  await welcome.waitFor({ state: 'detached' });
  return told;
}

export const readActiveStep = (page: Page): Promise<ActiveTutorialStep | null> =>
  page.evaluate(() => Corvane.Services.tutorialModeService.getActiveStep());

export async function waitForStepAfter(page: Page, { currentStep, title }: ActiveTutorialStep): Promise<void> {
  const hasMovedOn = (index: number) => {
    const { tutorialModeService: player } = Corvane.Services;
    // A last step that was done by itself still shows until the lesson has ended.
    const isEnding = player.isTutorialMode() && !player.getActiveStepType();
    // The end of a lesson counts as moving on too: with index 3, a current step of 4 or none at
    // all passes, while 3 keeps waiting.
    return !isEnding && player.getActiveStep()?.currentStep !== index;
  };
  // A plain timeout would tell nothing about the lesson, so the player's awaited parameters, the
  // notices and the stroke count are put into the error.
  await page.waitForFunction(hasMovedOn, currentStep, OFTEN).catch(async () => {
    const state = await page.evaluate(() => ({
      awaited: Corvane.Services.tutorialModeService.getAvailableParameters(),
      notices: Array.from(document.querySelectorAll<HTMLElement>('.toast'), ({ textContent }) => textContent),
      strokes: Corvane.Services.undoRedoLogService.getToolStrokes()?.undoStrokesCount(),
    }));
    throw new errors.TimeoutError(`Step ${currentStep + 1}, "${title}", did not end: ${JSON.stringify(state)}`);
  });
  await waitForRest(page);
}

/** To the end of the lesson, or until the step of that number is the active one. */
async function play(page: Page, perform: (step: ActiveTutorialStep) => Promise<void>, stopAt: number): Promise<void> {
  await waitForRest(page);
  // The index starts at 0 and stopAt at 1: with stopAt 3 the steps 0 and 1 are performed and step
  // 2 stays active. With infinity the loop runs until no step is active.
  for (
    let step = await readActiveStep(page);
    step && step.currentStep + 1 < stopAt;
    step = await readActiveStep(page)
  ) {
    // A missing text would be printed as "undefined" by the template, so the pattern catches that
    // as well.
    expect(`${step.title} ${step.stepDescription} ${step.actionType}`).not.toMatch(/\||undefined|tutorials\//);
    await perform(step);
    await waitForStepAfter(page, step);
  }
}

export const playByHand = (page: Page, stopAt = Number.POSITIVE_INFINITY): Promise<void> =>
  play(page, ({ data }) => doStep(page, data), stopAt);

/**
 * Playwright does not take a "disabled" class for a disabled button, so the selector makes the
 * click wait until the class is gone.
 */
export const playByNextStep = (page: Page, stopAt = Number.POSITIVE_INFINITY): Promise<void> =>
  play(page, () => playControl(page, 'nextStep').and(page.locator(':not(.disabled)')).click(), stopAt);

/** Ends a lesson before its last step. */
export async function giveUp(page: Page): Promise<void> {
  await playControl(page, 'finishPlaying').click();
  await answer(page, 'Yes');
  await page.waitForFunction(() => !Corvane.Services.tutorialModeService.isTutorialMode(), undefined, OFTEN);
  await waitForRest(page);
}

export const readScene = (page: Page) =>
  page.evaluate(() =>
    Corvane.Services.threejsService.getAllRealObjects().map((object) => {
      const { name, visible, locked, geometry } = object;
      // A mesh gives a flat list of numbers, other geometries a list of points; both become x, y,
      // z in a row.
      const own = geometry.isMesh()
        ? [...geometry.getVertices()]
        : geometry.getVertices().flatMap((at) => at.toArray());
      const point = object.position.clone();
      // Only every third index yields a point: index 3 reads numbers 3 to 5. The one vector can be
      // reused because toArray copies its numbers out before the next round.
      const toWorld = (_: number, at: number) =>
        at % 3 ? [] : object.localToWorld(point.fromArray(own, at)).toArray();
      const slots = 'getMaterialColors' in object && {
        colors: [...object.getMaterialColors()],
        maps: [...object.getMaterialMaps()],
        parameters: [...object.getMaterialParameters()],
      };
      const faces = geometry.isMesh() && {
        corners: [...geometry.getFaces()],
        slots: [...(geometry.getFaceTextures() ?? [])],
      };
      const uvs = geometry.isMesh() ? [...(geometry.getFaceUVs() ?? [])] : [];
      // Vertices and texture coordinates stay apart from the exact part because they are compared
      // with a tolerance.
      return { exact: { name, visible, locked, slots, faces }, vertices: own.flatMap(toWorld), uvs };
    }),
  );

export type Scene = Awaited<ReturnType<typeof readScene>>;

export function expectSameScene(scene: Scene, expected: Scene): void {
  // This also compares the number of objects, so the loop below finds a partner for each index.
  expect(scene.map(({ exact }) => exact)).toEqual(expected.map(({ exact }) => exact));
  for (const [index, object] of scene.entries()) {
    for (const [list, tolerance] of [
      ['vertices', 0.05],
      ['uvs', 1e-4],
    ] as const) {
      const wanted = expected[index][list];
      // The largest deviation stands for the whole list: 1.02 against 1 gives about 0.02, enough
      // for vertices but too much for uvs. Empty lists give 0.
      const worst = object[list].reduce((most, value, at) => Math.max(most, Math.abs(value - wanted[at])), 0);
      // Lengths are checked before the deviation, which would be NaN if the wanted list were
      // shorter.
      expect(object[list]).toHaveLength(wanted.length);
      expect(worst, `The ${list} of ${object.exact.name}`).toBeLessThanOrEqual(tolerance);
    }
  }
}

export async function expectNothingMarked(page: Page): Promise<void> {
  // Marks may take a moment to vanish, so their count is polled; the preview helper is then read
  // once.
  await expect.poll(() => page.locator(LIT).count()).toBe(0);
  expect(await page.evaluate(() => Corvane.Services.mainService.getTutorialPreviewHelper().children.length)).toBe(0);
}

/** Drags a shape of the toolbar to a point of the floor. */
export async function dropShape(page: Page, shape: string, point: WorldPoint = [0, 0, 0]): Promise<void> {
  const countSteps = () => Corvane.Services.undoRedoLogService.getUndoCounter();
  await waitForRest(page);
  await waitForToolbar(page);
  // Taken before the drag, so that a higher undo count proves that the drop has been registered.
  const before = await page.evaluate(countSteps);
  await page.hover('[data-group-id="3D Shapes"]');
  // The slash before the name makes the ending match a whole name: "box" does not match
  // "/roundbox".
  await page.hover(`[data-submenu-fullid$="/${shape}"]`);
  await dragTo(page, point);
  await expect.poll(() => page.evaluate(countSteps)).toBeGreaterThan(before);
  await waitForRest(page);
}

/**
 * Records what the author does in an empty scene. A learner then does it by hand, in a window of another size and from
 * another side, and once more by "Next Step": all three must end with the same scene. Answers the saved lesson.
 */
export async function proveLesson(page: Page, author: () => Promise<void>): Promise<string> {
  await startRecording(page);
  await author();
  await finishRecording(page);
  // The awaits run in order, and the expected scene is read here because the replays below work in
  // the same page.
  const [lesson, scene, window] = [await saveLesson(page), await readScene(page), page.viewportSize()];
  await page.setViewportSize({ width: 1360, height: 820 });
  // Each round loads the lesson anew and is measured against the recorded scene, not against the
  // other replay.
  for (const playThrough of [playByHand, playByNextStep]) {
    await openLesson(page, lesson);
    await lookFrom(page, [-500, 500, 450]);
    await playThrough(page);
    expectSameScene(await readScene(page), scene);
    await expectNothingMarked(page);
  }
  // The size is null when the page has no fixed viewport, and then there is nothing to restore.
  if (window) await page.setViewportSize(window);
  return lesson;
}
