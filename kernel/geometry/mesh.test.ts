/*
 * Checks the mesh on small quad cubes, and on hand-made geometries where a cube cannot show the
 * case: how faces are sorted into material slots, how parts are hidden, what a ray reports, how
 * rendering modes reach the materials, and what is exported. The helpers widen a one-slot cube to
 * several slots and paint faces; tests then compare the slot number of each face with the material
 * tables and render groups. The cube has six faces of two triangles, thus 36 corners.
 */
import { Color, DataTexture, Raycaster, Vector3 } from 'three';
import { describe, expect, test, vi } from 'vitest';
import { makeGeometry } from '../../tests/kernel/meshes';
import { makeCubeObject, populateMaterials, prepareGeometry } from '../../tests/kernel/quadCube';
import { connectKernel } from '../base/hooks';
import { ImageMaps } from '../materials/imageMaps';
import { MatcapMaterial, PhongMaterial } from '../materials/meshMaterials';
import { withoutViewEdges } from '../materials/slotEdges';
import { PARAMETER } from '../materials/slotNumbers';
import type { KernelHit, Mesh } from './contracts';
import { Geometry } from './geometry';
import { Mesh as KernelMesh } from './mesh';

const cube = (options?: Parameters<typeof makeCubeObject>[1]) => makeCubeObject(new PhongMaterial(), options);

/** Gives the mesh this many slots, each a copy of the first. */
function setSlots(mesh: Mesh, count: number): Mesh {
  // The whole table is repeated, so the mesh must have one slot when it comes in. All three tables
  // have to grow by the same factor before the materials are built from them.
  const repeat = (row: ArrayLike<number>) => Array.from({ length: count }, () => Array.from(row)).flat();
  mesh.setMaterialMaps(Uint8Array.from(repeat(mesh.getMaterialMaps())));
  mesh.setMaterialColors(Float32Array.from(repeat(mesh.getMaterialColors())));
  mesh.setMaterialParameters(Float32Array.from(repeat(mesh.getMaterialParameters())));
  return populateMaterials(mesh as Parameters<typeof populateMaterials>[0]);
}

function paintFaces(mesh: Mesh, faces: number[], color: Color): void {
  for (const face of faces) {
    // A face has two places for triangles, a negative number standing for none: face 4 reads
    // places 8 and 9. A triangle owns nine colour numbers, three per corner.
    for (const triangle of mesh.geometry.getFaceTriangles().subarray(face * 2, face * 2 + 2)) {
      if (triangle < 0) continue;
      for (let corner = 0; corner < 3; corner++) color.toArray(mesh.geometry.getColors(), triangle * 9 + corner * 3);
    }
  }
}

const slotsOfFaces = (mesh: Mesh) => Array.from(mesh.geometry.getFaceTextures() ?? []);

describe('slots', () => {
  test('faces painted alike share one new slot', async () => {
    const mesh = await cube();
    mesh.enableGroupColorRendering();
    paintFaces(mesh, [1, 4], new Color(0xff0000));
    mesh.convertColorAttributeIntoMaterials();
    expect(mesh.getMaterialCount()).toBe(2);
    expect(slotsOfFaces(mesh)).toEqual([0, 1, 0, 0, 1, 0]);
    expect([...mesh.getMaterialColors().slice(9, 12)]).toEqual([1, 0, 0]);
  });

  test('selected faces get slots of their own, unused ones go', async () => {
    const mesh = await cube();
    mesh.convertSelectionIntoMaterial([0, 1, 2, 3, 4, 5]);
    expect([mesh.getMaterialCount(), mesh.geometry.areFaceTexturesUsed()]).toEqual([1, false]);
    mesh.convertSelectionIntoMaterial([2, 3]);
    expect(slotsOfFaces(mesh)).toEqual([0, 0, 1, 1, 0, 0]);
    // Without the second argument, faces from different slots stay apart: 2 and 3 keep slot 1,
    // while face 0 comes from slot 0 and gets slot 2. With it, all three share one slot.
    mesh.convertSelectionIntoMaterial([2, 3, 0]);
    expect([mesh.getMaterialCount(), slotsOfFaces(mesh)]).toEqual([3, [2, 0, 1, 1, 0, 0]]);
    mesh.convertSelectionIntoMaterial([0, 2, 3], true);
    expect([mesh.getMaterialCount(), slotsOfFaces(mesh)]).toEqual([2, [1, 0, 1, 1, 0, 0]]);
  });

  test('equal slots are merged and their faces follow', async () => {
    const mesh = setSlots(await cube({ slots: [0, 1, 2, 0, 1, 2] }), 3);
    // Number 9 is the first colour of slot 1, which now differs; slots 0 and 2 stay equal, so
    // faces 2 and 5 move to slot 0. Four faces then make 24 corners, two make 12.
    mesh.getMaterialColors()[9] = 0.25;
    const [first, second] = mesh.material;
    await mesh.mergeMaterials();
    expect([mesh.getMaterialCount(), slotsOfFaces(mesh)]).toEqual([2, [0, 1, 0, 0, 1, 0]]);
    expect(mesh.material).toEqual([first, second]);
    expect(mesh.geometry.groups.map(({ count }) => count)).toEqual([24, 12]);
    expect(mesh.geometry.getEdgeAmount()).toBe(12);
    mesh.switchToSingleMaterial();
    expect(mesh.geometry.groups).toMatchObject([{ start: 0, count: 36, materialIndex: 0 }]);
  });

  test('colours beyond the 256th material become the nearest, with a warning', async () => {
    const geometry = new Geometry();
    // 300 separate triangles with vertices of their own: face 2 becomes 6, 7, 8 and -1 for the
    // missing fourth corner.
    const corners = Array.from({ length: 300 }, (_, face) => [face, 0, 0, face, 1, 0, face, 0, 1]);
    geometry.setVertices(Float64Array.from(corners.flat()));
    geometry.setFaces(Int32Array.from({ length: 1200 }, (_, at) => (at % 4 === 3 ? -1 : (at >> 2) * 3 + (at % 4))));
    const mesh = populateMaterials(new KernelMesh(await prepareGeometry(geometry), new PhongMaterial()));
    // Each face gets a different red. The first 256 faces take slots 0 to 255, and the other 44
    // fall to slot 255, the nearest red; with face 255 itself that makes the 45 entries expected.
    for (let face = 0; face < 300; face++) paintFaces(mesh, [face], new Color(face / 300, 0, 0));
    const reportWarning = vi.fn();
    connectKernel({ reportWarning });
    mesh.convertColorAttributeIntoMaterials();
    connectKernel({ reportWarning: () => {} });
    expect(reportWarning).toHaveBeenCalledOnce();
    expect([mesh.getMaterialCount(), ...slotsOfFaces(mesh).slice(254)]).toEqual([256, 254, ...Array(45).fill(255)]);
  });
});

test('a part keeps or loses all its triangles, whatever their materials', async () => {
  const parts = [0, 0, 0, 1, 1, 1];
  const mesh = setSlots(await cube({ parts, slots: [0, 1, 0, 0, 1, 1] }), 2);
  mesh.enablePartRendering();
  // The second call must change nothing: six materials are three sets of the two slots.
  mesh.enablePartRendering();
  expect(mesh.material.length).toBe(6);
  mesh.hidePart(1);
  const raycaster = new Raycaster();
  // The offset keeps the rays off the middle of the faces, where the diagonal between two
  // triangles runs. Each origin lies 50 units back, outside the cube.
  const aside = new Vector3(1, 2, 3);
  const hits = (direction: Vector3) => {
    raycaster.set(direction.clone().multiplyScalar(-50).add(aside), direction);
    return raycaster.intersectObject(mesh).map(({ faceIndex }) => faceIndex);
  };
  mesh.updateMatrixWorld();
  // Part 1 holds faces 3, 4 and 5. The first ray meets faces 0 and 1, the second only 2 because 3
  // opposite is hidden, and the third passes through 4 and 5.
  expect([hits(new Vector3(1, 0, 0)), hits(new Vector3(0, 1, 0)), hits(new Vector3(0, 0, 1))]).toEqual([
    [0, 1],
    [2],
    [],
  ]);
  const hidden = mesh.geometry.groups.filter(({ materialIndex = 0 }) => !mesh.material[materialIndex].visible);
  expect(hidden.reduce((sum, { count }) => sum + count, 0)).toBe(18);
  mesh.disablePartRendering();
  expect([mesh.material.length, mesh.geometry.groups.every(({ materialIndex = 0 }) => materialIndex < 2)]).toEqual([
    2,
    true,
  ]);

  // With one material left the parts still have separate render groups, so hiding works as before.
  mesh.switchToSingleMaterial();
  mesh.enablePartRendering();
  mesh.hidePart(1);
  expect([hits(new Vector3(1, 0, 0)), hits(new Vector3(0, 1, 0))]).toEqual([[0, 1], [2]]);
});

test('a ray names the face, also on its second triangle, and its colour', async () => {
  const mesh = await cube();
  mesh.position.set(100, 0, 0);
  mesh.scale.setScalar(2);
  mesh.updateMatrixWorld();
  mesh.getMaterialColors().set([1, 0.5, 0]);
  const raycaster = new Raycaster();
  const hitAt = (x: number, z: number) => {
    raycaster.set(new Vector3(x, 100, z), new Vector3(0, -1, 0));
    return (raycaster.intersectObject(mesh) as unknown as KernelHit[])[0];
  };
  // The cube, 10 wide, is scaled to reach up to y = 10, so a ray from 100 travels 90. The two
  // points lie on opposite sides of either diagonal, hence on both triangles. Colour 0.5 becomes
  // hex 80, without a colour space conversion.
  for (const [x, z] of [
    [95, 6],
    [105, -6],
  ]) {
    expect(hitAt(x, z)).toMatchObject({ faceIndex: 3, distance: 90, color: 'ff8000' });
  }
});

test('of two faces back to back, a ray names the one that looks at it', async () => {
  // The same three vertices in opposite order: face 0 looks up, face 1 down.
  const sheet = await makeGeometry([0, 0, 0, 0, 0, 9, 9, 0, 0], [0, 1, 2, -1, 0, 2, 1, -1]);
  const mesh = new KernelMesh(sheet, new PhongMaterial());
  const hitFrom = (y: number) => new Raycaster(new Vector3(2, y, 2), new Vector3(0, -Math.sign(y), 0));
  expect([9, -9].map((y) => hitFrom(y).intersectObject(mesh)[0].faceIndex)).toEqual([0, 1]);
});

test('materials follow their slot and the view', async () => {
  const mesh = await cube();
  const parameters = mesh.getMaterialParameters();
  parameters.set([4, 0.5]);
  mesh.getMaterialMaps()[0] = 200;
  mesh.selected = true;
  const matcap = mesh.generateMaterialFromData(0);
  expect(matcap).toBeInstanceOf(MatcapMaterial);
  expect([matcap.opacity, matcap.uniforms.opacity.value, matcap.uniforms.lightAmount.value]).toEqual([0.5, 0.5, 0.225]);
  expect(mesh.getMaterialMaps()[0]).toBe(0);

  mesh.setRenderingMode('wireframe');
  expect(mesh.material[0].uniforms).toMatchObject({ wireframe: { value: 1 }, renderTriangles: { value: 0 } });
  mesh.restoreRenderingMode();
  expect(mesh.material[0].uniforms.renderTriangles.value).toBe(1);
  // A forced mode writes its edges into the table, but marked as belonging to the view, so they
  // can be taken out again, and going back to "mesh" restores the first numbers.
  const before = parameters.slice();
  mesh.setRenderingMode('combined', true);
  expect(mesh.generateMaterialFromData(0).uniforms.wireframe.value).toBe(1);
  expect(withoutViewEdges(parameters)).toEqual(before);
  mesh.setRenderingMode('mesh', true);
  expect(mesh.generateMaterialFromData(0).uniforms.wireframe.value).toBe(0);
  expect(parameters).toEqual(before);
});

test.each([
  ['its user has switched on stay in "Solid"', [1, 0], 'mesh', 1],
  ['an earlier view showed go in "Solid"', [1, 1], 'mesh', 0],
  ['"Solid" lacked come with the view', [0, 1], 'combined', 1],
  ['its user has switched off stay away', [0, 0], 'combined', 0],
  ['its user has switched off come where nothing else shows', [0, 0], 'wireframe', 1],
] as const)('of a solid that comes back the edges that %s', async (_, [shown, isOfView], view, expected) => {
  const mesh = await cube();
  // The mode comes first because a forced mode can rewrite the edge numbers, which the test then
  // sets by hand. Building the material must settle them and write the result back to the table.
  mesh.setRenderingMode(view, true);
  const parameters = mesh.getMaterialParameters();
  parameters[PARAMETER.wireframe] = shown;
  parameters[PARAMETER.wireframeOfView] = isOfView;
  expect(mesh.generateMaterialFromData(0).uniforms.wireframe.value).toBe(expected);
  expect(parameters[PARAMETER.wireframe]).toBe(expected);
});

test('a copied material has pictures of its own, which follow their placement', () => {
  const texture = new DataTexture(new Uint8Array(4), 1, 1);
  const material = new PhongMaterial({ map: texture, wireframeThickness: 3, opacity: 0.25 });
  texture.offset.set(0.5, 0);
  // The placement reaches the uniform through onBeforeRender(); element 6 of the column-major
  // matrix is the shift in x.
  material.onBeforeRender();
  expect(material.uniforms.mapTransform.value.elements[6]).toBe(0.5);
  const copied = material.copy();
  expect(copied.map).not.toBe(texture);
  expect(copied.map?.source).toBe(texture.source);
  expect([copied.uniforms.wireframeThickness.value, copied.opacity]).toEqual([3, 0.25]);
  copied.uniforms.diffuse.value.set(0x000000);
  expect(material.uniforms.diffuse.value.getHex()).toBe(0xc8cdd3);
  expect(material.convertToThreeMaterial()).toMatchObject({ map: texture, opacity: 0.25, flatShading: true });
  expect(ImageMaps.textureData[0].map).toBeNull();
});

test('simple meshes for export: one per render group, one when there are none', async () => {
  const mesh = setSlots(await cube({ slots: [0, 0, 0, 1, 1, 1] }), 2);
  expect(mesh.convertIntoSimpleMeshes().map(({ name }) => name)).toEqual(['Cube_part0', 'Cube_part1']);
  mesh.geometry.clearGroups();
  const [whole, ...others] = mesh.convertIntoSimpleMeshes();
  expect([whole.name, whole.geometry.getAttribute('position').count, others.length]).toEqual(['Cube', 36, 0]);
});
