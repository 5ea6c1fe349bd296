import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { dragHandle, startMode } from '../gizmoHands';
import { type OpenEditor, openEditor } from '../openEditor';

let editor: OpenEditor;
let steps: number;

beforeAll(async () => {
  editor = await openEditor();
});

afterAll(() => editor?.close());

const readCube = () =>
  editor.page.evaluate(() => {
    const { threejsService, undoRedoLogService } = Corvane.Services;
    const [cube] = threejsService.getAllRealObjects();
    const { min, max } = threejsService.getObjectsContainerBox(cube);
    const vertices = cube.geometry.isMesh() ? [...cube.geometry.getVertices()] : [];
    return {
      position: cube.position.toArray(),
      scale: cube.scale.toArray(),
      box: [...min.toArray(), ...max.toArray()],
      vertices,
      steps: undoRedoLogService.getUndoCounter(),
    };
  });

const undo = () => editor.page.evaluate(() => Corvane.Services.undoRedoService.undo());
const redo = () => editor.page.evaluate(() => Corvane.Services.undoRedoService.redo());

async function begin(mode: string, step: number): Promise<void> {
  await startMode(editor.page, mode);
  await editor.page.evaluate((step) => {
    const set = Corvane.Services.mainService.getTransformations()._activeTransformation;
    if (set) set._stepSize = step;
  }, step);
}

beforeEach(async () => {
  ({ steps } = await readCube());
});

test('an arrow moves the cube in steps along its axis, the disc over the floor, each as one entry', async () => {
  const start = await readCube();
  await begin('move', 10);
  await dragHandle(editor.page, 'X', [52, 0, 0]);
  const moved = await readCube();
  expect(moved).toEqual({ ...start, position: [50, 50, 0], box: [0, 0, -50, 100, 100, 50], steps: steps + 1 });
  await dragHandle(editor.page, 'XZfree', [118, 0, -302]);
  expect(await readCube()).toMatchObject({ position: [170, 50, -300], vertices: start.vertices, steps: steps + 2 });
  await undo();
  expect(await readCube()).toEqual(moved);
  await undo();
  expect(await readCube()).toEqual(start);
});

test('a press without a move leaves no entry', async () => {
  await begin('move', 10);
  await dragHandle(editor.page, 'Y', [0, 0, 0]);
  expect(await readCube()).toMatchObject({ steps, position: [0, 50, 0] });
});

test('a side is pulled out while the opposite one stays, and comes back exactly', async () => {
  const start = await readCube();
  await begin('scale', 10);
  await dragHandle(editor.page, 'X+', [52, 0, 0]);
  const wide = await readCube();
  expect(wide).toMatchObject({ box: [-50, 0, -50, 100, 100, 50], scale: [1, 1, 1], steps: steps + 1 });
  await undo();
  expect(await readCube()).toEqual(start);
  await redo();
  expect(await readCube()).toEqual(wide);
  await undo();
});
