import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { promisify } from 'node:util';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { createOwnServer, findListener, isOwnConnection, listenForOwner } from './connectionOwner';

const NOBODY = 65534;
const fault = vi.hoisted(() => ({ code: '' }));
const reads = vi.hoisted(() => ({ count: 0 }));
vi.mock('node:fs', async (load) => {
  const real = await load<typeof import('node:fs')>();
  const readFileSync = (...asked: Parameters<typeof real.readFileSync>) => {
    reads.count++;
    if (fault.code) throw Object.assign(new Error(), fault);
    return real.readFileSync(...asked);
  };
  return { ...real, readFileSync };
});
afterEach(() => {
  fault.code = '';
});

/** Also keeps the connections, to tell how much was read of each. */
async function serve() {
  const accepted: Socket[] = [];
  const server = createOwnServer((_request, response) => void response.end());
  server.on('connection', (socket) => void accepted.push(socket));
  onTestFinished(() => {
    for (const socket of accepted) socket.destroy();
    server.close();
  });
  await listenForOwner(server, 0, '127.0.0.1');
  return { port: (server.address() as AddressInfo).port, accepted };
}

// Only root can start a program as somebody else.
test.runIf(process.platform === 'linux' && process.geteuid?.() === 0)(
  'another account of this computer gets no answer',
  async () => {
    const { port } = await serve();
    const statusFor = async (uid: number) => {
      // Whoever only asks for a status leaves the connection open, and would wait for it.
      const ask = `process.setuid(${uid}); require('node:http').get('http://127.0.0.1:${port}/', ({ statusCode }) => {
        process.stdout.write(String(statusCode), () => process.exit());
      })`;
      return (await promisify(execFile)(process.execPath, ['-e', ask])).stdout;
    };
    expect(await Promise.all([statusFor(0), statusFor(NOBODY)])).toEqual(['200', '403']);

    const listen = `process.setuid(${NOBODY}); const server = require('node:net').createServer().listen(0, () =>
      console.log(server.address().port))`;
    const stranger = spawn(process.execPath, ['-e', listen]);
    onTestFinished(() => void stranger.kill());
    const [theirs] = await once(stranger.stdout, 'data');
    const listeners = [port, Number(theirs), 1].map((at) => findListener('127.0.0.1', at));
    expect(await Promise.all(listeners)).toEqual(['ours', 'stranger', 'nobody']);
  },
);

test.runIf(process.platform === 'linux')(
  'nobody gets in while the table of connections cannot be read, and who is refused is not read either',
  async () => {
    const { port, accepted } = await serve();
    const address = `http://127.0.0.1:${port}/`;
    fault.code = 'EMFILE';
    expect((await fetch(address, { method: 'POST', body: 'x'.repeat(1e6) })).status).toBe(403);
    fault.code = '';
    expect((await fetch(address)).status).toBe(200);
    expect(accepted.map(({ bytesRead }) => bytesRead > 0)).toEqual([false, true]);
  },
);

test.runIf(process.platform === 'linux')('a flood of refused connections holds only some of them open', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => {
    vi.runAllTimers();
    vi.useRealTimers();
  });
  const { port } = await serve();
  fault.code = 'EMFILE';
  const ends = await Promise.all(
    Array.from({ length: 150 }, () => {
      const caller = connect(port, '127.0.0.1');
      onTestFinished(() => void caller.destroy());
      return once(caller, 'data').then(
        () => 'told',
        () => 'reset',
      );
    }),
  );
  expect(ends.filter((end) => end === 'told').length).toBeLessThanOrEqual(100);
  expect(ends).toContain('told');
});

test.runIf(process.platform === 'linux')('all who wait for the table of connections share one reading', async () => {
  const accepted: Socket[] = [];
  const server = createServer({ pauseOnConnect: true }, (socket) => void accepted.push(socket)).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const callers = Array.from({ length: 50 }, () => connect(port, '127.0.0.1'));
  onTestFinished(() => {
    for (const socket of [...callers, ...accepted]) socket.destroy();
    server.close();
  });
  await vi.waitUntil(() => accepted.length === callers.length);
  reads.count = 0;
  expect(await Promise.all(accepted.map(isOwnConnection))).not.toContain(false);
  // Two tables; a row that slips out of a reading is looked for three times more.
  expect(reads.count).toBeLessThanOrEqual(8);
  for (const [index, caller] of callers.entries()) index % 2 ? caller.resetAndDestroy() : caller.destroy();
  await Promise.all(callers.map((caller) => once(caller, 'close')));
  reads.count = 0;
  expect(await Promise.all(accepted.map(isOwnConnection))).not.toContain(true);
  // Whoever has hung up is not looked for again: they would use up the file handles while they wait.
  expect(reads.count).toBeLessThan(8);
});
