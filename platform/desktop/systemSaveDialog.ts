import { randomBytes } from 'node:crypto';
import type { EventEmitter } from 'node:events';
import { fileURLToPath } from 'node:url';
import dbus from '@homebridge/dbus-native';
import type { SaveDialogOptions } from './contracts';

/** What the package's own types leave out. */
interface SessionBus extends dbus.MessageBus {
  name: string;
  signals: EventEmitter;
  mangle(path: string, interfaceName: string, member: string): string;
}
type Connect = (options: { busAddress: string }) => SessionBus;

const DESKTOP = '/org/freedesktop/portal/desktop';
const CHOOSER = 'org.freedesktop.portal.FileChooser';
const REQUEST = 'org.freedesktop.portal.Request';
const CHOSEN = 0;

interface Call {
  destination: string;
  path: string;
  interface: string;
  member: string;
  signature: string;
  body: unknown[];
}

function call(bus: SessionBus, message: Call): Promise<unknown> {
  return new Promise((resolve, reject) => {
    bus.invoke(message, (error, value) => {
      if (error) reject(new Error(`${message.member}: ${error.message}`));
      else resolve(value);
    });
  });
}

const askDesktop = (bus: SessionBus, interfaceName: string, member: string, signature: string, body: unknown[]) =>
  call(bus, {
    destination: 'org.freedesktop.portal.Desktop',
    path: DESKTOP,
    interface: interfaceName,
    member,
    signature,
    body,
  });

/** The answer comes as a signal at an address that follows from our own name, so we can listen before we ask. */
async function listenForAnswer(bus: SessionBus, token: string): Promise<{ answer: Promise<string | undefined> }> {
  const path = `${DESKTOP}/request/${bus.name.slice(1).replaceAll('.', '_')}/${token}`;
  const answer = new Promise<string | undefined>((resolve) => {
    type Results = [name: string, value: [type: unknown, values: unknown[]]][];
    bus.signals.once(bus.mangle(path, REQUEST, 'Response'), ([response, results]: [number, Results]) => {
      const uris = results.find(([name]) => name === 'uris')?.[1][1][0];
      const [uri] = response === CHOSEN && Array.isArray(uris) ? uris : [];
      resolve(typeof uri === 'string' ? fileURLToPath(uri) : undefined);
    });
  });
  await call(bus, {
    destination: 'org.freedesktop.DBus',
    path: '/org/freedesktop/DBus',
    interface: 'org.freedesktop.DBus',
    member: 'AddMatch',
    signature: 's',
    body: [`type='signal',interface='${REQUEST}',path='${path}'`],
  });
  return { answer };
}

/** Nothing where the address is of a kind that can't be used, like the "disabled:" of sessions without a bus. */
function connectTo(busAddress: string): SessionBus | undefined {
  const connect: Connect = Reflect.get(dbus, 'sessionBus');
  try {
    return connect({ busAddress });
  } catch {
    return undefined;
  }
}

/** Asks with the desktop's own dialog; answers "absent" where the session offers none. */
export async function askSystem(
  { fileName, filter, button }: SaveDialogOptions,
  busAddress = process.env['DBUS_SESSION_BUS_ADDRESS'],
): Promise<{ path: string | undefined } | 'absent'> {
  const bus = process.platform === 'linux' && busAddress ? connectTo(busAddress) : undefined;
  if (!bus) return 'absent';
  const lost = new Promise<never>((_resolve, reject) => bus.connection.on('error', reject));
  try {
    const version = askDesktop(bus, 'org.freedesktop.DBus.Properties', 'Get', 'ss', [CHOOSER, 'version']);
    const isOffered = await Promise.race([version, lost]).then(
      () => true,
      () => false,
    );
    if (!isOffered) return 'absent';
    const token = `corvane${randomBytes(8).toString('hex')}`;
    const { answer } = await listenForAnswer(bus, token);
    const options = [
      ['handle_token', ['s', token]],
      ['accept_label', ['s', button]],
      ['current_name', ['s', fileName]],
      ['filters', ['a(sa(us))', [[filter.name, [[0, `*.${filter.extension}`]]]]]],
    ];
    await askDesktop(bus, CHOOSER, 'SaveFile', 'ssa{sv}', ['', button, options]);
    return { path: await Promise.race([answer, lost]) };
  } finally {
    bus.connection.stream.end();
  }
}
