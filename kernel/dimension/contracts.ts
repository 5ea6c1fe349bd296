import type { Box3, Object3D } from 'three';
import type { Units } from '../base/units';
import type { Geometry, ProfileGeometry, SceneObject } from '../geometry/contracts';

export type DimensionType = 'length' | 'angle';

/** A measure that is attached to an object and follows its vertices. */
export interface Dimension extends Object3D {
  _type: DimensionType;
  _relatedObjectUUID: string;
  /** Millimetres, or degrees. */
  _value: number;
  _name: string;
  _units: Units;
  /** The text was typed by the user and no longer follows the value. */
  _customNameUsed: boolean;
  _pointColor: string;
  _lineColor: string;
  _textColor: string;
  _arcColor: string;
  _isVisible: boolean;
  /** Name and visibility while they are edited, until `useCustomName` and `toggleVisibility` take them over. */
  _tmpName: string;
  _tmpIsVisible: boolean;
  _vertexIds: number[];
  /** How far the dimension line stands off; the sign chooses the side. */
  _spriteDelta: number;
  _labelDir: string | number | undefined;
  /** Last scale of the vertex cubes and of the label in a perspective view. */
  cubeScale: number;
  spriteScale: number;
  setName(name: string): void;
  useCustomName(): void;
  toggleVisibility(): void;
  moveLabel(delta?: number): void;
  updateLabelPosition(): void;
  updateDimensionValue(): void;
  updateFromVertices(geometry: Geometry | ProfileGeometry): void;
  updateUnits(units: Units): void;
  /** A copy that measures the same vertices of another object; the caller attaches it. */
  clone(owner?: SceneObject | boolean): this;
  removeDimension(): void;
  /** In the coordinates of the object. */
  getBoundingBox(): Box3;
}
