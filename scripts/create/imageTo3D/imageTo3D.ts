import type { Vector2 } from 'three';
import type { LongOperation } from '../../../kernel/base/slices';
import { makeCutOut } from '../../../kernel/shapes/cutOut';
import { makeRelief, type Pixels } from '../../../kernel/shapes/relief';
import { type TraceSettings, TURN_POLICIES, type TurnPolicy } from '../../../libs/potrace/messages';
import type { GeneratorDeclaration } from '../generators/generatorDeclaration';
import type { ShapeReader } from '../primitiveParameters';
import { count, length, toggle } from '../shapeSettings';

/** A picture as the tool hands it to the generator, beside the settings. */
export interface PictureSource {
  /** With its longer side at 512, blurred by so many pixels. */
  readPixels(blur: number): Pixels;
  /** Closed outlines of the dark parts at the same size, y upwards. */
  trace(settings: TraceSettings): Promise<readonly (readonly Vector2[])[]>;
}

export const TRACING = [
  'blacklevel',
  'turdsize',
  'alphamax',
  'opttolerance',
  'unit',
  'turnpolicy',
  'invert',
  'longcurve',
];
export const VOXELS = ['gridVoxelWidth', 'gridVoxelHeight', 'gridVoxelRotation'];
export const MESH_SIZE = ['width', 'height', 'depth', 'keepProportion'];

const isRelief = (values: ShapeReader) => values.choice('mode') !== 'shape';
const isTraced = (values: ShapeReader) => !isRelief(values);
const isPlate = (values: ShapeReader) => isRelief(values) && values.flag('simplify');
const numberOf = (values: ShapeReader, name: string) => Number(values.choice(name));

const readTracing = (values: ShapeReader): TraceSettings => ({
  blacklevel: numberOf(values, 'blacklevel'),
  turdsize: numberOf(values, 'turdsize'),
  alphamax: numberOf(values, 'alphamax'),
  opttolerance: numberOf(values, 'opttolerance'),
  unit: numberOf(values, 'unit'),
  turnpolicy: values.choice('turnpolicy') as TurnPolicy,
  invert: values.flag('invert'),
  longcurve: values.flag('longcurve'),
});

/** Until the user sets one, the picture gives the size. */
const readSize = (values: ShapeReader) => ({
  width: values.flag('meshWidthChanged') ? values.size('width') : undefined,
  height: values.flag('meshHeightChanged') ? values.size('height') : undefined,
  keepsProportion: values.flag('keepProportion'),
});

const cut = async (picture: PictureSource, values: ShapeReader, operation: LongOperation | undefined) =>
  makeCutOut(
    await picture.trace(readTracing(values)),
    {
      ...readSize(values),
      depth: numberOf(values, 'depth'),
      cellWidth: values.size('gridVoxelWidth'),
      cellHeight: values.size('gridVoxelHeight'),
      cellTurn: numberOf(values, 'gridVoxelRotation'),
    },
    operation,
  );

const carve = (picture: PictureSource, values: ShapeReader, operation: LongOperation | undefined) =>
  makeRelief(
    picture.readPixels(numberOf(values, 'smoothness')),
    {
      ...readSize(values),
      resolution: values.count('resolution'),
      tolerance: values.size('tolerance'),
      amount: numberOf(values, 'amount'),
      flip: values.flag('flip'),
      simplify: values.flag('simplify'),
      precision: numberOf(values, 'precision'),
      backcarve: values.flag('backcarve'),
      symmetry: values.flag('symmetry'),
    },
    operation,
  );

export const imageTo3D: GeneratorDeclaration = {
  settings: [
    { name: 'mode', type: 'choice', defaultValue: 'picture', options: ['picture', 'shape'] },
    count('resolution', 150, 10, 512),
    count('tolerance', 1, 0.01, 1),
    count('amount', 2, 0, 50),
    count('smoothness', 1, 0, 50),
    toggle('flip', false),
    toggle('simplify', false),
    count('precision', 3, 0, 50),
    toggle('backcarve', false),
    toggle('symmetry', true),
    { ...length('gridVoxelWidth', 10), min: 1 },
    { ...length('gridVoxelHeight', 10), min: 1 },
    count('gridVoxelRotation', 0, 0, 90),
    { ...length('width', 5), min: 1 },
    { ...length('height', 5), min: 1 },
    toggle('meshWidthChanged', false),
    toggle('meshHeightChanged', false),
    toggle('keepProportion', true),
    { ...length('depth', 5), min: 0 },
    toggle('invert', false),
    count('blacklevel', 5, 0, 10),
    { name: 'turnpolicy', type: 'choice', defaultValue: 'minority', options: TURN_POLICIES },
    count('turdsize', 2, 0, 10),
    count('alphamax', 10, 0, 10),
    toggle('longcurve', false),
    count('opttolerance', 2, 0, 10),
    count('unit', 10, 0.1, 20),
  ],
  texts: 'picture',
  rows: [
    { name: 'resolution', isShown: isRelief },
    { name: 'tolerance', step: 0.01, decimals: 2, isShown: isRelief },
    { name: 'amount', step: 0.1, decimals: 1, isShown: isRelief },
    { name: 'smoothness', isShown: isRelief },
    { name: 'precision', step: 0.1, decimals: 1, isShown: isPlate },
    { name: 'blacklevel', step: 0.1, decimals: 1, isShown: isTraced },
    { name: 'turdsize', isShown: isTraced },
    { name: 'alphamax', step: 0.1, decimals: 1, isShown: isTraced },
    { name: 'opttolerance', step: 0.1, decimals: 1, isShown: isTraced },
    { name: 'unit', step: 0.1, decimals: 1, isShown: isTraced },
    { name: 'gridVoxelWidth', isShown: isTraced },
    { name: 'gridVoxelHeight', isShown: isTraced },
    { name: 'gridVoxelRotation', unit: '°', isShown: isTraced },
    { name: 'width' },
    { name: 'height' },
    { name: 'depth', isShown: isTraced },
  ],
  async build(values) {
    const picture = values.choice('picture') as PictureSource | undefined;
    if (!picture) return [];
    const operation = values.choice('operation') as LongOperation | undefined;
    const geometry = await (isRelief(values) ? carve : cut)(picture, values, operation);
    return geometry ? [{ type: 'imageGenerator', geometry }] : [];
  },
  emptyWarning: 'tools/helpers/imageTo3D/empty',
  isFixed: () => true,
  isPlaced: () => true,
};
