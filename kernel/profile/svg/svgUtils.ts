import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import { constrainedDelaunayTriangulation, earClippingTriangulation, simpleTriangulation } from '../fill/triangulate';
import {
  clippingEngine,
  getFilementsOutsidePolygons,
  intersectPaths,
  mergePaths,
  pathOffsetter,
  removeInnerEdgesFromPaths,
  simplifyPaths,
  subtractPaths,
  widenTouchingPaths,
} from '../outlines/clip';
import {
  processContourHoleRelations,
  processContourHoleRelationsForMultiplePlanes,
  triangulatePaths,
} from '../outlines/contourRelations';
import {
  circle,
  circle2,
  customPath,
  donut,
  donut3,
  elipse,
  elipse3,
  rectangle,
  rectangle2,
  rectangle3,
} from '../outlines/pathShapes';
import { PATH_SCALE, pathArea, pointInPathTest } from '../outlines/paths';
import { text } from '../outlines/textPaths';
import { convertProfileToSvg } from './profileSvg';
import '../utilities';

const members = {
  _upscale: PATH_SCALE,
  _clippingInstance: clippingEngine,
  _clippingOffset: pathOffsetter,
  circle,
  circle2,
  elipse,
  elipse3,
  donut,
  donut3,
  rectangle,
  rectangle2,
  rectangle3,
  customPath,
  text,
  intersectPaths,
  mergePaths,
  subtractPaths,
  simplifyPaths,
  removeInnerEdgesFromPaths,
  getFilementsOutsidePolygons,
  widenTouchingPaths,
  pathArea,
  pointInPathTest,
  processContourHoleRelations,
  processContourHoleRelationsForMultiplePlanes,
  triangulatePaths,
  constrainedDelaunayTriangulation,
  earClippingTriangulation,
  simpleTriangulation,
  convertProfileToSvg,
};

declare module '../utilities' {
  interface SvgUtilsMembers extends Readonly<typeof members> {}
}

publish(THREEkv.SvgUtils, members);
