import path from 'node:path';
import type { Express } from 'express';
import { endWithMessage } from './endWithMessage';
import { showLoadingWindow } from './loadingSequence';
import { EDITOR_PORT, LOCAL_BACK_END_PORT } from './requests/outsideServices';
import { createRequestRules } from './requests/requestRules';
import { isTakenByStranger, strangerMessage, takenMessage } from './requests/strangers';
import { findDeploymentId } from './servers/appServer';
import { createDesktopServer } from './servers/desktopServer';
import { createLocalBackEnd } from './servers/localBackEnd';
import { isPortTaken } from './servers/localServer';
import type { Shell } from './shell';
import { AuthenticationContext } from './signIn/authenticationContext';
import { checkForUpdates } from './updates/updates';
import { EditorWindow } from './windows/editorWindow';

function tellOverride({ runtime, configuration, log }: Shell): void {
  const message = `Your custom settings from config-override.json have been successfully applied.

Current configuration:
${JSON.stringify(configuration, null, 2)}`;
  runtime.dialogs
    .message({ title: 'Custom Configuration Loaded', message, buttons: ['OK'] })
    .catch((error: unknown) => log.error('The box about the configuration could not be shown:', error));
}

async function takeDeployment({ host, runtime, settings }: Shell): Promise<void> {
  const deploymentId = await findDeploymentId(path.join(host.applicationFolder, 'dist'));
  if (settings('deploymentId').get() === deploymentId) return;
  await runtime.session.clearCache();
  settings('deploymentId').set(deploymentId);
}

async function listenAlone({ host }: Shell, server: Express, port: number): Promise<void> {
  await host.listen(server, port).catch((error: unknown) => {
    if (!isPortTaken(error)) throw error;
    throw new Error(takenMessage(port));
  });
}

async function startServers(shell: Shell, editor: EditorWindow): Promise<void> {
  const send = (channel: string, ...values: unknown[]) => editor.send(channel, ...values);
  await listenAlone(shell, createDesktopServer(shell, send), EDITOR_PORT);
  if (shell.configuration.mode === 'local') await listenAlone(shell, createLocalBackEnd(shell), LOCAL_BACK_END_PORT);
}

/** From the ready runtime to the editor on the screen. */
export async function runReadySequence(shell: Shell): Promise<void> {
  const { configuration, console, hasConfigOverride, log, runtime, settings, userAgent } = shell;
  const { websiteUrl, authUrl } = configuration;
  for (const url of [websiteUrl, authUrl]) {
    if (await isTakenByStranger(shell.host, url)) return endWithMessage(shell, new Error(strangerMessage(url)));
  }
  if (hasConfigOverride) tellOverride(shell);
  const findSecurity = () => settings('pageContextSecurity').get();
  runtime.session.setRules(createRequestRules({ configuration, userAgent, log, console, findSecurity }));
  await takeDeployment(shell);
  if (runtime.folders.isInstalled) void checkForUpdates(shell);
  const authentication = new AuthenticationContext(shell);
  const editor = new EditorWindow(shell, authentication);
  await authentication.checkAuthenticationForStartup(async () => {
    try {
      await startServers(shell, editor);
      await showLoadingWindow({ shell, authentication, editor });
    } catch (error) {
      await endWithMessage(shell, error);
    }
  });
}
