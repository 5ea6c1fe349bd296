import type { ShapeDeclaration } from './shapeDeclaration';
import { capsule } from './shapes/capsule';
import { cone } from './shapes/cone';
import { cube } from './shapes/cube';
import { cylinder } from './shapes/cylinder';
import { icosahedron } from './shapes/icosahedron';
import { lshape } from './shapes/lshape';
import { octahedron } from './shapes/octahedron';
import { plane } from './shapes/plane';
import { sphere } from './shapes/sphere';
import { star } from './shapes/star';
import { torus } from './shapes/torus';
import { torusknot } from './shapes/torusknot';

/** In the order of the catalogue; a new project starts with the first. */
export const SHAPES = {
  cube,
  cylinder,
  torus,
  sphere,
  cone,
  torusknot,
  icosahedron,
  octahedron,
  plane,
  capsule,
  lshape,
  star,
} satisfies Record<string, ShapeDeclaration>;
