import { TorusKnotGeometry } from 'three';
import { makeSolid, type ShapeDeclaration } from '../shapeDeclaration';
import { count, length, toggle } from '../shapeSettings';

export const torusknot: ShapeDeclaration = {
  settings: [
    toggle('fill', true),
    length('radius', 50),
    length('tubeRadius', 20),
    count('tubularSegments', 8, 3),
    count('radialSegments', 64, 3),
    count('loops', 2, 1, 20),
    count('revolutions', 2, 1, 20),
  ],
  shows: ['showRadius', 'showTubeRadius', 'showRadialSegments', 'showTubularSegments', 'showLoops', 'showRevolutions'],
  build: (values, turn) =>
    makeSolid(
      new TorusKnotGeometry(
        values.size('radius'),
        values.size('tubeRadius'),
        values.count('radialSegments'),
        values.count('tubularSegments'),
        values.count('loops'),
        2 * values.count('revolutions') - 1,
      ),
      turn,
    ),
};
