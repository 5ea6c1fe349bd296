import { TorusGeometry } from '../../../kernel/shapes/torus';
import { placed, type ShapeDeclaration } from '../shapeDeclaration';
import { arc, count, length, toggle } from '../shapeSettings';

export const torus: ShapeDeclaration = {
  settings: [
    length('ringRadius', 50),
    length('tubeRadius', 20),
    count('radialSegments', 24, 3),
    count('tubularSegments', 8, 3),
    arc,
    toggle('fillLeft', true),
    toggle('fillRight', true),
  ],
  shows: ['showArc', 'showTubeRadius', 'showRadialSegments', 'showTubularSegments', 'showRingRadius'],
  build: (values, turn) =>
    new TorusGeometry(
      values.size('ringRadius'),
      values.size('tubeRadius'),
      values.count('radialSegments'),
      values.count('tubularSegments'),
      values.arc(),
      values.fill('fillLeft'),
      values.fill('fillRight'),
      ...placed(turn),
    ),
};
