import type { Mesh } from 'three';
import type { assimpImportResult, FileMap } from '../../libs/assimp/contracts';
import { findFile } from '../../libs/assimp/core/companions';
import { reasonOf } from '../core/texts';

export interface RequestedFile {
  filename: string;
  /** It was there when the conversion ran. */
  exists: boolean;
}

export interface importDialogResult {
  success: boolean;
  objects: Mesh[];
  error: string | undefined;
  requested_files: RequestedFile[];
  /** What was left out of the objects. */
  warnings: string[];
  log: string;
}

/** Without steps to the same or an outer folder. */
function normalizePath(path: string): string {
  const segments: string[] = [];
  for (const segment of path.split(/[\\/]/)) {
    if (segment === '..') segments.pop();
    else if (segment !== '.') segments.push(segment);
  }
  return segments.join('/');
}

export function readResult(converted: assimpImportResult, files: FileMap, log: string): importDialogResult {
  const { success, objects = [], error, requested_files, warnings = [] } = converted;
  const names = Object.keys(files);
  const paths = [...new Set(requested_files.map(normalizePath))];
  return {
    success,
    objects: success ? objects : [],
    error: success ? undefined : error,
    requested_files: paths.map((filename) => ({ filename, exists: findFile(names, filename) !== undefined })),
    warnings,
    log,
  };
}

export const makeFailure = (error: unknown, log = ''): importDialogResult => ({
  success: false,
  objects: [],
  requested_files: [],
  warnings: [],
  log,
  error: reasonOf(error),
});

/** What the dialog does next. */
interface DialogView {
  missing: RequestedFile[];
  /** Files of the chosen folder that the model asks for, by their path. */
  supplied: string[];
  hasObjects: boolean;
  isFinished: boolean;
  isShown: boolean;
}

export function judgeResult(result: importDialogResult | undefined, chosen: readonly string[]): DialogView {
  const absent = result?.requested_files.filter(({ exists }) => !exists) ?? [];
  const supplied = absent.flatMap(({ filename }) => findFile(chosen, filename) ?? []);
  const missing = absent.filter(({ filename }) => findFile(chosen, filename) === undefined);
  const hasObjects = result !== undefined && result.objects.length > 0;
  const isComplete = result?.success === true && hasObjects && missing.length === 0;
  return {
    missing,
    supplied,
    hasObjects,
    isFinished: isComplete && supplied.length === 0,
    isShown: result !== undefined && supplied.length === 0 && !isComplete,
  };
}
