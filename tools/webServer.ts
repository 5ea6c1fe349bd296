import { mkdir } from 'node:fs/promises';
import express from 'express';
import { refuseForeignHosts } from '../platform/services/border';
import { createServices } from '../platform/services/services';
import { createAppServer } from '../src/appServer';
import { listenOnLoopback } from '../src/localServer';

export interface WebRunOptions {
  dist: string;
  dataFolder: string;
  port: number;
}

/** The editor and the maker's services on one port, for an ordinary browser; answers how to stop it. */
export async function startWebRun({ dist, dataFolder, port }: WebRunOptions): Promise<() => Promise<void>> {
  await mkdir(dataFolder, { recursive: true, mode: 0o700 });
  const websiteUrl = `http://localhost:${port}`;
  const services = createServices({ dataFolder, port });
  const app = express().disable('x-powered-by');
  app.get('/', refuseForeignHosts(port), (_request, response) => response.redirect('/app/'));
  app.use(services.router);
  app.use(
    createAppServer({
      dist,
      websiteUrl,
      apiUrl: `${websiteUrl}/api/editor`,
      markers: { $auth$: `${websiteUrl}/auth`, $editor$: `${websiteUrl}/app/` },
      pageContext: async (request) => ({
        baseUrl: `${websiteUrl}/`,
        pageId: 'editor',
        environment: 'production',
        security: (await services.findSecurity(request)) ?? null,
      }),
    }),
  );
  return listenOnLoopback(app, port);
}
