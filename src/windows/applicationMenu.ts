import type { DesktopRuntime } from '../../platform/desktop/contracts';
import type { Shell } from '../shell';
import { safeOpenExternal } from './externalLinks';

type Menus = Parameters<DesktopRuntime['menu']['set']>[0];

/** The menus of every window. */
export function createApplicationMenu(shell: Shell): Menus {
  const { runtime, host, configuration, log } = shell;
  const about = () => {
    const message = `App Version: ${host.architecture}-${host.version}-${configuration.mode}`;
    runtime.dialogs
      .message({ title: 'About', message, buttons: ['OK'] })
      .catch((error: unknown) => log.error('The box "About" could not be shown:', error));
  };
  const learnMore = () => void safeOpenExternal(shell, configuration.websiteUrl);
  return [
    {
      label: host.platform === 'darwin' ? 'Corvane' : 'File',
      items: [{ label: 'About', run: about }, 'separator', { role: 'quit' }],
    },
    {
      label: 'View',
      items: [
        { role: 'resetZoom' },
        { role: 'zoomIn' },
        { role: 'zoomOut' },
        'separator',
        { role: 'toggleFullScreen' },
      ],
    },
    { label: 'Window', items: [{ role: 'minimize' }] },
    { label: 'Help', items: [{ label: 'Learn More', run: learnMore }] },
  ];
}
