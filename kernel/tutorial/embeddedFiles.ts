import { isRecord } from '../base/isRecord';
import type { TutorialStep } from './steps';

export const LOAD_IMAGE_BUTTON = 'loadImageUrlLoadButton';
export const LOAD_OBJECTS_BUTTON = 'loadObjectUrlLoadButton';

/** A document as recorded holds the file as a data URL; a shared one names it on the web service. */
interface CarriedFile {
  id: string;
  url: string;
  fileName?: string | null;
}

interface TutorialImageEntry extends CarriedFile {
  imageName: string;
  imageSrc: string | null;
}

export interface TutorialObjectEntry extends CarriedFile {
  name: string;
  /** Column by column. */
  matrix: number[];
  objectEntry: string | null;
}

const isImageEntry = (entry: unknown): entry is TutorialImageEntry =>
  isRecord(entry) && typeof entry.imageName === 'string';

const isObjectEntry = (entry: unknown): entry is TutorialObjectEntry =>
  isRecord(entry) &&
  typeof entry.name === 'string' &&
  Array.isArray(entry.matrix) &&
  entry.matrix.length === 16 &&
  entry.matrix.every(Number.isFinite);

/** The live entry of the picture that the step loads, if it loads one. */
export function findImageEntry({ stepData }: TutorialStep): TutorialImageEntry | undefined {
  const { buttonId, additionalData } = stepData;
  return buttonId === LOAD_IMAGE_BUTTON && isImageEntry(additionalData) ? additionalData : undefined;
}

/** The live entries of the objects that the step loads, in their order; throws at a damaged one. */
export function listObjectEntries({ stepData }: TutorialStep): TutorialObjectEntry[] {
  const { buttonId, additionalData } = stepData;
  const objects = buttonId === LOAD_OBJECTS_BUTTON && isRecord(additionalData) && additionalData.objects;
  if (!isRecord(objects)) return [];
  return Object.keys(objects).map((_, index) => {
    const entry = objects[`object_${index}`];
    if (!isObjectEntry(entry)) throw new Error(`Object ${index + 1} of the tutorial lacks its name or its place.`);
    return entry;
  });
}
