import { storeText } from '../../core/localStore';

const DRAWINGS_KEY = 'projectionsService_canvas';

/** The drawing sheet of a set of objects. */
export interface ProjectionDrawingEntry {
  key: string;
  data: unknown;
}

type Drawn = readonly { uuid: string }[];

const keyOf = (objects: Drawn): string =>
  objects
    .map(({ uuid }) => uuid)
    .sort()
    .join('-');

function readDrawings(): (ProjectionDrawingEntry | null)[] {
  try {
    const entries: unknown = JSON.parse(localStorage.getItem(DRAWINGS_KEY) ?? '[]');
    return Array.isArray(entries) ? entries : [];
  } catch {
    return [];
  }
}

const writeDrawings = (entries: readonly unknown[]) => storeText(DRAWINGS_KEY, JSON.stringify(entries));

export function findDrawingOf(objects: Drawn): ProjectionDrawingEntry | undefined {
  const key = keyOf(objects);
  return readDrawings().find((entry) => entry?.key === key) ?? undefined;
}

/** False when local storage has no room; the other drawings stay as they were. */
export function storeDrawingOf(objects: Drawn, data: object): boolean {
  const [entries, key] = [readDrawings(), keyOf(objects)];
  const place = entries.findIndex((entry) => entry?.key === key);
  entries[place < 0 ? entries.length : place] = { key, data };
  return writeDrawings(entries);
}

export function removeDrawingOf(objects: Drawn): void {
  const key = keyOf(objects);
  if (findDrawingOf(objects)) writeDrawings(readDrawings().filter((entry) => entry?.key !== key));
}
