try {
  document.body.classList.remove('no-js');
  document.body.classList.add('js-enabled', 'app-core-loading');
} catch (error) {
  setTimeout(() => globalThis.startupFailed(undefined, error), 10);
}
