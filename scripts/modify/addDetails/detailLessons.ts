import { isRecord } from '../../../kernel/base/isRecord';
import type { DetailHit, DetailHits, LessonStep } from '../../../kernel/details/contracts';
import { computeVertexTolerance, edgeOfHit, vertexOfHit } from '../../../kernel/details/elements';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { NO_ID } from '../../../kernel/geometry/layout';
import { isPoint, isStepOf, type ParameterValues } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import type { Tool } from '../../tools/tool';
import { isTutorialPlaying, isTutorialRecorded } from '../../tools/tutorialGate';

const CATEGORY = 'editObject';

/** Tells the recorder what was done, and the player. Clicks that lead to no change are not recorded. */
export class DetailLessons {
  readonly #tool: Tool;
  readonly #object: SceneObject;
  #pending: (() => void)[] = [];

  constructor(tool: Tool, object: SceneObject) {
    this.#tool = tool;
    this.#object = object;
  }

  noteClick(step: LessonStep): void {
    if (isTutorialPlaying()) this.report(step);
    this.#pending.push(() => this.#write(step));
  }

  /** Before there is a change that it belongs to, the value waits for it. */
  noteTypedValue(value: number, belongsToChange: boolean): void {
    const label = Services.measurementLabelsService.getLabel1Controls();
    if (!label) return;
    const write = () => {
      const { id, typeId } = this.#tool;
      const kind = label.getLabelTypeText().slice(0, -2);
      const phrase = 'adjust position of the new added detail';
      const tool = [id, typeId, this.#tool.getName(), CATEGORY] as const;
      Services.tutorialRecordService.recordMeasureValueTypedIn(...tool, label.getLabelId(), kind, value, phrase);
    };
    if (!belongsToChange) this.#pending.push(write);
    else if (isTutorialRecorded()) write();
  }

  record(step: LessonStep): void {
    const steps = [...this.#pending, () => this.#write(step)];
    this.#pending = [];
    if (isTutorialRecorded()) for (const write of steps) write();
  }

  drop(): void {
    this.#pending = [];
  }

  report({ kind, point, detailType = 'vertex', data }: LessonStep): void {
    if (!isTutorialPlaying()) return;
    const { tutorialModeService: player } = Services;
    if (kind === 'click') {
      player.validateMouseClick(point);
      return;
    }
    const ids = kind === 'drag' && isRecord(data['mouseDown']) ? data['mouseDown'] : data;
    const id = Number(ids[`${detailType}Id`]);
    if (kind === 'drag') player.validateDragDetail(detailType, id);
    else player.validateMouseClickOnDetail(detailType, id);
  }

  #write({ kind, object = this.#object, point, isOnGuide, detailType = 'vertex', data, purpose }: LessonStep): void {
    const { tutorialRecordService: recorder } = Services;
    const { id, typeId } = this.#tool;
    const name = this.#tool.getName();
    if (kind === 'click') {
      const hitKind = isOnGuide ? 'previewLine' : 'object';
      recorder.recordMouseClick(id, typeId, name, CATEGORY, hitKind, object.uuid, point, null, data, purpose);
    } else if (kind === 'drag') recorder.recordDetailDrag(id, name, CATEGORY, object.uuid, detailType, data, purpose);
    else recorder.recordMouseClickOnDetail(id, name, CATEGORY, object.uuid, detailType, data, purpose);
  }
}

/** What the active step of a played lesson asks for in the view. */
export interface TaughtAction {
  kind: LessonStep['kind'];
  detailType: string;
  /** A drag begins and ends at different places. */
  press: DetailHits;
  release: DetailHits;
}

const readId = (data: Record<string, unknown>, name: string): number | undefined =>
  typeof data[name] === 'number' ? data[name] : undefined;

function readHit(object: SceneObject, data: Record<string, unknown>, detailType: string): DetailHit {
  const type = [data['type'], detailType].find((kind) => kind === 'edge' || kind === 'spline' || kind === 'arc');
  const { alpha = readId(data, 'alpha') } = isRecord(data['alphaData']) ? data['alphaData'] : {};
  const measured = { cleanAlpha: Number(alpha), labelMax: 0, snapped: false, ...Object(data['alphaData']) };
  return {
    object,
    type: type as DetailHit['type'],
    point: object.position.clone().copy(isPoint(data['point']) ? data['point'] : object.position),
    faceIndex: readId(data, 'faceId'),
    ...Object.fromEntries(
      ['edgeId', 'splineId', 'arcId', 'vertexId'].flatMap((name) => {
        const id = readId(data, name);
        return id === undefined ? [] : [[name, id]];
      }),
    ),
    ...(alpha !== undefined && { alphaData: { ...measured, alpha: Number(alpha) } }),
  };
}

/** Nothing while the step asks for something else. */
export function readTaughtAction(edited: SceneObject): TaughtAction | undefined {
  const { tutorialModeService: player, threejsService } = Services;
  const step = player.getActiveStep()?.data;
  if (!step) return undefined;
  const inScene = (data: ParameterValues) => {
    const hit = readHit(edited, data, '');
    return { ...hit, point: hit.point.applyMatrix4(edited.matrixWorld) };
  };
  if (isStepOf(step, 'mouseClick')) {
    const { intersetedObjectType, objectKey, additionalData } = step.stepData;
    const point = player.getMouseClickPoint();
    if (!point) return undefined;
    const uuid = player.getActiveTutorial()?.getObjectUUID(objectKey);
    const object = (uuid && threejsService.getObjectByUUID(uuid)) || edited;
    const hit = { ...readHit(object, additionalData ?? {}, ''), point };
    const hits: DetailHits = intersetedObjectType === 'previewLine' ? { object: [], guides: [hit] } : { object: [hit] };
    return { kind: 'click', detailType: '', press: hits, release: hits };
  }
  if (isStepOf(step, 'mouseClickOnDetail')) {
    const { detailType, additionalData } = step.stepData;
    const data = additionalData ?? {};
    const hit = { ...readHit(edited, data, detailType), point: inScene(data).point };
    const index = readId(data, 'vertexId');
    const hits: DetailHits = { object: [hit], vertexPoints: index === undefined ? [] : [{ ...hit, index }] };
    return { kind: 'clickDetail', detailType, press: hits, release: hits };
  }
  if (!isStepOf(step, 'dragDetail')) return undefined;
  const { detailType = '', additionalData } = step.stepData;
  const { mouseDown, mouseUp, alphaData } = additionalData ?? {};
  if (!isRecord(mouseDown) || !isRecord(mouseUp)) return undefined;
  const release = { ...inScene({ ...mouseUp, alphaData }), type: undefined };
  const press = { ...inScene(mouseDown), type: 'edge' as const };
  return { kind: 'drag', detailType, press: { object: [press] }, release: { object: [release] } };
}

/** True when the pointer is on the element that the step names. */
export function isOnTaughtDetail(
  object: SceneObject,
  hit: DetailHit,
  { kind, detailType, press }: TaughtAction,
): boolean {
  const [asked] = press.object;
  if (detailType === 'face') return hit.faceIndex === asked.faceIndex;
  if (detailType === 'vertex') return vertexOfHit(object, hit) === asked.vertexId;
  if (!isMesh(object))
    return hit.type === detailType && [hit.edgeId, hit.splineId, hit.arcId].includes(lineIdOf(asked));
  const isAtCorner =
    kind === 'drag' && vertexOfHit(object, hit, computeVertexTolerance(object, hit.faceIndex ?? 0)) !== NO_ID;
  return !isAtCorner && edgeOfHit(object, hit) === asked.edgeId;
}

const lineIdOf = ({ type, edgeId, splineId, arcId }: DetailHit) =>
  ({ edge: edgeId, spline: splineId, arc: arcId, buffer: NO_ID })[type ?? 'buffer'];
