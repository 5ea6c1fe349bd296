import type { DesktopWindow } from '../../platform/desktop/contracts';
import type { Shell } from '../shell';
import { loadingPage } from './shellPages';

/** The small window that says the program is on its way. */
export async function openLoadingWindow({ runtime, configuration }: Shell): Promise<DesktopWindow> {
  const window = await runtime.windows.open({
    content: { html: await loadingPage() },
    title: 'Corvane',
    size: { width: 640, height: 360 },
    frame: false,
  });
  if (configuration.devTools) await window.openDevTools();
  return window;
}
