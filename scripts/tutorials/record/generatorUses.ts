import { isRecord } from '../../../kernel/base/isRecord';
import type { PlainPoint } from '../../../kernel/geometry/contracts';
import type { ParameterValues } from '../../../kernel/tutorial/steps';
import type { Tool } from '../../tools/tool';
import { recordImageLoad } from './buttonSteps';
import { type ChangedValues, findChanges, omit, type ParameterLabels, pick, type StartedTool } from './stepTexts';
import { beginUse, type PathPick, ToolUse } from './toolUse';

const TURNS = ['rotationX', 'rotationY', 'rotationZ'];
const PLACEMENT = ['positionX', 'positionY', 'positionZ', ...TURNS];
const TRACING = ['invert', 'blacklevel', 'turnpolicy', 'turdsize', 'alphamax', 'longcurve', 'opttolerance', 'unit'];
const MESH_SIZE = 'Mesh Size Settings';

/** The segments are their parameter records, from the bottom up. */
export function recordShape(
  ...all: [
    ...StartedTool,
    segments: readonly ParameterValues[],
    parameters: ParameterValues,
    defaults: ParameterValues,
    labels: ParameterLabels,
  ]
): void {
  const [use, segments, parameters, defaults, labels] = beginUse(...all);
  const fill = isRecord(defaults.fill) ? defaults.fill : {};
  let previous: ParameterValues = { fillTop: fill.top, fillBottom: fill.bottom, fillWall: fill.wall, ...defaults };
  use.activate();
  for (const [index, segment] of segments.entries()) {
    if (index > 0) use.addSegment('Add Segment', 'Click + button to add new segment');
    const idle = [
      ...(segment.bevelOffset === 0 ? ['bevelLevel', 'bevelWeight'] : []),
      ...(segment.angle === 360 ? ['fillWall'] : []),
    ];
    const values = omit(segment, 'localPosition', ...PLACEMENT, ...idle);
    use.set(values, previous, { labels });
    previous = { ...previous, ...values, bottomRadius: segment.topRadius };
  }
  use.set(pick(parameters, 'localPosition'), defaults);
  use.set(pick(segments[0] ?? {}, ...PLACEMENT), defaults);
  use.finalize();
}

/** The values that the chosen kind of gear has no use for. */
function listIdleGearValues({ gearType, createPinion }: ParameterValues): string[] {
  if (gearType !== 'bevelGear') return ['pitchAngle', 'faceWidth', 'pinionTeethAmount', 'shaftAngle'];
  return [
    'height',
    ...(createPinion ? ['pitchAngle', 'localPosition', ...TURNS] : ['pinionTeethAmount', 'shaftAngle']),
  ];
}

export function recordGearCreation(...all: [...StartedTool, ...ChangedValues]): void {
  const [use, given, previous, labels] = beginUse(...all);
  const values = omit(given, ...listIdleGearValues(given));
  use.activate();
  use.set(pick(values, 'gearType'), previous);
  if (values.gearType === 'bevelGear') use.set(pick(values, 'createPinion'), previous);
  use.set(pick(values, 'localPosition'), previous);
  use.set(omit(values, 'gearType', 'createPinion', 'localPosition'), previous, { labels });
  use.finalize();
}

export function recordFollowPathText(
  tool: Pick<Tool, 'id' | 'typeId' | 'getName' | 'getToolbarName' | 'tryGetHotKeyName'>,
  given: ParameterValues,
  previous: ParameterValues,
  usesPath: boolean,
  path?: PathPick | null,
  planePoints: readonly PlainPoint[] = [],
): void {
  const { id, typeId } = tool;
  const use = new ToolUse(id, typeId, tool.getName(), tool.getToolbarName(), tool.tryGetHotKeyName(), 'objectCreate');
  const idle = [
    ...(given.depth === 0 ? ['fillFront', 'fillBack'] : []),
    ...(given.keepOriginalSize ? ['rangeStart', 'rangeEnd'] : ['position']),
  ];
  const hasOwnPlane = given.direction === 'Custom Plane';
  const values = omit(hasOwnPlane ? { ...given, direction: 'Bottom / Top' } : given, ...idle);
  use.activate();
  use.setAsTold('Set Mode to Follow Path.', { mode: 'followPath' });
  if (usesPath && path) use.clickPath(path, 'add path to text generator');
  if (hasOwnPlane) use.drawPlane('textGeneratorDrawPlane', planePoints);
  use.set(pick(values, 'keepOriginalSize'), previous);
  const labels = { rangeStart: 'Start', rangeEnd: 'End', tangent: 'Use Tangent' };
  use.set(omit(values, 'keepOriginalSize'), previous, { labels });
  use.finalize();
}

function listReliefValues({ simplify, backcarve }: ParameterValues): string[] {
  const always = ['resolution', 'tolerance', 'amount', 'smoothness', 'flip', 'simplify'];
  if (simplify) return [...always, 'precision'];
  return [...always, 'backcarve', ...(backcarve ? ['symmetry'] : [])];
}

/** The picture is a data URL; the size defaults are the width and height that the picture gives by itself. */
export function recordImageTo3DChanges(
  toolId: string,
  typeId: string,
  name: string,
  hotKey: string | undefined,
  picture: string,
  pictureName: string,
  values: ParameterValues,
  defaults: ParameterValues,
  sizeDefaults: ParameterValues,
  labels: ParameterLabels,
): void {
  const use = new ToolUse(toolId, typeId, name, undefined, hotKey, 'objectCreate');
  const isRelief = values.mode === 'picture';
  use.activate();
  recordImageLoad('imageTo3D', pictureName, picture);
  if (isRelief) use.set(pick(values, ...listReliefValues(values)), defaults, { labels });
  else {
    use.set(pick(values, 'mode'), { mode: 'picture' }, { labels });
    use.set(pick(values, ...TRACING), defaults, { labels, place: 'Image Settings' });
    const voxels = pick(values, 'gridVoxelWidth', 'gridVoxelHeight', 'gridVoxelRotation');
    use.set(voxels, defaults, { labels, place: 'Grid Voxel Settings' });
  }
  const size = pick(values, 'width', 'height');
  const options = { labels, place: MESH_SIZE };
  if (findChanges(size, sizeDefaults)) use.set({ keepProportion: false }, { keepProportion: true }, options);
  use.set(isRelief ? size : { ...size, depth: values.depth }, { ...sizeDefaults, depth: defaults.depth }, options);
  use.finalize();
}
