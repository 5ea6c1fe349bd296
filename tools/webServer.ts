import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import express from 'express';
import { refuseForeignHosts } from '../platform/services/border';
import { createServices } from '../platform/services/services';
import { createAppServer } from '../src/servers/appServer';
import { findFreePort, listenOnLoopback } from '../src/servers/localServer';
import { startWebRenderer } from './webRenderer';

interface WebRunOptions {
  dist: string;
  dataFolder: string;
  port: number;
  /** All cores but one, if not given. */
  renderThreads?: number;
}

/** The editor and the maker's services on one port, for an ordinary browser; answers how to stop it. */
export async function startWebRun({
  dist,
  dataFolder,
  port,
  renderThreads,
}: WebRunOptions): Promise<() => Promise<void>> {
  await mkdir(dataFolder, { recursive: true, mode: 0o700 });
  const websiteUrl = `http://localhost:${port}`;
  const rendererPort = await findFreePort();
  const services = createServices({ dataFolder, port, hasEditor: true });
  const app = express().disable('x-powered-by');
  app.get('/', refuseForeignHosts(port), (_request, response) => response.redirect('/app/'));
  app.use(services.router);
  app.use(
    createAppServer({
      dist,
      websiteUrl,
      apiUrl: `${websiteUrl}/api/editor`,
      markers: {
        $auth$: `${websiteUrl}/auth`,
        $editor$: `${websiteUrl}/app/`,
        $renderer$: websiteUrl,
        $hdriSite$: websiteUrl,
        $fetchProxy$: websiteUrl,
      },
      findRendererPort: () => rendererPort,
      pageContext: async (request) => ({
        baseUrl: `${websiteUrl}/`,
        pageId: 'editor',
        environment: 'production',
        security: (await services.findSecurity(request)) ?? null,
      }),
    }),
  );
  const stopListening = await listenOnLoopback(app, port);
  const stopRenderer = startWebRenderer(path.join(dataFolder, 'renderer'), rendererPort, renderThreads);
  return () => {
    stopRenderer();
    return stopListening();
  };
}
