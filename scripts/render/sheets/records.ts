import { isPlainRecord } from '../../core/plainData';

/** What one object of a sheet stores. */
export type SheetRecord = Readonly<Record<string, unknown>>;

export interface SheetSize {
  width: number;
  height: number;
}

/** A whole sheet as local storage keeps it. */
export interface DrawingSheetData {
  base: SheetRecord[];
  dim: SheetRecord[];
  radius: SheetRecord[];
  angle: SheetRecord[];
  detail: { detail1: SheetRecord; detail2: SheetRecord }[];
  section: { section1: SheetRecord; section2: SheetRecord }[];
  text: SheetRecord[];
  titleBlock: SheetRecord;
  size: SheetSize;
}

export const asRecord = (value: unknown): SheetRecord => (isPlainRecord(value) ? value : {});

/** Entries that are no records are skipped. */
export const listRecords = (value: unknown): SheetRecord[] => (Array.isArray(value) ? value.filter(isPlainRecord) : []);

export const numberOr = (value: unknown, otherwise: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise;

export function lengthOr(value: unknown, otherwise: number): number {
  const length = numberOr(value, 0);
  return length > 0 ? length : otherwise;
}

export const textOr = (value: unknown, otherwise: string): string => (typeof value === 'string' ? value : otherwise);
