import { gearGenerator } from './generators/gear';
import type { GeneratorDeclaration } from './generators/generatorDeclaration';
import { screwGenerator } from './generators/screw';
import { shapeGenerator } from './generators/shapeStack';
import { spiralGenerator } from './generators/spiral';

/** By the ids of their tools. */
export const GENERATORS: Readonly<Record<string, GeneratorDeclaration>> = {
  shapeGenerator,
  screwGenerator,
  spiralGenerator,
  gearGenerator,
};
