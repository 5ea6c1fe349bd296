import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { createConnection, type Socket } from 'node:net';
import { homedir } from 'node:os';
import path from 'node:path';
import { promisify } from 'node:util';

const INTERN_ATOM = 16;
const CHANGE_PROPERTY = 18;
const COOKIE = 'MIT-MAGIC-COOKIE-1';
/** Only the decorations are spoken of, and there are none. */
const NO_DECORATIONS = [2, 0, 0, 0, 0];

const xprop = async (...args: string[]) => (await promisify(execFile)('xprop', args)).stdout;

async function findWindow(title: string): Promise<number | undefined> {
  const ids = (await xprop('-root', '_NET_CLIENT_LIST')).match(/0x[\da-f]+/g) ?? [];
  // The newest stands last.
  for (const id of ids.reverse()) {
    if ((await xprop('-id', id, '_NET_WM_NAME')).includes(`= ${JSON.stringify(title)}`)) return Number(id);
  }
  return undefined;
}

export interface FrameEdges {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

const hasX11 = () => process.platform === 'linux' && Boolean(process.env['DISPLAY']);

/** What the window manager draws around a window on X11; elsewhere a window's bounds already include it. */
export async function readFrame(title: string): Promise<FrameEdges> {
  const window = hasX11() ? await findWindow(title).catch(() => undefined) : undefined;
  const shown = window === undefined ? '' : await xprop('-id', String(window), '_NET_FRAME_EXTENTS').catch(() => '');
  const [left = 0, right = 0, top = 0, bottom = 0] = (shown.split('=')[1]?.match(/\d+/g) ?? []).map(Number);
  return { left, right, top, bottom };
}

/** The part of the screen that panels leave free, where X11 tells it before any window is open. */
export async function readWorkArea(): Promise<
  { left: number; top: number; width: number; height: number } | undefined
> {
  const shown = hasX11() ? await xprop('-root', '_NET_WORKAREA').catch(() => '') : '';
  const [left, top, width, height] = (shown.split('=')[1]?.match(/\d+/g) ?? []).map(Number);
  if (left === undefined || top === undefined || !width || !height) return undefined;
  return { left, top, width, height };
}

/** The display server's password: a list of entries, each of four texts with their lengths before them. */
async function readCookie(display: string): Promise<Buffer> {
  const file = process.env['XAUTHORITY'] || path.join(homedir(), '.Xauthority');
  const bytes = await readFile(file).catch(() => Buffer.alloc(0));
  for (let offset = 0; offset < bytes.length; ) {
    offset += 2;
    const [, number, name, data] = [0, 1, 2, 3].map(() => {
      const start = offset + 2;
      offset = start + bytes.readUInt16BE(offset);
      return bytes.subarray(start, offset);
    });
    if (name?.toString() === COOKIE && data && [display, ''].includes(String(number))) return data;
  }
  return Buffer.alloc(0);
}

const padded = (bytes: Buffer) => Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)]);

function words16(...values: number[]): Buffer {
  return Buffer.from(new Uint16Array(values).buffer);
}

function words32(...values: number[]): Buffer {
  return Buffer.from(new Uint32Array(values).buffer);
}

/** Sends a request and waits for the whole answer, whose length stands in its head. */
function ask(socket: Socket, request: Buffer, lengthOf: (head: Buffer) => number): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    let reply = Buffer.alloc(0);
    const take = (chunk: Buffer) => {
      reply = Buffer.concat([reply, chunk]);
      if (reply.length < 8 || reply.length < lengthOf(reply)) return;
      socket.off('data', take);
      if (reply[0] === 1) resolve(reply);
      else reject(new Error('The display server has refused the request.'));
    };
    socket.on('data', take);
    socket.once('close', () => reject(new Error('The display server has closed the connection.')));
    socket.write(request);
  });
}

/** Asks the window manager by its old hint, whose type the system's own tool can't write. */
async function writeHint(socket: Socket, window: number, cookie: Buffer): Promise<void> {
  const name = Buffer.from(cookie.length > 0 ? COOKIE : '');
  const greeting = words16('l'.charCodeAt(0), 11, 0, name.length, cookie.length, 0);
  const introduction = Buffer.concat([greeting, padded(name), padded(cookie)]);
  await ask(socket, introduction, (head) => 8 + 4 * head.readUInt16LE(6));
  const hint = Buffer.from('_MOTIF_WM_HINTS');
  const hintText = padded(hint);
  const question = Buffer.concat([words16(INTERN_ATOM, 2 + hintText.length / 4, hint.length, 0), hintText]);
  const atomReply = await ask(socket, question, () => 32);
  const atom = atomReply.readUInt32LE(8);
  const length = 6 + NO_DECORATIONS.length;
  const body = words32(window, atom, atom, 32, NO_DECORATIONS.length, ...NO_DECORATIONS);
  await new Promise((resolve) => socket.end(Buffer.concat([words16(CHANGE_PROPERTY, length), body]), () => resolve(0)));
}

/** Takes the frame from a window where X11 shows it; elsewhere the frame stays. */
export async function removeFrame(title: string): Promise<void> {
  const [, display] = /^:(\d+)/.exec(process.env['DISPLAY'] ?? '') ?? [];
  if (!hasX11() || !display) return;
  const window = await findWindow(title);
  if (window === undefined) return;
  const cookie = await readCookie(display);
  const socket = createConnection(`/tmp/.X11-unix/X${display}`);
  socket.on('error', () => socket.destroy());
  try {
    // In the same turn: a connection that has failed by then never tells it again.
    await writeHint(socket, window, cookie);
  } finally {
    socket.end();
  }
}
