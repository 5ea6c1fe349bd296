import { gearGenerator } from './generators/gear';
import type { GeneratorDeclaration } from './generators/generatorDeclaration';
import { screwGenerator } from './generators/screw';
import { shapeGenerator } from './generators/shapeStack';
import { spiralGenerator } from './generators/spiral';
import { imageTo3D } from './imageTo3D/imageTo3D';
import { textGenerator } from './textGenerator/textGenerator';

/** By the ids of their tools. */
export const GENERATORS: Readonly<Record<string, GeneratorDeclaration>> = {
  textGenerator,
  imageTo3D,
  shapeGenerator,
  screwGenerator,
  spiralGenerator,
  gearGenerator,
};
