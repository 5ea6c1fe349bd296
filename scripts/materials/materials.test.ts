/*
 * Builds kernel cubes, changes them through the edge marks, the slot writers and the lamp switch,
 * and reads back what would be drawn: edge states, uniforms, texture mappings and children. Each
 * test makes its own cubes, so nothing carries over between them on an object. The environment
 * lists of ImageMaps are module state, though, and the entry 'room' stays in them once its test
 * has run.
 */
import { CubeReflectionMapping, CubeRefractionMapping, CubeTexture, Object3D, SpotLight } from 'three';
import { describe, expect, test } from 'vitest';
import '../../kernel/threekv';
import type { Mesh } from '../../kernel/geometry/mesh';
import { ImageMaps } from '../../kernel/materials/imageMaps';
import { PhongMaterial } from '../../kernel/materials/meshMaterials';
import { showNode } from '../../kernel/scene/partTree';
import { makeCubeObject, populateMaterials } from '../../tests/kernel/quadCube';
import { changeEdgeColors } from './edgeMarks';
import { toggleObjectAsLightSource } from './lightSource';
import { slotWriters } from './slotWriters';

const makeCube = async (): Promise<Mesh> => populateMaterials(await makeCubeObject(new PhongMaterial()));

describe('an edge shows what the user and the tutorial have made of it', () => {
  // Marks the very edge, number 0, that is passed to changeEdgeColors below. The code depends on
  // the flags together: selected and marked gives 3, and the same with toDeselect gives 6.
  const marks = { 0: true };
  test.each([
    ['plain', [false, false], 1],
    ['selected', [true, false], 3],
    ['pointed at', [true, true, marks], 4],
    ['to be selected', [false, false, marks], 5],
    ['selected as asked', [true, false, marks], 3],
    ['to be deselected', [true, false, marks, true], 6],
    ['deselected as asked', [false, false, marks, true], 1],
  ] as const)('%s', async (_, [selected, highlighted, asked, toDeselect], code) => {
    const cube = await makeCube();
    const [, , first, second] = cube.geometry.getEdges();
    changeEdgeColors(cube, [0], selected, highlighted, asked, toDeselect);
    const states = cube.geometry.getEdgeStates();
    // The edge has two places in the states, and at each of them three entries, 3 apart, must
    // agree: a place 4 is checked at 4, 7 and 10.
    for (const place of [first, second]) expect([0, 3, 6].map((at) => states[place + at])).toEqual([code, code, code]);
  });
});

test('two objects with the same surroundings mirror and refract them on their own', async () => {
  const [entry] = ImageMaps.environmentData;
  const shared = new CubeTexture();
  ImageMaps.environmentData.push({ ...entry, id: 'room', map: shared });
  ImageMaps.environmentMap.room = ImageMaps.environmentData.length - 1;
  const [one, other] = await Promise.all([makeCube(), makeCube()]);
  for (const cube of [one, other]) slotWriters.applyEnvironmentMap(cube, 0, 'room');
  // Both cubes already have the picture here, so a mapping set on a common texture would show up
  // on the other cube too.
  slotWriters.applyRefractivityFlag(one, 0, true);
  const mappingOf = (cube: Mesh) => (cube.material[0] as PhongMaterial).envMap?.mapping;
  expect([mappingOf(one), mappingOf(other)]).toEqual([CubeRefractionMapping, CubeReflectionMapping]);
  // Building the materials anew must find the refraction in the stored numbers, not in the old
  // material.
  expect(mappingOf(populateMaterials(one))).toBe(CubeRefractionMapping);
  expect(shared.mapping).toBe(CubeReflectionMapping);
});

test('a hidden part stays hidden whatever becomes of the materials, and comes back with the new look', async () => {
  const parts = [0, 0, 0, 1, 1, 1];
  const cube = populateMaterials(await makeCubeObject(new PhongMaterial(), { parts }));
  const root = cube.geometry._groupObject;
  root.populateChildrenFromIndex(1);
  const show = (isShown: boolean) => {
    showNode(root._children[1], isShown);
    cube.drawParts();
  };
  const readLooks = () =>
    cube.geometry.groups.map(({ materialIndex = 0 }) => {
      const { visible, uniforms } = cube.material[materialIndex];
      // Gives false for a group that is not drawn and its colour number otherwise, so one list
      // tells both visibility and look.
      return visible && uniforms.diffuse.value.getHex();
    });
  const RED = 0xff0000;
  show(false);
  slotWriters.applyColor(cube, 0, RED);
  expect(readLooks()).toEqual([RED, false]);
  // Takes one face from each part, 0 and 3, so that the new slot has a shown and a hidden face.
  cube.convertSelectionIntoMaterial([0, 3]);
  populateMaterials(cube);
  await cube.mergeMaterials(true);
  expect(readLooks()).toEqual([RED, false]);
  show(true);
  expect(readLooks()).toEqual([RED, RED]);
});

test('a lamp comes and goes without touching the other things on the object', async () => {
  const cube = await makeCube();
  const dimension = new Object3D();
  cube.add(dimension);
  toggleObjectAsLightSource(cube, true);
  // Switching on a second time must not add another lamp.
  toggleObjectAsLightSource(cube, true);
  expect(cube.children.filter((child) => child instanceof SpotLight)).toHaveLength(1);
  toggleObjectAsLightSource(cube, false);
  expect(cube.children).toEqual([dimension]);
  expect(cube.isObjectLightSource()).toBe(false);
});
