import { runInExtension } from './extensionWorker';
import type { ProtocolPipe } from './protocol';

/** Multiplies the page's zoom, or sets it back to 1 without a factor. */
export async function zoomPage(pipe: ProtocolPipe, windowId: number, factor?: number): Promise<void> {
  const zoom = factor === undefined ? '1' : `${factor} * (await chrome.tabs.getZoom(tab.id))`;
  const expression = `(async () => {
    const [tab] = await chrome.tabs.query({ windowId: ${windowId} });
    await chrome.tabs.setZoom(tab.id, ${zoom});
  })()`;
  await runInExtension(pipe, 'zoomExtension', expression);
}
