import { isRecord } from '../../platform/services/outsideValues';

/** Who is signed in, as the sign-in service describes it; fields not named here pass on to the editor unchanged. */
export interface SecurityRecord {
  desktopSession: string;
  user: { id: string; [field: string]: unknown };
  sessionID?: string;
  apiToken?: { access_token?: string; [field: string]: unknown };
  [field: string]: unknown;
}

const isFilled = (value: unknown): value is string => typeof value === 'string' && value !== '';

export function isSecurityRecord(value: unknown): value is SecurityRecord {
  return (
    isRecord(value) && isFilled(value['desktopSession']) && isRecord(value['user']) && isFilled(value['user']['id'])
  );
}

/** A reply as a log may hold it. */
export function withoutTokens(reply: unknown): unknown {
  if (!isRecord(reply)) return reply === undefined ? undefined : typeof reply;
  const { desktopSession, sessionID, apiToken, ...rest } = reply;
  return rest;
}
