import { Services } from '../../core/services';
import type { ToolChoice } from '../../ui/toolbars/definitions';
import { LastChoice } from './lastChoice';

/** The tools that make a shape softer or simpler as a whole. */
interface RoundCornerPanelManager {
  getRoundCorner(): { roundCornerOptions: ToolChoice[] };
}

declare module '../../core/services' {
  interface ServiceMap {
    roundCornerPanelManager: RoundCornerPanelManager;
  }
}

Services.addFactory('roundCornerPanelManager', (): RoundCornerPanelManager => {
  const choice = new LastChoice('roundCornerPanelManager', {
    roundCorners: 'roundCorners',
    simplifyShape: 'simplifyShape',
  });
  return { getRoundCorner: () => ({ roundCornerOptions: choice.list() }) };
});
