import { createHash } from 'node:crypto';
import { chmod, mkdir, rm } from 'node:fs/promises';
import { createConnection, createServer, type Server, type Socket } from 'node:net';
import path from 'node:path';
import type { SingleInstance } from './contracts';

const FOLDER = 'instance';
const LONGEST_MESSAGE = 1_000_000;

/** Socket paths may have some hundred bytes only, so a deep user-data folder needs a short name elsewhere. */
const LONGEST_SOCKET_PATH = 100;

function addressFor(userDataFolder: string, temporaryFolder: string): { folder?: string; address: string } {
  const name = createHash('sha256').update(path.resolve(userDataFolder)).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return { address: `\\\\.\\pipe\\corvane-${name}` };
  const near = path.join(userDataFolder, FOLDER);
  const address = path.join(near, name);
  if (Buffer.byteLength(address) <= LONGEST_SOCKET_PATH) return { folder: near, address };
  const far = path.join(temporaryFolder, `corvane-${process.getuid?.() ?? 0}`);
  return { folder: far, address: path.join(far, name) };
}

/** True when a running process took the arguments, false when nobody answers. */
function handOver(address: string, args: readonly string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = createConnection(address);
    socket.once('error', () => resolve(false));
    socket.once('data', () => {
      socket.end();
      resolve(true);
    });
    socket.write(`${JSON.stringify(args)}\n`);
  });
}

function listen(address: string, take: (args: string[]) => void): Promise<Server> {
  const receive = (socket: Socket) => {
    let text = '';
    socket.setEncoding('utf8');
    socket.on('error', () => {});
    socket.on('data', (chunk) => {
      text += chunk;
      if (text.length > LONGEST_MESSAGE) socket.destroy();
      if (!text.endsWith('\n')) return;
      socket.end('taken');
      const args: unknown = JSON.parse(text);
      if (Array.isArray(args)) take(args.map(String));
    });
  };
  return new Promise((resolve, reject) => {
    const server = createServer(receive);
    server.once('error', reject);
    server.listen(address, () => resolve(server));
  });
}

/** One running program per user-data folder; later starts hand it their arguments. */
export function createInstance(userDataFolder: string, temporaryFolder: string): SingleInstance {
  const listeners = new Set<(args: readonly string[]) => void>();
  const { folder, address } = addressFor(userDataFolder, temporaryFolder);
  let server: Server | undefined;

  return {
    async request(args) {
      if (server) return true;
      if (folder) {
        await mkdir(folder, { recursive: true, mode: 0o700 });
        await chmod(folder, 0o700);
      }
      const take = (received: string[]) => {
        for (const listener of [...listeners]) listener(received);
      };
      for (let attempt = 0; attempt < 3; attempt++) {
        if (await handOver(address, args)) return false;
        // Nobody answered: the socket is left from a process that was killed.
        if (folder) await rm(address, { force: true });
        server = await listen(address, take).catch(() => undefined);
        if (server) return true;
      }
      throw new Error(`The lock ${address} can't be taken.`);
    },
    async release() {
      const held = server;
      server = undefined;
      if (held) await new Promise((resolve) => held.close(resolve));
    },
    onSecondStart(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}
