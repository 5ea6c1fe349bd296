import { isRecord } from '../outsideValues';
import { ContentError } from './contentError';

export type ItemType = 'project' | 'savedObjects';

export interface StoredObject {
  uuid: string;
  matrix?: number[];
  geometryTimestamp?: string | number;
  overrideGeometryVersions?: boolean;
  [further: string]: unknown;
}

/** An item as its document keeps it. */
export interface StoredItem {
  id: string;
  key: string;
  name: string;
  created: string;
  updated: string;
  folderKey?: string;
  recycled?: boolean;
  objects: Record<string, StoredObject>;
  /** The newest stored geometry version of each object. */
  newestGeometry?: Record<string, string>;
  [further: string]: unknown;
}

/** What a client sends of an item. */
export type ItemMetadata = Partial<StoredItem> & { objects: Record<string, StoredObject> };

type Fields = Record<string, unknown>;

const asText = (value: unknown): string | undefined =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;

function readMatrix(value: unknown): number[] | undefined {
  if (value === undefined || value === null) return undefined;
  const numbers = typeof value === 'string' ? value.split(',') : value;
  if (!Array.isArray(numbers)) throw new ContentError(400, 'The matrix of an object must be a list of numbers.');
  return numbers.map(Number);
}

function readObject(value: unknown): StoredObject | undefined {
  if (!isRecord(value) || typeof value['uuid'] !== 'string') return undefined;
  const { useGeometrySnapshot, geometryStructure, ...fields } = value;
  return { ...fields, uuid: value['uuid'], matrix: readMatrix(fields['matrix']) };
}

/** Takes metadata in the form of the editor's memory or of the wire. */
export function readMetadata(body: unknown): ItemMetadata {
  if (!isRecord(body)) throw new ContentError(400, 'The metadata of an item is missing.');
  const { searchBy, assetTypes, extensions, objects, storage, token, imageUrl, imageUrlHQ, ...fields } = body;
  const entries = Object.values(isRecord(objects) || Array.isArray(objects) ? objects : {}).map(readObject);
  return {
    ...(isRecord(extensions) ? extensions : {}),
    ...fields,
    key: asText(fields['key']),
    name: asText(fields['name']),
    objects: Object.fromEntries(entries.flatMap((object) => (object ? [[object.uuid, object]] : []))),
  };
}

/** The answer to a request for an item. What only this service keeps stays here. */
export function writeMetadata(item: StoredItem): Fields {
  const { id, key, name, created, updated, objects, recycled, newestGeometry, ...others } = item;
  const { gridSettings = null, materialSettings, alphaBrushes, cameraSettings, ...extensions } = others;
  const list = Object.values(objects).map(({ matrix, ...object }) => ({ ...object, matrix: matrix?.join(',') }));
  return {
    searchBy: ['ownerId', 'type', 'collectionId', 'alias', 'name', 'key'],
    assetTypes: ['file'],
    id,
    key,
    name,
    created,
    updated,
    gridSettings,
    materialSettings,
    alphaBrushes,
    cameraSettings,
    objects: list.length > 0 ? list : [{ isPlaceholder: true }],
    extensions,
  };
}
