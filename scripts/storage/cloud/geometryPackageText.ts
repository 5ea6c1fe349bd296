// A form of geometry for callers outside of the editor, who get it from the cloud storage. What the editor itself stores
// doesn't come through here: `kernel/geometry/packages` writes and reads it.
type NumberList = ArrayLike<number>;

/** The geometry of one object as the text form takes it; further fields travel under their own names. */
export interface GeometryRecord {
  packageStructureVersion?: number;
  geometryType?: number;
  isProfile?: boolean;
  globalColor?: string | number;
  colorsCache?: string | number;
  globalTexture?: string | number;
  globalOpacity?: number;
  groupIndex?: number;
  packerName?: string;
  [field: string]: unknown;
}

interface ListField {
  key: string;
  field: string;
  List: { from(values: Iterable<number>): NumberList };
}

const SCALE = 10000;
const MESH = 1;
const PROFILE = 2;

const MESH_LISTS: readonly ListField[] = [
  { key: '$VertexColors', field: 'vertexColors', List: Float32Array },
  { key: '$Faces', field: 'faces', List: Int32Array },
  { key: '$FacePolygonsAndGroups', field: 'facePolygonsAndGroups', List: Uint32Array },
  { key: '$FaceTextures', field: 'faceTextures', List: Uint8Array },
  { key: '$FaceUVs', field: 'faceUVs', List: Float32Array },
];
const PROFILE_LISTS: readonly ListField[] = [
  { key: '$Edges', field: 'edges', List: Uint32Array },
  { key: '$Splines', field: 'splines', List: Float32Array },
  { key: '$SplineVertexStartAmount', field: 'splineVertexStartCount', List: Uint32Array },
  { key: '$SplineVertexIds', field: 'splineVertexIds', List: Uint32Array },
  { key: '$Arcs', field: 'arcs', List: Float32Array },
];
const VERTICES: ListField = { key: '$Vertices', field: 'vertices', List: Float32Array };
const LISTS = [VERTICES, ...MESH_LISTS, ...PROFILE_LISTS];

const TEXTS: Record<string, string> = {
  $GeometryPackage: 'formatVersion',
  $SourceType: 'sourceType',
  $GlobalColor: 'globalColor',
  $GlobalTexture: 'globalTexture',
  $PackerName: 'packerName',
};
const NUMBERS: Record<string, string> = {
  $packageStructureVersion: 'packageStructureVersion',
  $GlobalOpacity: 'globalOpacity',
  $GroupIndex: 'groupIndex',
};

const NOT_FURTHER = new Set([
  'resultRoot',
  'hasHeader',
  'packageStructureVersion',
  'packerName',
  'geometryType',
  'positionsSize',
  'verticesCount',
  'facesCount',
  'polygonsCount',
  'globalColor',
  'globalTexture',
  'globalOpacity',
  'groupIndex',
  'immutable',
  ...LISTS.map(({ field }) => field),
]);

const isAmount = (key: string) => key.indexOf('Count') > 0 || key.indexOf('Size') > 0;

const encodeList = (list: unknown) =>
  Array.from((list ?? []) as NumberList, (value) => Math.floor(value * SCALE).toString(36)).join(',');

function* writeEntries(record: GeometryRecord): Generator<readonly [key: string, value: unknown]> {
  const isPlain = Object.getPrototypeOf(record) === Object.prototype;
  const type = record.geometryType ?? (record.isProfile ? PROFILE : MESH);
  const color = record.globalColor ?? record.colorsCache;
  yield ['$GeometryPackage', '1.0'];
  yield ['$SourceType', isPlain ? 'PureObject' : 'GeometryPackage'];
  yield ['$packageStructureVersion', record.packageStructureVersion ?? 0];
  yield ['$GeometryType', type];
  if (color !== undefined) yield ['$GlobalColor', color];
  yield ['$GlobalTexture', record.globalTexture ?? ''];
  yield ['$GlobalOpacity', record.globalOpacity ?? ''];
  for (const { key, field } of [VERTICES, ...(type === MESH ? MESH_LISTS : PROFILE_LISTS)]) {
    yield [key, encodeList(record[field])];
  }
  yield ['$GroupIndex', record.groupIndex ?? 0];
  yield ['$PackerName', record.packerName ?? '0'];
  for (const [name, value] of Object.entries(record)) {
    if (NOT_FURTHER.has(name) || value === null || value === undefined) continue;
    yield [name, isAmount(name) ? value : encodeURIComponent(String(value))];
  }
}

/** One object's geometry as a single line of text with four decimals. */
export function serializeGeometryPackage(record: GeometryRecord): { geometryFileContent: string } {
  return { geometryFileContent: Array.from(writeEntries(record), ([key, value]) => `${key}=${value};`).join('') };
}

export function deserializeObjectPackage(input: string | { geometryFileContent: string }): GeometryRecord {
  const text = typeof input === 'string' ? input : input.geometryFileContent;
  const extensions: Record<string, string> = {};
  const record: GeometryRecord = {
    formatVersion: '',
    packageStructureVersion: 0,
    packerName: '',
    sourceType: '',
    ...Object.fromEntries(LISTS.filter(({ field }) => field !== 'edges').map(({ field }) => [field, null])),
    arcVertexStartCount: null,
    arcVertexIds: null,
    extensions,
  };
  for (const piece of text.split(';')) {
    const [key, value] = piece.split('=');
    if (!key || !value) continue;
    const list = LISTS.find((field) => field.key === key);
    const textField = TEXTS[key];
    const numberField = NUMBERS[key];
    if (list)
      record[list.field] = list.List.from(value.split(',').map((digits) => Number.parseInt(digits, 36) / SCALE));
    else if (isAmount(key)) record[key.replace(/^\$/, '')] = Number.parseInt(value, 10);
    else if (key === '$GeometryType') record.geometryType = Number(value) === PROFILE ? PROFILE : MESH;
    else if (textField) record[textField] = value;
    else if (numberField) record[numberField] = Number(value);
    else extensions[key] = decodeURIComponent(value);
  }
  return record;
}
