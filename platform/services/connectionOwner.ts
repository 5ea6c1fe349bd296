import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer, type RequestListener, type Server } from 'node:http';
import { isIPv4, type Socket } from 'node:net';
import { endianness } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';

const TABLES = ['/proc/net/tcp', '/proc/net/tcp6'];
const ANY_ADDRESSES = ['0'.repeat(8), '0'.repeat(32)];
/** The system gives the table in pieces, and a row can slip between two of them while other connections come and go. */
const ATTEMPTS = 4;
/** What the table gives for a closed socket is root's number. */
const NOBODY = -1;
const REFUSAL = 'HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n';
/** A reset also takes away what was sent, so the other end gets this long to read it. */
const REFUSAL_TIME = 500;
/** Each of them holds a file handle, and a flood of strangers would leave none for the user's files. */
const MOST_REFUSALS = 100;
/** Node's own. */
const SHORTEST_QUEUE = 511;
/** Linux allows no longer one by default. */
const LONGEST_QUEUE = 4096;

/** By its two ends, what the table says of a socket after them. One that listens has no other end yet. */
type Sockets = ReadonlyMap<string, string>;

/** Empty where the system has no such file; a table that can't be read just now may hold anybody's connection. */
function readSystemFile(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return '';
    throw error;
  }
}

/**
 * In one go: thousands of connections could come in between two pieces. Nothing else runs meanwhile, so a row is only
 * taken apart once somebody asks for it.
 */
function readSockets(): Sockets {
  const sockets = new Map<string, string>();
  for (const table of TABLES.map(readSystemFile)) {
    let row = table.indexOf('\n') + 1;
    while (row < table.length) {
      const start = table.indexOf(': ', row) + 2;
      row = table.indexOf('\n', row) + 1 || table.length;
      // Both ends are written equally long.
      const end = start + 2 * (table.indexOf(' ', start) - start) + 1;
      sockets.set(table.slice(start, end), table.slice(end + 1, row));
    }
  }
  return sockets;
}

let pause: Promise<unknown> = Promise.resolve();
let nextReading: Promise<Sockets> | undefined;

/**
 * The sockets as they are after this call. A reading is followed by a pause of the same length, and whoever asks
 * meanwhile shares the next: thousands of connections leave half of the time to those that are served.
 */
function findSockets(): Promise<Sockets> {
  nextReading ??= pause.then(() => {
    nextReading = undefined;
    const start = performance.now();
    try {
      return readSockets();
    } finally {
      pause = wait(performance.now() - start);
    }
  });
  return nextReading;
}

const portText = (port = 0) => `:${port.toString(16).toUpperCase().padStart(4, '0')}`;

/** How the tables write an end of a loopback connection; an IPv4 address may also stand within an IPv6 one. */
function listSpellings(address = '', port = 0): string[] {
  const four = address.split('.').map(Number);
  const forms = isIPv4(address) ? [four, [...Array(10).fill(0), 255, 255, ...four]] : [[...Array(15).fill(0), 1]];
  return forms.map((bytes) => {
    const words = endianness() === 'LE' ? Buffer.from(bytes).swap32() : Buffer.from(bytes);
    return words.toString('hex').toUpperCase() + portText(port);
  });
}

function findOwner(sockets: Sockets, ends: readonly string[]): number | undefined {
  const socket = ends.map((key) => sockets.get(key)).find((row) => row !== undefined);
  if (socket === undefined) return undefined;
  const [, , , , uid, , inode] = socket.split(/\s+/);
  return inode === '0' ? NOBODY : Number(uid);
}

/** Whoever listens at the very address comes before those who listen at all of them. */
function findListenerOwner(sockets: Sockets, address = '', port = 0): number | undefined {
  const ends = [...listSpellings(address, port), ...ANY_ADDRESSES.map((any) => any + portText(port))];
  const rows = ends.flatMap((end) => ANY_ADDRESSES.map((any) => `${end} ${any}:0000`));
  return findOwner(sockets, rows);
}

async function askOwner(socket: Socket): Promise<boolean> {
  const { localAddress, localPort, remoteAddress, remotePort } = socket;
  const ours = listSpellings(localAddress, localPort);
  const theirs = listSpellings(remoteAddress, remotePort);
  const callers = theirs.flatMap((their) => ours.map((our) => `${their} ${our}`));
  const accepted = theirs.flatMap((their) => ours.map((our) => `${our} ${their}`));
  let knowsServer = false;
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const sockets = await findSockets();
    const caller = findOwner(sockets, callers);
    if (caller !== undefined) return caller === process.geteuid?.();
    knowsServer ||= findListenerOwner(sockets, localAddress, localPort) !== undefined;
    // A connection that was reset is gone at both ends; it would hold its file handle while it is looked for again.
    if (knowsServer && !accepted.some((ends) => sockets.has(ends))) return false;
  }
  // Some sandboxes list no sockets at all, not even ours.
  return !knowsServer && !socket.destroyed;
}

/** Whether the other end belongs to the user that this server runs as. Only Linux tells; elsewhere it always does. */
export async function isOwnConnection(socket: Socket): Promise<boolean> {
  if (process.platform !== 'linux') return true;
  return askOwner(socket).catch(() => false);
}

let refusals = 0;

function refuse(socket: Socket): void {
  socket.on('error', () => {});
  if (refusals >= MOST_REFUSALS) return void socket.resetAndDestroy();
  refusals++;
  socket.end(REFUSAL);
  setTimeout(() => {
    refusals--;
    socket.resetAndDestroy();
  }, REFUSAL_TIME);
}

/**
 * A server for the account that it runs as. Not a byte of anybody else's is read: Node reads all that has arrived
 * before it does anything else, so a stranger who keeps sending would take up the whole memory.
 */
export function createOwnServer(listener?: RequestListener): Server {
  const server = Object.assign(createServer(listener), { pauseOnConnect: true });
  const serve = server.listeners('connection');
  return server.removeAllListeners('connection').on('connection', async (socket: Socket) => {
    if (!(await isOwnConnection(socket))) return refuse(socket);
    if (!server.listening) return socket.destroy();
    for (const take of serve) take.call(server, socket);
    return socket.resume();
  });
}

/**
 * How many connections may wait to be accepted. The system drops further ones, the owner's among them, which then come
 * seconds later or never. Once accepted, each takes a file handle until its owner is known, so most handles stay free.
 */
function findQueueLength(): number {
  const [, handles = 0] = /^Max open files +(\d+)/m.exec(readSystemFile('/proc/self/limits')) ?? [];
  return Math.min(LONGEST_QUEUE, Math.max(SHORTEST_QUEUE, Math.floor(Number(handles) / 4)));
}

/** Resolves once the server listens, with a queue in which the owner gets a place beside a flood of strangers. */
export async function listenForOwner(server: Server, port: number, host: string): Promise<void> {
  await once(server.listen({ port, host, backlog: findQueueLength() }), 'listening');
}

/**
 * Whose program answers at this address and port: ours, a stranger's, or nobody's. Only Linux tells; elsewhere, and in
 * sandboxes that list no sockets, it always counts as ours.
 */
export async function findListener(address: string, port: number): Promise<'ours' | 'stranger' | 'nobody'> {
  if (process.platform !== 'linux') return 'ours';
  const sockets = await findSockets();
  if (sockets.size === 0) return 'ours';
  const owner = findListenerOwner(sockets, address, port);
  if (owner === undefined) return 'nobody';
  return owner === process.geteuid?.() ? 'ours' : 'stranger';
}
