import { Services } from '../core/services';

/** Drawing large objects again and again would take the time that work on them needs. */
export async function withStillView<Result>(work: () => Promise<Result>): Promise<Result> {
  const { viewportService } = Services;
  viewportService.stopAnimation();
  try {
    return await work();
  } finally {
    viewportService.restartAnimation();
  }
}
