import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { type AddressInfo, createConnection, createServer } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { listenOnFreePort, listenOnLoopback } from './localServer';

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

const RUSH = 700;
const allows = (file: string, limit: RegExp, needed: number) =>
  existsSync(file) && Number(limit.exec(readFileSync(file, 'latin1'))?.[0]) >= needed;
const hasRoomForRush =
  allows('/proc/sys/net/core/somaxconn', /\d+/, RUSH) &&
  allows('/proc/self/limits', /(?<=^Max open files +)\d+/m, 4 * RUSH);

test.runIf(hasRoomForRush)('a rush of connections waits to be accepted and is not dropped', async () => {
  const { port, stop } = await listenOnFreePort(() => {});
  onTestFinished(stop);
  for (let caller = 0; caller < RUSH; caller++) {
    const socket = createConnection(port, '127.0.0.1').on('error', () => {});
    onTestFinished(() => void socket.destroy());
  }
  // By now all have asked for a connection, and the server has had no turn yet.
  await new Promise<void>((resolve) => process.nextTick(resolve));
  const unanswered = new RegExp(`:${port.toString(16).toUpperCase()} 02 `, 'g');
  expect(readFileSync('/proc/net/tcp', 'latin1').match(unanswered)).toBeNull();
});
