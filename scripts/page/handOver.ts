import { ensureRoot } from './failure/troubleshooting';

declare module '../core/root' {
  interface RootMembers {
    testing: { testStartupFailure?(): void };
  }
}

/** Lets developers look at the failure screen. */
function offerFailureTest(): void {
  if (document.body.dataset['environment'] === 'production') return;
  const root = ensureRoot();
  root.testing ??= {};
  root.testing.testStartupFailure = () => globalThis.startupFailed(undefined, { message: 'test', test: true });
  root.Log?.debug('Added function to test startup failure');
}

try {
  const { siteLoader } = globalThis;
  // Without it the start-up script has failed, and the screen says so already.
  if (siteLoader) {
    siteLoader.whenError((error) => globalThis.startupFailed(undefined, error));
    void siteLoader.bootstrapWebsite();
  }
} catch (error) {
  globalThis.startupFailed(undefined, error);
}

if (document.readyState === 'complete') offerFailureTest();
else addEventListener('load', offerFailureTest, { once: true });
