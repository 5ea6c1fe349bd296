import { expect, test } from 'vitest';
import { DrawingPlane } from '../../../kernel/drawing/drawingPlane';
import { FreehandContent } from '../../../kernel/drawing/freehand/freehandContent';
import type { FreehandDrawing } from '../../../kernel/drawing/freehand/freehandDrawing';
import type { DrawingSnapshot } from '../../../kernel/drawing/freehand/snapshot';
import { Mesh } from '../../../kernel/geometry/mesh';
import { rectangle2 } from '../../../kernel/profile/outlines/pathShapes';
import { makeQuadCube } from '../../../tests/kernel/quadCube';
import { Services } from '../../core/services';
import { FlatShapeDrop } from './flatShapeDrop';

const steps: DrawingSnapshot[][] = [];
const engine = {
  landing: Promise.resolve(),
  remember: (before: DrawingSnapshot, after: DrawingSnapshot) => steps.push([before, after]),
};
Services.addFactory('freehandEngine', () => engine as never);
Services.addFactory('tutorialModeService', () => ({ isTutorialMode: () => false }) as never);

const floor = new DrawingPlane('xz', 'p', 'Plane', true, true, 700, 50, 'mm');

/** With one square in it. */
function openDrawing(): FreehandDrawing {
  const target = new FreehandContent();
  target.addShapes([...rectangle2({ x: 100, y: 100 }, { x: 150, y: 150 })], { plane: floor });
  const collectUndoRedoSnapshot = () => ({ ...target.pack(), tutorialData: null });
  const nothing = () => {};
  const clipOutlines = (outlines: unknown) => outlines;
  const rest = { parameters: {}, _planesArray: [floor], add: nothing, block: nothing, unblock: nothing };
  return { target, collectUndoRedoSnapshot, clipOutlines, ...rest } as never;
}

const countPaths = ({ target }: FreehandDrawing) => target.sheets.reduce((sum, { paths }) => sum + paths.length, 0);

test('a shape lands in the drawing that it was dropped on, and its step holds nothing else', async () => {
  const cube = new Mesh(await makeQuadCube({ size: 40 }), []);
  let drawing = openDrawing();
  const drop = new FlatShapeDrop(() => drawing);
  const release = async () => {
    await drop.mouseReleased();
    drop.dndCompleted();
  };
  drop.newDNDStarted();
  drop.convertToFlatShape(cube, floor);
  const released = release();
  // The stroke before the drop is undone.
  drawing.target.clear();
  await engine.landing;
  expect(countPaths(drawing)).toBe(1);
  await released;
  expect(steps.splice(0).map((step) => step.map(({ planes }) => planes[0]))).toEqual([[0, 1]]);

  drop.newDNDStarted();
  drop.convertToFlatShape(cube, floor);
  const late = release();
  drawing = openDrawing();
  await late;
  expect([countPaths(drawing), steps.length]).toEqual([1, 0]);
});
