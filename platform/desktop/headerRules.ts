import type { HeaderRule, RequestRules } from './contracts';

/** Rules as the browser's own engine reads them; it applies them without handing a request's body around. */
interface BrowserRule {
  id: number;
  condition: {
    regexFilter?: string;
    urlFilter?: string;
    requestMethods?: readonly string[];
    resourceTypes: readonly string[];
  };
  action: { type: 'modifyHeaders'; requestHeaders?: SetHeader[]; responseHeaders?: SetHeader[] };
}

interface SetHeader {
  header: string;
  operation: 'set';
  value: string;
}

/** What a page's markup asks for: such requests leave without an origin. */
const PLAIN_TYPES = ['main_frame', 'sub_frame', 'stylesheet', 'script', 'image', 'media', 'object'];
const ALL_TYPES = [...PLAIN_TYPES, 'font', 'xmlhttprequest', 'ping', 'csp_report', 'websocket', 'other'];
const READING = ['get', 'head'];

const escapeRegex = (text: string) => text.replaceAll(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** Matches addresses of exactly these hosts, on any port. */
export function hostPattern(hosts: readonly string[]): string {
  return `^(https?|wss?)://(${hosts.map(escapeRegex).join('|')})(:[0-9]+)?/`;
}

function setAll(headers: HeaderRule['request']): SetHeader[] | undefined {
  return headers && Object.entries(headers).map(([header, value]) => ({ header, operation: 'set', value }));
}

/** `localUrl` is where the program's own pages come from: their reading requests to it name no origin either. */
export function toBrowserRules({ headers, missingOrigin }: RequestRules, localUrl: string): BrowserRule[] {
  const origin = { request: { Origin: missingOrigin } };
  const rules: [Partial<BrowserRule['condition']>, HeaderRule][] = [
    ...headers().map((rule): [Partial<BrowserRule['condition']>, HeaderRule] => [
      rule.hosts ? { regexFilter: hostPattern(rule.hosts) } : {},
      rule,
    ]),
    [{ requestMethods: READING, resourceTypes: PLAIN_TYPES }, origin],
    [{ requestMethods: READING, urlFilter: `|${localUrl}/` }, origin],
  ];
  return rules.map(([condition, { request, reply }], index) => {
    const requestHeaders = setAll(request);
    const responseHeaders = setAll(reply);
    return {
      id: index + 1,
      condition: { resourceTypes: ALL_TYPES, ...condition },
      action: {
        type: 'modifyHeaders',
        ...(requestHeaders && { requestHeaders }),
        ...(responseHeaders && { responseHeaders }),
      },
    };
  });
}
