import type { RenderingMode } from '../../../kernel/base/constants';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';

/** The way by which the user switches how objects are drawn. */
interface SceneViewService {
  /** False when the tool in use or a tutorial refuses. */
  tryActivateRenderMode(mode: RenderingMode, approach?: string): boolean;
}

declare module '../../core/services' {
  interface ServiceMap {
    sceneViewService: SceneViewService;
  }
}

const MODES = {
  mesh: { label: 'Solid', hotKey: 'renderMesh' },
  wireframe: { label: 'Wireframe', hotKey: 'renderWireframe' },
  combined: { label: 'Solid + Wireframe', hotKey: 'renderCombined' },
} as const satisfies Record<RenderingMode, object>;

function refuse(key: string, values: object): false {
  warn(key, values);
  return false;
}

function recordForTutorial(mode: RenderingMode): void {
  const { tutorialRecordService, hotKeysService } = Services;
  if (!tutorialRecordService.getTutorialRecordingStatus()) return;
  const { label, hotKey } = MODES[mode];
  const keys = hotKeysService.getHotkeyTextById(hotKey);
  tutorialRecordService.recordPressButton(mode, label, 'set rendering mode', keys, 'renderingSetting');
}

Services.addFactory('sceneViewService', () => ({
  tryActivateRenderMode(mode, approach) {
    const { toolsAPI, tutorialModeService, threejsService, usageMonitor, notificationsManager } = Services;
    const tool = toolsAPI.activeTool();
    const toolName = tool?.getName() ?? '';
    const running = tool ? undefined : toolsAPI.getRunningSwitch();
    if (running) {
      // Only the tool that comes can say which modes it takes.
      void running.then(() => Services.sceneViewService.tryActivateRenderMode(mode, approach));
      return false;
    }
    if (toolsAPI.isRenderingModeChangeBlocked())
      return refuse('messages/renderingModeChangingBlockedByTool', { toolName });
    if (toolsAPI.canUseActiveToolForRenderMode(mode)) {
      recordForTutorial(mode);
      const isTutorial = tutorialModeService.isTutorialMode();
      if (isTutorial && !tutorialModeService.isButtonPressAvailable(mode)) {
        return refuse('messages/tutorials/actionBlockedByTutorial', { action: 'Set rendering mode' });
      }
      threejsService.setRenderingMode(mode, false, true, false);
      usageMonitor.rightPanelUsed('setRenderingMode', true, mode, approach);
      if (isTutorial) tutorialModeService.validateButtonPress(mode);
      return true;
    }
    if (tool) return refuse(`messages/renderingModeBlockedByTool/${mode}`, { toolName });
    notificationsManager.error(`Can not activate rendering mode ${mode} due to an internal application problem`);
    globalThis.reportAppError('No active tool at momemt of tryActivateRenderMode call!!');
    return false;
  },
}));
