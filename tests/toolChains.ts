/*
 * Uses the editor's tools on the results of other tools and reports what went wrong. `make` builds
 * a source, keeps one object of it under the name 'Input' and answers which tools take it. `try`
 * then uses one tool on it, checks the scene, undoes the steps and checks that everything is back.
 * Both go through `#use`, which polls `readAnswer` in the page and deals with dialogs and panels
 * until the tool ends. `make` must run before `try`; `try` leaves the input alone in the scene
 * again, so that several tools can follow on one source.
 */
import type { Page } from 'playwright-core';
import type { ProfileGeometry } from '../kernel/geometry/contracts';
import { countUndoSteps } from './exchangeHands';
import { dragHandle } from './gizmoHands';
import { boxSolid } from './kernel/solids';
import { applyMap } from './materialHands';
import { addSolids, markSubtracted, panelButton, startAfresh } from './modellingHands';
import type { OpenEditor } from './openEditor';
import {
  addSketches,
  clickPoint,
  lookFrom,
  type Sketch,
  setScene,
  settle,
  showPoints,
  waitForScene,
} from './pickingHands';
import { ringSketch } from './sketchShapes';
import { waitForRest } from './tutorialHands';

type Kind = 'solid' | 'sketch';
type Companion = 'cube' | 'outline' | 'path';

interface ToolUse {
  /** Where one tool stands here twice. */
  command?: string;
  /**
   * Gives `SOURCES` one entry for each kind, and decides in `make` whether a result can be handed
   * to this tool.
   */
  takes: readonly Kind[];
  /** What is selected together with the input. */
  beside?: Companion;
  /** Works on so many flat parts of a solid in place of the whole, the highest and the lowest, or on a sketch's lines. */
  parts?: 1 | 2;
  /**
   * Spares the tool the check in `try` that faces still look outwards.
   */
  turnsInsideOut?: true;
  /** What it makes are surfaces as well. */
  mayOpen?: true;
  /** Moves nothing of some shapes, such as the foot and the tip of a cone. */
  mayKeep?: true;
  /** Every face is moved and cut by itself: with more of them it takes minutes. */
  mostFaces?: number;
  /** Opens after the user's answer; to others it is the end. */
  asksFirst?: true;
  /** Everything but Apply: the rest of the panel stays as it opens. Answers why there is nothing to do. */
  act?(page: Page): Promise<unknown>;
}

const BOTH: readonly Kind[] = ['solid', 'sketch'];
const SOLID: readonly Kind[] = ['solid'];
const SKETCH: readonly Kind[] = ['sketch'];

async function sculptAcross(page: Page): Promise<void> {
  const question = page.locator('.sculpting-detail:visible');
  // The question may have been answered already or not have come up; Escape is pressed only if it
  // shows.
  if ((await question.count()) > 0) await page.keyboard.press('Escape');
  await page.locator('.sculpting-panel').waitFor();
  await waitForRest(page);
  const [[x, y]] = await showPoints(page, [[0, 50, 0]]);
  await page.mouse.move(x - 15, y);
  await page.mouse.down();
  // Three moves after the press, so that the brush is drawn through the middle over 30 pixels and
  // not set down once.
  for (const right of [-5, 5, 15]) await page.mouse.move(x + right, y);
  await page.mouse.up();
}

/** Puts a vertex into the face that is nearest to the eye. */
async function addVertex(page: Page): Promise<void> {
  await page.click('[data-setting="edgeVertexMode"] button[name="vertex"]:visible');
  const middle = await page.evaluate(() => {
    const [{ geometry, matrixWorld, position }] = Corvane.Services.threejsService.getSelectedObjects();
    if (!geometry.isMesh()) throw new Error('No solid.');
    const [vertices, faces] = [geometry.getVertices(), geometry.getFaces()];
    const eye = Corvane.Services.cameraService.getCamera().position;
    const corner = position.clone();
    const middles = Array.from({ length: geometry.getFaceAmount() }, (_, face) => {
      // A triangle has a negative fourth entry, which is no vertex.
      const corners = [...faces.subarray(face * 4, face * 4 + 4)].filter((vertex) => vertex >= 0);
      // Cloning the position yields a vector of the page's own class. `sum` is new for each face,
      // while `corner` is overwritten for each vertex.
      const sum = position.clone().set(0, 0, 0);
      for (const vertex of corners) sum.add(corner.fromArray(vertices, vertex * 3));
      return sum.divideScalar(corners.length).applyMatrix4(matrixWorld);
    });
    // Leaves the page as plain numbers, since a vector would lose its methods on the way.
    return middles.reduce((nearest, one) => (one.distanceTo(eye) < nearest.distanceTo(eye) ? one : nearest)).toArray();
  });
  await clickPoint(page, middle);
}

async function makeRound(page: Page): Promise<void> {
  const outlines = page.locator('.reshape-panel .reshape-paths .corvane-checkbox:visible');
  // Without outlines to choose from the panel stays as it is, and `#use` goes on to Apply.
  if ((await outlines.count()) === 0) return;
  await outlines.first().click();
  await page.locator('.reshape-panel .reshape-shapes button:visible').first().click();
}

async function layAgainstGrid(page: Page): Promise<void> {
  for (const side of ['bottom', 'center', 'left']) await panelButton(page, side).click();
}

async function copyTwice(page: Page): Promise<void> {
  for (const [name, value] of Object.entries({ x: 150, amountOfCopies: 2 }))
    await page.locator(`.copy-offset-panel input[name="${name}"]`).last().fill(String(value));
  await panelButton(page, 'copy').click();
  // `#use` empties the toasts before it calls this, so the first one found belongs to this
  // copying.
  await page.locator('#toast-container .toast').first().waitFor();
  await page.evaluate(() => Corvane.Services.copyOffsetService.closePanel());
}

/** What is flat has no handles for some ways. */
const drag = (direction: string, way: readonly [number, number, number]) => async (page: Page) => {
  // Looks for a visible handle of that direction. If there is none, the text below is returned as
  // the reason, so that an unchanged scene is not counted as a fault.
  const isShown = await page.evaluate(
    (direction) =>
      Corvane.Services.mainService
        .getTransformations()
        ._activeTransformation?.children.some((handle) => handle.visible && handle.direction === direction),
    direction,
  );
  if (!isShown) return 'There is no handle for it';
  await dragHandle(page, direction, way);
};

/** Every tool that changes objects or makes new ones of them, by its command. */
export const TOOL_USES: Readonly<Record<string, ToolUse>> = {
  transformationMove: { takes: BOTH, act: drag('X', [30, 0, 0]) },
  transformationRotate: { takes: BOTH, act: drag('Y', [-20, 0, 40]) },
  transformationScale: { takes: BOTH, act: drag('X+', [30, 0, 0]) },
  transformationSkew: { takes: SOLID, act: drag('X', [40, 0, 0]) },
  transformationTaper: { takes: SOLID, mayKeep: true, act: drag('X', [30, 0, 0]) },
  transformationTwist: { takes: SOLID, act: drag('Y', [-20, 0, 40]) },
  transformationBend: { takes: SOLID, act: drag('X', [40, 0, 0]) },
  transformationInflate: { takes: SOLID, act: drag('Y+', [0, 30, 0]) },
  transformationFlatten: { takes: SOLID, act: drag('X+', [-10, 0, 0]) },
  transformationReshape: { takes: BOTH, parts: 1, act: makeRound },
  align: { takes: BOTH, act: layAgainstGrid },
  extrusion: { takes: BOTH, mostFaces: 1000 },
  inset: { takes: BOTH, mostFaces: 1000 },
  chamfer: { takes: BOTH },
  fillet: { takes: BOTH },
  addVolume: { takes: BOTH },
  roundCorners: { takes: BOTH },
  simplifyShape: { takes: BOTH },
  resolution: { takes: BOTH },
  addDetails: { takes: SOLID, act: addVertex },
  cut: { takes: SOLID, beside: 'outline' },
  union: { takes: SOLID, beside: 'cube' },
  difference: { takes: SOLID, beside: 'cube', act: (page) => markSubtracted(page, 'Cube') },
  intersection: { takes: SOLID, beside: 'cube' },
  magicFix: { takes: BOTH },
  magicBlocks: { takes: SOLID },
  revolve: { takes: SKETCH },
  followPath: { takes: BOTH, beside: 'path' },
  loft: { takes: BOTH, beside: 'outline' },
  bridge: { takes: SKETCH, beside: 'outline' },
  bridgeOfParts: { command: 'bridge', takes: SOLID, parts: 2 },
  copyOffsetPanel: { takes: BOTH, act: copyTwice },
  sculpt: { takes: SOLID, asksFirst: true, act: sculptAcross },
  mirror: { takes: BOTH },
  fill: { takes: BOTH, mayOpen: true },
  flip: { takes: SOLID, turnsInsideOut: true },
  geomClean: { takes: BOTH },
  combineObjects: { takes: SOLID, beside: 'cube' },
  group: { takes: SOLID, beside: 'cube' },
  groupOfSketches: { command: 'group', takes: SKETCH, beside: 'outline' },
  ungroup: { takes: BOTH },
  cutWithPlane: { takes: BOTH, mayOpen: true },
  split: { takes: SOLID, parts: 1, mayOpen: true },
  snap: { takes: BOTH, act: (page) => clickPoint(page, [100, 0, 100]) },
  material: { takes: SOLID, act: (page) => applyMap(page, 'Texture', 'Wood', 'wood1') },
};

const SHAPES = ['cube', 'cylinder', 'torus', 'sphere', 'cone', 'torusknot', 'icosahedron', 'plane', 'lshape', 'star'];
/**
 * Used by `make` as commands on an empty scene, with no entry in `TOOL_USES`.
 */
const GENERATORS = ['textGenerator', 'shapeGenerator', 'screwGenerator', 'spiralGenerator', 'gearGenerator'];

/** Where results come from: a shape, a generator, a sketch, or a tool with its kind of input. */
export const SOURCES: readonly string[] = [
  ...SHAPES,
  ...GENERATORS,
  'outline',
  'outlines',
  'path',
  ...Object.entries(TOOL_USES).flatMap(([tool, { takes }]) => takes.map((kind) => `${tool} of a ${kind}`)),
];

/**
 * What `describeScene` tells about one object. It is plain data, because it has to pass from the
 * page to the test.
 */
interface ObjectReport {
  name: string;
  kind: Kind;
  /** Numbers that any change of the object moves, in the scene's coordinates. */
  measures: number[];
  /**
   * Has at least one corner, and no coordinate is NaN or infinite.
   */
  isSound: boolean;
  /** Of an open sketch, tools make surfaces. */
  isClosed: boolean;
  /** Six times over; below 0 the faces look inwards. */
  volume: number;
}

/** Runs in the page. */
function describeScene(): ObjectReport[] {
  // Adds 1 for an edge that runs from the lower to the higher vertex and takes 1 off for the other
  // way. Where two faces meet, one has 3 to 7 and the other 7 to 3, which gives 0. An edge at a
  // hole keeps 1 or -1, and two neighbours turned against each other give 2 or -2. Without faces
  // nothing is closed.
  const isBalanced = (faces: ArrayLike<number>): boolean => {
    const uses = new Map<number, number>();
    for (let at = 0; at < faces.length; at += 4) {
      const corners = faces[at + 3] < 0 ? 3 : 4;
      for (let corner = 0; corner < corners; corner++) {
        const [from, to] = [faces[at + corner], faces[at + ((corner + 1) % corners)]];
        // One number for both directions of an edge: 3 and 7 give 3 * 67108864 + 7 = 201326599. It
        // is unique and exact as long as vertex numbers stay below 2 ** 26.
        const edge = Math.min(from, to) * 2 ** 26 + Math.max(from, to);
        uses.set(edge, (uses.get(edge) ?? 0) + (from < to ? 1 : -1));
      }
    }
    return faces.length > 0 && [...uses.values()].every((sum) => sum === 0);
  };
  const hasLooseEnds = (sketch: ProfileGeometry): boolean => {
    // Of a curve only the first and the last vertex count as ends, not those it passes between.
    const curves = [...sketch.getSplines(), ...sketch.getArcs()].map(({ vertexIds }) => vertexIds);
    const loose = new Set<number>();
    for (const ends of [...sketch.getEdges().map(({ a, b }) => [a, b]), ...curves])
      for (const end of [ends[0], ends[ends.length - 1]]) if (!loose.delete(end)) loose.add(end);
    return loose.size > 0;
  };
  // Splits a face into triangles around its first corner, one for a triangle and two for a quad,
  // and adds up the triple product of their corners. That is six times the volume between triangle
  // and origin, so a cube with edges of 1 gives 6, or -6 if its faces look inwards.
  const measureVolume = (vertices: ArrayLike<number>, faces: ArrayLike<number>): number => {
    let volume = 0;
    const at = (face: number, corner: number, axis: number) => vertices[faces[face + corner] * 3 + axis];
    for (let face = 0; face < faces.length; face += 4)
      for (let last = 2; last < (faces[face + 3] < 0 ? 3 : 4); last++)
        for (const [x, y, z] of [
          [0, 1, 2],
          [1, 2, 0],
          [2, 0, 1],
        ])
          volume +=
            at(face, 0, x) * (at(face, last - 1, y) * at(face, last, z) - at(face, last - 1, z) * at(face, last, y));
    return volume;
  };
  return Corvane.Services.threejsService.getAllRealObjects().map((object) => {
    const { geometry, name, position } = object;
    // The matrix may be out of date right after a tool has moved the object.
    object.updateMatrixWorld(true);
    // Both kinds become one flat list of coordinates, three for each corner.
    const own = geometry.isMesh()
      ? geometry.getVertices()
      : geometry.getVertices().flatMap((vertex) => vertex.toArray());
    const faces = geometry.isMesh() ? geometry.getFaces() : [];
    const point = position.clone();
    const sums = [0, 0, 0];
    for (let at = 0; at < own.length; at += 3) {
      point.fromArray(own, at).applyMatrix4(object.matrixWorld);
      // Corners weigh 1 to 7 in turn, so that two of them changing places usually moves the sum,
      // which a plain mean would miss. Corner 6 weighs 7, and corner 7 weighs 1 again.
      for (const [axis, value] of point.toArray().entries()) sums[axis] += (value * (1 + ((at / 3) % 7))) / own.length;
    }
    // Weighted in the same manner, so that faces joined differently over the same corners are
    // noticed.
    const corners = Array.from(faces).reduce((sum, vertex, at) => sum + vertex * (1 + (at % 7)), 0);
    // The volume is measured in the object's own coordinates. A mirroring matrix turns the faces
    // round and has a negative determinant, so its sign is carried over.
    return {
      name,
      kind: geometry.isMesh() ? 'solid' : 'sketch',
      measures: [own.length / 3, faces.length / 4, corners, ...sums],
      isSound: own.length > 0 && Array.from(own).every(Number.isFinite),
      isClosed: geometry.isMesh() ? isBalanced(faces) : !hasLooseEnds(geometry),
      volume: measureVolume(own, faces) * Math.sign(object.matrixWorld.determinant()),
    };
  });
}

/** Runs in the page. */
function pickFlatParts(amount: 1 | 2): void {
  const { regionSelectionService, threejsService } = Corvane.Services;
  const [object] = threejsService.getSelectedObjects();
  const { geometry } = object;
  // A sketch has no faces: all its lines are selected and `amount` plays no part.
  if (!geometry.isMesh()) {
    regionSelectionService.setPickingMode('findEdge');
    regionSelectionService.selectAllRegionsByActivePickingMode();
    return;
  }
  const [vertices, faces] = [geometry.getVertices(), geometry.getFaces()];
  // The sum over the first three corners is enough to put faces in order, so it is not divided.
  const heightOf = (face: number) =>
    [0, 1, 2].reduce((sum, corner) => sum + vertices[faces[face * 4 + corner] * 3 + 1], 0);
  const order = Array.from({ length: geometry.getFaceAmount() }, (_, face) => face).sort(
    (a, b) => heightOf(b) - heightOf(a),
  );
  // `order` runs from the highest face to the lowest: 1 takes the first, 2 takes the last as well.
  const ends = [order[0], order[order.length - 1]].slice(0, amount);
  regionSelectionService.setPickingMode('findPolygon');
  regionSelectionService.selectRegion(object, geometry.polygonsFromFaces(ends), 'polygon');
}

/**
 * Tells the object under test from companions and leftovers: `#keepResult` gives this name, and
 * `#keepInput` deletes whatever has another.
 */
const INPUT = 'Input';

/** Milliseconds; a tool that neither ends nor says why is a fault. */
const ANSWER_TIME = 60_000;

/**
 * What `#use` knows about the run so far; `readAnswer` needs it to tell a tool that has ended from
 * one that has not begun.
 */
interface Use {
  steps: number;
  isAnswered: boolean;
  isActed: boolean;
}

/** Runs in the page: what the editor waits for since a tool was called, or nothing while it is at work. */
function readAnswer({ steps, isAnswered, isActed }: Use): 'dialog' | 'panel' | 'end' | undefined {
  // The order of the checks matters. Running work comes first, then a dialog, which is answered
  // even while the editor is blocked, then a panel, and the end only when none of these holds.
  // Undefined makes the caller poll again.
  const { blockingService, undoRedoLogService, panelsManager, toolsAPI } = Corvane.Services;
  const isShown = (selector: string) => [...document.querySelectorAll(selector)].some((each) => each.checkVisibility());
  if (isShown('.progress-dialog') || undoRedoLogService.isUndoRedoInProgress()) return undefined;
  if (isShown('.modal')) return 'dialog';
  if (blockingService.getBlockState() || panelsManager.isToolSidebarClosing()) return undefined;
  // Toasts of success do not count, as they do not explain why a tool stays open.
  const isTold = document.querySelector('#toast-container .toast:not(.toast-success)') !== null;
  // Once Apply was pressed, an open panel means that work goes on, unless the user was told
  // something; then the tool has refused and waits.
  if (isShown('.tool-panel, .transformation-panel, .panel-actions')) return isActed && !isTold ? undefined : 'panel';
  // Some tools give a hint before their panel shows.
  const tool = toolsAPI.activeTool();
  const isOpening = !isActed && tool?.getUITemplateId() && tool.showUIAtSidebar();
  if (isOpening || toolsAPI.complexTransform.tryGetId()) return undefined;
  // A quiet editor is the end only if something has happened: an answer, an action, a notice or a
  // new undo step. Before that the command may not have taken effect yet.
  return isAnswered || isActed || isTold || undoRedoLogService.getUndoCounter() !== steps ? 'end' : undefined;
}

/**
 * Takes the notices away as it reads them, so that none is told twice or blamed on the next tool.
 */
const readNotices = (page: Page): Promise<string[]> =>
  page.evaluate(() => {
    const container = document.querySelector('#toast-container');
    const texts = [...(container?.querySelectorAll('.toast') ?? [])].map(({ textContent }) => textContent.trim());
    container?.replaceChildren();
    return texts;
  });

export class ToolChains {
  readonly #editor: OpenEditor;
  readonly #page: Page;

  constructor(editor: OpenEditor) {
    this.#editor = editor;
    this.#page = editor.page;
  }

  /** Leaves the result of the source alone in the scene, selected; answers the tools that take it. */
  async make(source: string): Promise<string[]> {
    const page = this.#page;
    await startAfresh(page);
    // 'loft of a sketch' gives the tool 'loft' and the kind 'sketch'; a source such as 'cube'
    // leaves `kind` undefined.
    const [tool, kind] = source.split(' of a ');
    if (SHAPES.includes(source)) await setScene(page, { kind: source });
    else if (source === 'outline') await addSketches(page, ringSketch('Outline', 5, 40, 0));
    else if (source === 'outlines') await addSketches(page, outlinesInOne());
    else if (source === 'path') await this.#addBeside(source);
    else if (GENERATORS.includes(source)) await this.#use(source, {});
    else {
      if (kind === 'solid')
        await setScene(page, { parameters: { widthSegment: 2, heightSegment: 2, depthSegment: 2 } });
      else await addSketches(page, ringSketch('Base', 6, 40, 0));
      // The companion is added after the input and before the tool is called.
      await this.#addBeside(TOOL_USES[tool].beside);
      await this.#use(tool, TOOL_USES[tool]);
    }
    // Set after the tool has run, so that tools tried on the result start from the same view
    // whatever the source was.
    await lookFrom(page, [250, 300, 400]);
    const result = await this.#keepResult();
    // An empty scene has no result and gives no tools. A solid of 1200 faces loses those that stop
    // at 1000; a sketch counts as 0 faces and passes that limit.
    return Object.keys(TOOL_USES).filter((id) => {
      const { takes, mostFaces = Number.POSITIVE_INFINITY } = TOOL_USES[id];
      return result && takes.includes(result.kind) && result.faces <= mostFaces;
    });
  }

  /** Uses the tool on what `make` left and takes it back; answers what was wrong with it. */
  async try(tool: string): Promise<{ faults: string[]; told: string }> {
    const page = this.#page;
    const use = TOOL_USES[tool];
    await this.#addBeside(use.beside);
    // Taken with the companion already in place, as undoing must bring back both.
    const before = await page.evaluate(describeScene);
    const steps = await countUndoSteps(page);
    const faults: string[] = [];

    const notices = await this.#use(tool, use);
    const after = await page.evaluate(describeScene);
    // Tools that finish without an undo step count as having refused.
    const isChanged = (await countUndoSteps(page)) > steps;
    // The user may have been asked before, or told to check the result.
    const isWarned = notices.some((notice) => /open|check the result/i.test(notice));
    // An input that was open already, or a warning to the user, excuses an open result.
    const wasClosed = !isWarned && before.every(({ name, isClosed }) => name !== INPUT || isClosed);
    if (!isChanged && !use.mayKeep && notices.length === 0) faults.push('neither a result nor a reason');
    // A sketch has the volume 0 and so does not stand in the way of this check.
    const wasOutward = !use.turnsInsideOut && before.every(({ volume }) => volume >= 0);
    for (const { name, isSound, isClosed, kind, volume } of after) {
      if (!isSound) faults.push(`${name} has no finite corners`);
      if (kind === 'solid' && !isClosed && wasClosed && !use.mayOpen) faults.push(`${name} is open`);
      // The margin of 1 keeps flat or nearly flat results from failing through rounding.
      if (isClosed && wasOutward && volume < -1) faults.push(`${name} is inside out`);
    }
    // Empties the list, so that the next tool answers for its own errors.
    const errors = this.#editor.consoleErrors.splice(0);
    // An error logged while nothing changed passes as part of a refusal, unless it is a type,
    // range or reference error, which points to broken code.
    const isRefusal = !isChanged && errors.every((error) => !/(Type|Range|Reference)Error/.test(error));
    if (errors.length > 0 && !isRefusal) faults.push(...errors.map((error) => error.slice(0, 600)));

    // One use may have made several steps, so it undoes until the count from before is reached.
    while ((await countUndoSteps(page)) > steps) {
      await page.evaluate(() => Corvane.Services.undoRedoService.undo());
      await waitForRest(page);
    }
    const back = await page.evaluate(describeScene);
    const difference = findDifference(before, back);
    if (difference) faults.push(`${isChanged ? 'undo' : 'a refusal'} leaves ${difference}`);
    // Also removes the companion, which the next tool may not want or will add itself.
    await this.#keepInput();
    return { faults, told: `${isChanged ? 'changed' : 'refused'}: ${notices.join(' | ')}` };
  }

  /**
   * Without a companion nothing is added. The outline hangs at a height of 100, and the path is an
   * open line that rises from the origin to (120, 40, 0).
   */
  async #addBeside(companion: Companion | undefined): Promise<void> {
    const page = this.#page;
    if (companion === 'cube') await addSolids(page, { name: 'Cube', ...boxSolid([10, 20, 5], [75, 130, 70]) });
    if (companion === 'outline') await addSketches(page, ringSketch('Outline', 4, 20, 100));
    if (companion === 'path') {
      const points = [0, 50, 120].map((x) => [x, x / 3, 0] as const);
      await addSketches(page, {
        name: 'Path',
        points,
        edges: [
          [0, 1],
          [1, 2],
        ],
      });
    }
  }

  /** From the press of its button to its end; answers what the user was told. */
  async #use(tool: string, { command = tool, parts, asksFirst, act }: Partial<ToolUse>): Promise<string[]> {
    const page = this.#page;
    // The parts have to be selected before the command is called, since the tool starts from the
    // selection.
    if (parts) await page.evaluate(pickFlatParts, parts);
    await waitForRest(page);
    // Discards what was said before, so that the answer holds the notices of this tool alone.
    await readNotices(page);
    // Counted before the command, as some tools are done at once and show neither panel nor
    // dialog.
    const steps = await countUndoSteps(page);
    await page.evaluate((id) => Corvane.Services.commandsManager.tryUseCommand(id, 'toolbar'), command);
    const told: string[] = [];
    let isActed = false;
    let isAnswered = false;
    // Each round waits for one answer. A dialog is confirmed, the first panel is filled in and
    // applied, a second panel is left, and the end returns what was told.
    for (;;) {
      await waitForScene(page);
      await settle(page);
      const answer = await page.waitForFunction(
        readAnswer,
        { steps, isAnswered, isActed },
        { polling: 30, timeout: ANSWER_TIME },
      );
      const kind = await answer.jsonValue();
      told.push(...(await readNotices(page)));
      if (kind === 'dialog') {
        const dialog = page.locator('.modal:visible').last();
        told.push((await dialog.innerText()).trim());
        // For a tool that asks first the answer is only the beginning, so it must not let a quiet
        // editor pass for the end.
        isAnswered = !asksFirst;
        // Without a main button the last visible one is pressed.
        const main = dialog.locator('.btn-main:visible');
        await ((await main.count()) > 0 ? main : dialog.locator('button:visible')).last().click();
      } else if (kind === 'end') return told;
      else if (isActed) {
        await this.#leave();
        return told;
      } else {
        isActed = true;
        const reason = await act?.(page);
        // Only a text is a reason; the other actions return nothing.
        if (typeof reason === 'string') told.push(reason);
        await waitForRest(page);
        const apply = page.locator('.panel-actions .btn-main:visible');
        // With nothing to apply, the notes in the panel may say why, so they are collected before
        // it is closed.
        if ((await apply.count()) === 0) {
          told.push(
            ...(await readNotices(page)),
            ...(await page.locator('.tool-panel .tool-note:visible').allInnerTexts()),
          );
          await this.#leave();
          return told;
        }
        await apply.first().click();
      }
    }
  }

  async #leave(): Promise<void> {
    await this.#page.evaluate(async () => {
      const { toolsAPI } = Corvane.Services;
      // Both kinds of transformation are cancelled before the plain selection returns, so that an
      // unfinished change is not left behind.
      await toolsAPI.complexTransform.cancelIfChosen();
      await toolsAPI.dynamicTransform.cancelIfChosen();
      await toolsAPI.activateObjectsSelection();
    });
    await waitForRest(this.#page);
  }

  /** Of several results the one with the most corners. */
  async #keepResult(): Promise<{ kind: Kind; faces: number } | undefined> {
    const kept = await this.#page.evaluate((name) => {
      const { threejsService } = Corvane.Services;
      const objects = threejsService.getAllRealObjects();
      // Copied because sorting works in place and would reorder the editor's own selection.
      const made = threejsService.getSelectedObjects().slice();
      const size = (object: (typeof objects)[number]) => object.geometry.getVertexAmount();
      // What the tool left selected is preferred; without a selection the whole scene is searched.
      const [result] = (made.length > 0 ? made : objects).sort((a, b) => size(b) - size(a));
      if (!result) return undefined;
      result.name = name;
      const { geometry } = result;
      return geometry.isMesh()
        ? { kind: 'solid' as const, faces: geometry.getFaceAmount() }
        : { kind: 'sketch' as const, faces: 0 };
    }, INPUT);
    if (kept) await this.#keepInput();
    return kept;
  }

  #keepInput(): Promise<void> {
    return this.#page.evaluate(async (name) => {
      const { threejsService, undoRedoLogService, regionSelectionService } = Corvane.Services;
      // The main button of that question leads away from the tool.
      localStorage.setItem('outOfSceneWarning', 'true');
      // Regions and the picking mode may be left over from `pickFlatParts`; the next tool has to
      // begin with whole objects.
      regionSelectionService.deselectRegions();
      regionSelectionService.setPickingMode('findObject', true);
      threejsService.deselectAllObjects();
      threejsService.deleteObjects(threejsService.getAllRealObjects((object) => object.name !== name));
      threejsService.selectObjects(threejsService.getAllRealObjects());
      // Comes after the deletion, so that undoing in `try` cannot bring deleted objects back.
      await undoRedoLogService.clearUndoLogs();
    }, INPUT);
  }
}

/** A frame, and an island beside it. */
function outlinesInOne(): Sketch {
  const all: Sketch = { name: 'Outlines', points: [], edges: [] };
  for (const [corners, radius, across] of [
    [5, 40, 0],
    [4, 15, 0],
    [6, 20, 80],
  ]) {
    const { points, edges = [] } = ringSketch('', corners, radius, 0);
    // Read before the new points are added, because edges count points from the start of the whole
    // sketch: the rings begin at 0, 5 and 9.
    const first = all.points.length;
    all.points.push(...points.map(([x, y, z]) => [x + across, y, z] as const));
    all.edges?.push(...edges.map(([from, to]): [number, number] => [from + first, to + first]));
  }
  return all;
}

function findDifference(before: ObjectReport[], after: ObjectReport[]): string | undefined {
  // Sorted copies, since undoing may put objects back in another order.
  const byName = (objects: ObjectReport[]) => objects.slice().sort((a, b) => (a.name < b.name ? -1 : 1));
  const [was, is] = [byName(before), byName(after)];
  if (was.length !== is.length) return `${is.map(({ name }) => name)} in place of ${was.map(({ name }) => name)}`;
  // Undoing may recompute coordinates, so measures may differ by less than 0.001.
  const isSame = (one: ObjectReport, other: ObjectReport) =>
    one.name === other.name && one.measures.every((value, at) => Math.abs(value - other.measures[at]) < 1e-3);
  const at = was.findIndex((object, index) => !isSame(object, is[index]));
  return at < 0 ? undefined : `${is[at].name} with ${is[at].measures}, not ${was[at].name} with ${was[at].measures}`;
}
