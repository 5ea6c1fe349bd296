import { CapsuleGeometry } from '../../../kernel/shapes/capsule';
import { placed, type ShapeDeclaration } from '../shapeDeclaration';
import { arc, count, length, toggle } from '../shapeSettings';

export const capsule: ShapeDeclaration = {
  settings: [
    length('height', 100),
    length('topRadius', 25),
    length('bottomRadius', 25),
    count('horizontalSegments', 32, 3),
    count('verticalSegments', 16, 3),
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
    new CapsuleGeometry(
      values.size('topRadius'),
      values.size('bottomRadius'),
      values.size('height'),
      values.count('horizontalSegments'),
      values.count('verticalSegments'),
      values.arc(),
      values.fill(),
      ...placed(turn),
    ),
};
