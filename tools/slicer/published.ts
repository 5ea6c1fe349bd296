import { readFileSync } from 'node:fs';
import path from 'node:path';

const PACKAGES = path.join(import.meta.dirname, '../../node_modules');
export const ENGINE_SOURCES = path.join(PACKAGES, 'cura-wasm/src');
export const PRINTER_FOLDER = path.join(PACKAGES, 'cura-wasm-definitions/src/definitions');

/** A setting or a category of a published definition file. Texts under `value` and the bounds are Python. */
export interface PublishedSetting {
  label: string;
  description: string;
  type: string;
  unit?: string;
  options?: Record<string, string>;
  children?: Record<string, PublishedSetting>;
  default_value?: unknown;
  value?: unknown;
  minimum_value?: unknown;
  maximum_value?: unknown;
  enabled?: unknown;
}

export interface PublishedFile {
  name?: string;
  inherits?: string;
  metadata?: { visible?: boolean; file_formats?: string; machine_extruder_trains?: Record<string, string> };
  settings?: Record<string, PublishedSetting>;
  overrides?: Record<string, Partial<PublishedSetting>>;
}

export const readPublished = (folder: string, id: string): PublishedFile =>
  JSON.parse(readFileSync(path.join(folder, `${id}.def.json`), 'utf8'));

/** There is one extruder, so whatever is looked up per extruder is the setting itself. */
const REWRITES: [python: RegExp, fixed: string][] = [
  [/(?:resolveOrValue|extruderValues)\(\s*['"](\w+)['"]\s*\)/g, '$1'],
  [/extruderValue\([^,()]+,\s*['"](\w+)['"]\s*\)/g, '$1'],
  [/defaultExtruderPosition\(\)/g, '0'],
  [/\ball\((\w+) (.+?) for \1 in (\w+)\)/g, '($3 $2)'],
  [/\bsum\((\w+)\)/g, '$1'],
  [/\bfloat\('inf'\)/g, '(1 / 0)'],
  [/\b([a-z_]+) % (\d+)/g, 'mod($1, $2)'],
  [/\bmath\.pi\b/g, String(Math.PI)],
  [/^true$/, 'True'],
  [/^false$/, 'False'],
];

/** A constant as an expression; lists are JSON texts. */
export function toLiteral(value: unknown): string {
  if (typeof value === 'boolean') return value ? 'True' : 'False';
  if (typeof value === 'number') return String(value);
  return JSON.stringify(typeof value === 'string' ? value : JSON.stringify(value));
}

/** A published expression, or a constant in its place, in the slicer's own language. */
export function translate(python: unknown): string {
  if (typeof python !== 'string') return toLiteral(python);
  return REWRITES.reduce((source, [pattern, fixed]) => source.replace(pattern, fixed), python);
}
