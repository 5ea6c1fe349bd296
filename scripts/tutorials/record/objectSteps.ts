import type { PlainPoint } from '../../../kernel/geometry/contracts';
import { plainPoint } from '../../../kernel/geometry/plainPoint';
import type { ParameterValues } from '../../../kernel/tutorial/steps';
import { copyAsSaved, recording } from './recording';
import {
  type ChangedValues,
  findChanges,
  labelOf,
  listChanges,
  type OfTool,
  type ParameterLabels,
  SET_PARAMETERS,
  whereParametersAre,
} from './stepTexts';

const GENERATORS = ['shapeGenerator', 'screwGenerator', 'spiralGenerator', 'gearGenerator', 'textGenerator'];

export function recordObjectRename(uuid: string, newName: string, category: string): void {
  recording.addStep('objectRename', {
    title: 'Rename object',
    description: 'Change object name from |oldName| to |newName|',
    category,
    data: { objectKey: recording.keyOf(uuid), newName },
  });
}

export function recordDoubleClickOnObject(category: string, uuid: string): void {
  recording.addStep('doubleClickOnObject', {
    title: 'Double click on object.',
    description: 'Double click on |objectsName| in right panel to add shape in Freehand Drawing',
    category,
    data: { objectKey: recording.keyOf(uuid) },
  });
}

export function recordDrawingProfileChange(...[, , category, uuid]: [...OfTool, uuid: string]): void {
  recording.addStep('drawingProfileSelect', {
    title: 'Select active object',
    description: 'From the profiles choose |objectsName|. (Profiles list can be found in Profile Settings).',
    category,
    data: { selectedObject: recording.keyOf(uuid) },
  });
}

/** The reference is an object's uuid, "grid" or "origin". */
export function recordReferenceObjectChange(
  toolId: string,
  typeId: string,
  toolName: string,
  reference: string,
  category: string,
  isTarget = false,
): void {
  const [role, noObject, place] = isTarget ? ['Target', 'origin', 'Scene Origin'] : ['Reference', 'grid', 'Grid'];
  recording.addStep('referenceObjectChange', {
    title: 'Set Reference',
    description: `Set ${role} to ${reference === noObject ? place : '|refObjectName|'}`,
    category,
    data: { toolId, typeId, toolName, objectKey: recording.keyOf(reference) },
  });
}

export function recordPlaneRename(
  planeIndex: number,
  newName: string,
  isPlaneToSave: boolean,
  isBasicDrawing: boolean,
  isCutWithPlane: boolean,
  category: string,
): void {
  const plane = isPlaneToSave ? 'plane to save' : 'plane';
  recording.addStep('planeRename', {
    title: `Rename ${plane}`,
    description: `Change ${plane} name from |oldName| to |newName|`,
    category,
    data: { isPlaneToSave, isBasicDrawing, isCutWithPlane, planeIndex, newName },
  });
}

export function recordPlaneParameterChange(
  toolId: string,
  toolName: string,
  category: string,
  values: ParameterValues,
  previous: ParameterValues,
  labels: ParameterLabels | undefined,
  planeIndex: number,
  isBasicDrawing = false,
  isCutWithPlane = false,
): void {
  const parameters = findChanges(values, previous);
  if (!parameters) return;
  const where = isCutWithPlane ? '' : whereParametersAre('Plane Settings');
  recording.addStep('planeParameterChange', {
    title: SET_PARAMETERS,
    description: `Set |planeName| plane ${listChanges(parameters, labels)}${where}.`,
    category,
    data: { toolId, toolName, planeIndex, isBasicDrawing, isCutWithPlane, parameters },
  });
}

function recordTicks(
  title: string,
  describe: (ticks: string) => string,
  [toolId, toolName, category, values, previous, labels]: [...OfTool, ...ChangedValues],
): void {
  const parameters = findChanges(values, previous);
  if (!parameters) return;
  const list = (verb: string, isOn: boolean) => {
    const names = Object.keys(parameters).filter((name) => (parameters[name] === true) === isOn);
    return names.length > 0 ? [`${verb}: ${names.map((name) => labelOf(name, labels)).join(', ')}`] : [];
  };
  const description = describe([...list('select', true), ...list('deselect', false)].join(' and '));
  recording.addStep('toolParameterChange', { title, description, category, data: { toolId, toolName, parameters } });
}

export function recordDrawingPlaneSelect(...change: [...OfTool, ...ChangedValues]): void {
  const describe = (ticks: string) => `From the plane list ${ticks} (plane list can be found in Plane Settings).`;
  recordTicks('Select planes', describe, change);
}

export function recordUnwrappingProfileSelect(...change: [...OfTool, ...ChangedValues]): void {
  recordTicks('Select profiles', (ticks) => `From the Visible profiles list ${ticks}`, change);
}

function describeShapeDrop(shapeId: string, target: string) {
  const isGenerator = GENERATORS.includes(shapeId);
  const word = isGenerator ? shapeId.replace('Generator', '') : shapeId;
  const source = `the ${isGenerator ? 'Generators' : '3D Shapes'} category on Toolbar`;
  return {
    group: `Add default ${word} to scene.`,
    title: `Drag ${word} to ${target}.`,
    description: `Drag ${word} from ${source} to highlighted point on ${target}.`,
    category: 'objectCreate',
  };
}

const OBJECT_DROPS = {
  plane: {
    title: 'Drag object to plane.',
    description: 'To add shape to drawing drag |objectsName| from right panel to highlighted point on plane.',
    category: 'objectCreate',
  },
  scene: {
    title: 'Drag object to scene.',
    description: 'To copy |objectsName| drag it to highlighted point on scene from right panel.',
    category: 'copyObjects',
  },
};

/** The item is the id of a shape of the catalogue, or the uuid of an object of the scene. */
export function recordDragToScene(
  type: 'primitives' | 'scene',
  item: string,
  position: PlainPoint,
  additionalData: ParameterValues = {},
  onPlane = false,
): void {
  const target = onPlane ? 'plane' : 'scene';
  const isShape = type === 'primitives';
  const objectData = isShape ? item : (recording.keyOf(item) ?? null);
  recording.addStep('dragToScene', {
    ...(isShape ? describeShapeDrop(item, target) : OBJECT_DROPS[target]),
    data: { type, position: plainPoint(position), objectData, additionalData: copyAsSaved(additionalData) },
  });
}
