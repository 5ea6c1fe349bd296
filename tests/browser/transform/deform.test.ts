import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { dragHandle, pickFaces, startMode } from '../../gizmoHands';
import { type OpenEditor, openEditor } from '../../openEditor';

let editor: OpenEditor;

const readObjects = () =>
  editor.page.evaluate(() => {
    const { threejsService, undoRedoLogService } = Corvane.Services;
    const objects = threejsService.getAllRealObjects().map(({ geometry, matrix }) => ({
      vertices: geometry.isMesh()
        ? [...geometry.getVertices()]
        : geometry.getVertices().flatMap(({ x, y, z }) => [x, y, z]),
      drawn: geometry.isMesh() ? [] : [...geometry.getPositions()].map((value) => Math.round(value * 1000)),
      matrix: matrix.toArray(),
    }));
    return { objects, steps: undoRedoLogService.getUndoCounter() };
  });

const undo = () => editor.page.evaluate(() => Corvane.Services.undoRedoService.undo());

const DEFORMING = [
  ['skew', 'X', [40, 0, 0]],
  ['taper', 'X', [30, 0, 0]],
  ['twist', 'Y', [-20, 0, 40]],
  ['bend', 'X', [40, 0, 0]],
  ['inflate', 'Y+', [0, 30, 0]],
  ['flatten', 'X+', [-30, 0, 0]],
] as const;

type Way = readonly [x: number, y: number, z: number];

/** Drags once and expects every object changed, by one step of the history that undo takes back to the last bit. */
async function expectOneStep(direction: string, way: Way): Promise<void> {
  const before = await readObjects();
  await dragHandle(editor.page, direction, way);
  await expect.poll(async () => (await readObjects()).steps).toBe(before.steps + 1);
  const after = await readObjects();
  for (const [index, { vertices, drawn }] of after.objects.entries()) {
    expect(vertices).not.toEqual(before.objects[index].vertices);
    expect(vertices.every(Number.isFinite)).toBe(true);
    if (drawn.length > 0) expect(drawn).not.toEqual(before.objects[index].drawn);
  }
  await undo();
  expect(await readObjects()).toEqual(before);
}

/** Cubes of 10 × 10 × 10 cells, selected. */
const addCubes = (...places: number[]) =>
  editor.page.evaluate(async (places) => {
    const { threejsService, sceneCellBrowserService, undoRedoLogService } = Corvane.Services;
    const cells = { widthSegment: 10, heightSegment: 10, depthSegment: 10 };
    for (const x of places) {
      const mesh = await sceneCellBrowserService.getPrimitives().cube?.mesh(cells);
      if (!mesh) throw new Error('There is no cube.');
      mesh.position.set(x, 50, 0);
      await threejsService.addToScene(mesh, { skipUndo: true });
    }
    threejsService.selectObjects(threejsService.getAllRealObjects());
    await undoRedoLogService.clearUndoLogs();
  }, places);

beforeAll(async () => {
  editor = await openEditor();
});

afterAll(() => editor?.close());

beforeEach(() =>
  editor.page.evaluate(async () => {
    const { threejsService, objectTransformationsService } = Corvane.Services;
    await objectTransformationsService.setCurrentTransformationMode('none');
    threejsService.deleteObjects(threejsService.getAllRealObjectUUIDs());
  }),
);

describe('one drag is one step', () => {
  test('with every deforming set', async () => {
    await addCubes(0);
    for (const [mode, direction, way] of DEFORMING) {
      await startMode(editor.page, mode);
      await expectOneStep(direction, way);
    }
  });

  test('for two objects that are changed each by itself', async () => {
    await addCubes(-150, 150);
    for (const [mode, direction, way] of [
      ['scale', 'X+', [40, 0, 0]],
      ['rotate', 'Y', [-20, 0, 40]],
      ...DEFORMING,
    ] as const) {
      await startMode(editor.page, mode);
      await editor.page.evaluate((mode) => {
        const controller = Corvane.Services.mainService.getTransformations();
        Object.assign(controller._modeMap.get(mode) ?? {}, { _individualTransformation: true });
        controller.groupForIndividualTransformation();
      }, mode);
      await expectOneStep(direction, way);
    }
  });

  test('for a side of a solid along its own axes', async () => {
    await addCubes(0);
    const top = await editor.page.evaluate(() => {
      const [{ geometry }] = Corvane.Services.threejsService.getSelectedObjects();
      const normals = geometry.isMesh() ? geometry.getFaceNormals() : [];
      return Array.from({ length: normals.length / 3 }, (_, face) => face).filter(
        (face) => normals[face * 3 + 1] > 0.9,
      );
    });
    await startMode(editor.page, 'move');
    await pickFaces(editor.page, top);
    await editor.page.evaluate(() => {
      const controller = Corvane.Services.mainService.getTransformations();
      controller._moveTransformation._localTransformation = true;
      controller.updatePivotPosition();
    });
    await expectOneStep('Y', [0, 40, 0]);
  });

  test('for a flat sketch with a curve and an arc', async () => {
    await editor.page.evaluate(async () => {
      const { threejsService, undoRedoLogService } = Corvane.Services;
      const { ProfileVertex, ProfileEdge, ProfileSpline, ProfileArc, ...THREEkv } = globalThis.THREEkv;
      const geometry = new THREEkv.ProfileGeometry();
      const points = [
        [-60, -40],
        [60, -40],
        [90, 0],
        [60, 40],
        [0, 70],
        [-60, 40],
      ];
      const number = <Item extends object>(items: Item[]) => items.map((item, id) => Object.assign(item, { _ID: id }));
      geometry.setVertices(number(points.map(([x, z]) => new ProfileVertex(x, 0, z))));
      geometry.setEdges(number([new ProfileEdge(0, 1), new ProfileEdge(5, 0)]));
      geometry.setArcs(number([Object.assign(new ProfileArc(), { vertexIds: [1, 2, 3] })]));
      geometry.setSplines(number([Object.assign(new ProfileSpline(), { vertexIds: [3, 4, 5] })]));
      geometry.drawGeometry();
      geometry.computeVertexRings();
      const sketch = new THREEkv.Profile(geometry, THREEkv.MaterialUtils.profileMaterial(400, 400));
      sketch.name = 'sketch';
      await threejsService.addToScene(sketch, { skipUndo: true });
      threejsService.selectObjects(threejsService.getAllRealObjects());
      await undoRedoLogService.clearUndoLogs();
    });
    await startMode(editor.page, 'rotate');
    await expectOneStep('Y', [-20, 0, 40]);
    await startMode(editor.page, 'scale');
    await expectOneStep('X+', [40, 0, 0]);
    await startMode(editor.page, 'bend');
    await editor.page.evaluate(() => {
      const controller = Corvane.Services.mainService.getTransformations();
      controller._bendTransformation.setBendingPlane('yz');
      controller.determineAvailableAxis('bend', true);
      controller.updateGizmosVisibility();
    });
    await expectOneStep('Z', [0, 0, 40]);
  });
});
