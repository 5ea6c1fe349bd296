import type { PlainPoint, SceneObject } from '../../../kernel/geometry/contracts';
import { bakeObject } from '../../../kernel/mesh/placement/baking';
import { mirrorEffect } from '../../../kernel/mesh/placement/mirroring';
import { cloneMeshInSlices, pivotAroundAPoint } from '../../../kernel/mesh/placement/placement';
import { applyCopyStep, type CopyOperation } from '../../../kernel/scene/copySteps';
import type { EventManagerService } from '../../core/eventManagerService';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { UndoRedoOperation } from '../../history/undoRedoOperation';
import { GEOMETRY_VERSION, type ObjectAdding } from './objectAdding';

/** Millimetres for "move" and "scale", degrees for "rotate" and "twist", percent for "skew" and "taper"; 1 mirrors. */
export interface CopyOffsetStep extends PlainPoint {
  operation: CopyOperation;
}

export interface CopyOffsetSettings {
  steps: CopyOffsetStep[];
  /** Of the whole series; 1 when absent. */
  amountOfCopies?: number;
}

export interface CopyRecord {
  uuid: string;
  geometryVersionId: number;
  name: string;
}

interface CopyRequest {
  settings?: CopyOffsetSettings | null;
  /** The copy lies this many steps from its original. */
  multiplier?: number;
  notify?: boolean;
  undoAction?: UndoRedoOperation;
  /** Leaves only pivot and mirror steps. */
  transformsOff?: boolean;
}

const NO_SIZE_PAUSE = 2500;

/** States of edges that are selected, pointed at or asked for by a tutorial. */
const MARKED_EDGES = [3, 4, 5, 6];

/** The edges of a large solid take long to find: those of its copy are the same, unless it was turned inside out. */
function keepsEdges({ geometry: original }: SceneObject, { geometry: copy }: SceneObject): boolean {
  if (!original.isMesh() || !copy.isMesh() || !original.__topologyComplete || !original.getEdges().length) return false;
  const [faces, copied] = [original.getFaces(), copy.getFaces()];
  for (let at = 0; at < original.getFaceAmount() * 4; at++) if (faces[at] !== copied[at]) return false;
  const states = copy.getEdgeStates();
  return !MARKED_EDGES.some((state) => states.includes(state));
}

/** False when the step is impossible; the user is told. `places` is the number of copies and one for the original. */
export function applyCopyOffsetStep(
  copy: SceneObject,
  step: CopyOffsetStep,
  places: number,
  request: CopyRequest,
): boolean {
  const { multiplier = 1, transformsOff } = request;
  if (step.operation === 'pivot') pivotAroundAPoint(copy, step, multiplier, places);
  else if (step.operation === 'mirror') {
    for (const axis of ['x', 'y', 'z'] as const) {
      if (Number(step[axis]) === 1) mirrorEffect(copy.geometry, axis);
    }
    copy.updateMatrixWorld();
  } else if (!transformsOff && applyCopyStep(copy, step, step.operation, multiplier)) {
    Services.notificationsManager.warning(text('messages/copyOffset/noSize'), NO_SIZE_PAUSE);
    return false;
  }
  return true;
}

export function describeCopy({ uuid, name }: SceneObject): CopyRecord {
  const version = Services.objectAttributesService.getAttribute(uuid, GEOMETRY_VERSION);
  return { uuid, name, geometryVersionId: Number(version) };
}

/** Makes copies of objects, each placed and shaped by the steps of the copy offset. */
export class ObjectCopying {
  settings: CopyOffsetSettings = { steps: [{ operation: 'move', x: 0, y: 0, z: 0 }] };
  readonly #adding: ObjectAdding;
  readonly #events: EventManagerService;

  constructor(adding: ObjectAdding, events: EventManagerService) {
    this.#adding = adding;
    this.#events = events;
  }

  async copy(originals: readonly SceneObject[], request: CopyRequest): Promise<CopyRecord[]> {
    const records: CopyRecord[] = [];
    const copies: SceneObject[] = [];
    await Promise.all(
      [...originals].map(async (original) => {
        const copy = await this.#make(original, request);
        if (!copy || !(await this.#add(copy, keepsEdges(original, copy), request.undoAction))) return;
        copies.push(copy);
        records.push(describeCopy(copy));
        if (request.notify === false) return;
        this.#events.sceneUpdated(this.#events.SceneUpdateReasons.ObjectAdded);
        Services.notificationsManager.success('Object copied successfully');
      }),
    );
    Services.threejsService.updateLightReferences(copies);
    return records;
  }

  async #make(original: SceneObject, request: CopyRequest): Promise<SceneObject | undefined> {
    const { steps, amountOfCopies = 1 } = request.settings ?? this.settings;
    const copy = await cloneMeshInSlices(original);
    if (!steps.every((step) => applyCopyOffsetStep(copy, step, amountOfCopies + 1, request))) return undefined;
    bakeObject(copy);
    copy.name = Services.objectInitializationService.getObjectNameByType({ type: 'copy', name: original.name });
    return copy;
  }

  #add(copy: SceneObject, hasEdges: boolean, undoAction?: UndoRedoOperation): Promise<SceneObject | false> {
    return this.#adding.add(copy, {
      hasEdges,
      skipUndo: true,
      skipSnap: true,
      undoRedoLogAction: (object) => {
        if (undoAction) undoAction.objectAdded(object, true);
        else Services.undoRedoLogService.captureObjectAdding(object);
      },
    });
  }
}
