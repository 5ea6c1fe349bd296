import type { FileMap } from './contracts';

/** What the editor posts to the slicer's hand-over page: the exported files, or why there are none. */
export type SlicerHandoffMessage =
  { id: string; files: FileMap; error?: undefined } | { id: string; files?: undefined; error: string };
