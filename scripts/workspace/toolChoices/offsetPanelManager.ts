import { Services } from '../../core/services';
import type { ToolChoice } from '../../ui/toolbars/definitions';
import { LastChoice } from './lastChoice';

/** The two ways into the panel that copies with offsets. */
interface OffsetPanelManager {
  getOption(): { generatorOptions: ToolChoice[] };
  openPanel(id: 'copyWithOffsets' | 'macroBuilder'): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    offsetPanelManager: OffsetPanelManager;
  }
}

Services.addFactory('offsetPanelManager', (): OffsetPanelManager => {
  const choice = new LastChoice('offsetPanelManager', {
    copyWithOffsets: 'copyOffsetPanel',
    macroBuilder: 'macroBuilder',
  });
  return {
    getOption: () => ({ generatorOptions: choice.list() }),
    async openPanel(id) {
      // The panel is no tool, so no signal tells of it.
      choice.remember(id);
      await Services.copyOffsetService.openCopyOffsetPanel();
      if (id === 'macroBuilder') Services.copyOffsetService.showMacros();
    },
  };
});
