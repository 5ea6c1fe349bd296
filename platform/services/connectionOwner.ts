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

async function readSockets(): Promise<SocketRow[]> {
  const tables = await Promise.all(TABLES.map((table) => readFile(table, 'latin1').catch(() => '')));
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
  return answer;
}
