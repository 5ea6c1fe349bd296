import { Services } from '../services';
import type { BrowserDetector } from './browserDetector';

type FullScreenOperations = Pick<
  BrowserDetector,
  | 'canUseFullScreen'
  | 'activateFullScreen'
  | 'deactivateFullScreen'
  | 'getFullScreenElement'
  | 'isFullscreenActive'
  | 'toggleFullScreen'
>;

export function createFullScreen(): FullScreenOperations {
  const operations: FullScreenOperations = {
    canUseFullScreen: () => document.fullscreenEnabled,
    activateFullScreen: () => document.documentElement.requestFullscreen(),
    deactivateFullScreen: () => document.exitFullscreen(),
    getFullScreenElement: () => (document.fullscreenEnabled ? (document.fullscreenElement ?? undefined) : undefined),
    isFullscreenActive: () => operations.getFullScreenElement() !== undefined,
    async toggleFullScreen() {
      try {
        if (!operations.canUseFullScreen()) throw new Error('This browser offers no full screen here.');
        await (operations.isFullscreenActive() ? operations.deactivateFullScreen() : operations.activateFullScreen());
      } catch (error) {
        const { message, stack, name } = error as Error;
        Services.notificationsManager.warning('Failed to deactivate fullscreen');
        globalThis.reportAppError({
          message: 'Failed to deactivate full screen',
          failureMmessage: message,
          codeLocation: stack,
          errorType: name,
        });
      }
    },
  };
  return operations;
}
