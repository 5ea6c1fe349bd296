import { findThreadFault, makeNut, makeScrew, type ScrewSizes } from '../../../kernel/shapes/screw';
import { findUpright, type ShapeReader } from '../primitiveParameters';
import { count, length, toggle } from '../shapeSettings';
import type { GeneratorDeclaration, Piece } from './generatorDeclaration';

const TENTH = 0.1;

function readSizes(values: ShapeReader): ScrewSizes {
  const segments = values.count('segments');
  return {
    radius: values.size('radius'),
    pitch: values.size('pitch'),
    segments,
    rotations: values.count('rotations'),
    topOffset: values.size('topOffset'),
    tipScale: values.size('tipScale') * TENTH,
    tipSegments: Math.min(values.size('tipSegments'), segments),
    threadScale: values.size('threadScale') * TENTH,
    outsideEdges: values.count('outsideEdges'),
  };
}

const makesScrew = (values: ShapeReader) => values.flag('generateScrew');
const makesNut = (values: ShapeReader) => values.flag('generateNut');

export const screwGenerator: GeneratorDeclaration = {
  settings: [
    toggle('generateScrew', true),
    toggle('generateNut', false),
    { ...length('radius', 60), gridSizeFactor: 1 / 7 },
    { ...length('pitch', 20), min: 0.25 },
    count('segments', 32, 16, 128),
    count('rotations', 6, 2, 100),
    count('topOffset', 0, 0, 200),
    count('tipScale', 10, 1, 10),
    count('tipSegments', 16, 1, 128),
    count('threadScale', 10, 1, 12),
    count('outsideEdges', 6, 3, 64),
  ],
  rows: [
    { name: 'radius', step: 0.1 },
    { name: 'pitch', step: 0.1 },
    { name: 'segments' },
    { name: 'rotations' },
    { name: 'topOffset', isShown: makesScrew },
    { name: 'tipScale' },
    { name: 'tipSegments', step: 0.1, decimals: 1 },
    { name: 'threadScale' },
    { name: 'outsideEdges', isShown: makesNut },
  ],
  async build(values, turn) {
    const sizes = readSizes(values);
    const axis = findUpright(turn);
    const pieces: Piece[] = [];
    if (makesScrew(values) && !findThreadFault(sizes, false)) {
      pieces.push({ type: 'screw', geometry: await makeScrew(sizes, turn), axis });
    }
    if (makesNut(values) && !findThreadFault(sizes, true)) {
      pieces.push({ type: 'nut', geometry: await makeNut(sizes, turn), axis, isSeeThrough: makesScrew(values) });
    }
    return pieces;
  },
  findFault(values) {
    const sizes = readSizes(values);
    const fault =
      (makesScrew(values) && findThreadFault(sizes, false)) || (makesNut(values) && findThreadFault(sizes, true));
    return fault ? `tools/helpers/screwGenerator/${fault}` : undefined;
  },
  emptyWarning: 'tools/helpers/screwGenerator/nothingToFinalize',
};
