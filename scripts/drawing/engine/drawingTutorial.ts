import { Vector3 } from 'three';
import { isRecord } from '../../../kernel/base/isRecord';
import type { DrawingSurface, DrawingTutorial, TaughtClick } from '../../../kernel/drawing/contracts';
import type { Mesh, PlainPoint } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { plainPoint } from '../../../kernel/geometry/plainPoint';
import { Services } from '../../core/services';
import type { PointerLike } from '../../scene/pointer/interactionService';
import { findTaughtPoint } from '../../selection/pointPicking/snappedPoint';
import type { ToolTypeId } from '../../tools/toolEnumerations';

/** What a recorded click keeps beside its point. */
interface SketchClickData {
  planeData: { normal: PlainPoint };
  /** Of what was drawn on, when that was an object. */
  intersectionData: { objectKey: string | null; faceNormal: PlainPoint | null };
}

const CATEGORY = 'objectCreate';
/** The player has shown its next step by then. */
const CHECK_DELAY = 200;

const toVector = (point: PlainPoint) => new Vector3(point.x, point.y, point.z);

function describeClick({ planeNormal, surface }: TaughtClick): SketchClickData {
  const tutorial = Services.tutorialRecordService.getActiveTutorial();
  return {
    planeData: { normal: plainPoint(planeNormal) },
    intersectionData: {
      objectKey: (surface && tutorial?.getObjectKey(surface.mesh.uuid)) ?? null,
      faceNormal: surface ? plainPoint(surface.normal) : null,
    },
  };
}

const isPoint = (value: unknown): value is PlainPoint =>
  isRecord(value) && ['x', 'y', 'z'].every((axis) => Number.isFinite(value[axis]));

/** Lessons are files that anybody may have written. */
function readClick({ planeData, intersectionData }: Record<string, unknown>): SketchClickData | undefined {
  if (!isRecord(planeData) || !isPoint(planeData['normal'])) return undefined;
  const { objectKey, faceNormal } = isRecord(intersectionData) ? intersectionData : {};
  return {
    planeData: { normal: planeData['normal'] },
    intersectionData: {
      objectKey: typeof objectKey === 'string' ? objectKey : null,
      faceNormal: isPoint(faceNormal) ? faceNormal : null,
    },
  };
}

function findSurface({ objectKey, faceNormal }: SketchClickData['intersectionData']): DrawingSurface | undefined {
  const { tutorialModeService: player, threejsService } = Services;
  const uuid = objectKey && player.getActiveTutorial()?.getObjectUUID(objectKey);
  const object = uuid && threejsService.getObjectByUUID(uuid);
  return object && isMesh(object) && faceNormal ? { mesh: object as Mesh, normal: toVector(faceNormal) } : undefined;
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
      const data = readClick(step.additionalData ?? {});
      if (!data) return undefined;
      return {
        point: toVector(step.point),
        planeNormal: toVector(data.planeData.normal),
        surface: findSurface(data.intersectionData),
      };
    },
    clicked(point) {
      const place = point.clone();
      setTimeout(() => player().isTutorialMode() && player().validateMouseClick(place), CHECK_DELAY);
    },
  };
}
