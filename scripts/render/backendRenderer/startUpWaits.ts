import type { LoadingJob } from '../hdriDownload';
import type { RenderSession } from '../renderSession';
import { AsyncTask } from '../tasks';

export function untilBackendAnswers(session: RenderSession): AsyncTask {
  return new AsyncTask((resolve) => {
    const check = () => session.state === 'ok' && resolve();
    session.on('state', check);
    check();
    return () => session.off('state', check);
  });
}

/** The preview takes its size from the panel, which has none while the sidebar opens or is folded away. */
export function untilPanelHasWidth(panel: HTMLElement): AsyncTask {
  return new AsyncTask((resolve) => {
    const check = () => panel.clientWidth > 0 && resolve();
    const observer = new ResizeObserver(check);
    observer.observe(panel.closest('#left-sidebar-content') ?? panel);
    observer.observe(panel);
    check();
    return () => observer.disconnect();
  });
}

/** Ends with the work's failure, if it has one. Cancelled, it aborts what can be aborted. */
export function untilSettled(
  work: Promise<unknown>,
  job?: Pick<LoadingJob, 'abort'>,
): AsyncTask<{ error: unknown } | undefined> {
  return new AsyncTask((resolve) => {
    work.then(
      () => resolve(undefined),
      (error) => resolve({ error }),
    );
    return (isResolved) => isResolved || job?.abort();
  });
}
