import type { SceneObject } from '../../../kernel/geometry/contracts';
import { storeText } from '../../core/localStore';
import { isPlainRecord } from '../../core/plainData';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { type DataItemToken, KnownStorageIdentifiers } from '../../storage/storedContent';

const DRAWINGS_KEY = 'projectionsService_canvas';

/** The drawing sheet of a set of objects. */
export interface ProjectionDrawingEntry {
  key: string;
  /** None for a sheet that was given up. */
  data?: unknown;
  /** The key of the objects that these were before, whose sheet is shown until this one is changed. */
  from?: string;
  /** The objects of a copied project have the same ids, and sheets of their own. */
  project?: string;
}

type Drawn = readonly { uuid: string }[];

const UUID = /[^-]+(-[^-]+){4}/g;
const joinIds = (ids: readonly string[]): string => ids.toSorted().join('-');
const idsOf = (key: string): string[] => key.match(UUID) ?? [];
const keyOf = (objects: Drawn): string => joinIds(objects.map(({ uuid }) => uuid));

const isEntry = (value: unknown): value is ProjectionDrawingEntry =>
  isPlainRecord(value) && typeof value['key'] === 'string';

const readText = () => localStorage.getItem(DRAWINGS_KEY) ?? '[]';

function readDrawings(): ProjectionDrawingEntry[] {
  try {
    const entries: unknown = JSON.parse(readText());
    return Array.isArray(entries) ? entries.filter(isEntry) : [];
  } catch {
    return [];
  }
}

const writeDrawings = (entries: readonly ProjectionDrawingEntry[]) => storeText(DRAWINGS_KEY, JSON.stringify(entries));

/** None for a scene that is no project yet. */
function readProject(): string | undefined {
  const { storage, id } = Services.sceneService.getCurrentSceneToken();
  return storage === KnownStorageIdentifiers.UnsavedScene ? undefined : String(id);
}

function findEntry(entries: readonly ProjectionDrawingEntry[], key: string): ProjectionDrawingEntry | undefined {
  const own = entries.filter((entry) => entry.key === key);
  if (own.length === 0) return undefined;
  const project = readProject();
  // What was drawn before the scene was a project goes on in it.
  const found = own.find((entry) => entry.project === project) ?? own.find((entry) => !entry.project);
  const others = entries.filter((entry) => entry !== found);
  if (found?.from) return findEntry(others, found.from);
  return found?.data ? found : undefined;
}

export const findDrawingOf = (objects: Drawn): ProjectionDrawingEntry | undefined =>
  findEntry(readDrawings(), keyOf(objects));

export const haveDrawing = (objects: Drawn): boolean => findDrawingOf(objects) !== undefined;

/** Several objects have one sheet together. */
export const shareDrawing = (objects: Drawn): boolean => objects.length > 1 && haveDrawing(objects);

function listDrawn<Kind extends { uuid: string }>(objects: readonly Kind[]): Kind[] {
  const entries = readDrawings();
  return objects.filter(({ uuid }) => findEntry(entries, uuid));
}

/** One object that is made of them can't keep them all. */
export const haveSeveralDrawings = (objects: Drawn): boolean => shareDrawing(objects) || listDrawn(objects).length > 1;

/** One object that is made of them takes the place of the first: a sheet that there is stays in use. */
export function putDrawnFirst<Kind extends { uuid: string }>(objects: readonly Kind[]): Kind[] {
  const [drawn] = listDrawn(objects);
  return drawn ? [drawn, ...objects.filter((object) => object !== drawn)] : [...objects];
}

/** These take the place of what their objects have in the same project. */
const replaceEntries = (entries: readonly ProjectionDrawingEntry[], newer: readonly ProjectionDrawingEntry[]) => [
  ...entries.filter(({ key, project }) => !newer.some((entry) => entry.key === key && entry.project === project)),
  ...newer,
];

/** What other objects of the scene showed of a changed sheet, as the copies of a part do: it becomes their own. */
function listShownElsewhere(
  before: readonly ProjectionDrawingEntry[],
  after: readonly ProjectionDrawingEntry[],
): ProjectionDrawingEntry[] {
  const { threejsService } = Services;
  const project = readProject();
  return after.flatMap(({ key, from }) => {
    if (!from || !idsOf(key).every((id) => threejsService.getObjectByUUID(id))) return [];
    const shown = findEntry(before, key);
    return shown && shown !== findEntry(after, key) ? { key, data: shown.data, project } : [];
  });
}

/** False when local storage has no room; the other drawings stay as they were. */
export function storeDrawingOf(objects: Drawn, data: object | null): boolean {
  const [key, project] = [keyOf(objects), readProject()];
  const entries = readDrawings();
  const others = entries.filter((entry) => entry.key !== key || entry.project !== project);
  // One from before the scene was a project would show again.
  const isTold = data || others.some((entry) => entry.key === key && !entry.project);
  const changed = isTold ? [...others, { key, data, project }] : others;
  return writeDrawings(replaceEntries(changed, listShownElsewhere(entries, changed)));
}

export function removeDrawingOf(objects: Drawn): void {
  if (haveDrawing(objects)) storeDrawingOf(objects, null);
}

export function copyDrawings(from: DataItemToken, to: DataItemToken): void {
  const entries = readDrawings();
  const copies = entries.filter((entry) => entry.project === String(from.id));
  if (copies.length > 0) writeDrawings([...entries, ...copies.map((entry) => ({ ...entry, project: String(to.id) }))]);
}

/** Also the sheets that the object shares with others go on; Undo finds the old ones. */
function passDrawingsOn(from: string, to: string): void {
  // Of thousands of objects most have none.
  if (!readText().includes(from)) return;
  const entries = readDrawings();
  const keys = new Set(entries.map(({ key }) => key));
  const passed = [...keys].flatMap((key) => {
    const ids = idsOf(key);
    if (!ids.includes(from) || !findEntry(entries, key)) return [];
    const newKey = joinIds(ids.map((id) => (id === from ? to : id)));
    // The copy of a group can have got a sheet of its own.
    return findEntry(entries, newKey) ? [] : { key: newKey, from: key, project: readProject() };
  });
  if (passed.length > 0 && !writeDrawings(replaceEntries(entries, passed))) warn('projections/notKept');
}

/** An object that was made of another one takes its sheets along. */
export function followOrigin({ uuid, geometry }: SceneObject): void {
  const root = geometry._groupObject;
  const { _origin } = root;
  root._origin = '';
  if (!_origin || _origin === uuid) return;
  root.traverse((part) => {
    if (part._origin === _origin) part._origin = uuid;
  });
  passDrawingsOn(_origin, uuid);
}
