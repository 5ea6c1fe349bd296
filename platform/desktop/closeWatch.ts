import { pageScript } from './pageScripts';
import type { ProtocolSession } from './protocol';

const MARK = 'corvane:leaving';

/**
 * Runs beside the page. A page that hangs can't tell that its window shall close, but the browser asks each of its
 * frames, and a sandboxed one lives in a process of its own.
 */
function installCloseWatch(mark: string): void {
  if (window !== window.top) return;
  // A window's first page makes way at once, and the browser can drop the next one while this frame is being made.
  if (location.protocol === 'data:') return;
  addEventListener('load', () => {
    const frame = document.createElement('iframe');
    frame.hidden = true;
    frame.sandbox.add('allow-scripts');
    frame.srcdoc = `<script>addEventListener('beforeunload', () => console.debug('${mark}'))</script>`;
    const host = document.createElement('div');
    host.attachShadow({ mode: 'closed' }).append(frame);
    document.documentElement.append(host);
  });
}

export const CLOSE_WATCH_SCRIPT = pageScript(installCloseWatch, MARK);

/** Tells when the page is asked to make way, be it for another page or because its window closes. */
export async function hearCloseWatch(
  page: ProtocolSession,
  sessionOf: (id: string) => ProtocolSession,
  listener: () => void,
): Promise<void> {
  page.on('Target.attachedToTarget', ({ sessionId }) => {
    const frame = sessionOf(sessionId);
    frame.on('Runtime.consoleAPICalled', ({ args }) => args[0]?.value === MARK && listener());
    // A frame may be gone as soon as it has come.
    frame.send('Runtime.enable').catch(() => {});
  });
  const frames = [{ type: 'iframe' }];
  await page.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
    filter: frames,
  });
}
