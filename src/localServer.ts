import { createServer } from 'node:http';

type Listener = Parameters<typeof createServer>[1];

/** Listens on both loopback addresses: which one "localhost" means differs between computers. */
export async function listenOnLoopback(listener: Listener, port: number): Promise<() => Promise<void>> {
  const servers = [createServer(listener), createServer(listener)] as const;
  const listen = (server: (typeof servers)[number], host: string) =>
    new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(port, host, resolve);
    });
  await listen(servers[0], '127.0.0.1');
  await listen(servers[1], '::1').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'EADDRNOTAVAIL' || error.code === 'EAFNOSUPPORT') return;
    servers[0].close();
    throw error;
  });
  return async () => {
    for (const server of servers) {
      server.closeAllConnections();
      server.close();
    }
  };
}
