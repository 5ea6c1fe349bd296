/** Keeps what fails before anything else can report it. */
globalThis.__startupInProgress = true;
globalThis.__startupFailures = [];
globalThis.startupFailed = (_source, failure) => {
  globalThis.__startupFailures.push(failure);
  document.getElementById('startup-failure-message')?.removeAttribute('hidden');
};

for (const type of ['error', 'unhandledrejection'] as const) {
  addEventListener(type, (event) => {
    if (globalThis.__startupInProgress) globalThis.startupFailed(event.target, event);
  });
}
