import { connect } from 'node:tls';
import { loggableUrl } from '../logs/loggableUrl';
import type { LogWriter } from '../logs/logWriter';

/** How the browser and Node.js name what is wrong with a certificate. */
const REFUSAL = /CERT|VERIFY_LEAF/;

/** Whom a server's certificate names; nothing is sent over the connection. */
function readSubject({ hostname, port }: URL): Promise<string> {
  return new Promise((resolve, reject) => {
    const options = { host: hostname, port: Number(port) || 443, servername: hostname, rejectUnauthorized: false };
    const socket = connect(options, () => {
      resolve(String(socket.getPeerCertificate().subject?.CN ?? ''));
      socket.destroy();
    });
    socket.once('error', reject);
  });
}

/** Tells developers which certificate kept a request from being answered. */
export async function reportRefusedCertificate(console: LogWriter, address: string, reason: string): Promise<void> {
  if (!REFUSAL.test(reason) || !URL.canParse(address)) return;
  const subject = await readSubject(new URL(address)).catch(() => 'an unknown name');
  console.error(`Invalid certificate at ${loggableUrl(address)} for ${subject}`);
}

/** The same `fetch`, with a word to developers when a certificate is refused. */
export function watchCertificates(send: typeof fetch, console: LogWriter): typeof fetch {
  return async (input, options) => {
    try {
      return await send(input, options);
    } catch (error) {
      const cause: unknown = error instanceof Error ? error.cause : undefined;
      const reason = cause instanceof Error ? String(Reflect.get(cause, 'code')) : '';
      const address = input instanceof Request ? input.url : String(input);
      void reportRefusedCertificate(console, address, reason);
      throw error;
    }
  };
}
