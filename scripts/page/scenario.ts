/** What the site loader checks and loads before the application itself. */
globalThis.siteLoaderScenario = {
  deploymentManifest: {
    deploymentId: document.body.dataset['deploymentDate'] ?? 'local',
    updateSeverity: 'normal',
    maxPostponeDays: 3,
    enforce: false,
  },
  useCrawlerSplash: true,
  requiredFeatures: {
    Promise: { type: 'function' },
    XMLHttpRequest: { canCreate: true },
    WebGLProgram: { exists: true },
    'crypto.getRandomValues': { type: 'function' },
    fetch: { type: 'function' },
    caches: { exists: true },
    global: { isWebGLAvailable: true, isIndexedDbAvailable: true },
  },
  styles: [
    '~currentDeployment/vendor/css/vendor-styles.css.gzip',
    '~currentDeployment/styles/fonts/corvane-font-v3/corvane.css',
    '~currentDeployment/styles/app-styles.css.gzip',
    '~currentDeployment/styles/fonts/multicolor-icons/corvane-grey.css',
    '~currentDeployment/styles/fonts/multicolor-icons/corvane-colored.css',
    '~currentDeployment/styles/fonts/multicolor-icons/corvane-disabled.css',
  ],
  scripts: ['~currentDeployment/vendor/packages.js.gzip', '~currentDeployment/scripts/components.js.gzip'],
};
