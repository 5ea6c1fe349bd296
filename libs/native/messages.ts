import protobuf from 'protobufjs/minimal.js';

const { Reader, Writer } = protobuf;
type Reader = protobuf.Reader;
type Writer = protobuf.Writer;

export type Bytes = Uint8Array<ArrayBuffer>;

/** How one field travels: what stands for "unset", and how a set value is written and read. */
interface FieldType<Value> {
  wireType: 0 | 1 | 2;
  empty(): Value;
  write(writer: Writer, value: Value): void;
  /** A repeated field adds to what it has read so far. */
  read(reader: Reader, soFar: Value): Value;
}

/** A field that is written once for each of its parts, and so not at all when it has none. */
interface RepeatedField<Value> extends FieldType<Value> {
  partsOf?(value: Value): Value[];
}

export const bytes: FieldType<Uint8Array> = {
  wireType: 2,
  empty: () => new Uint8Array(0),
  write: (writer, value) => writer.bytes(value),
  read: (reader) => reader.bytes(),
};

export const integer: FieldType<number> = {
  wireType: 0,
  empty: () => 0,
  write: (writer, value) => writer.int32(value),
  read: (reader) => reader.int32(),
};

export const real: FieldType<number> = {
  wireType: 1,
  empty: () => 0,
  write: (writer, value) => writer.double(value),
  read: (reader) => reader.double(),
};

export const flag: FieldType<boolean> = {
  wireType: 0,
  empty: () => false,
  write: (writer, value) => writer.bool(value),
  read: (reader) => reader.bool(),
};

/** A list of numbers in one field. */
export const packed = (kind: 'int32' | 'float'): RepeatedField<number[]> => ({
  wireType: 2,
  empty: () => [],
  partsOf: (numbers) => (numbers.length > 0 ? [numbers] : []),
  write(writer, numbers) {
    writer.fork();
    for (const number of numbers) writer[kind](number);
    writer.ldelim();
  },
  read(reader, numbers) {
    for (const end = reader.uint32() + reader.pos; reader.pos < end; ) numbers.push(reader[kind]());
    return numbers;
  },
});

export const repeated = <Item>(type: FieldType<Item>): RepeatedField<Item[]> => ({
  wireType: type.wireType,
  empty: () => [],
  partsOf: (items) => items.map((item) => [item]),
  write: (writer, [item]) => type.write(writer, item),
  read(reader, items) {
    items.push(type.read(reader, type.empty()));
    return items;
  },
});

type Fields<Value> = { [Name in keyof Value]: RepeatedField<Value[Name]> };

/** One message of a module's schema. */
interface MessageType<Value> extends FieldType<Value> {
  /** Fields left out are unset; the bytes have a buffer of their own, ready to be handed to a worker. */
  encode(value: Partial<Value>): Bytes;
  decode(data: ArrayBuffer | Uint8Array): Value;
}

/** Small messages share a slab of the library's. */
const inOwnBuffer = (data: Uint8Array) =>
  (data.byteLength === data.buffer.byteLength ? data : new Uint8Array(data)) as Bytes;

/** A message whose fields are numbered from 1 in the order given. */
export function message<Value extends object>(fields: Fields<Value>): MessageType<Value> {
  const names = Object.keys(fields) as (keyof Value & string)[];

  function writeFields(writer: Writer, value: Partial<Value>): Writer {
    for (const [index, name] of names.entries()) {
      const set = value[name] as Value[typeof name] | undefined;
      if (set === undefined) continue;
      for (const part of fields[name].partsOf?.(set) ?? [set]) {
        writer.uint32(((index + 1) << 3) | fields[name].wireType);
        fields[name].write(writer, part);
      }
    }
    return writer;
  }

  function readFields(reader: Reader, end: number): Value {
    const value = type.empty();
    while (reader.pos < end) {
      const tag = reader.uint32();
      const name = names[(tag >>> 3) - 1];
      if (name === undefined) reader.skipType(tag & 7);
      else value[name] = fields[name].read(reader, value[name]);
    }
    return value;
  }

  const type: MessageType<Value> = {
    wireType: 2,
    empty: () => Object.fromEntries(names.map((name) => [name, fields[name].empty()])) as Value,
    write: (writer, value) => void writeFields(writer.fork(), value).ldelim(),
    read: (reader) => readFields(reader, reader.uint32() + reader.pos),
    encode: (value) => inOwnBuffer(writeFields(Writer.create(), value).finish()),
    decode(data) {
      const reader = Reader.create(data instanceof Uint8Array ? data : new Uint8Array(data));
      return readFields(reader, reader.len);
    },
  };
  return type;
}

/** What a message carries, as a type. */
export type ValueOf<Type> = Type extends MessageType<infer Value> ? Value : never;

/** The part of the buffer that the array shows. */
export function bytesOf({ buffer, byteOffset, byteLength }: ArrayBufferView): Uint8Array {
  return new Uint8Array(buffer, byteOffset, byteLength);
}

/** Fields lie anywhere in a message, numbers only at multiples of their size: hence a copy. */
export function readArray<Kind>(Kind: new (buffer: ArrayBuffer) => Kind, field: Uint8Array): Kind {
  return new Kind(new Uint8Array(field).buffer);
}
