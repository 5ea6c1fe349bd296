import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { EngineFactory } from '../../platform/slicing-engine/engine';
import { ENGINE_SOURCES } from './published';

/** With `process` in sight the engine's file would take itself for CommonJS and end the process on every failure. */
export function loadEngineInNode(): EngineFactory {
  const source = readFileSync(path.join(ENGINE_SOURCES, 'CuraEngine.js'), 'utf8');
  return new Function('process', source.replace('export default', 'return'))();
}
