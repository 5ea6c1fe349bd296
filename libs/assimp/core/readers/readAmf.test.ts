import { strToU8 } from 'fflate';
import { expect, test } from 'vitest';
import type { Bytes } from '../../../native/messages';
import { readAmf } from './readAmf';

const color = (...parts: number[]) =>
  `<color>${parts.map((part, at) => `<${'rgba'[at]}>${part}</${'rgba'[at]}>`).join('')}</color>`;
const point = (...place: unknown[]) =>
  `<vertex><coordinates>${place.map((value, at) => `<${'xyz'[at]}>${value}</${'xyz'[at]}>`).join('')}</coordinates></vertex>`;
const triangle = (corners: number[], paint = '') =>
  `<triangle>${corners.map((corner, at) => `<v${at + 1}>${corner}</v${at + 1}>`).join('')}${paint}</triangle>`;
const points = `<vertices>${point(0, 0, 0)}${point(1, 0, 0)}${point(0, 1, 0)}${point(0, 0, 1)}</vertices>`;
const volumes = `<volume materialid="7"><metadata type="name">Base</metadata>${triangle([0, 2, 1])}</volume>
  <volume>${color(1, 0, 0, 0.5)}${triangle([0, 1, 3])}</volume>
  <volume>${triangle([0, 3, 2], color(0, 0, 1))}${triangle([1, 2, 3])}</volume>`;
const material = `<material id="7">${color(0, 1, 0)}</material>`;
const arrangement = `<constellation id="2"><instance objectid="1"><deltax>2</deltax><rz>90</rz><scalex>2</scalex></instance></constellation>`;

const read = (mesh: string, more = '') =>
  readAmf(strToU8(`<amf unit="inch"><object id="1"><mesh>${mesh}</mesh></object>${more}</amf>`) as Bytes, 'Title');

test('every volume is a piece in its own colour, in millimetres, scaled, turned and moved as the file arranges it', () => {
  const [base, glass, painted] = read(points + volumes, material + arrangement).meshes;
  const places = [50.8, 0, 0, 25.4, 0, 0, 50.8, 50.8, 0].map((value) => expect.closeTo(value, 4));
  expect(base).toMatchObject({ name: 'Base', material: { color: [0, 1, 0] }, index: Uint32Array.of(0, 1, 2) });
  expect([...base.positions]).toEqual(places);
  expect(glass).toMatchObject({ name: 'Title', material: { color: [1, 0, 0], opacity: 0.5 } });
  expect([...(painted.colors?.subarray(6, 12) ?? [])]).toEqual([0, 0, 1, ...[0.8, 0.8, 0.8].map(Math.fround)]);
});

test('objects without numbers of their own, or with the same one, all come in', () => {
  const object = `<object><mesh>${points}<volume>${triangle([0, 2, 1])}</volume></mesh></object>`;
  const numbered = object.replace('<object>', '<object id="1">');
  expect(read(`${points}<volume>${triangle([0, 2, 1])}</volume>`, object + object + numbered).meshes).toHaveLength(4);
});

test('what is no number counts as 0 and is told; a triangle without its points is refused', () => {
  const broken = points.replace('<x>1</x>', '<x>a</x>');
  expect(read(broken + volumes).warnings).toEqual(['Coordinates of the file that are no numbers count as 0: 1']);
  expect(() => read(`${points}<volume>${triangle([0, 1, 4])}</volume>`)).toThrow('name points');
});
