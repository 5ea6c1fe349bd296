import protobuf from 'protobufjs';

const PACKAGE = 'cura.proto';

const { root } = protobuf.parse(`
  syntax = "proto3";
  package ${PACKAGE};

  message Setting { string name = 1; bytes value = 2; }
  message SettingList { repeated Setting settings = 1; }
  message SettingExtruder { string name = 1; int32 extruder = 2; }
  message Extruder { int32 id = 1; SettingList settings = 2; }
  message Object { int64 id = 1; bytes vertices = 2; bytes normals = 3; bytes indices = 4; repeated Setting settings = 5; }
  message ObjectList { repeated Object objects = 1; repeated Setting settings = 2; }
  message Slice {
    repeated ObjectList object_lists = 1;
    SettingList global_settings = 2;
    repeated Extruder extruders = 3;
    repeated SettingExtruder limit_to_extruder = 4;
  }

  message Progress { float amount = 1; }
  message GCodeLayer { bytes data = 2; }
  message GCodePrefix { bytes data = 2; }
  message MaterialEstimates { int64 id = 1; float material_amount = 2; }
  message PrintTimeMaterialEstimates {
    float time_none = 1; float time_inset_0 = 2; float time_inset_x = 3; float time_skin = 4; float time_support = 5;
    float time_skirt = 6; float time_infill = 7; float time_support_infill = 8; float time_travel = 9;
    float time_retract = 10; float time_support_interface = 11;
    repeated MaterialEstimates materialEstimates = 13;
  }
  message PathSegment {
    int32 extruder = 1; int32 point_type = 2; bytes points = 3; bytes line_type = 4; bytes line_width = 5;
    bytes line_thickness = 6; bytes line_feedrate = 7;
  }
  message LayerOptimized { int32 id = 1; float height = 2; float thickness = 3; repeated PathSegment path_segment = 4; }
  message SlicingFinished {}
`);

export type Bytes = Uint8Array<ArrayBuffer>;

export enum PointType {
  Point2D,
  Point3D,
}

export enum LineType {
  NoneType,
  OuterWall,
  InnerWall,
  Skin,
  Support,
  SkirtBrim,
  Infill,
  SupportInfill,
  MoveCombing,
  MoveRetraction,
  SupportInterface,
  NumPrintFeatureTypes,
}

export interface Setting {
  name: string;
  /** The value's text in UTF-8. */
  value: Bytes;
}

interface SliceObject {
  id: number;
  /** 32-bit floats, three corners a triangle, in millimetres from the centre of the plate. */
  vertices: Bytes;
  settings: Setting[];
}

/** n moves have n + 1 points and n of all the rest: types as bytes, everything else as floats that are not aligned. */
export interface PathSegment {
  extruder: number;
  pointType: PointType;
  points: Bytes;
  lineType: Bytes;
  lineWidth: Bytes;
  lineThickness: Bytes;
  /** Millimetres a second. */
  lineFeedrate: Bytes;
}

/** Lengths are millimetres, in the coordinates of the G-code. */
export interface LayerOptimized {
  id: number;
  height: number;
  thickness: number;
  pathSegment: PathSegment[];
}

/** Seconds; the material in cubic millimetres. */
export interface PrintTimeMaterialEstimates {
  timeNone: number;
  timeInset_0: number;
  timeInsetX: number;
  timeSkin: number;
  timeSupport: number;
  timeSkirt: number;
  timeInfill: number;
  timeSupportInfill: number;
  timeTravel: number;
  timeRetract: number;
  timeSupportInterface: number;
  materialEstimates: { id: number; materialAmount: number }[];
}

export interface Messages {
  Slice: {
    objectLists: { objects: SliceObject[] }[];
    globalSettings: { settings: Setting[] } | null;
    extruders: { id: number; settings: { settings: Setting[] } | null }[];
  };
  Progress: { amount: number };
  GCodeLayer: { data: Bytes };
  GCodePrefix: { data: Bytes };
  PrintTimeMaterialEstimates: PrintTimeMaterialEstimates;
  LayerOptimized: LayerOptimized;
  SlicingFinished: Record<string, never>;
}

export const fullTypeName = (type: keyof Messages) => `${PACKAGE}.${type}`;

/** Left by the last message, for its memory: fresh memory takes longer than the encoding. */
let spareWriter: protobuf.Writer | undefined;
const MOST_KEPT = 2 ** 24;

/** The bytes lie in a buffer of their own, which can be transferred. */
export function encode<Type extends keyof Messages>(type: Type, message: Messages[Type]): Bytes {
  const writer = spareWriter?.reset() ?? new protobuf.Writer();
  spareWriter = undefined;
  const bytes = new Uint8Array(root.lookupType(fullTypeName(type)).encode(message, writer).finish(true));
  if (bytes.length <= MOST_KEPT) spareWriter = writer;
  return bytes;
}

/** The byte fields of the result are views into the given bytes. */
export function decode<Type extends keyof Messages>(type: Type, bytes: Uint8Array): Messages[Type] {
  const schema = root.lookupType(fullTypeName(type));
  return schema.toObject(schema.decode(bytes), { defaults: true, longs: Number }) as Messages[Type];
}

export type SettingTexts = Readonly<Record<string, string>>;

const toSettingList = (settings: SettingTexts): Setting[] =>
  Object.entries(settings).map(([name, text]) => ({ name, value: new TextEncoder().encode(text) }));

export const bytesOf = ({ buffer, byteOffset, byteLength }: ArrayBufferView<ArrayBuffer>): Bytes =>
  new Uint8Array(buffer, byteOffset, byteLength);

/** The byte fields are not aligned for floats. */
export const floatsOf = (bytes: Uint8Array) => new Float32Array(new Uint8Array(bytes).buffer);

/** One print for the one extruder, which has the same settings as the whole. */
export function encodeSlice(
  objects: readonly { positions: Float32Array<ArrayBuffer>; settings: SettingTexts }[],
  printSettings: SettingTexts,
): Bytes {
  const list = { settings: toSettingList(printSettings) };
  const entries = objects.map(({ positions, settings }, id) => ({
    id,
    vertices: bytesOf(positions),
    settings: toSettingList(settings),
  }));
  return encode('Slice', {
    objectLists: [{ objects: entries }],
    globalSettings: list,
    extruders: [{ id: 0, settings: list }],
  });
}

export type SlicerWorkerRequest = { fn: 'slice' | 'x3g'; args: [Bytes] };

/** The message without a name is a worker's first: its engine is loaded. A failure is an error of the worker. */
export type SlicerWorkerAnswer =
  | { fn?: undefined }
  | { fn: 'pb'; args: [fullTypeName: string, message: Bytes] }
  | { fn: 'print' | 'printErr'; args: [line: string] }
  | { fn: 'x3g'; args: [Bytes] };

export type SlicerWorkerMessage = SlicerWorkerRequest | SlicerWorkerAnswer;
