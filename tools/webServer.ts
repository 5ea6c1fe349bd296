import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import express from 'express';
import { refuseForeignHosts } from '../platform/services/border';
import { createServices } from '../platform/services/services';
import { createAppServer } from '../src/servers/appServer';
import { listenOnFreePort, listenOnLoopback } from '../src/servers/localServer';
import { startWebRenderer } from './webRenderer';

interface WebRunOptions {
  dist: string;
  dataFolder: string;
  /** Any free one, if not given. */
  port?: number;
  /** All cores but one, if not given. */
  renderThreads?: number;
}

export interface WebRun {
  readonly port: number;
  stop(): Promise<void>;
}

/** The editor and the maker's services on one port, for an ordinary browser. */
export async function startWebRun({ dist, dataFolder, port: wanted, renderThreads }: WebRunOptions): Promise<WebRun> {
  await mkdir(dataFolder, { recursive: true, mode: 0o700 });
  const app = express().disable('x-powered-by');
  // The services have to know the port, so whoever asks before they stand waits for them.
  let open = () => {};
  const opening = new Promise<void>((resolve) => {
    open = resolve;
  });
  app.use((_request, _response, next) => void opening.then(() => next()));
  const { port, stop: stopListening } = wanted
    ? { port: wanted, stop: await listenOnLoopback(app, wanted) }
    : await listenOnFreePort(app);
  const websiteUrl = `http://localhost:${port}`;
  const services = createServices({ dataFolder, port, hasEditor: true });
  const renderer = startWebRenderer(path.join(dataFolder, 'renderer'), renderThreads);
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
      findRendererPort: renderer.port,
      pageContext: async (request) => ({
        baseUrl: `${websiteUrl}/`,
        pageId: 'editor',
        environment: 'production',
        security: (await services.findSecurity(request)) ?? null,
      }),
    }),
  );
  open();
  return {
    port,
    stop() {
      renderer.stop();
      return stopListening();
    },
  };
}
