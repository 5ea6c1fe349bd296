import { ConeGeometry } from '../../../kernel/shapes/coneAndCylinder';
import { placed, type ShapeDeclaration } from '../shapeDeclaration';
import { arc, count, length, toggle } from '../shapeSettings';

export const cone: ShapeDeclaration = {
  settings: [
    length('radius', 50),
    length('height', 100),
    count('horizontalSegments', 24, 3),
    count('verticalSegments', 1),
    arc,
    toggle('fill', true),
  ],
  shows: ['showHeight', 'showHorizontalSegment', 'showVerticalSegment', 'showArc', 'showFill', 'showRadius'],
  build: (values, turn) =>
    new ConeGeometry(
      values.size('radius'),
      values.size('height'),
      values.count('horizontalSegments'),
      values.count('verticalSegments'),
      values.arc(),
      false,
      values.fill(),
      ...placed(turn),
    ),
};
