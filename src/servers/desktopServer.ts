import path from 'node:path';
import { inspect } from 'node:util';
import express, { type ErrorRequestHandler, type Express, type Request, type Response } from 'express';
import { allowOrigins, refuseForeignHosts } from '../../platform/services/border';
import { loggableUrl } from '../logs/loggableUrl';
import { EDITOR_PORT, EDITOR_URL, LOCAL_BACK_END_URL, serviceOrigins } from '../requests/outsideServices';
import type { Shell } from '../shell';
import { createAppServer, findDeploymentId } from './appServer';
import { createOpenWith } from './openWith';
import { createPageContext } from './pageContext';

type DesktopServerShell = Pick<Shell, 'configuration' | 'host' | 'log' | 'runtimeValues' | 'settings'>;

/** Serves the editor to the program's own windows, and takes what the browser and other programs hand over. */
export function createDesktopServer(
  shell: DesktopServerShell,
  sendToEditor: (channel: string, ...values: unknown[]) => void,
): Express {
  const { configuration, host, log, runtimeValues, settings } = shell;
  const { websiteUrl, mode, localDev } = configuration;
  const dist = path.join(host.applicationFolder, 'dist');

  async function sendPicture(request: Request, response: Response): Promise<void> {
    const { pathname } = new URL(request.originalUrl, websiteUrl);
    const reply = await host.fetch(new URL(pathname, websiteUrl)).catch(() => undefined);
    if (reply?.ok && pathname.startsWith('/userpics/')) {
      response.type(reply.headers.get('content-type') ?? 'image/png').send(Buffer.from(await reply.arrayBuffer()));
      return;
    }
    response.redirect(`${EDITOR_URL}/app/deployments/${await findDeploymentId(dist)}/img/default-profile-picture.png`);
  }

  /** The closing page reports to its own address; the account that it speaks of lives on the web site. */
  async function passOn(request: Request, response: Response): Promise<void> {
    const reply = await host.fetch(websiteUrl + request.path, {
      method: 'POST',
      headers: { 'Content-Type': 'text/plain' },
      body: typeof request.body === 'string' ? request.body : '',
    });
    if (reply.ok) rememberWelcome();
    response.sendStatus(reply.status);
  }

  /** The next page is built from the stored record. */
  function rememberWelcome(): void {
    const security = settings('pageContextSecurity').get();
    if (!security?.user) return;
    settings('pageContextSecurity').set({ ...security, user: { ...security.user, welcomeMessageSeen: true } });
  }

  const logFailure: ErrorRequestHandler = (error, request, _response, next) => {
    log.error(`app_server ${request.method} ${request.path} failed:`, error);
    next(error);
  };

  const app = express().disable('x-powered-by');
  app.use(refuseForeignHosts(EDITOR_PORT), allowOrigins(serviceOrigins(configuration)));
  app.use((request, _response, next) => {
    log.info(`app_server ${request.method} ${loggableUrl(request.originalUrl)}`);
    next();
  });
  app.get('/userpics/*picture', sendPicture);
  app.get('/mmf-callback', ({ query }, response) => {
    response.type('text').send('Authentification successful. You can close this page.');
    sendToEditor('mmf-auth', query['code'], query['state']);
  });
  app.use('/open-with-corvane', createOpenWith(runtimeValues));
  app.get('/desktop-app-version', (_request, response) => void response.json({ version: host.version }));
  app.post('/welcome-message-seen', express.text({ limit: '10kb' }), passOn);
  app.use(
    createAppServer({
      dist,
      websiteUrl: EDITOR_URL,
      apiUrl: mode === 'local' ? LOCAL_BACK_END_URL : configuration.apiUrl,
      markers: {
        $renderer$: EDITOR_URL,
        $hdriSite$: configuration.hdriSiteUrl ?? websiteUrl,
        $fetchProxy$: configuration.fetchProxyUrl ?? websiteUrl,
      },
      findRendererPort: () => runtimeValues('renderer-port').get(),
      desktopConfig: { ...configuration, local: { websiteUrl: EDITOR_URL } },
      async pageContext() {
        log.info('Prepared app page content using config', inspect(configuration));
        return createPageContext(settings('pageContextSecurity').get() ?? null, localDev);
      },
    }),
  );
  app.use(logFailure);
  return app;
}
