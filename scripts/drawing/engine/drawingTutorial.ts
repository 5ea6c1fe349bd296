import { Vector3 } from 'three';
import { isRecord } from '../../../kernel/base/isRecord';
import type { DrawingTutorial, DrawnClick, TaughtClick } from '../../../kernel/drawing/contracts';
import type { Mesh, PlainPoint } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { plainPoint } from '../../../kernel/geometry/plainPoint';
import { isSceneObject } from '../../../kernel/gizmos/snapping/hoverSnap';
import { Services } from '../../core/services';
import type { PointerLike } from '../../scene/pointer/interactionService';
import { findTaughtPoint } from '../../selection/pointPicking/snappedPoint';
import type { ToolTypeId } from '../../tools/toolEnumerations';

type HitType = 'plane' | 'mesh' | 'profile';
type NormalName = (typeof NORMAL_NAMES)[number];

/** What a recorded click keeps beside its point. */
interface SketchClickData {
  planeData: { normal: PlainPoint; constant: number };
  intersectionData: {
    type: HitType;
    direction: PlainPoint | null;
    faceNormal: PlainPoint | null;
    objectKey: string | null;
  };
  faceNormals: Record<NormalName, PlainPoint>;
}

/** The latest comes last; where there were fewer clicks, the first are zero. */
const NORMAL_NAMES = ['prevFaceNormal', 'lastFaceNormal', 'faceNormal'] as const;
const CATEGORY = 'objectCreate';
/** The player has shown its next step by then. */
const CHECK_DELAY = 200;

const toVector = (point: PlainPoint) => new Vector3(point.x, point.y, point.z);

function describeClick({ plane, met, faceNormals }: DrawnClick): SketchClickData {
  const tutorial = Services.tutorialRecordService.getActiveTutorial();
  const { object, direction, faceNormal } = met;
  const isOwn = object !== undefined && isSceneObject(object);
  const readNormal = (index: number) => plainPoint(faceNormals.at(index - NORMAL_NAMES.length) ?? new Vector3());
  return {
    planeData: { normal: plainPoint(plane.normal), constant: plane.constant },
    intersectionData: {
      type: isOwn ? (isMesh(object) ? 'mesh' : 'profile') : 'plane',
      direction: direction && plainPoint(direction),
      faceNormal: faceNormal && plainPoint(faceNormal),
      objectKey: (isOwn && tutorial?.getObjectKey(object.uuid)) || null,
    },
    faceNormals: {
      prevFaceNormal: readNormal(0),
      lastFaceNormal: readNormal(1),
      faceNormal: readNormal(2),
    },
  };
}

const isPoint = (value: unknown): value is PlainPoint =>
  isRecord(value) && ['x', 'y', 'z'].every((axis) => Number.isFinite(value[axis]));

const toVectors = (values: readonly unknown[]) => values.filter(isPoint).map(toVector);

function findMesh(objectKey: unknown): Mesh | undefined {
  const { tutorialModeService: player, threejsService } = Services;
  const uuid = typeof objectKey === 'string' && player.getActiveTutorial()?.getObjectUUID(objectKey);
  const object = uuid && threejsService.getObjectByUUID(uuid);
  return object && isMesh(object) ? object : undefined;
}

/** Lessons are files that anybody may have written. */
function readClick(point: PlainPoint, data: Record<string, unknown>): TaughtClick | undefined {
  const [plane, hit, normals] = [data['planeData'], data['intersectionData'], data['faceNormals']].map((part) =>
    isRecord(part) ? part : {},
  );
  const [planeNormal] = toVectors([plane['normal']]);
  if (!planeNormal) return undefined;
  const kept = toVectors(NORMAL_NAMES.map((name) => normals[name])).filter((normal) => normal.lengthSq() > 0);
  // Older lessons keep one normal, which belongs to all clicks of the stroke.
  const faceNormals = kept.length > 0 ? kept : toVectors([hit['faceNormal']]);
  const mesh = faceNormals.length > 0 ? findMesh(hit['objectKey']) : undefined;
  return { point: toVector(point), planeNormal, mesh, faceNormals };
}

/** The part that one of the sketch tools takes in tutorials. */
export function createDrawingTutorial(typeId: ToolTypeId): DrawingTutorial {
  const recorder = () => Services.tutorialRecordService;
  const player = () => Services.tutorialModeService;
  const describeTool = (): [id: string, type: string, name: string] => {
    const tool = Services.toolsAPI.activeTool();
    return [tool?.id ?? '', typeId, tool?.getName() ?? ''];
  };
  return {
    get isRecording() {
      return recorder().getTutorialRecordingStatus();
    },
    get isPlaying() {
      return player().isTutorialMode();
    },
    canTypeInto: (labelId) => player().canMeasureLabelBeUsed(labelId),
    typed: (labelId, value) => player().validateMeasurementValue(labelId, value),
    recordTyped: (labelId, caption, value) =>
      recorder().recordMeasureValueTypedIn(...describeTool(), CATEGORY, labelId, caption, value, '', true),
    recordClick(click, action, isStraight) {
      const data = { ...describeClick(click) };
      const tool = describeTool();
      recorder().recordMouseClick(
        ...tool,
        CATEGORY,
        'plane',
        undefined,
        click.point,
        null,
        data,
        action,
        false,
        isStraight,
      );
    },
    recordEscape() {
      if (recorder().getTutorialRecordingStatus()) {
        recorder().recordPressHotKey('esc', 'Esc', 'stop drawing stroke', CATEGORY);
      }
    },
    findClick(place) {
      const step = player().getActiveStepData('mouseClick');
      if (!step || (place && !findTaughtPoint(place as PointerLike))) return undefined;
      if (place && !player().isShiftStatusCorrect(Services.hotKeysService.isShiftDown())) return undefined;
      return readClick(step.point, step.additionalData ?? {});
    },
    clicked(point) {
      const place = point.clone();
      setTimeout(() => player().isTutorialMode() && player().validateMouseClick(place), CHECK_DELAY);
    },
  };
}
