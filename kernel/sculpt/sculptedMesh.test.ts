/*
 * Checks that finishSculpted carries the visibility of the parts and the name of the group over to
 * the geometry it builds, using a cube whose six faces are divided between two parts.
 */
import { expect, test } from 'vitest';
import { makeQuadCube } from '../../tests/kernel/quadCube';
import { showNode } from '../scene/partTree';
import { finishSculpted } from './sculptedMesh';

test('hidden parts stay hidden, and the group keeps its name, when an object was sculpted', async () => {
  const cube = await makeQuadCube({ parts: [0, 0, 0, 1, 1, 1] });
  cube._groupObject.populateChildrenFromIndex(1);
  cube._groupObject._name = 'robot';
  showNode(cube._groupObject._children[1], false);
  // Three numbers for each of the eight vertices, as for the materials.
  cube.setVertexColors(new Float32Array(24));
  cube._vertexData._materials = new Float32Array(24);
  const finished = await finishSculpted(cube, new Float32Array(20));
  expect(finished._groupObject._children.map(({ _visible }) => _visible)).toEqual([true, false]);
  expect(finished._groupObject._name).toBe('robot');
});
