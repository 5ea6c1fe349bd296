import type { Shell } from '../shell';
import { isSecurityRecord, type SecurityRecord, withoutTokens } from './securityRecord';

const JSON_TYPE = 'application/json; charset=UTF-8';

/** The sign-in service's answer to a request; `content` is undefined when the body is not JSON. */
interface SignInReply {
  status: number;
  isSuccess: boolean;
  content: unknown;
  security?: SecurityRecord;
}

/** Sends a request to the sign-in service. Rejects only when no reply comes. */
export async function askSignInService(
  { configuration, host }: Shell,
  path: string,
  body: object,
  headers: Record<string, string>,
): Promise<SignInReply> {
  const reply = await host.fetch(configuration.authUrl + path, {
    method: 'POST',
    headers: { ...headers, 'Content-Type': JSON_TYPE },
    body: JSON.stringify(body),
  });
  const text = await reply.text();
  const content = parse(text);
  return {
    status: reply.status,
    isSuccess: reply.ok,
    content,
    ...(reply.ok && isSecurityRecord(content) && { security: content }),
  };
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function storeSignIn({ settings }: Shell, security: SecurityRecord): void {
  settings('pageContextSecurity').set(security);
  settings('userId').set(security.user.id);
  settings('desktopSession').set(security.desktopSession);
}

export function clearSignIn({ settings }: Shell): void {
  settings('pageContextSecurity').set(null);
  settings('userId').set(null);
  settings('desktopSession').set(null);
}

export const describeReply = ({ status, content }: SignInReply) => ({ status, content: withoutTokens(content) });
