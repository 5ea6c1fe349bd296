import { readFile } from 'node:fs/promises';
import { isIPv4, type Socket } from 'node:net';
import { endianness } from 'node:os';

const TABLES = ['/proc/net/tcp', '/proc/net/tcp6'];
const LISTENING = '0A';
/** The table is read in pieces, and a row can slip between two of them while other connections come and go. */
const ATTEMPTS = 4;

interface SocketRow {
  local: string;
  remote: string;
  state: string;
  uid: number;
  /** A socket that its program has closed is listed as root's. */
  isOpen: boolean;
}

/** A system without the table has no such connections; one that can't be read just now may hold anybody's. */
const readTable = (table: string) =>
  readFile(table, 'latin1').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return '';
    throw error;
  });

async function readSockets(): Promise<SocketRow[]> {
  const tables = await Promise.all(TABLES.map(readTable));
  return tables
    .flatMap((table) => table.trim().split('\n').slice(1))
    .map((row) => {
      const [, local = '', remote = '', state = '', , , , uid, , inode] = row.trim().split(/\s+/);
      return { local, remote, state, uid: Number(uid), isOpen: inode !== '0' };
    });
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

async function askOwner(socket: Socket): Promise<boolean> {
  const theirs = listSpellings(socket.remoteAddress, socket.remotePort);
  const ours = listSpellings(socket.localAddress, socket.localPort);
  const port = portText(socket.localPort);
  let knowsServer = false;
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const rows = await readSockets();
    const caller = rows.find(({ local, remote, isOpen }) => isOpen && theirs.includes(local) && ours.includes(remote));
    if (caller) return caller.uid === process.geteuid?.();
    knowsServer ||= rows.some(({ local, state }) => state === LISTENING && local.endsWith(port));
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

const ANY_ADDRESS = /^0+:/;

/**
 * Whose program answers at this address and port: ours, a stranger's, or nobody's. Only Linux tells; elsewhere, and in
 * sandboxes that list no sockets, it always counts as ours.
 */
export async function findListener(address: string, port: number): Promise<'ours' | 'stranger' | 'nobody'> {
  const rows = process.platform === 'linux' ? await readSockets() : [];
  if (rows.length === 0) return 'ours';
  const spellings = listSpellings(address, port);
  const listening = rows.filter(({ state }) => state === LISTENING);
  // Whoever listens at the very address comes before those who listen at all of them.
  const listener =
    listening.find(({ local }) => spellings.includes(local)) ??
    listening.find(({ local }) => ANY_ADDRESS.test(local) && local.endsWith(portText(port)));
  if (!listener) return 'nobody';
  return listener.uid === process.geteuid?.() ? 'ours' : 'stranger';
}
