import { LshapeGeometry } from '../../../kernel/shapes/prisms';
import { placed, type ShapeDeclaration } from '../shapeDeclaration';
import { count, length } from '../shapeSettings';

export const lshape: ShapeDeclaration = {
  settings: [
    length('frontWidth', 100),
    length('frontLength', 100),
    length('sideWidth', 100),
    length('sideLength', 100),
    length('height', 100),
    count('widthSegment', 1),
    count('heightSegment', 1),
    count('frontSegments', 1),
    count('sideSegments', 1),
  ],
  shows: [
    'showHeight',
    'showFrontWidth',
    'showFrontLength',
    'showSideWidth',
    'showSideLength',
    'showWidthSegment',
    'showHeightSegment',
    'showFrontSegments',
    'showSideSegments',
  ],
  build: (values, turn) =>
    new LshapeGeometry(
      values.size('frontWidth'),
      values.size('frontLength'),
      values.size('sideWidth'),
      values.size('sideLength'),
      values.size('height'),
      values.size('frontSegments'),
      values.size('sideSegments'),
      values.size('widthSegment'),
      values.size('heightSegment'),
      ...placed(turn),
    ),
};
