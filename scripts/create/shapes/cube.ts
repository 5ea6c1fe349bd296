import { BoxGeometry } from '../../../kernel/shapes/boxAndPlane';
import { placed, type ShapeDeclaration } from '../shapeDeclaration';
import { count, length, toggle } from '../shapeSettings';

export const cube: ShapeDeclaration = {
  settings: [
    toggle('fill', true),
    length('width', 100),
    length('depth', 100),
    length('height', 100),
    count('widthSegment', 1),
    count('heightSegment', 1),
    count('depthSegment', 1),
  ],
  shows: ['showWidth', 'showHeight', 'showDepth', 'showWidthSegment', 'showHeightSegment', 'showDepthSegment'],
  build: (values, turn) =>
    new BoxGeometry(
      values.size('width'),
      values.size('height'),
      values.size('depth'),
      values.count('widthSegment'),
      values.count('heightSegment'),
      values.count('depthSegment'),
      ...placed(turn),
    ),
};
