import { type FileContent, isFile, toBlob } from '../../base/fileBytes';
import { CONTAINER_TYPE, deserializeObjectFromBinary, packObjectFile, serializeObjectPackage } from './container';
import type { ObjectPackageEntries, ObjectPackages } from './contracts';
import type { LoadedObjectPackage, OldObjectPackage } from './objectPackage';
import { parseOldPackage, rebuildObjectPackage } from './oldPackages';

const isFilledText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** Objects as files, and back. */
export const objectSerializer = {
  serializeObjectPackage(packages: ObjectPackages): Promise<Blob> {
    return serializeObjectPackage(packages);
  },

  /** For files that are only sent on: many small ones cost the page much less than as Blobs. */
  packObjectFile(packages: ObjectPackages): Promise<FileContent> {
    return packObjectFile(packages);
  },

  /** Reads a stored object in any of its forms: a file, a text, or the plain record of an older program. */
  async deserializeObjectPackage(source: object | null): Promise<LoadedObjectPackage | null> {
    if (!source) return null;
    if (isFile(source)) {
      // A type may carry its character set.
      const [type] = source.type.split(';');
      if (type === 'text/plain') return parseOldPackage(await toBlob(source).text());
      if (type === CONTAINER_TYPE) return deserializeObjectFromBinary(source instanceof Blob ? source : source.bytes);
      throw new Error(`Unknown geometry blob mime type: ${source.type}`);
    }
    const record = source as Record<string, unknown>;
    if (isFilledText(record.geometryFileContent)) return parseOldPackage(record.geometryFileContent);
    return rebuildObjectPackage(record);
  },

  async deserializeObjectPackageFromLegacyLiteral(text: string): Promise<OldObjectPackage> {
    return parseOldPackage(text);
  },

  async deserializeObjectFromBinary(file: ArrayBuffer): Promise<ObjectPackageEntries> {
    return deserializeObjectFromBinary(file);
  },

  deserializeLegacyObjectPackageFromLocalObject(record: Readonly<Record<string, unknown>>): OldObjectPackage {
    return rebuildObjectPackage(record);
  },
};
