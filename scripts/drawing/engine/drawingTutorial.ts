import type { Vector3 } from 'three';
import type { DrawingTutorial } from '../../../kernel/drawing/contracts';
import { Services } from '../../core/services';
import type { ToolTypeId } from '../../tools/toolEnumerations';

const CATEGORY = 'objectCreate';
/** The player has shown its next step by then. */
const CHECK_DELAY = 200;

/** The part that one of the sketch tools takes in tutorials. */
export function createDrawingTutorial(typeId: ToolTypeId, describeClick: () => object): DrawingTutorial {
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
    recordClick(point: Vector3, action, isStraight) {
      const data = { ...describeClick() };
      const tool = describeTool();
      recorder().recordMouseClick(...tool, CATEGORY, 'plane', undefined, point, null, data, action, false, isStraight);
    },
    recordEscape() {
      if (recorder().getTutorialRecordingStatus()) {
        recorder().recordPressHotKey('esc', 'Esc', 'stop drawing stroke', CATEGORY);
      }
    },
    canClick: (point) => player().isMouseClickAvailable(point),
    clicked(point) {
      const place = point.clone();
      setTimeout(() => player().isTutorialMode() && player().validateMouseClick(place), CHECK_DELAY);
    },
  };
}
