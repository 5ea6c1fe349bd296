import { hooks } from '../base/hooks';
import { THREEkv } from '../base/namespace';
import type { Units } from '../base/units';
import type { SceneObject } from '../geometry/contracts';
import { decodeName, encodeName } from '../geometry/group';
import type { Dimension as DimensionContract, DimensionType } from './contracts';
import { Dimension } from './dimension';

const RECORD_LENGTH = 14;

/**
 * A dimension as the undo log keeps it: its uuid, type, name, whether that name is the user's, the colours of points,
 * lines, text and arc, visibility, the place and the direction of the label, and up to three vertices.
 */
export type PackedDimension = (string | number | null)[];

interface DimensionRecord {
  type: DimensionType;
  name: string;
  customNameUsed: boolean;
  colors: string[];
  isVisible: boolean;
  labelDelta: number;
  labelDirection: string | undefined;
  vertexIds: number[];
}

function valuesOf(dimension: DimensionContract): PackedDimension {
  const own = dimension as Dimension;
  return [
    own._type,
    own._name,
    String(own._customNameUsed),
    own._pointColor,
    own._lineColor,
    own._textColor,
    own._arcColor,
    String(own._isVisible),
    own._spriteDelta,
    own._labelDir ?? '',
    ...Array.from({ length: 3 }, (_, place) => own._vertexIds[place] ?? null),
  ];
}

/** Makes a dimension for an object without attaching it; none when the object lacks one of its vertices. */
function makeDimension(record: DimensionRecord, object: SceneObject, units: Units): Dimension | null {
  const { geometry, uuid } = object;
  const needed = record.type === 'angle' ? 3 : 2;
  const isVertex = (id: number) => Number.isInteger(id) && id >= 0 && id < geometry.getVertexAmount();
  if (record.vertexIds.length < needed || !record.vertexIds.every(isVertex)) {
    hooks.reportWarning(`Left out the dimension "${record.name}": its vertices are missing.`);
    return null;
  }
  const [point, line, text, arc] = record.colors;
  const dimension = new Dimension(record.type, uuid, geometry, record.vertexIds, 0, units, point, line, text, arc);
  dimension._customNameUsed = record.customNameUsed;
  // Any other text says the value, and that in the units of the time when it was stored.
  if (record.customNameUsed) dimension.setName(record.name);
  dimension._tmpIsVisible = record.isVisible;
  dimension._isVisible = record.isVisible;
  dimension.toggleVisibility();
  dimension.moveLabel(Number.isFinite(record.labelDelta) ? record.labelDelta : undefined);
  dimension._labelDir = record.labelDirection;
  return dimension;
}

export function attachDimension(object: SceneObject, dimension: Dimension | null): void {
  if (!dimension) return;
  object.add(dimension);
  object.getDimensions().push(dimension);
}

/** One undo record, read from the type on. */
function readRecord(values: readonly unknown[], from: number): DimensionRecord {
  const text = (place: number) => String(values[from + place] ?? '');
  return {
    type: text(0) === 'angle' ? 'angle' : 'length',
    name: text(1),
    customNameUsed: text(2) === 'true',
    colors: [text(3), text(4), text(5), text(6)],
    isVisible: text(7) === 'true',
    labelDelta: Number(values[from + 8]),
    labelDirection: text(9) || undefined,
    vertexIds: values
      .slice(from + 10, from + 13)
      .filter((id) => id !== null && id !== undefined && Number(id) !== -1)
      .map(Number),
  };
}

function packDimension(dimension: DimensionContract): PackedDimension {
  const packed = [dimension.uuid, ...valuesOf(dimension)];
  packed[9] = String(packed[9]);
  return packed;
}

/** The records of all dimensions of an object, one after the other. */
function extractDimensionsData(object: SceneObject): PackedDimension {
  return object.getDimensions().flatMap((dimension) => [dimension.uuid, ...valuesOf(dimension)]);
}

function unpackDimension(packed: readonly unknown[], object: SceneObject, units: Units): Dimension | null {
  const dimension = makeDimension(readRecord(packed, 1), object, units);
  if (dimension) Object.assign(dimension, { uuid: String(packed[0]) });
  return dimension;
}

function rebuildDimensionsFromExtractedData(object: SceneObject, units: Units, records: readonly unknown[]): void {
  if (object.hasDimensions()) object.removeAllDimensions();
  for (let at = 0; at + RECORD_LENGTH <= records.length; at += RECORD_LENGTH) {
    attachDimension(object, unpackDimension(records.slice(at, at + RECORD_LENGTH), object, units));
  }
}

/** The dimensions of an object as one text without commas in its values, as files keep them. */
export function writeDimensions(object: SceneObject): string {
  return object
    .getDimensions()
    .flatMap((dimension) => {
      const values = valuesOf(dimension);
      values[1] = encodeName(String(values[1]));
      return values.map((value) => value ?? -1);
    })
    .join(',');
}

/** Adds the dimensions of a stored text to an object, in millimetres. */
export function readDimensions(text: string, object: SceneObject): void {
  const values = text.split(',');
  const length = RECORD_LENGTH - 1;
  for (let at = 0; at + length <= values.length; at += length) {
    const record = readRecord(values, at);
    attachDimension(object, makeDimension({ ...record, name: decodeName(record.name) }, object, 'mm'));
  }
}

const functions = {
  packDimension,
  extractDimensionsData,
  unpackDimension,
  rebuildDimensionsFromExtractedData,
  textToUTF16: encodeName,
  UTF16ToText: decodeName,
};

declare module '../base/namespace' {
  interface KernelMembers {
    DimensionUtils: Readonly<typeof functions>;
  }
}

THREEkv.DimensionUtils = functions;
