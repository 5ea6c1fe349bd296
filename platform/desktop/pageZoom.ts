import { fileURLToPath } from 'node:url';
import type { ProtocolPipe } from './protocol';

const EXTENSION = fileURLToPath(new URL('zoomExtension', import.meta.url));

/** Multiplies the page's zoom, or sets it back to 1 without a factor. */
export async function zoomPage(pipe: ProtocolPipe, windowId: number, factor?: number): Promise<void> {
  let stop = () => {};
  const attached = new Promise<string>((resolve) => {
    stop = pipe.browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      if (targetInfo.url.endsWith('/zoomWorker.js')) resolve(sessionId);
    });
  });
  try {
    // Loading it again wakes its worker, which the browser puts to sleep after a while.
    await pipe.browser.send('Extensions.loadUnpacked', { path: EXTENSION });
    const worker = pipe.session(await attached);
    // A worker that has not run yet would be started anew under the call.
    await worker.send('Runtime.runIfWaitingForDebugger');
    const zoom = factor === undefined ? '1' : `${factor} * (await chrome.tabs.getZoom(tab.id))`;
    const expression = `(async () => {
      const [tab] = await chrome.tabs.query({ windowId: ${windowId} });
      await chrome.tabs.setZoom(tab.id, ${zoom});
    })()`;
    const { exceptionDetails } = await worker.send('Runtime.evaluate', { expression, awaitPromise: true });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  } finally {
    stop();
  }
}
