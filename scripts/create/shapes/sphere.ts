import { SphereGeometry } from '../../../kernel/shapes/sphere';
import { placed, type ShapeDeclaration } from '../shapeDeclaration';
import { arc, count, length, toggle } from '../shapeSettings';

export const sphere: ShapeDeclaration = {
  settings: [
    length('radius', 50),
    count('horizontalSegments', 32, 3),
    count('verticalSegments', 16, 2),
    arc,
    toggle('fill', true),
  ],
  shows: ['showHorizontalSegment', 'showVerticalSegment', 'showArc', 'showFill', 'showRadius'],
  build: (values, turn) =>
    new SphereGeometry(
      values.size('radius'),
      values.count('horizontalSegments'),
      values.count('verticalSegments'),
      values.arc(),
      values.fill(),
      ...placed(turn),
    ),
};
