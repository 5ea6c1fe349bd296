import { mkdir } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import express from 'express';
import { createServices } from '../platform/services/services';
import { createAppServer } from '../src/appServer';

export interface WebRunOptions {
  dist: string;
  dataFolder: string;
  port: number;
}

/** Listens on both loopback addresses: which one "localhost" means differs between computers. */
async function listen(server: Server, port: number, host: string): Promise<void> {
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, host, resolve);
  });
}

/** The editor and the maker's services on one port, for an ordinary browser; answers how to stop it. */
export async function startWebRun({ dist, dataFolder, port }: WebRunOptions): Promise<() => Promise<void>> {
  await mkdir(dataFolder, { recursive: true, mode: 0o700 });
  const websiteUrl = `http://localhost:${port}`;
  const services = createServices({ dataFolder, port });
  const app = express().disable('x-powered-by');
  app.get('/', (_request, response) => response.redirect('/app/'));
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
  const servers = [createServer(app), createServer(app)] as const;
  await listen(servers[0], port, '127.0.0.1');
  await listen(servers[1], port, '::1').catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'EADDRNOTAVAIL' && error.code !== 'EAFNOSUPPORT') throw error;
  });
  return async () => {
    for (const server of servers) {
      server.closeAllConnections();
      server.close();
    }
  };
}
