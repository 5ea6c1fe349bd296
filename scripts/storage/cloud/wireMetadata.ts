// A form of projects and saved objects for callers outside of the editor, who get it from the cloud storage. What the
// editor itself stores doesn't come through here: its metadata goes as it is, and only `readObjects` reads it.
import { isRecord } from '../../../kernel/base/isRecord';
import type { ContentMetadata, GridSettings, ObjectRecord } from '../storedContent';

type Fields = Record<string, unknown>;

/** Which parts of an item's metadata travel. */
export interface WireOptions {
  includeMaterialSettings: boolean;
  includeAlphaBrushes: boolean;
  includeCameraSettings: boolean;
  includeGridSettings: boolean;
  includeTimestamps: boolean;
  includeLockData: boolean;
  includeVisibilityData: boolean;
  namePrefix: string;
}

const everything = (included: boolean, namePrefix: string): WireOptions => ({
  includeMaterialSettings: included,
  includeAlphaBrushes: included,
  includeCameraSettings: included,
  includeGridSettings: included,
  includeTimestamps: included,
  includeLockData: included,
  includeVisibilityData: included,
  namePrefix,
});
export const PROJECT_ON_WIRE = everything(true, 'project');
export const OBJECTS_PACKAGE_ON_WIRE = everything(false, 'object');

const makeDefaultName = (prefix: string) => `${prefix}_${new Date().toISOString().replace(/\D/g, '')}`;

function packObject(object: ObjectRecord, options: WireOptions): Fields {
  const { matrix, geometryStructure, useGeometrySnapshot, ...fields } = object;
  const { timestamp, geometryTimestamp, locked, visible, ...always } = fields;
  return {
    ...always,
    matrix: Array.from(matrix).join(','),
    ...(options.includeTimestamps && { timestamp, geometryTimestamp }),
    ...(options.includeLockData && { locked }),
    ...(options.includeVisibilityData && { visible }),
  };
}

export function packMetadata(item: ContentMetadata, options: WireOptions): Fields {
  const objects = Object.values(item.objects).map((object) => packObject(object, options));
  const wire: Fields = {
    searchBy: ['ownerId', 'type', 'collectionId', 'alias', 'name', 'key'],
    assetTypes: ['file'],
    name: item.name || makeDefaultName(options.namePrefix),
    key: String(item.key ?? item.id ?? makeDefaultName(options.namePrefix)),
    gridSettings: structuredClone(options.includeGridSettings ? item.gridSettings : { size: item.gridSettings?.size }),
    updated: item.updated,
    created: item.created,
    objects: objects.length > 0 ? objects : [{ isPlaceholder: true }],
  };
  if (options.includeMaterialSettings) wire['materialSettings'] = item.materialSettings;
  if (options.includeAlphaBrushes) wire['alphaBrushes'] = item.alphaBrushes;
  if (options.includeCameraSettings) wire['cameraSettings'] = item.cameraSettings;
  const further = Object.entries(item).filter(
    ([name, value]) => !(name in wire) && !name.startsWith('imageUrl') && value !== null && value !== undefined,
  );
  wire['extensions'] = structuredClone(Object.fromEntries(further));
  return wire;
}

/** The objects of an answer by their uuids; a text of numbers becomes a matrix again. */
export function readObjects(objects: unknown): Record<string, ObjectRecord> {
  const found: Record<string, ObjectRecord> = {};
  for (const object of Object.values(objects ?? {})) {
    if (!isRecord(object) || typeof object['uuid'] !== 'string') continue;
    if (object['placeholder'] || object['isPlaceholder']) continue;
    const { matrix } = object;
    found[object['uuid']] = {
      ...object,
      matrix: typeof matrix === 'string' ? matrix.split(',').map(Number) : matrix,
    } as ObjectRecord;
  }
  return found;
}

export function unpackMetadata(wire: Fields, options: WireOptions): ContentMetadata {
  const { id, name, key, created, updated, gridSettings, cameraSettings, materialSettings, alphaBrushes } = wire;
  return {
    ...(isRecord(wire['extensions']) && wire['extensions']),
    ...({ id, name, key, created, updated } as Pick<ContentMetadata, 'id' | 'name'>),
    ...(options.includeGridSettings && { gridSettings: gridSettings as GridSettings }),
    ...(options.includeCameraSettings && { cameraSettings: cameraSettings as Fields }),
    ...(options.includeMaterialSettings && {
      materialSettings: materialSettings as ContentMetadata['materialSettings'],
    }),
    ...(options.includeAlphaBrushes && { alphaBrushes: alphaBrushes as ContentMetadata['alphaBrushes'] }),
    objects: readObjects(wire['objects']),
  };
}
