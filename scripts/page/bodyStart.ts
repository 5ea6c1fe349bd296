try {
  document.body.classList.remove('no-js');
  document.body.classList.add('js-enabled', 'app-core-loading');
} catch (error) {
  setTimeout(() => globalThis.startupFailed(undefined, error), 10);
}

/** The theme of last time, so that the first screens don't flash; the settings decide once they are loaded. */
function readLatestTheme(): string {
  try {
    return localStorage.getItem('corvane_theme') ?? 'dark';
  } catch {
    return 'dark';
  }
}

document.body.classList.toggle('dark-mode', readLatestTheme() === 'dark');
