/*
 * Keeps the recorded changes of one geometry on a timeline, together with a snapshot of how it was
 * before the first. The snapshot is meant to be taken first; then each register method gets its
 * times from `placeRecord` and adds its record through `append`, which also notes in the snapshot
 * what kind of change there is. Meshes and profiles share this path and differ in what they
 * capture and in their colours: a mesh has them for each triangle, a profile has a single one.
 */
import { Color, type Matrix4, type Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import type {
  AnimationData as AnimationDataContract,
  Geometry,
  PlainPoint,
  ProfileGeometry,
} from '../geometry/contracts';
import {
  type AnyRecord,
  ChangeColorData,
  MorphTargetData,
  ProfileChangeColorData,
  type RecordedRegion,
  TransformationData,
  type TransformationSettings,
} from './animationRecords';
import { sortByFace } from './faceColors';

/**
 * Types the two members that the last statement of the module puts on the namespace.
 */
declare module '../base/namespace' {
  interface KernelMembers {
    AnimationData: typeof AnimationData;
    ProfileAnimationData: typeof ProfileAnimationData;
  }
}

/**
 * Normals come in either width: a mesh captures them in single precision, a profile in double.
 */
type Floats = Float32Array | Float64Array;

interface StoredGeometry {
  /** Records move the object or its vertices. */
  _transformationUsed: boolean;
  _colorsUsed: boolean;
  /**
   * The position and normal lists hold three numbers for each of these, and packing works out its
   * offsets from that.
   */
  _vertexAmount: number;
  _avgVertexNormal: Vector3;
  _matrix: Matrix4;
  _positions: Float32Array;
  _vertexNormals: Floats;
}

/** A mesh before its animation. */
export interface StoredMesh extends StoredGeometry {
  _triangleAmount: number;
  _diffuse: Color;
  /** Of each triangle, in the order of the faces; so in the records too. */
  _colors: Float32Array;
}

/** A profile before its animation. */
export interface StoredProfile extends StoredGeometry {
  _color: Color;
}

/** How long a record lasts when nobody says so, in seconds. */
const RECORD_LENGTH = 2;

/**
 * The spread copies only references, so each object and array is then replaced by a copy of its
 * own; otherwise changing the clone would change the original. The normals come out as
 * Float32Array, whichever width they had.
 */
function copyState<State extends StoredMesh | StoredProfile>(state: State): State {
  const copied = { ...state };
  copied._avgVertexNormal = state._avgVertexNormal.clone();
  copied._matrix = state._matrix.clone();
  copied._positions = state._positions.slice();
  copied._vertexNormals = Float32Array.from(state._vertexNormals);
  // Only the state of a mesh has `_diffuse`, so its presence tells the two kinds apart.
  if ('_diffuse' in copied) {
    copied._diffuse = copied._diffuse.clone();
    copied._colors = copied._colors.slice();
  } else {
    copied._color = copied._color.clone();
  }
  return copied;
}

/** The recorded changes of one object in the order of its timeline, and how it was before the first. */
abstract class RecordedAnimation<G extends Geometry | ProfileGeometry, State extends StoredMesh | StoredProfile>
  implements AnimationDataContract
{
  _storedBeforeGeometryData: State | null = null;
  _animationsData: AnyRecord[] = [];
  /**
   * The end of the timeline in seconds, where the next record starts unless told otherwise.
   */
  _maxTime = 0;

  constructor(readonly _geometry: G) {}

  /** Keeps the state from before the first record, so only the first call counts. */
  storeBeforeGeometryData(matrix: Matrix4, _material?: unknown): void {
    // `??=` does not even call `captureState` while a snapshot exists. After `resetGeometryData`
    // the next call captures again.
    this._storedBeforeGeometryData ??= this.captureState(matrix);
  }

  registerTransformationData(
    mode: string,
    delta: PlainPoint,
    settings: TransformationSettings,
    name: string,
    selectionMode: string,
    region: RecordedRegion,
    startTime?: number,
    endTime?: number,
    tween?: string,
  ): void {
    // Holds start, end and tween, in the order in which the record's constructor takes them last.
    const times = this.placeRecord(startTime, endTime, tween);
    const label = `${name}_${mode}`;
    this.append(new TransformationData(mode, delta, settings, label, selectionMode, region, ...times));
  }

  registerMorphTarget(
    previous: ArrayLike<number>,
    positions: ArrayLike<number>,
    name: string,
    suffix: string,
    startTime?: number,
    endTime?: number,
    tween?: string,
  ): void {
    const times = this.placeRecord(startTime, endTime, tween);
    this.append(new MorphTargetData(previous, positions, `${name}_${suffix}`, ...times));
  }

  /**
   * Works out the end and the flags from the records themselves. This is needed when records were
   * put in the list without `placeRecord` and `append`, as copying and unpacking do. With no
   * records the end is 0.
   */
  updateMaxTime(): void {
    const records = this._animationsData;
    this._maxTime = records.reduce((latest, { _endTime }) => Math.max(latest, _endTime), 0);
    const state = this._storedBeforeGeometryData;
    if (!state) return;
    state._transformationUsed = records.some(({ _type }) => _type === 'transformation');
    state._colorsUsed = records.some(({ _type }) => _type === 'colorChange');
  }

  /**
   * Drops only the snapshot; the records and the end of the timeline stay.
   */
  resetGeometryData(): void {
    this._storedBeforeGeometryData = null;
  }

  removeAnimations(): void {
    this.resetGeometryData();
    // A new list, not an emptied one: another animation that got this list through `share` keeps
    // its records.
    this._animationsData = [];
    this._maxTime = 0;
  }

  protected abstract captureState(matrix: Matrix4): State;

  /**
   * Copies snapshot and records, so the two animations no longer affect each other. A missing
   * snapshot stays null. `updateMaxTime` comes last because it reads the copied records.
   */
  protected copyInto<Target extends RecordedAnimation<G, State>>(target: Target): Target {
    const state = this._storedBeforeGeometryData;
    target._storedBeforeGeometryData = state && copyState(state);
    target._animationsData = this._animationsData.map((record) => record.clone());
    target.updateMaxTime();
    return target;
  }

  /**
   * The defaults are worked out before the body moves the end. With the end at 2 a record gets 2
   * to 4 and the end becomes 4; a record set from 0 to 1 leaves it at 2.
   */
  protected placeRecord(
    startTime = this._maxTime,
    endTime = this._maxTime + RECORD_LENGTH,
    tween = 'linear',
  ): [startTime: number, endTime: number, tween: string] {
    this._maxTime = Math.max(this._maxTime, endTime);
    return [startTime, endTime, tween];
  }

  protected append(record: AnyRecord): void {
    this._animationsData.push(record);
    const state = this._storedBeforeGeometryData;
    // Without a snapshot there is nowhere to keep the flags, but the record has been added all the
    // same.
    if (!state) return;
    // Whatever is not a colour change counts as movement here, morph targets included.
    if (record._type === 'colorChange') state._colorsUsed = true;
    else state._transformationUsed = true;
  }
}

export class AnimationData extends RecordedAnimation<Geometry, StoredMesh> {
  /** A sculpting stroke has changed the mesh since the last record. */
  _editedByTool = false;

  clone(geometry: Geometry): AnimationData {
    return this.copyInto(new AnimationData(geometry));
  }

  /**
   * Replaces any snapshot that is there, unlike `storeBeforeGeometryData`, and keeps the given
   * objects without copying them. The caller should not go on changing them.
   */
  setStoredGeometryData(
    transformationUsed: boolean,
    colorsUsed: boolean,
    vertexAmount: number,
    triangleAmount: number,
    diffuse: Color,
    avgVertexNormal: Vector3,
    matrix: Matrix4,
    positions: Float32Array,
    vertexNormals: Floats,
    colors: Float32Array,
  ): void {
    this._storedBeforeGeometryData = {
      _transformationUsed: transformationUsed,
      _colorsUsed: colorsUsed,
      _vertexAmount: vertexAmount,
      _triangleAmount: triangleAmount,
      _diffuse: diffuse,
      _avgVertexNormal: avgVertexNormal,
      _matrix: matrix,
      _positions: positions,
      _vertexNormals: vertexNormals,
      _colors: colors,
    };
  }

  registerChangeColorData(
    name: string,
    previous: { colors: ArrayLike<number>; diffuse: Color },
    diffuse: Color,
    colors: ArrayLike<number> = this._geometry.getColors(),
    startTime?: number,
    endTime?: number,
    tween?: string,
  ): void {
    const times = this.placeRecord(startTime, endTime, tween);
    const label = `${name}_color`;
    // Both lists are put in the order of the faces, the order of the snapshot's `_colors`, so the
    // same place means the same triangle in all of them.
    const [before, after] = [previous.colors, colors].map((drawn) => sortByFace(this._geometry, drawn));
    this.append(new ChangeColorData(before, after, previous.diffuse, diffuse, label, ...times));
  }

  /**
   * The flag speaks of the time since the last record, so a new record of whatever kind clears it.
   */
  protected override append(record: AnyRecord): void {
    super.append(record);
    this._editedByTool = false;
  }

  /**
   * Copies everything it takes, so later edits of the mesh do not reach the snapshot. The vertex
   * and normal lists are cut to the vertices in use, which keeps them at exactly three numbers
   * each. Drawn positions take nine numbers for a triangle, so 36 of them make 4 triangles.
   * `_diffuse` starts as black and is not read from the mesh.
   */
  protected captureState(matrix: Matrix4): StoredMesh {
    const geometry = this._geometry;
    const vertexAmount = geometry.getVertexAmount();
    return {
      _transformationUsed: false,
      _colorsUsed: false,
      _vertexAmount: vertexAmount,
      _triangleAmount: geometry.getPositions().length / 9,
      _diffuse: new Color(0x000000),
      _avgVertexNormal: geometry.getAverageVertexNormal().clone(),
      _matrix: matrix.clone(),
      _positions: Float32Array.from(geometry.getVertices().subarray(0, vertexAmount * 3)),
      _vertexNormals: Float32Array.from(geometry.getVertexNormals().subarray(0, vertexAmount * 3)),
      _colors: sortByFace(geometry, geometry.getColors()),
    };
  }
}

export class ProfileAnimationData extends RecordedAnimation<ProfileGeometry, StoredProfile> {
  clone(geometry: ProfileGeometry): ProfileAnimationData {
    return this.copyInto(new ProfileAnimationData(geometry));
  }

  /** The same animation for a geometry that takes the place of this one. */
  share(geometry: ProfileGeometry): ProfileAnimationData {
    // Snapshot and record list are the same objects in both, so a record added through one shows
    // up in the other. `_maxTime` is a plain number and goes its own way from here on.
    const shared = new ProfileAnimationData(geometry);
    shared._storedBeforeGeometryData = this._storedBeforeGeometryData;
    shared._animationsData = this._animationsData;
    shared._maxTime = this._maxTime;
    return shared;
  }

  /**
   * Takes the place of any snapshot and keeps the given objects themselves, without copies.
   */
  setStoredGeometryData(
    transformationUsed: boolean,
    colorsUsed: boolean,
    vertexAmount: number,
    color: Color,
    avgVertexNormal: Vector3,
    matrix: Matrix4,
    positions: Float32Array,
    vertexNormals: Floats,
  ): void {
    this._storedBeforeGeometryData = {
      _transformationUsed: transformationUsed,
      _colorsUsed: colorsUsed,
      _vertexAmount: vertexAmount,
      _color: color,
      _avgVertexNormal: avgVertexNormal,
      _matrix: matrix,
      _positions: positions,
      _vertexNormals: vertexNormals,
    };
  }

  registerChangeColorData(
    name: string,
    previous: Color,
    color: Color,
    startTime?: number,
    endTime?: number,
    tween?: string,
  ): void {
    // One colour stands for the whole profile, so nothing has to be sorted by face as for a mesh.
    const times = this.placeRecord(startTime, endTime, tween);
    this.append(new ProfileChangeColorData(previous, color, `${name}_color`, ...times));
  }

  /**
   * A profile keeps its vertices as objects, so they are laid out flat here: two vertices give six
   * positions and six normal values. The matrix, colour and average normal are cloned to keep them
   * from following later changes.
   */
  protected captureState(matrix: Matrix4): StoredProfile {
    const vertices = this._geometry.getVertices();
    return {
      _transformationUsed: false,
      _colorsUsed: false,
      _vertexAmount: vertices.length,
      _color: this._geometry.getColor().clone(),
      _avgVertexNormal: this._geometry.getAverageVertexNormal().clone(),
      _matrix: matrix.clone(),
      _positions: Float32Array.from(vertices.flatMap(({ x, y, z }) => [x, y, z])),
      _vertexNormals: Float64Array.from(vertices.flatMap(({ _normal }) => _normal.toArray())),
    };
  }
}

// Runs when the module is loaded, so the namespace has these classes only after something has
// imported it.
Object.assign(THREEkv, { AnimationData, ProfileAnimationData });
