import { readFile } from 'node:fs/promises';
import { isIPv4, type Socket } from 'node:net';
import { endianness } from 'node:os';

const TABLES = ['/proc/net/tcp', '/proc/net/tcp6'];
const LISTENING = '0A';
const ANY_ADDRESSES = ['0'.repeat(8), '0'.repeat(32)];
/** The table is read in pieces, and a row can slip between two of them while other connections come and go. */
const ATTEMPTS = 4;

interface Sockets {
  /** Whose an open connection is, by its two ends. */
  connections: Map<string, number>;
  /** Whose program listens, by its address and port. */
  listeners: Map<string, number>;
}

/** A system without the table has no such connections; one that can't be read just now may hold anybody's. */
const readTable = (table: string) =>
  readFile(table, 'latin1').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return '';
    throw error;
  });

async function readSockets(): Promise<Sockets> {
  const connections = new Map<string, number>();
  const listeners = new Map<string, number>();
  for (const table of await Promise.all(TABLES.map(readTable))) {
    for (const row of table.trim().split('\n').slice(1)) {
      const [, local = '', remote = '', state = '', , , , uid, , inode] = row.trim().split(/\s+/);
      if (state === LISTENING) listeners.set(local, Number(uid));
      // A socket that its program has closed is listed as root's.
      else if (inode !== '0') connections.set(`${local} ${remote}`, Number(uid));
    }
  }
  return { connections, listeners };
}

let reading: Promise<unknown> = Promise.resolve();
let nextReading: Promise<Sockets> | undefined;

/**
 * The sockets as they are after this call. All who ask while the tables are read share the next reading: with one for
 * each, whoever opens thousands of connections would use up the memory.
 */
function findSockets(): Promise<Sockets> {
  nextReading ??= reading.then(() => {
    nextReading = undefined;
    const sockets = readSockets();
    reading = sockets.catch(() => {});
    return sockets;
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

const findOwner = (owners: ReadonlyMap<string, number>, keys: readonly string[]) =>
  keys.map((key) => owners.get(key)).find((uid) => uid !== undefined);

/** Whoever listens at the very address comes before those who listen at all of them. */
const findListenerOwner = ({ listeners }: Sockets, address = '', port = 0) =>
  findOwner(listeners, [...listSpellings(address, port), ...ANY_ADDRESSES.map((any) => any + portText(port))]);

async function askOwner(socket: Socket): Promise<boolean> {
  const { localAddress, localPort, remoteAddress, remotePort } = socket;
  const ours = listSpellings(localAddress, localPort);
  const ends = listSpellings(remoteAddress, remotePort).flatMap((their) => ours.map((our) => `${their} ${our}`));
  let knowsServer = false;
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const sockets = await findSockets();
    const caller = findOwner(sockets.connections, ends);
    if (caller !== undefined) return caller === process.geteuid?.();
    knowsServer ||= findListenerOwner(sockets, localAddress, localPort) !== undefined;
  }
  // Some sandboxes list no sockets at all, not even ours.
  return !knowsServer && !socket.destroyed;
}

const answers = new WeakMap<Socket, Promise<boolean>>();

/** Whether the other end belongs to the user that this server runs as. Only Linux tells; elsewhere it always does. */
export async function isOwnConnection(socket: Socket): Promise<boolean> {
  if (process.platform !== 'linux') return true;
  const answer = answers.get(socket) ?? askOwner(socket);
  answers.set(socket, answer);
  try {
    return await answer;
  } catch {
    // The next request may find the table readable again.
    answers.delete(socket);
    return false;
  }
}

/**
 * Whose program answers at this address and port: ours, a stranger's, or nobody's. Only Linux tells; elsewhere, and in
 * sandboxes that list no sockets, it always counts as ours.
 */
export async function findListener(address: string, port: number): Promise<'ours' | 'stranger' | 'nobody'> {
  if (process.platform !== 'linux') return 'ours';
  const sockets = await findSockets();
  if (sockets.connections.size + sockets.listeners.size === 0) return 'ours';
  const owner = findListenerOwner(sockets, address, port);
  if (owner === undefined) return 'nobody';
  return owner === process.geteuid?.() ? 'ours' : 'stranger';
}
