import { StarGeometry } from '../../../kernel/shapes/prisms';
import { placed, type ShapeDeclaration } from '../shapeDeclaration';
import { count, length } from '../shapeSettings';

export const star: ShapeDeclaration = {
  settings: [length('radius', 100), length('innerRadius', 60), length('height', 50), count('segment', 5, 2)],
  shows: ['showHeight', 'showRadius', 'showSegment', 'showInnerRadius'],
  build: (values, turn) =>
    new StarGeometry(
      values.size('radius'),
      values.size('innerRadius'),
      values.size('height'),
      2 * values.size('segment'),
      ...placed(turn),
    ),
};
