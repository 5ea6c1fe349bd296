import { storeText } from '../../core/localStore';
import { Services } from '../../core/services';
import { type DataItemToken, KnownStorageIdentifiers } from '../../storage/storedContent';

const DRAWINGS_KEY = 'projectionsService_canvas';

/** The drawing sheet of a set of objects. */
export interface ProjectionDrawingEntry {
  key: string;
  /** None for a sheet that was given up. */
  data: unknown;
  /** The objects of a copied project have the same ids, and sheets of their own. */
  project?: string;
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

/** None for a scene that is no project yet. */
function readProject(): string | undefined {
  const { storage, id } = Services.sceneService.getCurrentSceneToken();
  return storage === KnownStorageIdentifiers.UnsavedScene ? undefined : String(id);
}

export function findDrawingOf(objects: Drawn): ProjectionDrawingEntry | undefined {
  const [key, project] = [keyOf(objects), readProject()];
  const entries = readDrawings().filter((entry) => entry?.key === key);
  // What was drawn before the scene was a project goes on in it.
  const found = entries.find((entry) => entry?.project === project) ?? entries.find((entry) => !entry?.project);
  return found?.data ? found : undefined;
}

/** False when local storage has no room; the other drawings stay as they were. */
export function storeDrawingOf(objects: Drawn, data: object | null): boolean {
  const [key, project] = [keyOf(objects), readProject()];
  const others = readDrawings().filter((entry) => entry?.key !== key || entry.project !== project);
  // One from before the scene was a project would show again.
  const isTold = data || others.some((entry) => entry?.key === key && !entry.project);
  return writeDrawings(isTold ? [...others, { key, data, project }] : others);
}

export function removeDrawingOf(objects: Drawn): void {
  if (findDrawingOf(objects)) storeDrawingOf(objects, null);
}

export function copyDrawings(from: DataItemToken, to: DataItemToken): void {
  const entries = readDrawings();
  const copies = entries.filter((entry) => entry?.project === String(from.id));
  if (copies.length > 0) writeDrawings([...entries, ...copies.map((entry) => ({ ...entry, project: String(to.id) }))]);
}
