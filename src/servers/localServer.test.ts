import { once } from 'node:events';
import { type AddressInfo, createConnection, createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { listenOnLoopback } from './localServer';

async function startOtherProgram(): Promise<number> {
  const other = createServer((socket) => socket.on('error', () => {}).resume());
  await once(other.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void other.close());
  return (other.address() as AddressInfo).port;
}

test('a port on which another program listens is refused at once', async () => {
  await expect(listenOnLoopback(() => {}, await startOtherProgram())).rejects.toMatchObject({ code: 'EADDRINUSE' });
});

// Rarely a second connection shares the lent port, and keeps it for a minute.
test('a port that is only lent to an outgoing connection is waited for', { timeout: 70_000 }, async () => {
  const connection = createConnection(await startOtherProgram(), '127.0.0.1');
  await once(connection, 'connect');
  const { port } = connection.address() as AddressInfo;
  const listening = listenOnLoopback((_request, response) => response.end('here'), port);
  await Promise.race([listening, wait(300)]);
  connection.resetAndDestroy();
  onTestFinished(await listening);
  expect(await (await fetch(`http://127.0.0.1:${port}/`)).text()).toBe('here');
});
