import { PlaneGeometry } from '../../../kernel/shapes/boxAndPlane';
import { placed, type ShapeDeclaration } from '../shapeDeclaration';
import { count, length } from '../shapeSettings';

export const plane: ShapeDeclaration = {
  settings: [length('width', 200), length('height', 100), count('widthSegment', 1), count('heightSegment', 1)],
  shows: ['showWidth', 'showHeight', 'showWidthSegment', 'showHeightSegment'],
  build: (values, turn) =>
    new PlaneGeometry(
      values.size('width'),
      values.size('height'),
      values.count('widthSegment'),
      values.count('heightSegment'),
      ...placed(turn),
    ),
};
