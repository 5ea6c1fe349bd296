import { Group, type Mesh, Texture } from 'three';
import { expect, test } from 'vitest';
import { PhongMaterial } from '../../materials/meshMaterials';
import { Geometry } from '../geometry';
import { Mesh as Solid } from '../mesh';
import { drawWithoutSpareBuffers } from './drawnBuffers';
import { RenderAttribute } from './renderAttribute';

function makeSolid(corners: number, material: PhongMaterial, geometry = new Geometry()): Mesh {
  geometry.setAttribute('position', new RenderAttribute(new Float32Array(corners * 3), 3));
  return new Solid(geometry, material);
}

test('a large solid is drawn without the buffers that no material of a visible object reads', () => {
  const pictured = new PhongMaterial();
  pictured.map = new Texture();
  const [plain, painted] = [new PhongMaterial(), new PhongMaterial({ vertexColors: true })];
  const small = makeSolid(3, plain);
  const large = [plain, painted, pictured].map((material) => makeSolid(60_000, material));
  const shared = new Solid(large[1].geometry, pictured);
  const hidden = new Solid(large[0].geometry, painted);
  hidden.visible = false;
  const scene = new Group().add(small, ...large, shared, hidden);
  const list = () =>
    [small, ...large].map(({ geometry }) => ['color', 'uv'].filter((name) => name in geometry.attributes));

  let drawn: string[][] = [];
  const draw = () => {
    drawn = list();
    throw new Error('The card is gone.');
  };
  expect(() => drawWithoutSpareBuffers(scene, draw)).toThrow('The card is gone.');
  const both = ['color', 'uv'];
  expect(drawn).toEqual([both, [], both, ['uv']]);
  expect(list()).toEqual([both, both, both, both]);
});
