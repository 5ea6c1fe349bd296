import { Services } from '../../core/services';
import { QuickApplyImplementation } from '../../tools/toolEnumerations';
import type { RecordingSwitch } from './recordAnimationToolService';

declare module '../../core/services' {
  interface ServiceMap {
    stopRecordingAnimationToolService: RecordingSwitch;
  }
}

Services.addFactory('stopRecordingAnimationToolService', () => ({
  quickApply: QuickApplyImplementation,
  isEnabled: () => Services.mainService.getAnimationRecordingStatus(),
  activate: () => Services.mainService.setAnimationRecordingStatus(false),
}));
