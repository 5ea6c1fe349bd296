/*
 * Records of edits on a timeline: moved geometry, changed mesh or profile colours, and new vertex
 * positions, each with a start, an end and a tween. The constructors copy the vectors, colours and
 * number lists they are given, so a record keeps its values when the caller goes on changing the
 * originals. Colour and position records also work out the difference between old and new once, on
 * construction. Cloning feeds the stored values through the same constructor, which derives
 * everything again and draws a fresh id.
 */
import { Color, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import type { AnimationRecord, BendingPlane, PlainPoint } from '../geometry/contracts';

/**
 * Tells only the compiler about these members. The assignment at the end of the module puts them
 * there at run time, so a new record class has to be added in both places.
 */
declare module '../base/namespace' {
  interface KernelMembers {
    TransformationData: typeof TransformationData;
    ChangeColorData: typeof ChangeColorData;
    ProfileChangeColorData: typeof ProfileChangeColorData;
    MorphTargetData: typeof MorphTargetData;
  }
}

/**
 * The literal names become the required point keys of the settings type, so adding one here stops
 * `getSettings` from compiling until it returns that point too.
 */
const SETTING_VECTORS = [
  'size',
  'center',
  'min',
  'max',
  'origin',
  'offset',
  'pivot',
  'xAxis',
  'yAxis',
  'zAxis',
] as const;
const REGION_VECTORS = ['_min', '_max', '_center', '_normal', '_size', '_localSize'] as const;

/** How the transform tool was set up when it moved an object. */
export interface TransformationSettings extends Record<(typeof SETTING_VECTORS)[number], PlainPoint> {
  manualGizmo: boolean;
  manualDirection: boolean;
  axisHeight: number;
  symmetry: boolean;
  proportion: boolean;
  direction: string;
  localTransformation: boolean;
  individualTransformation: boolean;
  /** The ground when nothing is given. */
  bendingPlane?: BendingPlane;
  /** A bend lays the selection on a circle. */
  dynamicOrigin?: boolean;
  /** How far from its origin a swelling goes at least: several objects swell as one. */
  reach?: number;
  /** How far the selection was brought back into the workspace after the change. */
  wayInside?: PlainPoint;
  /** Where the sides of the object that had stuck out came to lie. */
  sidesInside?: PlainPoint;
}

/**
 * A vector may be missing or null here, and both end up as a zero vector in the record. Afterwards
 * nobody can tell "not given" from a point at the origin.
 */
export interface RecordedRegion extends Partial<Record<(typeof REGION_VECTORS)[number], PlainPoint | null>> {
  _verticesToTransform: ArrayLike<number>;
  /** To which piece each of the vertices belongs, where the pieces were changed each by itself. */
  _pieces?: readonly number[];
}

/**
 * The complete form that a record holds. It still fits `RecordedRegion`, which lets `clone` pass
 * it straight back to the constructor.
 */
type OwnRegion = { _verticesToTransform: number[]; _pieces: readonly number[] } & Record<
  (typeof REGION_VECTORS)[number],
  Vector3
>;

/**
 * Builds a new vector even when it is given a `Vector3`, so nothing is shared with the caller.
 */
const toVector = (point: PlainPoint | null | undefined) =>
  point ? new Vector3(point.x, point.y, point.z) : new Vector3();

/**
 * The result is as long as `values`. Where `previous` is shorter, the missing entries count as 0:
 * [0.5, 0.75] against [0.25] gives [0.25, 0.75]. Surplus entries of `previous` are ignored.
 */
const subtract = (values: Float32Array, previous: Float32Array) =>
  values.map((value, index) => value - (previous[index] ?? 0));

/**
 * Plain numbers rather than a `Color`, and negative where a channel got darker: red going from
 * 0.75 to 0.25 gives -0.5.
 */
const colorDifference = (color: Color, previous: Color) =>
  Float32Array.of(color.r - previous.r, color.g - previous.g, color.b - previous.b);

/** The timeline tells the layers apart by it. */
const makeVariableId = () => Math.random().toString(36).slice(2, 11);

abstract class BaseRecord implements AnimationRecord {
  abstract readonly _type: AnimationRecord['_type'];
  /**
   * Drawn anew for each instance, so a clone never takes over the id of its source.
   */
  readonly _variableId = makeVariableId();
  constructor(
    public _name: string,
    public _startTime: number,
    public _endTime: number,
    public _tween: string,
  ) {}
}

export class TransformationData extends BaseRecord {
  readonly _type = 'transformation';
  _delta: Vector3;
  _manualGizmo: boolean;
  _manualDirection: boolean;
  _axisHeight: number;
  _symmetry: boolean;
  _proportion: boolean;
  _localTransformation: boolean;
  _individualTransformation: boolean;
  _direction: string;
  _bendingPlane: BendingPlane;
  _dynamicOrigin: boolean;
  _reach: number;
  _wayInside: Vector3;
  _sidesInside: Vector3;
  _size: Vector3;
  _center: Vector3;
  _min: Vector3;
  _max: Vector3;
  _origin: Vector3;
  _offset: Vector3;
  _pivot: Vector3;
  _xAxis: Vector3;
  _yAxis: Vector3;
  _zAxis: Vector3;
  _regionParameters: OwnRegion;

  constructor(
    public _mode: string,
    delta: PlainPoint,
    settings: TransformationSettings,
    name: string,
    public _selectionMode: string,
    region: RecordedRegion,
    startTime: number,
    endTime: number,
    tween: string,
  ) {
    super(name, startTime, endTime, tween);
    this._delta = toVector(delta);
    this._manualGizmo = settings.manualGizmo;
    this._manualDirection = settings.manualDirection;
    this._axisHeight = settings.axisHeight;
    this._symmetry = settings.symmetry;
    this._proportion = settings.proportion;
    this._localTransformation = settings.localTransformation;
    this._individualTransformation = settings.individualTransformation;
    this._direction = settings.direction;
    // The defaults are filled in here, once, so `getSettings` later returns them as if they had
    // been given. Only null and undefined are replaced; an explicit false or 0 stays.
    this._bendingPlane = settings.bendingPlane ?? 'xz';
    this._dynamicOrigin = settings.dynamicOrigin ?? false;
    this._reach = settings.reach ?? 0;
    // Without a correction this is the zero vector, which shifts nothing.
    this._wayInside = toVector(settings.wayInside);
    this._sidesInside = toVector(settings.sidesInside);
    this._size = toVector(settings.size);
    this._center = toVector(settings.center);
    this._min = toVector(settings.min);
    this._max = toVector(settings.max);
    this._origin = toVector(settings.origin);
    this._offset = toVector(settings.offset);
    this._pivot = toVector(settings.pivot);
    this._xAxis = toVector(settings.xAxis);
    this._yAxis = toVector(settings.yAxis);
    this._zAxis = toVector(settings.zAxis);
    // The vertex list may be a typed array and is copied into a plain one. `_pieces` is kept by
    // reference and shared with clones, so it must not be changed in place.
    this._regionParameters = {
      _verticesToTransform: Array.from(region._verticesToTransform),
      _pieces: region._pieces ?? [],
      _min: toVector(region._min),
      _max: toVector(region._max),
      _center: toVector(region._center),
      _normal: toVector(region._normal),
      _size: toVector(region._size),
      _localSize: toVector(region._localSize),
    };
  }

  /**
   * Grows by one for each listed vertex: 10 vertices give 76.
   */
  get _dataSize(): number {
    return 66 + this._regionParameters._verticesToTransform.length;
  }

  /**
   * Hands out the record's own vectors, not copies: writing into the result changes the record.
   * Passing it to the constructor is fine, since that copies them.
   */
  getSettings(): TransformationSettings {
    return {
      manualGizmo: this._manualGizmo,
      manualDirection: this._manualDirection,
      axisHeight: this._axisHeight,
      symmetry: this._symmetry,
      proportion: this._proportion,
      direction: this._direction,
      localTransformation: this._localTransformation,
      individualTransformation: this._individualTransformation,
      bendingPlane: this._bendingPlane,
      dynamicOrigin: this._dynamicOrigin,
      reach: this._reach,
      wayInside: this._wayInside,
      sidesInside: this._sidesInside,
      size: this._size,
      center: this._center,
      min: this._min,
      max: this._max,
      origin: this._origin,
      offset: this._offset,
      pivot: this._pivot,
      xAxis: this._xAxis,
      yAxis: this._yAxis,
      zAxis: this._zAxis,
    };
  }

  clone(): TransformationData {
    const { _mode, _delta, _name, _selectionMode, _regionParameters, _startTime, _endTime, _tween } = this;
    const settings = this.getSettings();
    return new TransformationData(
      _mode,
      _delta,
      settings,
      _name,
      _selectionMode,
      _regionParameters,
      _startTime,
      _endTime,
      _tween,
    );
  }
}

/** New colours of a mesh, three per triangle. */
export class ChangeColorData extends BaseRecord {
  /**
   * `ProfileChangeColorData` carries the same tag, so the tag alone does not tell the two apart;
   * their fields do, `_prevColors` here against `_prevColor` there.
   */
  readonly _type = 'colorChange';
  _prevColors: Float32Array;
  _colors: Float32Array;
  _delta: Float32Array;
  _prevDiffuse: Color;
  _diffuse: Color;
  _deltaDiffuse: Float32Array;

  constructor(
    previousColors: ArrayLike<number>,
    colors: ArrayLike<number>,
    previousDiffuse: Color,
    diffuse: Color,
    name: string,
    startTime: number,
    endTime: number,
    tween: string,
  ) {
    super(name, startTime, endTime, tween);
    this._prevColors = Float32Array.from(previousColors);
    this._colors = Float32Array.from(colors);
    // Taken from the stored copies, which are already rounded to single precision, so it belongs
    // to exactly the values kept here. Both lists must be set first.
    this._delta = subtract(this._colors, this._prevColors);
    // A `Color` can be changed in place, as the shared colour constants are, so the record needs
    // its own.
    this._prevDiffuse = new Color().copy(previousDiffuse);
    this._diffuse = new Color().copy(diffuse);
    this._deltaDiffuse = colorDifference(this._diffuse, this._prevDiffuse);
  }

  /**
   * Counts the old list at the length of the new one. One triangle has 9 colour values, which
   * gives 9 + 2 * 9 = 27.
   */
  get _dataSize(): number {
    return 9 + 2 * this._colors.length;
  }

  clone(): ChangeColorData {
    const { _prevColors, _colors, _prevDiffuse, _diffuse, _name, _startTime, _endTime, _tween } = this;
    return new ChangeColorData(_prevColors, _colors, _prevDiffuse, _diffuse, _name, _startTime, _endTime, _tween);
  }
}

export class ProfileChangeColorData extends BaseRecord {
  readonly _type = 'colorChange';
  /**
   * Constant, because no list in this record varies in length.
   */
  readonly _dataSize = 7;
  _prevColor: Color;
  _color: Color;
  _delta: Float32Array;

  constructor(previous: Color, color: Color, name: string, startTime: number, endTime: number, tween: string) {
    super(name, startTime, endTime, tween);
    this._prevColor = new Color().copy(previous);
    this._color = new Color().copy(color);
    this._delta = colorDifference(this._color, this._prevColor);
  }

  clone(): ProfileChangeColorData {
    const { _prevColor, _color, _name, _startTime, _endTime, _tween } = this;
    return new ProfileChangeColorData(_prevColor, _color, _name, _startTime, _endTime, _tween);
  }
}

/** New places of all vertices. */
export class MorphTargetData extends BaseRecord {
  readonly _type = 'morphTarget';
  _prevPositions: Float32Array;
  _positions: Float32Array;
  _delta: Float32Array;

  constructor(
    previous: ArrayLike<number>,
    positions: ArrayLike<number>,
    name: string,
    startTime: number,
    endTime: number,
    tween: string,
  ) {
    super(name, startTime, endTime, tween);
    this._prevPositions = Float32Array.from(previous);
    this._positions = Float32Array.from(positions);
    // When there are more new positions than old ones, the extra coordinates count as having moved
    // from 0, so their difference is the whole coordinate.
    this._delta = subtract(this._positions, this._prevPositions);
  }

  /**
   * Both position lists count, the old one at the length of the new: two vertices have 6
   * coordinates, which gives 5 + 2 * 6 = 17.
   */
  get _dataSize(): number {
    return 5 + 2 * this._positions.length;
  }

  clone(): MorphTargetData {
    const { _prevPositions, _positions, _name, _startTime, _endTime, _tween } = this;
    return new MorphTargetData(_prevPositions, _positions, _name, _startTime, _endTime, _tween);
  }
}

/**
 * Checking `_type` narrows this to one class, except for 'colorChange', which leaves two.
 */
export type AnyRecord = TransformationData | ChangeColorData | ProfileChangeColorData | MorphTargetData;

// Runs when the module is first imported; until then the members declared at the top exist for the
// compiler only.
Object.assign(THREEkv, { TransformationData, ChangeColorData, ProfileChangeColorData, MorphTargetData });
