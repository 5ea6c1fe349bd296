import { gearGenerator } from './generators/gear';
import type { GeneratorDeclaration } from './generators/generatorDeclaration';
import { screwGenerator } from './generators/screw';
import { spiralGenerator } from './generators/spiral';

/** By the ids of their tools. */
export const GENERATORS: Readonly<Record<string, GeneratorDeclaration>> = {
  screwGenerator,
  spiralGenerator,
  gearGenerator,
};
