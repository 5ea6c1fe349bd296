import { Services } from '../../core/services';
import { QuickApplyImplementation } from '../../tools/toolEnumerations';
import type { ToolImplementation } from '../../tools/toolImplementation';

/** A tool that only turns the recording on or off. */
export interface RecordingSwitch extends ToolImplementation {
  isEnabled(): boolean;
}

declare module '../../core/services' {
  interface ServiceMap {
    recordAnimationToolService: RecordingSwitch;
  }
}

Services.addFactory('recordAnimationToolService', () => ({
  quickApply: QuickApplyImplementation,
  isEnabled: () =>
    !Services.mainService.getAnimationRecordingStatus() && Services.threejsService.getAllRealObjects().length > 0,
  activate() {
    Services.mainService.setAnimationRecordingStatus(true);
    Services.animationPanelManagerService.openPanel();
  },
}));
