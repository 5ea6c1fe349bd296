import { CylinderGeometry } from '../../../kernel/shapes/coneAndCylinder';
import { placed, type ShapeDeclaration } from '../shapeDeclaration';
import { arc, count, length, toggle } from '../shapeSettings';

export const cylinder: ShapeDeclaration = {
  settings: [
    length('topRadius', 50),
    length('bottomRadius', 50),
    length('height', 100),
    count('horizontalSegments', 24, 3),
    count('verticalSegments', 1),
    arc,
    toggle('fill', true),
  ],
  shows: [
    'showHeight',
    'showHorizontalSegment',
    'showVerticalSegment',
    'showArc',
    'showFill',
    'showTopRadius',
    'showBottomRadius',
  ],
  build: (values, turn) =>
    new CylinderGeometry(
      values.size('topRadius'),
      values.size('bottomRadius'),
      values.size('height'),
      values.count('horizontalSegments'),
      values.count('verticalSegments'),
      values.arc(),
      false,
      values.fill(),
      ...placed(turn),
    ),
};
