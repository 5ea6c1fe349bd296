import { IcosahedronGeometry } from 'three';
import { makeSolid, type ShapeDeclaration } from '../shapeDeclaration';
import { count, length, toggle } from '../shapeSettings';

export const icosahedron: ShapeDeclaration = {
  settings: [toggle('fill', true), length('radius', 50), count('segment', 3, 1, 40)],
  shows: ['showRadius', 'showSegment'],
  build: (values, turn) => makeSolid(new IcosahedronGeometry(values.size('radius'), values.size('segment') - 1), turn),
};
