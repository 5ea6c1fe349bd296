/*
 * Turns the snapshot and the records of an animation into flat lists of values and back. The
 * snapshot becomes one array of doubles: a fixed header, then positions, normals and, for a mesh,
 * colours. Each record starts with its size, so a reader can step over what it doesn't know.
 * Writing and reading have no field names to go by, so their order must match step by step in each
 * layout. Unpack the snapshot before the records, because morph targets take their length from it.
 */
import { Color, Matrix4, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import type { Geometry, ProfileGeometry } from '../geometry/contracts';
import { decodeName, encodeName } from '../geometry/group';
import type { AnimationData, ProfileAnimationData, StoredMesh, StoredProfile } from './animationData';
import {
  type AnyRecord,
  ChangeColorData,
  MorphTargetData,
  ProfileChangeColorData,
  TransformationData,
} from './animationRecords';
import { type PackedValue, readValues, type ValueReader } from './packedValues';

/** The stored form of records; the undo log and old files have their own of a transformation. */
export type RecordLayout = 'current' | 'undo' | 'old';
type AnyGeometry = Geometry | ProfileGeometry;
/**
 * Either the values themselves or the same values joined with commas.
 */
type Packed = string | readonly PackedValue[];

/**
 * Function declarations are hoisted, so they can be listed before they appear. The type of the
 * namespace member is taken from this object.
 */
const functions = {
  packAnimationGeometryData,
  packAnimationData,
  unpackAnimationGeometryData,
  unpackAnimationData,
  unpackAnimationDataOld,
};

declare module '../base/namespace' {
  interface KernelMembers {
    AnimationUtils: Readonly<typeof functions>;
  }
}

/** A record of its own after the one that it belongs to: readers that don't know it skip it. */
const DETAILS = 'transformationDetails';
/**
 * The planes accepted when reading; anything else becomes "xz".
 */
const BENDING_PLANES = ['xz', 'xy', 'yz'] as const;

/**
 * Two flags at 0 and 1, the vertex and triangle amounts at 2 and 3, place 4 left at zero, the
 * colour at 5, the average normal at 6 to 8 and the sixteen matrix values at 9 to 24.
 */
const MESH_HEADER = 25;
/**
 * Two less than for a mesh: no triangle amount and no empty place, so the colour is at 3, the
 * normal at 4 to 6 and the matrix at 7 to 22.
 */
const PROFILE_HEADER = 23;

const animationOf = (geometry: AnyGeometry) => geometry.getAnimationData() as AnimationData | ProfileAnimationData;

// The state before the animation

/** An empty list when nothing was kept. */
export function packAnimationGeometryData(geometry: AnyGeometry): Float64Array {
  const state = animationOf(geometry)._storedBeforeGeometryData;
  if (!state) return new Float64Array();
  return '_diffuse' in state ? packMeshState(state) : packProfileState(state);
}

/**
 * Eight vertices and twelve triangles take 25 + 2 * 24 + 12 * 9 = 181 values. The arrays must be
 * as long as the amounts say: a longer one would spill into the next part, or throw at the end of
 * the array.
 */
function packMeshState(state: StoredMesh): Float64Array {
  const [ofVertices, ofTriangles] = [state._vertexAmount * 3, state._triangleAmount * 9];
  const packed = new Float64Array(MESH_HEADER + ofVertices * 2 + ofTriangles);
  packed.set([
    Number(state._transformationUsed),
    Number(state._colorsUsed),
    state._vertexAmount,
    state._triangleAmount,
  ]);
  packed[5] = state._diffuse.getHex();
  state._avgVertexNormal.toArray(packed, 6);
  state._matrix.toArray(packed, 9);
  packed.set(state._positions, MESH_HEADER);
  packed.set(state._vertexNormals, MESH_HEADER + ofVertices);
  packed.set(state._colors, MESH_HEADER + ofVertices * 2);
  return packed;
}

/**
 * Two vertices take 23 + 2 * 6 = 35 values. No colour list follows, since the single colour is in
 * the header.
 */
function packProfileState(state: StoredProfile): Float64Array {
  const ofVertices = state._vertexAmount * 3;
  const packed = new Float64Array(PROFILE_HEADER + ofVertices * 2);
  packed.set([Number(state._transformationUsed), Number(state._colorsUsed), state._vertexAmount]);
  packed[3] = state._color.getHex();
  state._avgVertexNormal.toArray(packed, 4);
  state._matrix.toArray(packed, 7);
  packed.set(state._positions, PROFILE_HEADER);
  packed.set(state._vertexNormals, PROFILE_HEADER + ofVertices);
  return packed;
}

export function unpackAnimationGeometryData(state: ArrayLike<unknown>, geometry: AnyGeometry): void {
  // Makes numbers of text pieces as well, so a split string can be passed in.
  const values = Float64Array.from(state as ArrayLike<number>, Number);
  // In a profile's list place 3 holds the colour, so `triangles` means something only for a mesh
  // and is used only after the profile branch has returned.
  const [vertices, triangles] = [Math.trunc(values[2]), Math.trunc(values[3])];
  // The offsets follow the receiving geometry, not the values, so it must be of the kind that was
  // packed.
  const header = geometry.isMesh() ? MESH_HEADER : PROFILE_HEADER;
  const [colorAt, normalAt, matrixAt] = geometry.isMesh() ? [5, 6, 9] : [3, 4, 7];
  const color = new Color().setHex(values[colorAt]);
  const normal = new Vector3().fromArray(values, normalAt);
  const matrix = new Matrix4().fromArray(values, matrixAt);
  const positions = Float32Array.from(values.subarray(header, header + vertices * 3));
  // `slice` copies and keeps double precision, where the positions are narrowed to single.
  const normals = values.slice(header + vertices * 3, header + vertices * 6);
  const [moves, colors] = [values[0] > 0, values[1] > 0];
  if (!geometry.isMesh()) {
    geometry.setStoredGeometryDataForAnimations(moves, colors, vertices, color, normal, matrix, positions, normals);
    return;
  }
  // The colours start after both vertex lists, hence six numbers for each vertex.
  const paint = Float32Array.from(values.subarray(header + vertices * 6, header + vertices * 6 + triangles * 9));
  const rest = [color, normal, matrix, positions, normals, paint] as const;
  geometry.setStoredGeometryDataForAnimations(moves, colors, vertices, triangles, ...rest);
}

// The records

/** The records one after the other: the number of values that follow, the type, then the fields. */
export function packAnimationData(geometry: AnyGeometry, layout: RecordLayout = 'current'): PackedValue[] {
  const packed: PackedValue[] = [];
  for (const record of animationOf(geometry)._animationsData) {
    // `_dataSize` counts the type and the fields but not itself.
    packed.push(record._dataSize, record._type);
    // A comma would split the name once the values are joined as text. Names without one stay as
    // they are, and so do all names in the undo layout.
    const name = layout === 'undo' || !record._name.includes(',') ? record._name : encodeName(record._name);
    if (record instanceof TransformationData) {
      packTransformation(record, name, layout, packed);
      // Must directly follow its transformation, because reading adds the details to the last
      // record in the list.
      packDetails(record, packed);
    } else packChange(record, name, packed);
  }
  return packed;
}

function append(packed: PackedValue[], values: ArrayLike<number>): void {
  // Pushes one by one, since spreading a very long list into a single call can exceed the limit on
  // arguments.
  for (let index = 0; index < values.length; index++) packed.push(values[index]);
}

/**
 * Mind the order, which `readRecord` repeats: of single colours the new one comes before the
 * previous one, but of the colour and position lists the previous one comes first.
 */
function packChange(record: Exclude<AnyRecord, TransformationData>, name: string, packed: PackedValue[]): void {
  packed.push(record._startTime, record._endTime, record._tween, name);
  if (record instanceof ProfileChangeColorData) {
    packed.push(record._color.getHex(), record._prevColor.getHex());
  } else if (record instanceof ChangeColorData) {
    packed.push('', '', record._diffuse.getHex(), record._prevDiffuse.getHex());
    append(packed, record._prevColors);
    append(packed, record._colors);
  } else {
    append(packed, record._prevPositions);
    append(packed, record._positions);
  }
}

function packTransformation(
  record: TransformationData,
  name: string,
  layout: RecordLayout,
  packed: PackedValue[],
): void {
  const region = record._regionParameters;
  packed.push(record._mode, record._startTime, record._endTime, record._tween, name);
  packed.push(record._symmetry, record._proportion, record._direction, record._localTransformation);
  packed.push(record._individualTransformation, record._axisHeight, record._manualGizmo);
  // The place of this flag depends on the layout: here in the current one, at the very end in the
  // undo one.
  if (layout === 'current') packed.push(record._manualDirection);
  packed.push(record._selectionMode);
  const { _delta, _size, _center, _min, _max, _origin, _offset, _pivot, _xAxis, _yAxis, _zAxis } = record;
  const ofTool = [_delta, _size, _center, _min, _max, _origin, _offset, _pivot, _xAxis, _yAxis, _zAxis];
  const ofRegion = [region._min, region._max, region._center, region._normal, region._size, region._localSize];
  // Seventeen points make 51 numbers. Reading takes them in the same order.
  for (const { x, y, z } of [...ofTool, ...ofRegion]) packed.push(x, y, z);
  append(packed, region._verticesToTransform);
  if (layout === 'undo') packed.push(record._manualDirection);
}

function packDetails(record: TransformationData, packed: PackedValue[]): void {
  const { _bendingPlane, _dynamicOrigin, _reach, _wayInside, _sidesInside } = record;
  const { _pieces } = record._regionParameters;
  const isPlain = _bendingPlane === 'xz' && !_dynamicOrigin && _reach === 0 && _wayInside.lengthSq() === 0;
  // Plain transformations get no second record, which keeps the list short.
  if (isPlain && _pieces.length === 0) return;
  const details = [_bendingPlane, _dynamicOrigin, _reach, ..._wayInside.toArray(), ..._sidesInside.toArray()];
  // The nine details and the type make 10, so four pieces give a size of 14.
  packed.push(details.length + 1 + _pieces.length, DETAILS, ...details);
  append(packed, _pieces);
}

function readDetails(values: ValueReader, end: number, record: AnyRecord | undefined): void {
  // Details that follow another kind of record, or none at all, are ignored; the caller then moves
  // past them by their size.
  if (!(record instanceof TransformationData)) return;
  const plane = values.text();
  record._bendingPlane = BENDING_PLANES.find((one) => one === plane) ?? 'xz';
  record._dynamicOrigin = values.flag();
  record._reach = values.number();
  // Arguments are evaluated from left to right, so the values are taken as x, y, z.
  for (const vector of [record._wayInside, record._sidesInside])
    vector.set(values.number(), values.number(), values.number());
  const pieces: number[] = [];
  // Stops at the end of this record, or earlier when the values run out.
  while (values.place < end && !values.isAtEnd()) pieces.push(values.number());
  record._regionParameters._pieces = pieces;
}

/** Adds the records to the geometry; a long text is read where it stands. */
export function unpackAnimationData(
  packed: Packed,
  triangleAmount: number,
  geometry: AnyGeometry,
  layout: RecordLayout = 'current',
): void {
  const animation = animationOf(geometry);
  const values = readValues(packed);
  while (!values.isAtEnd()) {
    const start = values.place;
    const size = values.integer();
    // Written as a negation so that NaN ends the reading too, as zero and negative sizes do.
    // Without a size there is no telling where the next record begins.
    if (!(size > 0)) break;
    const record = readRecord(values, size, triangleAmount, geometry, layout);
    if (record) animation._animationsData.push(record);
    // Counts from the start of the record and not from where reading stopped, so unread fields do
    // no harm. A record of size 68 at place 0 is followed by one at 69.
    values.moveTo(start + size + 1);
  }
  // The records went straight into the list, so the end of the timeline and the flags of the
  // snapshot have yet to be worked out.
  animation.updateMaxTime();
}

export function unpackAnimationDataOld(packed: Packed, triangleAmount: number, geometry: AnyGeometry): void {
  unpackAnimationData(packed, triangleAmount, geometry, 'old');
}

/**
 * Gives null for a type it doesn't know and for lists that cannot fit; the caller then skips the
 * record and goes on.
 */
function readRecord(
  values: ValueReader,
  size: number,
  triangleAmount: number,
  geometry: AnyGeometry,
  layout: RecordLayout,
): AnyRecord | null {
  // Taken before the type is read, because the size includes the type.
  const end = values.place + size;
  const type = values.text();
  if (type === 'transformation') return readTransformation(values, size, layout);
  // Changes the record before it and adds none: this type also meets the condition on the next
  // line and returns null.
  if (type === DETAILS) readDetails(values, end, animationOf(geometry)._animationsData.at(-1));
  if (type !== 'colorChange' && type !== 'morphTarget') return null;
  const [startTime, endTime, tween] = [values.number(), values.number(), values.text()];
  const times = [decodeName(values.text()), startTime, endTime, tween] as const;
  if (type === 'morphTarget') {
    const state = animationOf(geometry)._storedBeforeGeometryData;
    // The record does not say how long its lists are, so the snapshot has to. Two vertices give 6
    // numbers a list, and both lists together must fit into the record and into what is left.
    // Without a snapshot the record is dropped.
    const count = (state?._vertexAmount ?? 0) * 3;
    return state && count * 2 <= Math.min(size, values.mostLeft)
      ? new MorphTargetData(values.floats(count), values.floats(count), ...times)
      : null;
  }
  if (!geometry.isMesh()) {
    // The new colour is stored first, but the constructor takes the previous one first.
    const color = new Color().setHex(values.integer());
    return new ProfileChangeColorData(new Color().setHex(values.integer()), color, ...times);
  }
  // Two lists of nine numbers a triangle: twelve triangles need 216. The negation also turns away
  // a NaN amount.
  if (!(triangleAmount * 18 <= Math.min(size, values.mostLeft))) return null;
  // Steps over the two places that `packChange` leaves empty before the colours.
  values.text();
  values.text();
  const diffuse = new Color().setHex(values.integer());
  const previous = new Color().setHex(values.integer());
  const [before, after] = [values.floats(triangleAmount * 9), values.floats(triangleAmount * 9)];
  return new ChangeColorData(before, after, previous, diffuse, ...times);
}

/**
 * Each call on `values` moves it along, and object properties are evaluated in the order written.
 * The order of the properties below is therefore the stored order, and rearranging them would mix
 * up the fields.
 */
function readTransformation(values: ValueReader, size: number, layout: RecordLayout): TransformationData {
  const point = () => ({ x: values.number(), y: values.number(), z: values.number() });
  const mode = values.text();
  const [startTime, endTime, tween] = [values.number(), values.number(), values.text()];
  const name = decodeName(values.text());
  const flags = { symmetry: values.flag(), proportion: values.flag(), direction: values.text() };
  const places = { localTransformation: values.flag(), individualTransformation: values.flag() };
  const axis = { axisHeight: values.number(), manualGizmo: values.flag() };
  // `&&` keeps the other layouts from taking a value here, which would shift all that follows.
  const manualDirection = layout === 'current' && values.flag();
  const selectionMode = values.text();
  const delta = point();
  const settings = {
    ...flags,
    ...places,
    ...axis,
    manualDirection,
    size: point(),
    center: point(),
    min: point(),
    max: point(),
    origin: point(),
    offset: point(),
    pivot: point(),
    xAxis: point(),
    yAxis: point(),
    zAxis: point(),
  };
  const bounds = { _min: point(), _max: point(), _center: point(), _normal: point(), _size: point() };
  // Old files do not say how large the region was along its own axes.
  const _localSize = layout === 'old' ? bounds._size : point();
  const _verticesToTransform: number[] = [];
  // What remains after the type and the fixed fields are the vertex ids: 68 - 66 = 2. The old
  // layout has four values fewer, three for the local size and one for the manual direction.
  const count = size - (layout === 'old' ? 62 : 66);
  while (_verticesToTransform.length < count && !values.isAtEnd()) _verticesToTransform.push(values.number());
  // The 66 include this flag, so the loop above has stopped just before it.
  if (layout === 'undo') settings.manualDirection = values.flag();
  const region = { ...bounds, _localSize, _verticesToTransform };
  return new TransformationData(mode, delta, settings, name, selectionMode, region, startTime, endTime, tween);
}

// Runs when the module is loaded and puts the functions on the shared namespace.
THREEkv.AnimationUtils = functions;
