import { isOurPort } from '../servers/localServer';
import type { ShellHost } from '../shellHost';

const ADDRESSES: Record<string, readonly string[]> = {
  localhost: ['127.0.0.1', '::1'],
  '127.0.0.1': ['127.0.0.1'],
  '[::1]': ['::1'],
};

/**
 * Whether another account of this computer answers where a program of Corvane should: it would be given the user's
 * sign-in. Other addresses are those of services that somebody has set up on purpose.
 */
export async function isTakenByStranger({ findListener }: Pick<ShellHost, 'findListener'>, url: string) {
  const { hostname, port } = new URL(url);
  if (!isOurPort(Number(port))) return false;
  const listeners = (ADDRESSES[hostname] ?? []).map((address) => findListener(address, Number(port)));
  return (await Promise.all(listeners)).includes('stranger');
}

export const strangerMessage = (url: string) =>
  `Another account of this computer uses port ${new URL(url).port}, which Corvane needs. ` +
  'End the program that it runs there, and start Corvane again.';

export const takenMessage = (port: number | string) =>
  `Port ${port}, which Corvane needs, is taken. Close the program that uses it, or restart the computer, and start Corvane again.`;

/** Sends nothing to a stranger, also when one comes while the program runs. */
export function refuseStrangers(host: Pick<ShellHost, 'fetch' | 'findListener'>): typeof fetch {
  return async (input, options) => {
    const url = input instanceof Request ? input.url : String(input);
    if (await isTakenByStranger(host, url)) throw new Error(strangerMessage(url));
    return host.fetch(input, options);
  };
}
