import type { Vector3Like } from 'three';
import { isRecord } from '../../kernel/base/isRecord';
import { readStored, store } from '../state/stored';

const KEY = 'Slicer3.Objects2';

export interface Placement {
  position: Vector3Like;
  scale: Vector3Like;
  /** Radians. */
  rotation: Vector3Like;
  keep_centered: boolean;
  /** Missing in older entries. */
  is_arranged?: boolean;
}

interface StoredObject extends Placement {
  isDeleted: boolean;
  /** The user was told of it. It is not the object's own scale, which a larger printer leaves as it is. */
  shrunk_to?: number;
}

export interface BatchMetadata {
  /** The batch is one object; else each mesh is one. */
  merge: boolean;
  objects: StoredObject[];
}

export type SlicerObjectsMetadata = Record<string, BatchMetadata | undefined>;

const isVector = (value: unknown) => isRecord(value) && [value['x'], value['y'], value['z']].every(Number.isFinite);
const isEntry = (value: unknown) =>
  isRecord(value) && [value['position'], value['scale'], value['rotation']].every(isVector);
const isBatch = (value: unknown) =>
  isRecord(value) && Array.isArray(value['objects']) && value['objects'].every(isEntry);
const isMetadata = (value: unknown): value is SlicerObjectsMetadata =>
  isRecord(value) && Object.values(value).every(isBatch);

export const readMetadata = (): SlicerObjectsMetadata => readStored(KEY, isMetadata) ?? {};

/** Reads anew before it writes: other windows keep their batches under the same key. */
export function changeMetadata(change: (metadata: SlicerObjectsMetadata) => void): void {
  const metadata = readMetadata();
  change(metadata);
  store(KEY, JSON.stringify(metadata));
}

export function dropMetadata(batchId: string): void {
  if (readMetadata()[batchId]) changeMetadata((metadata) => delete metadata[batchId]);
}
