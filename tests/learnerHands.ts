/*
 * Carries out one tutorial step in the browser page with real pointer moves, presses and keys.
 * Control starts in doStep, which checks the kind of step, lets the page settle, opens a lit view
 * and runs the function that the WAYS table holds for that kind. Those functions find their target
 * by the highlight classes in LIT, by the marked cube or by ids in the step data, and read the
 * page's state through Corvane.Services. No state is kept here between steps.
 */
import type { Locator, Page } from 'playwright-core';
import type { RegionListName } from '../kernel/tutorial/regionLists';
import {
  isPoint,
  isStepOf,
  isStepType,
  type StepData,
  type StepType,
  type TutorialStep,
} from '../kernel/tutorial/steps';
import { dragHandle } from './gizmoHands';
import {
  clickElement,
  dragTo,
  findCube,
  findDrawnPoint,
  findOnIsland,
  findPictureHandle,
  lookAt,
  reachCube,
} from './learnerPlaces';
import { findAxisHandle, waitForToolbar } from './modellingHands';
import { clickPoint, hoverPoint, lookFrom, settle, showPoints, type WorldPoint } from './pickingHands';

/** What the page lights for the learner. */
export const LIT = `:is(.asked-by-tutorial, .parameter-highlighted-by-tutorial, .tutorial-button-highlight,
  .tutorial-dropdown-highlight, .head-menu-icon-tutorial-highlight, .highlighted-elem, .highlight-select, .highlight-deselect):not([hidden])`;

const LIT_HANDLE = 0xffff00;

/** Where several controls are lit for one step, that of the first of these places is taken. */
const PLACES = ['.modal', '.color-picker', '.ui-model-bound', '.toolbar-strip', '#main-menu', 'body'];

export const rowOf = (page: Page, uuid: string): Locator => page.locator(`.scene-object[data-uuid="${uuid}"]`);

/** Takes the pointer off menus and lists, which then close. */
export const restPointer = (page: Page): Promise<void> => page.mouse.move(2, 2);

/** The list of objects follows the scene before the next picture; on a busy computer half a second later. */
export const waitForList = (page: Page): Promise<unknown> =>
  page.waitForFunction(() => {
    const rows = Array.from(document.querySelectorAll<HTMLElement>('.scene-object'), ({ dataset }) => dataset['uuid']);
    const objects = Corvane.Services.threejsService.getAllRealObjectUUIDs();
    return rows.length === objects.length && objects.every((uuid) => rows.includes(uuid));
  });

/**
 * The answer is an empty string when no tutorial is active or the lookup gives null or undefined;
 * clickRegions and referenceObjectChange branch on that.
 */
const uuidOf = (page: Page, key: string | null | undefined) =>
  page.evaluate((key) => Corvane.Services.tutorialModeService.getActiveTutorial()?.getObjectUUID(key) ?? '', key);

/**
 * Both conditions must hold on the same element. A row that exists but isn't lit doesn't match, so
 * a click on it waits and then fails instead of doing what the page did not ask for.
 */
const litRow = async (page: Page, key: string | null | undefined) =>
  rowOf(page, await uuidOf(page, key)).and(page.locator(LIT));

/** The control itself, with the lit menus that hold it opened. */
async function reachLit(page: Page): Promise<Locator> {
  // A drop-down stands for the select behind it, which is lit too.
  const leaves = page.locator(`${LIT}:not(details, .select-field, :has(${LIT}))`);
  // Waits for the control to be attached rather than visible, since it may sit in a menu that is
  // still closed. The counts below do not wait, so they need this first.
  await leaves.first().waitFor({ state: 'attached' });
  for (const place of PLACES) {
    const control = page.locator(place).locator(leaves).first();
    if ((await control.count()) === 0) continue;
    // Lit menus come in document order, so an outer one is hovered before the one inside it. As
    // soon as the control shows, the rest are left alone.
    for (const menu of await page.locator(place).locator(`${LIT}:not(details):has(${LIT})`).all()) {
      if (!(await control.isVisible())) await menu.hover();
    }
    return control;
  }
  throw new Error('Nothing is lit.');
}

async function clickLit(page: Page): Promise<void> {
  const lit = await reachLit(page);
  // A control inside a closed details element can't be clicked until its summary is. Playwright
  // refuses a click on several matches, so at most one closed details may enclose the control.
  const fold = lit.locator('xpath=ancestor::details[not(@open)]/summary');
  if ((await fold.count()) > 0) await fold.click();
  await waitForToolbar(page);
  await lit.click();
  await restPointer(page);
}

/** Gives a row or control of a panel the value, whatever kind of control it is. */
export async function fillControl(page: Page, row: Locator, value: unknown): Promise<void> {
  await row.waitFor();
  const within = (selector: string) =>
    row
      .locator(selector)
      .or(row.and(page.locator(selector)))
      .first();
  const has = async (selector: string) => (await within(selector).count()) > 0;
  const choice = `button:is([name="${value}"], [value="${value}"])`;
  const box = 'input:is([type="text"], [type="number"], :not([type])):visible, textarea';
  // Comes before the native select, because a select hidden behind the drop-down would be counted
  // too. An option matches by its data-value, such as an object's uuid, or by its exact text.
  if (await has('.select-toggle')) {
    await within('.select-toggle').click();
    const options = page.locator('.select-row:visible');
    const named = options.filter({ has: page.getByText(String(value), { exact: true }) });
    await options
      .and(page.locator(`[data-value="${value}"]`))
      .or(named)
      .first()
      .click();
  } else if (await has('select')) await within('select').selectOption(String(value));
  else if (await has(choice)) await within(choice).click();
  else if ((await has('input[type="checkbox"]')) && (typeof value === 'boolean' || !(await has(box)))) {
    // The click toggles, whatever the present state. In a row with both a checkbox and a text box,
    // true goes here and 5 goes to the box.
    await within('.corvane-checkbox, .cmn-toggle + label').click();
  } else {
    await within(box).fill(String(value));
    await page.keyboard.press('Tab');
  }
}

/**
 * Asks anew before each parameter whether it is still open, so one that is already validated, or
 * that the tutorial doesn't list, is skipped. This matters for checkboxes, which a needless click
 * would flip back.
 */
async function fillLitSettings(page: Page, { parameters }: { parameters: object }): Promise<void> {
  for (const [name, value] of Object.entries(parameters)) {
    const isAwaited = (name: string) =>
      Corvane.Services.tutorialModeService.getAvailableParameters()?.[name]?.validated === false;
    if (await page.evaluate(isAwaited, name))
      await fillControl(
        page,
        page.locator(`:is([data-setting="${name}"], [data-axis="${name}"])${LIT}:visible`),
        value,
      );
  }
}

/** The settings are named after their plane, as in "plane_0_offset"; of all planes, only the asked rows are lit. */
async function fillLitPlane(page: Page, { parameters }: { parameters: object }): Promise<void> {
  for (const [name, value] of Object.entries(parameters)) {
    // For "plane_0_offset" the split gives "plane", "0" and "offset", and the last is the row's
    // name. The plane's number is not used, as the highlight tells the rows apart.
    const row = page.locator(`.drawing-plane [data-setting="${name.split('_')[2]}"]${LIT}`);
    await fillControl(page, row, value);
  }
}

/** By its handle, to the place of another row. */
export async function dragSegmentRow(page: Page, row: Locator, to: number): Promise<void> {
  const handle = row.locator('.segment-head i');
  // Rows take no presses before the panel has faded in.
  await handle.hover();
  const [from, target] = [await handle.boundingBox(), await page.locator('.segment-row').nth(to).boundingBox()];
  if (!from || !target) throw new Error('The rows are not there.');
  const x = from.x + 5;
  await page.mouse.move(x, from.y + 5);
  await page.mouse.down();
  // Goes to the middle of the target row, then up to 5 pixels below its top: for a row at y 100
  // with height 40, to 120 and then 105.
  await page.mouse.move(x, target.y + target.height / 2, { steps: 8 });
  await page.mouse.move(x, target.y + 5, { steps: 4 });
  await page.mouse.up();
}

type Regions = StepData<'regionSelection'> & { objectKey?: string | null };

/** What an earlier click has brought along is left out. */
const clickRegions = (isWanted: boolean) => async (page: Page, data: Regions) => {
  const uuid = await uuidOf(page, data.objectKey);
  for (const list of ['materials', 'polygons', 'faces', 'edges', 'vertices'] as const) {
    for (const id of (data[list] ?? []).map(Number)) {
      const picked = await page.evaluate(() => Corvane.Services.regionSelectionService.getAllSelectionIds());
      // With a uuid the element is clicked outright. Without one, an id that is already picked
      // gives true !== true when selecting and is skipped, but true !== false when deselecting and
      // is clicked.
      if (uuid || picked[list].includes(id) !== isWanted) await clickElement(page, uuid, list, id);
    }
  }
};

/**
 * Each face that goes leaves the others with new ids, so what is lit counts. The one that was clicked shows that the
 * pointer is on it until it goes, and is not among the lit ones either.
 */
async function removeLitFaces(page: Page, { objectKey, faces = [] }: StepData<'toolRegionSelection'>): Promise<void> {
  const uuid = await uuidOf(page, objectKey);
  let amount = 0;
  // Three asked faces mean waiting for three lit ones, then two, then one. As `amount` starts at
  // 0, the first round accepts any face count but 0, and later rounds wait until the count has
  // changed.
  for (let left = faces.length; left > 0; left--) {
    const lit = await page.waitForFunction(
      ([uuid, left, amountBefore]) => {
        const geometry = Corvane.Services.threejsService.getObjectByUUID(uuid)?.geometry;
        if (!geometry?.isMesh() || geometry.getFaceAmount() === amountBefore) return false;
        const [states, triangles] = [geometry.getSelectionStates(), geometry.getFaceTriangles()];
        // A face has two places in the triangle table, and the first is used: for face 5 that is
        // triangles[10], and if it holds 14, the state read is states[42].
        const ids = [...Array(geometry.getFaceAmount()).keys()].filter((id) => states[triangles[id * 2] * 3] === 3);
        return ids.length === left && { face: ids[0], amount: geometry.getFaceAmount() };
      },
      [uuid, left, amount] as const,
    );
    const found = await lit.jsonValue();
    if (!found) return;
    // Must be kept for the next round, which could otherwise accept the old geometry and click a
    // face whose id is about to change.
    amount = found.amount;
    await clickElement(page, uuid, 'faces', found.face);
  }
}

const LIST_OF_DETAIL: Record<string, RegionListName> = {
  vertex: 'vertices',
  edge: 'edges',
  face: 'faces',
  polygon: 'polygons',
  spline: 'splines',
  arc: 'arcs',
};

/** Steers the held handle by what the panel shows, as a hand does, until the handle snaps to the asked values. */
async function steerHandle(page: Page, { toolId, parameters, direction = '' }: StepData<'transformation'>) {
  const targets = Object.entries(parameters);
  const missAt = async (x: number, y: number) => {
    await page.mouse.move(x, y);
    // The panel's numbers are read one frame after the move, so that the page has had a turn to
    // handle it. An axis without a dimension counts as 0.
    const shown: Record<string, number> = await page.evaluate(async (toolId) => {
      await new Promise((resolve) => requestAnimationFrame(resolve));
      const {
        x = 0,
        y = 0,
        z = 0,
      } = Corvane.Services.mainService.getTransformations()._modeMap.get(toolId)?._dimensions ?? {};
      return { x, y, z };
    }, toolId);
    return targets.map(([axis, value]) => Number(value) - shown[axis]);
  };
  const dot = (one: number[], other: number[]) => one.reduce((sum, value, at) => sum + value * other[at], 0);
  let [x, y] = await dragHandle(page, direction, [0, 0, 0], { release: false });
  for (let round = 0; round < 12; round++) {
    // Tries 40 pixels to the right and 40 down, then returns to the present place and measures
    // there. That order matters, because the loop may end right after and the handle is then
    // released where the pointer is.
    const probes = [await missAt(x + 40, y), await missAt(x, y + 40)];
    const miss = await missAt(x, y);
    if (miss.every((part) => Math.abs(part) < 0.015)) break;
    // The change of each value per pixel: a miss of 10 that falls to 6 after 40 pixels gives 0.1.
    const [across, down] = probes.map((probe) => miss.map((part, at) => (part - probe[at]) / 40));
    // Keeps the divisor below above zero when both pointer directions change the values alike or
    // one does nothing, as can happen with a single asked axis.
    const damping = 1e-4 * (dot(across, across) + dot(down, down)) + 1e-12;
    const [a, b, d] = [dot(across, across) + damping, dot(across, down), dot(down, down) + damping];
    // A damped least-squares step towards a miss of zero. With one axis, 0.1 per pixel across,
    // nothing down and a miss of 10, a is about 0.010001, b is 0, and x grows by about 100 pixels
    // while y stays.
    x += (d * dot(across, miss) - b * dot(down, miss)) / (a * d - b * b);
    y += (a * dot(down, miss) - b * dot(across, miss)) / (a * d - b * b);
  }
  await page.mouse.up();
}

async function transform(page: Page, data: StepData<'transformation'>): Promise<void> {
  if (data.direction) {
    const origin = await page.evaluate(() => Corvane.Services.mainService.getTransformations()._origin.toArray());
    await lookAt(page, origin, [0.6, 0.5, 0.7]);
    return steerHandle(page, data);
  }
  for (const [axis, value] of Object.entries(data.parameters)) {
    await fillControl(page, page.locator(`.axis-input[data-axis="${axis}"]${LIT}:visible`), value);
  }
}

async function pressButton(page: Page, { buttonId }: { buttonId: string }): Promise<void> {
  await clickLit(page);
  if (buttonId === 'delete' || buttonId === 'deleteAll')
    await page.locator('.modal').getByText('Yes', { exact: true }).click();
}

async function selectRows(page: Page): Promise<void> {
  await waitForList(page);
  // In this order: an open tool closes when nothing is selected.
  for (const mark of ['.highlight-select', '.highlight-deselect']) {
    // The ids are gathered before the first click, since a click can take the mark off a row and a
    // locator would then find fewer rows than at the start.
    const uuids = await page.locator(mark).evaluateAll((rows) => rows.map((row) => row.dataset['uuid'] ?? ''));
    for (const uuid of uuids) await rowOf(page, uuid).locator('.scene-object-check').click();
  }
}

export async function renameRow(row: Locator, name: string): Promise<void> {
  await row.locator('.scene-object-name').click();
  await row.locator('input[type="text"]').fill(name);
  await row.page().keyboard.press('Enter');
}

async function holdingKey(page: Page, key: string | false, act: () => Promise<void>): Promise<void> {
  if (key) await page.keyboard.down(key);
  await act();
  if (key) await page.keyboard.up(key);
}

async function dragCopy(page: Page, { direction }: StepData<'dragCopy'>): Promise<void> {
  const middle = await page.evaluate(() => Corvane.Services.mainService.getSurroundingBox().center.toArray());
  await lookAt(page, middle);
  await holdingKey(page, 'Alt', async () => {
    if (direction) await dragHandle(page, direction, [0, 0, 0], { release: false });
    else {
      await hoverPoint(page, middle);
      await page.mouse.down();
    }
    await hoverPoint(page, await findCube(page));
    await page.mouse.up();
  });
}

/** Takes the handle that is asked for to the marked place, or to another. */
export async function dragOfLayout(page: Page, data: StepData<'dragDetail'>, to?: WorldPoint): Promise<void> {
  const { gizmoName, mouseDownPos } = data.additionalData ?? {};
  // Called for its effect, not its result: it waits until the camera looks down on the layout and
  // makes that view the active one, so that the points shown below refer to it.
  await findOnIsland(page, 0, { edge: 0 });
  // Hides the imported function of the same name. It is sent to the page as source text, so it can
  // use its argument and the page's globals but nothing from this module.
  const findPictureHandle = (name: string): WorldPoint =>
    Corvane.Services.mainService
      .getUnwrappingPreviewHelpers()
      .children.flatMap(({ children }) => children)
      .flatMap((child) => (child instanceof THREEkv.ReferenceImage ? child : []))
      .map(({ gizmos }) => gizmos[name as 'move'])[0]
      .getWorldPosition(Corvane.Services.mainService.getGridOrigin())
      .toArray();
  const grip = isPoint(mouseDownPos)
    ? ([mouseDownPos.x, 0, mouseDownPos.z] as const)
    : await page.evaluate(findPictureHandle, String(gizmoName));
  const [from] = await showPoints(page, [grip]);
  await page.mouse.move(...from);
  await page.mouse.down();
  const target = to ?? (await findCube(page));
  const [[x, y]] = await showPoints(page, [target]);
  await page.mouse.move(x + 15, y + 15, { steps: 3 });
  await page.mouse.move(x, y, { steps: 2 });
  await page.mouse.up();
}

/** By a handle, to the marked place; some tools mark it only while the handle is held. */
async function dragGrip(page: Page, grip: WorldPoint): Promise<void> {
  await hoverPoint(page, grip);
  await page.mouse.down();
  const [[x, y]] = await showPoints(page, [await findCube(page)]);
  await page.mouse.move(x + 15, y + 15, { steps: 3 });
  await page.mouse.move(x, y, { steps: 2 });
  await page.mouse.up();
}

async function dragPicture(page: Page, { additionalData }: StepData<'dragDetail'>): Promise<void> {
  const { imageIndex, gizmoName } = Object(additionalData);
  await lookFrom(page, [300, 900, 500], [0, 0, 0]);
  await dragGrip(page, await findPictureHandle(page, imageIndex, gizmoName));
}

async function dragAxis(page: Page): Promise<void> {
  await lookAt(page, await findAxisHandle(page, LIT_HANDLE));
  // It has the same size on the screen from everywhere, and now lies elsewhere.
  await dragGrip(page, await findAxisHandle(page, LIT_HANDLE));
}

/** From where the element is taken to the middle of the line that shows its way. */
async function dragElement(page: Page, { additionalData }: StepData<'dragDetail'>): Promise<void> {
  const { mouseDown, previewData } = Object(additionalData);
  // Turns the object's own coordinates into those of the scene. The places arrive in the page as
  // plain data without vector methods, so a clone of the position serves as a vector to copy them
  // into.
  const [press, a, b] = await page.evaluate(
    (places) => {
      const [object] = Corvane.Services.threejsService.getSelectedObjects();
      return places.map((place): WorldPoint => object.localToWorld(object.position.clone().copy(place)).toArray());
    },
    [mouseDown.point, previewData.a, previewData.b],
  );
  const middle: WorldPoint = [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2, (a[2] + b[2]) / 2];
  await lookAt(page, middle);
  await hoverPoint(page, press);
  await dragTo(page, middle);
}

async function typeIntoDrawing(page: Page, labelId: string, value: unknown): Promise<void> {
  // "drawingLabelX" becomes "drawinglabelPointInputX", while other ids stay as they are. The
  // selector below takes the input with that id, an input inside it, or one whose id has "input"
  // added.
  const id = labelId.replace(/^drawingLabel([XYZ])$/, 'drawinglabelPointInput$1');
  const box = page.locator(`[id="${id}" i]:is(input), #${id} input, [id="${id}input" i]`);
  await box.click();
  // It selects its text in a later turn.
  await page.evaluate(() => new Promise((resolve) => setTimeout(resolve)));
  await box.pressSequentially(String(value));
  await page.keyboard.press('Enter');
}

/** A tool with a kind of step that is missing here adds how a learner does it. */
const WAYS: { [Type in StepType]?: (page: Page, data: StepData<Type>) => Promise<unknown> } = {
  toolActivation: clickLit,
  toolFinalization: clickLit,
  toolPause: clickLit,
  toolResume: clickLit,
  panelClose: clickLit,
  // The other kinds of face open in the middle of the label.
  pickingModeChanged: async (page) => (await reachLit(page)).click({ position: { x: 8, y: 8 } }),
  addStepOrSegment: clickLit,
  pressButton,
  pressToolButton: clickLit,
  pressPlaneButton: clickLit,
  pressHotKey: (page, { hotKeyId }) => page.keyboard.press(hotKeyId === 'esc' ? 'Escape' : hotKeyId),
  toolParameterChange: fillLitSettings,
  objectParameterChanged: fillLitSettings,
  planeParameterChange: fillLitPlane,
  async planeRename(page, { newName }) {
    const name = await reachLit(page);
    await name.fill(newName);
    await name.press('Tab');
  },
  dragSegment: async (page, { additionalData }) =>
    dragSegmentRow(page, page.locator(`.segment-row${LIT}`), additionalData.segmentIndex),
  segmentParameterChange: fillLitSettings,
  // When the key gives no uuid, the align tool gets the entry "grid" and other tools get "origin".
  referenceObjectChange: async (page, { objectKey, toolId }) =>
    fillControl(
      page,
      await reachLit(page),
      (await uuidOf(page, objectKey)) || (toolId === 'align' ? 'grid' : 'origin'),
    ),
  drawingProfileSelect: async (page, { selectedObject }) =>
    fillControl(page, await reachLit(page), await uuidOf(page, selectedObject)),
  transformation: transform,
  dragCopy,
  objectSelection: selectRows,
  regionSelection: clickRegions(true),
  regionDeselection: clickRegions(false),
  toolRegionSelection: (page, data) =>
    data.faces?.length ? removeLitFaces(page, data) : clickRegions(true)(page, data),
  pressObjectButton: async (page, { objectKey }) =>
    (await litRow(page, objectKey)).locator('.scene-object-check').click(),
  doubleClickOnObject: async (page, { objectKey }) => (await litRow(page, objectKey)).locator('img').dblclick(),
  objectRename: async (page, { objectKey, newName }) => renameRow(await litRow(page, objectKey), newName),
  async booleanChanges(page, { selectedObjects, keepSubtractedObject }) {
    if (keepSubtractedObject) await fillLitSettings(page, { parameters: { keepSubtractedObject } });
    await page.click('.boolean-objects .select-toggle');
    for (const key of selectedObjects) await page.click(`.select-row[data-value="${await uuidOf(page, key)}"]`);
    await page.click('.boolean-panel .section-title');
  },
  async dragToScene(page, { type, objectData }) {
    const cube = await reachCube(page);
    // An object that has just gone still takes its place in the list.
    await waitForList(page);
    // For "scene" the picture in the object's lit row is dragged, otherwise the lit control
    // itself. It is hovered last, because dragTo presses wherever the pointer is.
    const source = type === 'scene' ? (await litRow(page, objectData)).locator('img') : await reachLit(page);
    await source.hover();
    await dragTo(page, cube);
  },
  async mouseClick(page, { isShiftDown, isAltOrCtrlDown }) {
    const cube = await reachCube(page);
    // Shift wins if both flags are set, and with neither the key is false and the click is a plain
    // one.
    await holdingKey(page, (isShiftDown && 'Shift') || (isAltOrCtrlDown && 'Alt'), () => clickPoint(page, cube));
  },
  async mouseClickOnDetail(page, { objectKey, detailType, additionalData }) {
    const id = Number(additionalData?.[`${detailType}Id`]);
    await clickElement(page, await uuidOf(page, objectKey), LIST_OF_DETAIL[detailType], id);
  },
  dragDetail(page, data) {
    if (data.toolId === 'referenceImage') return dragPicture(page, data);
    if (data.toolId === 'revolve') return dragAxis(page);
    return data.toolId === 'material' ? dragOfLayout(page, data) : dragElement(page, data);
  },
  async seamsEdit(page, { objectKey, isLoop, loopEdgeId, selection = [] }) {
    const uuid = await uuidOf(page, objectKey);
    for (const edge of isLoop ? [loopEdgeId] : selection) await clickElement(page, uuid, 'edges', Number(edge));
  },
  async unwrappingSelection(page, { selection }) {
    // The place in the outer list is the number of the island, so an island without asked faces
    // still needs its entry, which may be null or undefined.
    for (const [island, faces] of selection.entries())
      for (const face of faces ?? []) await clickPoint(page, await findOnIsland(page, island, { face: Number(face) }));
  },
  unwrappingMouseClickOnProfileDetail: async (page, { profileId, edgeId }) =>
    clickPoint(page, await findOnIsland(page, profileId, { edge: Number(edgeId) })),
  async updateDrawingSelect(page, { vertices }) {
    for (const id of vertices) await clickPoint(page, await findDrawnPoint(page, id));
  },
  async updateDrawingDrag(page) {
    // The first selected point serves as the grip. From (10, 0, 5) with a delta of (2, 0, 0) it is
    // dragged to (12, 0, 5); a missing delta counts as zero.
    const [id] = await page.evaluate(() => Corvane.Services.freehandEngine.drawing?.update._selectedPoints ?? []);
    const delta = await page.evaluate(() => Corvane.Services.tutorialModeService.getUpdateDrawingDelta()?.toArray());
    const from = await findDrawnPoint(page, id);
    await hoverPoint(page, from);
    await dragTo(page, [from[0] + (delta?.[0] ?? 0), from[1] + (delta?.[1] ?? 0), from[2] + (delta?.[2] ?? 0)]);
  },
  async typeInMeasureValue(page, { measurementLabelId, value }) {
    if (measurementLabelId.startsWith('drawing')) return typeIntoDrawing(page, measurementLabelId, value);
    // There is no space before "input", so it belongs to the id: "measurementLabel7" leads to the
    // element with the id "measurementsLabel7input".
    const field = page.locator(`#${measurementLabelId.replace('measurementLabel', 'measurementsLabel')}input:enabled`);
    await field.fill('');
    await field.pressSequentially(String(value));
    await page.keyboard.press('Enter');
  },
};

/** A panel with several views lights the one that the step is done in. */
async function openLitView(page: Page): Promise<void> {
  // The count doesn't wait, so doStep has to let the page settle first, or a view that lights up
  // late would be missed.
  const view = page.locator(`.segment-views ${LIT}`);
  if ((await view.count()) > 0) await view.click();
}

async function doStepOf<Type extends StepType>(page: Page, type: Type, step: TutorialStep): Promise<void> {
  const way: ((page: Page, data: StepData<Type>) => Promise<unknown>) | undefined = WAYS[type];
  if (!way || !isStepOf(step, type)) throw new Error(`The learner doesn't know how to do a step "${type}".`);
  await way(page, step.stepData);
}

/** With real pointer and keys, on the control that is lit or at the place that is marked. */
export async function doStep(page: Page, step: TutorialStep): Promise<void> {
  if (!isStepType(step.type)) throw new Error(`"${step.type}" is no kind of step.`);
  await settle(page);
  await openLitView(page);
  await doStepOf(page, step.type, step);
}
