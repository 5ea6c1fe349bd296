import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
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
} from './clip';
import {
  processContourHoleRelations,
  processContourHoleRelationsForMultiplePlanes,
  triangulatePaths,
} from './contourRelations';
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
} from './pathShapes';
import { PATH_SCALE, pathArea, pointInPathTest } from './paths';
import { convertProfileToSvg } from './profileSvg';
import { text } from './textPaths';
import { constrainedDelaunayTriangulation, earClippingTriangulation, simpleTriangulation } from './triangulate';
import './utilities';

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

declare module './utilities' {
  interface SvgUtilsMembers extends Readonly<typeof members> {}
}

publish(THREEkv.SvgUtils, members);
