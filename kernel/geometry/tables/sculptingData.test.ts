/*
 * Tests sculpting, masking, symmetry and texture layout on small meshes whose right answers can be
 * worked out by hand. The octree is the exception: it is compared with a plain search through all
 * face boxes. Meshes that are to be sculpted first get their sculpt state and then their sculpting
 * data, and each test builds its own, so that strokes in one don't reach another.
 */
import { SphereGeometry, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { makeBox, makeGeometry, makeSoupMesh } from '../../../tests/kernel/meshes';
import { checkSolid } from '../../base/solidCheck';
import type { Geometry } from '../contracts';
import { polygonsAndGroupsOf } from '../layout';

async function makeClay(): Promise<Geometry> {
  const { geometry } = await makeSoupMesh(new SphereGeometry(10, 40, 24));
  geometry.activateSculptState();
  geometry.initSculptingData();
  return geometry;
}

/**
 * Six numbers per face, the smallest x, y and z and then the largest.
 */
const faceBox = (geometry: Geometry, face: number) => geometry._faceData._faceBoxes.subarray(face * 6, face * 6 + 6);

function facesNear(geometry: Geometry, center: Vector3, radius: number): number[] {
  return Array.from({ length: geometry.getFaceAmount() }, (_, face) => face).filter((face) => {
    const [minX, minY, minZ, maxX, maxY, maxZ] = faceBox(geometry, face);
    // Clamping the centre into the box gives the point of the box nearest to it, or the centre
    // itself when it lies inside.
    const nearest = center.clone().clamp(new Vector3(minX, minY, minZ), new Vector3(maxX, maxY, maxZ));
    return nearest.distanceTo(center) <= radius;
  });
}

test('the octree misses no face near a brush or on a ray, before and after a stroke', async () => {
  const geometry = await makeClay();
  const octree = geometry._octree;
  const check = () => {
    for (let step = 0; step < 30; step++) {
      // The points wind down the sphere: the polar angle goes from 0.05 to 2.95, just short of
      // both poles, while each step turns 2.4 radians around the axis.
      const center = new Vector3().setFromSphericalCoords(10, step * 0.1 + 0.05, step * 2.4);
      const found = new Set(octree.intersectSphere(center, 4, octree._leavesUpdate));
      // Checked in one direction only: the octree may return faces that are too far away, but must
      // not leave out a near one.
      expect(facesNear(geometry, center, 2).filter((face) => !found.has(face))).toEqual([]);
      const hit = new Set(octree.intersectRay(center.clone().multiplyScalar(3), center));
      // Both points given to the ray lie on the line through `center`, so a face whose box touches
      // `center` has to be among the hits.
      expect(facesNear(geometry, center, 1e-4).filter((face) => !hit.has(face))).toEqual([]);
    }
  };
  check();
  const pulled = geometry._dynamicData.expandsVertices([0], 6);
  for (const vertex of pulled) geometry.getVertices()[vertex * 3 + 1] += 3;
  geometry._sculptingExtension.updateGeometry(geometry.facesFromVertices(pulled), pulled);
  octree.checkLeavesUpdate();
  check();
  const [far] = pulled;
  // Moves one vertex far outside the former bounds. `checkLeavesUpdate` is not called this time,
  // so the octree has to be complete straight after `updateGeometry`.
  geometry.getVertices()[far * 3 + 1] += 100;
  geometry._sculptingExtension.updateGeometry(geometry.facesFromVertices([far]), [far]);
  check();
});

test('a mesh becomes dynamic triangles and goes back, with its shape and colours', async () => {
  const { geometry } = await makeBox(10);
  geometry.activateSculptState();
  geometry.initSculptingData();
  geometry.getVertexColors()?.fill(0.25);
  geometry.convertToDynamic();
  // Six quads become 12 triangles, the table of polygons and groups is emptied, and one group is
  // left to draw.
  expect([geometry.getFaceAmount(), polygonsAndGroupsOf(geometry).length, geometry.groups.length]).toEqual([12, 0, 1]);
  expect([new Set(geometry.getEdgeStates()), new Set(geometry.getVertexColors())]).toEqual([
    new Set([1]),
    new Set([0.25]),
  ]);
  // A box is closed, so none of its vertices lies on a border.
  expect(new Set(geometry._vertexData._vertOnEdge)).toEqual(new Set([0]));

  const room = geometry._dynamicData._facesStateFlags;
  geometry._dynamicData.reAllocateArrays(0);
  // `toBe` compares identity: asking for no more room must keep the same array.
  expect(geometry._dynamicData._facesStateFlags).toBe(room);
  geometry._dynamicData.reAllocateArrays(100);
  // The 12 faces and 100 more make 112, and the lengths equal room for twice as many: 224 faces
  // with 4 corners, and with 9 coordinates.
  expect([geometry.getFaces().length, geometry.getPositions().length]).toEqual([112 * 8, 112 * 18]);
  expect(geometry.getFaceAmount()).toBe(12);
  const copy = geometry.topologyClone();
  // The clone drops the spare room: 12 triangles of 9 coordinates are 108, and of 3 corners 36.
  expect([copy.getFaceAmount(), copy.getPositions().length, copy.groups[0].count]).toEqual([12, 108, 36]);
  expect(Array.from(polygonsAndGroupsOf(copy).slice(-2))).toEqual([11, 0]);

  geometry.convertToStatic();
  geometry.deactivateSculptState();
  expect(checkSolid(geometry.getVertices(), geometry.getFaces())).toMatchObject({
    faces: 12,
    closed: true,
    volume: 1000,
  });
});

test('the mask leaves free what was selected, and gives it back as a selection', async () => {
  const { geometry } = await makeBox(10);
  geometry.setFaceSelectionFlags(Uint8Array.of(1, 0, 0, 0, 0, 0));
  geometry.activateSculptState();
  geometry.initSculptingData();
  const [red] = geometry.getVertexColors() ?? [];
  geometry.convertSelectionIntoMasking();
  const masks = geometry._vertexData._materials?.filter((_, at) => at % 3 === 2);
  // The four corners of the selected face get 1 and the other four vertices 0.
  expect(Array.from(masks ?? [])).toEqual([1, 0, 1, 0, 1, 0, 1, 0]);
  expect(geometry.getVertexColors()?.[3]).toBe(red);
  geometry.updateRenderingBuffers();
  // Only the drawn colours are darkened, to 0.6 of the red; the stored colour of vertex 1, which
  // has mask 0, was unchanged above.
  expect(Math.min(...geometry.getColors().filter((_, at) => at % 3 === 0))).toBeCloseTo(red * 0.6);
  expect(geometry.convertMaskingIntoSelection()).toEqual([0]);
});

test('vertices on the border of an open surface are marked, and rings list neighbours once', async () => {
  const vertices = Array.from({ length: 9 }, (_, at) => [at % 3, Math.floor(at / 3), 0]).flat();
  // Four quads on a grid of three by three vertices, which meet at vertex 4, the only one inside.
  const quads = [0, 1, 4, 3, 1, 2, 5, 4, 3, 4, 7, 6, 4, 5, 8, 7];
  const sheet = await makeGeometry(vertices, quads);
  sheet.initSculptingData();
  expect(Array.from(sheet._vertexData._vertOnEdge)).toEqual([1, 1, 1, 1, 0, 1, 1, 1, 1]);
  // One ring around vertex 4 adds those joined to it by an edge; the diagonal vertices 0, 2, 6 and
  // 8 stay out.
  expect(Array.from(sheet._dynamicData.expandsVertices([4], 1)).sort()).toEqual([1, 3, 4, 5, 7]);
  expect(Array.from(sheet._dynamicData.expandsFaces([0], 0))).toEqual([0]);
});

// Y points along the second axis in "XZY" but along the third in "XYZ". Two axes give the diagonal
// between them, and no axis gives X.
test.each([
  [
    [
      { labelText: 'X', value: true },
      { labelText: 'Y', value: true },
    ],
    'XZY',
    [1, 1, 0],
  ],
  [
    [
      { labelText: 'X', value: false },
      { labelText: 'Y', value: true },
    ],
    'XYZ',
    [0, 0, 1],
  ],
  [[], 'XZY', [1, 0, 0]],
])('the symmetry plane follows the axes %o as the workspace "%s" names them', async (axes, orientation, normal) => {
  const { geometry } = await makeBox();
  geometry._transformData.setSymmetryAxes(axes, orientation);
  expect(geometry._transformData._symmetryPlaneNormal.distanceTo(new Vector3(...normal).normalize())).toBeCloseTo(0);
});

test('textures are laid over faces from three sides, and turned', async () => {
  const { geometry } = await makeBox(10);
  const corners = (face: number) => Array.from(geometry.getFaceUVs()?.subarray(face * 8, face * 8 + 8) ?? []);
  geometry.computeUVs();
  expect(corners(5)).toEqual([0, 0, 1, 0, 1, 1, 0, 1]);
  // A drawn quad is two triangles, so 12 numbers, and face 5 starts at 60. They repeat corners 0,
  // 1, 2 and 0, 2, 3 of the list above.
  expect(Array.from(geometry.getUv().slice(60, 72))).toEqual([0, 0, 1, 0, 1, 1, 0, 0, 1, 1, 0, 1]);
  geometry.computeUVs([5], 'Face UV', [0, 10, 0, 10, 0, 10, 1, 1, 90]);
  // After a quarter turn each corner has the place that the next one had: (0, 0) went to (1, 0).
  expect(corners(5).map((value) => Math.round(value))).toEqual([1, 0, 1, 1, 0, 1, 0, 0]);
  geometry.updateFacesAabbAndNormal();
  geometry.computeUVs(null, 'Box UV');
  expect(geometry.getFaceUVs()?.every((value) => Math.abs(value) <= 1)).toBe(true);
  // This triangle has no depth along z, so dividing by its extent there would give values that are
  // not finite.
  const flat = await makeGeometry([0, 0, 5, 1, 0, 5, 0, 1, 5], [0, 1, 2, -1]);
  flat.computeUVs(null, 'Plane UV');
  expect(flat.getFaceUVs()?.every(Number.isFinite)).toBe(true);
});
