import { toPlainNumber } from '../../../shared/typedNumbers';
import type { SheetSize } from './records';

export const DEFAULT_SIZE: SheetSize = { width: 297, height: 210 };

/** Upright, in the order in which they are offered. */
export const SHEET_SIZES: Readonly<Record<string, SheetSize | undefined>> = {
  A4: { width: 210, height: 297 },
  A3: { width: 297, height: 420 },
  A2: { width: 420, height: 594 },
  A1: { width: 594, height: 841 },
  A0: { width: 841, height: 1189 },
  A5: { width: 148, height: 210 },
};

export const isSheetSide = (side: unknown): side is number => typeof side === 'number' && side >= 100 && side <= 5000;

export function findSheetSize(name: string, orientation: string): SheetSize | undefined {
  const size = SHEET_SIZES[name];
  return size && orientation === 'landscape' ? { width: size.height, height: size.width } : size;
}

export function sheetSizeOf({ width, height }: SheetSize): { name: string; orientation: string } {
  const orientation = width > height ? 'landscape' : 'portrait';
  const name = Object.keys(SHEET_SIZES).find((candidate) => {
    const size = findSheetSize(candidate, orientation);
    return size?.width === width && size.height === height;
  });
  return name ? { name, orientation } : { name: 'custom', orientation: 'portrait' };
}

function readPositive(text: string): number | undefined {
  const value = Number(toPlainNumber(text));
  return Number.isFinite(value) && value > 0 ? value : undefined;
}

/** A typed length or angle. */
export const readValue = (text: string): number | undefined =>
  /^[.,]|[.,]$/.test(text.trim()) ? undefined : readPositive(text);

/** The number that a ratio such as "2:1" stands for. */
export function readRatio(text: string): number | undefined {
  const [drawn, real, ...further] = text.split(':').map(readPositive);
  return drawn && real && further.length === 0 ? readPositive(String(drawn / real)) : undefined;
}

export const stepByTenths = (value: number, tenths: number): number =>
  Math.max(1, Math.round(value * 10 + tenths)) / 10;

export function stepRatio(text: string, tenths: number): string {
  const [drawn, real] = text.split(':');
  return `${stepByTenths(Number(drawn), tenths)}:${Number(real)}`;
}

export const isFontSize = (size: number): boolean => size >= 1 && size <= 100;
