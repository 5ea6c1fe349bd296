/*
 * Brings objects that older programs stored as a text or as a plain record into the form of a
 * package. A text is cut into fields, each turned into a value by the reader that a table gives
 * for its name, and the record so made takes the same way as a plain one. There the format version
 * is checked, the kind of geometry settled and the fields listed for that kind copied.
 */
import { makeRecord, ObjectPackage, type OldObjectPackage } from './objectPackage';

export const GEOMETRY_TYPES = { mesh: 1, profile: 2 } as const;

/**
 * A 1 is stored as 10000 in base 36, which reads "7ps".
 */
const ENCODING_SCALE = 10_000;
const SUPPORTED_FORMATS: unknown[] = [undefined, null, '1.0', '2.0'];

type Reader = (value: string) => unknown;
type NumberArray = new (length: number) => Float64Array | Float32Array | Int32Array | Uint32Array | Uint8Array;

/** Reads numbers written with base 36, each times ten thousand, where they stand in the text. */
function readList(text: string, Numbers: NumberArray): ArrayLike<number> {
  // Counting the commas first gives the array its size, so a long list need not be split into as
  // many strings at once.
  let amount = 1;
  for (let comma = text.indexOf(','); comma >= 0; comma = text.indexOf(',', comma + 1)) amount++;
  const numbers = new Numbers(amount);
  let start = 0;
  for (let index = 0; index < amount; index++) {
    const comma = text.indexOf(',', start);
    numbers[index] = Number.parseInt(text.slice(start, comma < 0 ? undefined : comma), 36) / ENCODING_SCALE;
    start = comma + 1;
  }
  return numbers;
}

const listOf =
  (Numbers: NumberArray): Reader =>
  (value) =>
    readList(value, Numbers);
const asText: Reader = (value) => value;
const asWhole: Reader = (value) => Number.parseInt(value, 10);

/** The names of an old text with their fields. Faces stay in doubles: the oldest ones carry colours among the ids. */
const FIELDS: Record<string, [field: string, read: Reader]> = {
  $GeometryPackage: ['formatVersion', asText],
  $packageStructureVersion: ['packageStructureVersion', asWhole],
  $packerName: ['packerName', asText],
  $GeometryType: ['geometryType', (value) => (value === 'profile' ? GEOMETRY_TYPES.profile : GEOMETRY_TYPES.mesh)],
  $GlobalColor: ['globalColor', asText],
  $GlobalTexture: ['globalTexture', asText],
  $GlobalOpacity: ['globalOpacity', Number.parseFloat],
  $Vertices: ['vertices', listOf(Float64Array)],
  $VertexColors: ['vertexColors', listOf(Float32Array)],
  $Faces: ['faces', listOf(Float64Array)],
  $FaceColors: ['faceColors', listOf(Float32Array)],
  $FacePolygonsAndGroups: ['facePolygonsAndGroups', listOf(Uint32Array)],
  $FaceTextures: ['faceTextures', listOf(Uint8Array)],
  $TextureKeys: ['textureKeys', (value) => value.split(',')],
  $Edges: ['edges', listOf(Uint32Array)],
  $Splines: ['splines', listOf(Float32Array)],
  $SplineVertexStartAmount: ['splineVertexStartCount', listOf(Uint32Array)],
  $SplineVertexIds: ['splineVertexIds', listOf(Uint32Array)],
  $Arcs: ['arcs', listOf(Float32Array)],
  $GroupIndex: ['groupIndex', asWhole],
  $StoredGeometryDataForAnimations: ['storedGeometryDataForAnimations', (value) => value.split(',')],
  $Animations: ['animations', asText],
  $ObjectProperties: ['objectProperties', listOf(Uint8Array)],
  $GroupObject: ['groupObject', asText],
  glbFile: ['glbFile', asText],
};

const ANY_FIELDS = [
  'globalColor',
  'groupIndex',
  'groupObject',
  'vertices',
  'storedGeometryDataForAnimations',
  'animations',
];
const MESH_FIELDS = [
  'globalTexture',
  'globalOpacity',
  'vertexColors',
  'faces',
  'faceColors',
  'faceTextures',
  'textureKeys',
  'facePolygonsAndGroups',
  'objectProperties',
];
/**
 * The counts have no entry in FIELDS; a text brings them in through the branch for names with
 * Count or Size.
 */
const PROFILE_FIELDS = [
  'verticesCount',
  'edgesCount',
  'edges',
  'splinesCount',
  'splines',
  'splineVertexStartCount',
  'splineVertexIds',
  'arcsCount',
  'arcs',
];

/**
 * Takes a word, a number or the flag of a profile, in this order; zero or an unreadable type falls
 * through to the flag, and without it the result is a mesh.
 */
function readGeometryType({ geometryType, isProfile }: Readonly<Record<string, unknown>>): number {
  if (geometryType === 'mesh' || geometryType === 'profile') return GEOMETRY_TYPES[geometryType];
  return Number(geometryType) || (isProfile === true ? GEOMETRY_TYPES.profile : GEOMETRY_TYPES.mesh);
}

/** Makes a package of a record of an older program. */
export function rebuildObjectPackage(record: Readonly<Record<string, unknown>>): OldObjectPackage {
  if (!SUPPORTED_FORMATS.includes(record.formatVersion)) {
    throw new Error(`Unsupported geometry package version: ${record.formatVersion}`);
  }
  const rebuilt = new ObjectPackage() as OldObjectPackage;
  rebuilt.packageStructureVersion = Number(record.packageStructureVersion) || 0;
  rebuilt.packerName = typeof record.packerName === 'string' ? record.packerName : undefined;
  rebuilt.geometryType = readGeometryType(record);
  const isMesh = rebuilt.geometryType === GEOMETRY_TYPES.mesh;
  // A field that the record lacks is still set, to undefined.
  for (const field of [...ANY_FIELDS, ...(isMesh ? MESH_FIELDS : PROFILE_FIELDS)]) rebuilt[field] = record[field];
  // glbFile changes its name here and only goes along with a mesh.
  if (isMesh) rebuilt.gltfPackage = record.glbFile;
  return rebuilt;
}

/** Reads the text form that older programs stored: fields of a name and a value between semicolons. */
export function parseOldPackage(text: string): OldObjectPackage {
  const record = makeRecord<unknown>();
  // Set before the fields are read, so that a text without a version is refused and does not pass
  // as a plain record, which may lack one.
  record.formatVersion = '';
  for (const field of text.split(';')) {
    const [key, value] = field.split('=', 2);
    // Also passes over the empty piece after a last semicolon.
    if (!key || !value) continue;
    // Counts are plain decimal numbers and keep their name without the dollar sign: $arcsCount=2
    // sets arcsCount to 2.
    if (key.search(/Count|Size/) > 0) record[key.replace(/^\$/, '')] = Number.parseInt(value, 10);
    else if (Object.hasOwn(FIELDS, key)) {
      // Asking for own names keeps words such as constructor from finding something inherited;
      // names outside the table are ignored.
      const [name, read] = FIELDS[key];
      record[name] = read(value);
    }
  }
  return rebuildObjectPackage(record);
}
