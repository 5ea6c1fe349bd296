import { Color, type Intersection, PerspectiveCamera, Vector3 } from 'three';
import { beforeEach, describe, expect, test } from 'vitest';
import { makeQuadCube } from '../../tests/kernel/quadCube';
import type { Mesh as MeshContract } from '../geometry/contracts';
import { Mesh } from '../geometry/mesh';
import { PointerRay } from '../geometry/pointerRay';
import { Profile } from '../geometry/profile';
import { showNode } from '../scene/partTree';
import { SelectedObject } from '../scene/selectedObject';
import { SurroundingBox } from '../scene/surroundingBox';
import { Viewport } from '../scene/viewport';
import { createWireGeometry } from '../scene/wireGeometry';
import { FaceHighlight } from './markers/faceHighlight';
import { MarkerPoints } from './markers/markerPoints';
import { Transformations } from './transformations';

let controller: Transformations;
let cube: MeshContract;
const selection = new SelectedObject();
const box = new SurroundingBox();

beforeEach(async () => {
  controller = new Transformations(selection, box, new Viewport());
  cube = new Mesh(await makeQuadCube({ size: 100 }), []);
  cube.position.set(0, 50, 0);
  cube.updateMatrixWorld();
  selection.objects = [cube];
  box.update(selection.objects);
});

test('the origin follows the offset, each axis by its own rule', () => {
  controller._manualOrgin.set(7, 8, 9);
  controller.updatePivotPosition();
  const origins = [controller._origin.toArray()];
  for (const offset of [new Vector3(1, 1, 1), new Vector3(0, 0, -2)]) {
    controller.offsetPivotPosition(offset);
    origins.push(controller._origin.toArray());
  }
  expect(origins).toEqual([
    [0, 0, 0],
    [50, 100, 50],
    [0, 50, 9],
  ]);
});

test('only the known modes have a set of handles, and only one shows the inner box', () => {
  const states = ['move', 'cubeSelection', 'align', 'none'].map((mode) => {
    controller.setMode(mode, selection.objects);
    return [controller._activeTransformation?._name, controller._gizmoHolder.children.length, box.innerBox.visible];
  });
  expect(states).toEqual([
    ['move', 1, false],
    ['cubeSelection', 1, true],
    [undefined, 0, false],
    [undefined, 0, false],
  ]);
});

test.each([
  ['quad', [0, 1, 3, 2], [0, 1, 3, 2]],
  ['triangle', [0, 1, 2, -1], [0, 1, 2, 2]],
])('the highlight of a %s covers it', (_, corners, covered) => {
  const highlight = new FaceHighlight();
  const { geometry } = cube;
  geometry.getFaces().set(corners);
  highlight.show(geometry, 0, cube.matrixWorld);
  const placeOf = (vertex: number) => new Vector3().fromArray(geometry.getVertices(), vertex * 3).add(cube.position);
  expect([...highlight.geometry.getAttribute('position').array]).toEqual(
    covered.flatMap((vertex) => placeOf(vertex).toArray()),
  );
});

test('a region is published with its size and forgotten with its lists in place', () => {
  const region = controller._regionParameters;
  const ids = region._selectedFaceIds;
  ids.push(3);
  controller.updateRegionSelection(cube, new Vector3(0, 0, 0), new Vector3(10, 20, 30), new Vector3(0, 1, 0));
  expect([region._center.toArray(), region._size.toArray()]).toEqual([
    [5, 10, 15],
    [10, 20, 30],
  ]);
  controller.clearRegionSelection();
  controller.clearRegionSelection();
  expect([region._mesh, region._size.length(), region._selectedFaceIds === ids, ids.length]).toEqual([
    undefined,
    0,
    true,
    0,
  ]);
});

test('a finished scaling is written into the vertices, a plain move is not', () => {
  controller._parameters._objects = [cube];
  controller.setMode('move');
  controller._parameters._objects = [cube];
  cube.position.x = 20;
  controller.deactivateGizmo();
  expect(cube.position.toArray()).toEqual([20, 50, 0]);
  controller.setMode('scale');
  controller._parameters._objects = [cube];
  cube.scale.set(2, 1, 1);
  controller.deactivateGizmo();
  expect([cube.scale.x, cube.geometry.boundingBox?.max.x, cube.position.toArray()]).toEqual([1, 100, [20, 50, 0]]);
});

test('a sketch that was turned in several steps has no height to scale', () => {
  const ends = [new Vector3(), new Vector3(10, 2e-6, 30)];
  selection.objects = [new Profile(createWireGeometry(ends, [[0, 1]]))];
  box.update(selection.objects);
  expect(controller.determineAvailableAxis('scale')).toEqual({ x: true, y: false, z: true });
});

describe('hovering by hand', () => {
  const hover = (hit: object) => {
    controller._interactionParameters = { _intersectionTool: () => [hit as Intersection], _meshes: [] };
    controller.highlightEvent(undefined);
    const { type, vertexId, edgeId, point } = controller._intersectionData ?? {};
    return { type, vertexId, edgeId, point: point?.toArray(), snapped: controller._wasSnapped };
  };

  test.each([
    ['near a corner', [49, 98, 50], { type: 'vertex', point: [50, 100, 50], snapped: true }],
    ['near the middle of an edge', [1, 99, 50], { type: 'edgeMiddle', point: [0, 100, 50], snapped: true }],
    ['near the middle of the face', [3, 52, 50], { type: 'faceMiddle', point: [0, 50, 50], snapped: true }],
    ['elsewhere', [20, 70, 50], { type: 'face', point: [20, 70, 50], snapped: true }],
  ])('draws the marker on a solid: %s', (_, point, expected) => {
    // Of the cube's faces, the last looks towards +z.
    expect(hover({ object: cube, point: new Vector3(...point), faceIndex: 5 })).toMatchObject(expected);
  });

  test.each([
    ['near its end', [9.8, 0, 0], { type: 'vertex', vertexId: 1, snapped: true }],
    ['elsewhere', [7, 0, 0], { type: 'edge', snapped: false }],
  ])('draws the marker on a line: %s', (_, point, expected) => {
    const line = new Profile(createWireGeometry([new Vector3(), new Vector3(10, 0, 0)], [[0, 1]]));
    expect(hover({ object: line, point: new Vector3(...point), type: 'edge', edgeId: 0 })).toMatchObject(expected);
  });
});

test('every vertex has its dot, coloured by whether it is selected', () => {
  cube.geometry.getVertexSelectionFlags()[3] = 1;
  controller.showVertexVisualization(cube);
  const read = (name: string) => Array.from(controller._vertexPoints.geometry.getAttribute(name).array);
  expect(read('size')).toHaveLength(8);
  expect(read('position').slice(0, 3)).toEqual([-50, 0, -50]);
  const colors = read('color');
  expect(colors.slice(9, 12)).not.toEqual(colors.slice(0, 3));
  controller.removeVertexVisualization();
  expect([read('size').length, controller._vertexPoints.visible]).toEqual([0, false]);
});

test('of the dots of a small object the pointer finds the nearest on the screen, and none from far away', () => {
  const dots = new MarkerPoints();
  const places = [new Vector3(0, 0, 0), new Vector3(0.5, 0, 0.5)];
  dots.show(2, 6, (place, index) => {
    place.copy(places[index]);
    return new Color();
  });
  const pointer = new PointerRay(new Vector3(), new Vector3(0, 0, -1));
  pointer.setPicture(new PerspectiveCamera(35, 1, 1, 1000), 750, false);
  const find = (x: number) => {
    pointer.ray.origin.set(x, 0, 20);
    return pointer.intersectObject(dots).map(({ index }) => index);
  };
  expect([-0.05, 0.45, -0.5].map(find)).toEqual([[0], [1], []]);
});

test('a dot is met from a few pixels away, however far it is and the others are', () => {
  const dots = new MarkerPoints();
  const depths = [-200, -4000];
  dots.show(2, 6, (place, index) => {
    place.set(index * 1000, 0, depths[index]);
    return new Color();
  });
  const pointer = new PointerRay(new Vector3(), new Vector3(0, 0, -1));
  pointer.setPicture(new PerspectiveCamera(35, 1, 1, 1000), 750, false);
  const find = (index: number, pixels: number) => {
    pointer.ray.origin.set(index * 1000 + pixels * pointer.pixelAt(-depths[index]), 0, 0);
    return pointer.intersectObject(dots).map(({ index }) => index);
  };
  expect([find(0, 3), find(1, 3), find(0, 12), find(1, 12)]).toEqual([[0], [1], [], []]);
});

test('hidden parts have no dots', async () => {
  const mesh = new Mesh(await makeQuadCube({ parts: [0, 1, 1, 1, 1, 1] }), []);
  mesh.geometry._groupObject.populateChildrenFromIndex(1);
  showNode(mesh.geometry._groupObject._children[1], false);
  controller.showVertexVisualization(mesh);
  // The corners of the face that looks to -x.
  expect(Array.from(controller._vertexPoints.geometry.index?.array ?? [])).toEqual([0, 2, 4, 6]);
});
