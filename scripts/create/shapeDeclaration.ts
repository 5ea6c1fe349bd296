import type { BufferGeometry } from 'three';
import { weldForeignTriangles } from '../../kernel/geometry/drawn/triangleSoup';
import { Geometry } from '../../kernel/geometry/geometry';
import { turnAndFinish } from '../../kernel/shapes/shapeWriter';
import type { PrimitiveSetting } from '../tools/predefinedToolsProvider';
import type { ShapeReader, Turn } from './primitiveParameters';

/** Which fields a panel can offer. */
export const SHOW_FLAGS = [
  'showWidth',
  'showHeight',
  'showDepth',
  'showFrontWidth',
  'showFrontLength',
  'showSideWidth',
  'showSideLength',
  'showWidthSegment',
  'showHeightSegment',
  'showDepthSegment',
  'showHorizontalSegment',
  'showVerticalSegment',
  'showFrontSegments',
  'showSideSegments',
  'showArc',
  'showFill',
  'showTopRadius',
  'showBottomRadius',
  'showRadius',
  'showTubeRadius',
  'showRadialSegments',
  'showTubularSegments',
  'showFillRightLeft',
  'showLoops',
  'showRevolutions',
  'showSegment',
  'showRingRadius',
  'showInnerRadius',
] as const;

export type ShowFlag = (typeof SHOW_FLAGS)[number];

/** One shape of the catalogue: its settings with their defaults, the fields of its panel, and how it is built. */
export interface ShapeDeclaration {
  readonly settings: readonly PrimitiveSetting[];
  readonly shows: readonly ShowFlag[];
  build(values: ShapeReader, turn: Turn): Promise<Geometry>;
}

/** The last arguments of the shapes' classes: where a shape stands is for its owner to say. */
export const placed = (turn: Turn) => [0, 0, 0, ...turn] as const;

/** A solid out of triangles that the drawing library makes. */
export async function makeSolid(source: BufferGeometry, turn: Turn): Promise<Geometry> {
  const geometry = new Geometry();
  await weldForeignTriangles(geometry, source);
  source.dispose();
  return turnAndFinish(geometry, turn);
}
