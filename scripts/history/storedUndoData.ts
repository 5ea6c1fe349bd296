import { isPlainRecord } from '../core/plainData';

/** Smaller arrays are written with their record. */
const LARGE = 64 * 1024;

const ARRAY_TYPES = { Float64Array, Float32Array, Int32Array, Uint32Array, Uint16Array, Uint8Array };
type LargeArray = InstanceType<(typeof ARRAY_TYPES)[keyof typeof ARRAY_TYPES]>;

/** A large array as the database holds it: as a file, whose bytes it neither copies nor reads on the page's thread. */
interface ArrayFile {
  arrayType: keyof typeof ARRAY_TYPES;
  bytes: Blob;
}

const isArrayFile = (value: Record<string, unknown>): value is Record<string, unknown> & ArrayFile =>
  value['bytes'] instanceof Blob && Object.hasOwn(ARRAY_TYPES, String(value['arrayType']));

function isLargeArray(value: unknown): value is LargeArray {
  return ArrayBuffer.isView(value) && value.byteLength > LARGE && Object.hasOwn(ARRAY_TYPES, value.constructor.name);
}

/** The data with its large arrays as files. */
export function toStoredForm(data: unknown): unknown {
  if (isLargeArray(data)) {
    return { arrayType: data.constructor.name, bytes: new Blob([data as LargeArray & ArrayBufferView<ArrayBuffer>]) };
  }
  if (!isPlainRecord(data)) return data;
  return Object.fromEntries(Object.entries(data).map(([name, value]) => [name, toStoredForm(value)]));
}

async function read(data: unknown, leftAsFile?: string): Promise<unknown> {
  if (!isPlainRecord(data)) return data;
  if (isArrayFile(data)) return new ARRAY_TYPES[data.arrayType](await data.bytes.arrayBuffer());
  const readMember = (name: string, value: unknown) =>
    name === leftAsFile && isPlainRecord(value) && isArrayFile(value) ? value.bytes : read(value, leftAsFile);
  const entries = Object.entries(data).map(async ([name, value]) => [name, await readMember(name, value)] as const);
  return Object.fromEntries(await Promise.all(entries));
}

/** The data as it was given to be stored. */
export const fromStoredForm = (data: unknown): Promise<unknown> => read(data);

/**
 * The same of an object's packed geometry, with the places in pictures as a file: undo mostly finds the geometry in
 * place, and reading this much of it would take longer than all else.
 */
export const fromStoredValues = (data: unknown): Promise<unknown> => read(data, 'faceUVs');
