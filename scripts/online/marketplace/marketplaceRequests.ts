import { isRecord } from '../../../kernel/base/isRecord';

/** The marketplace may take long over a file, but not stay silent for so long. */
const PATIENCE = 30_000;

export interface MarketplaceRequest {
  method?: 'GET' | 'POST';
  url: string;
  headers: Record<string, string>;
  body?: string | Blob;
}

/** What came of a request: no status when there was no answer. */
interface RequestOutcome {
  status: number;
  responseText: string;
}

export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export class MarketplaceRequestError extends Error {
  readonly operationName: string;
  readonly request: RequestOutcome;
  readonly textStatus: string;
  readonly errorThrown: unknown;
  /** The reason that the marketplace gives, such as "invalid_grant". */
  readonly error: unknown;

  constructor(operationName: string, request: RequestOutcome, textStatus: string, errorThrown?: unknown) {
    super(`Failed to perform MMF operation: ${operationName}`);
    this.operationName = operationName;
    this.request = request;
    this.textStatus = textStatus;
    this.errorThrown = errorThrown;
    const answer = parseJson(request.responseText);
    this.error = isRecord(answer) ? answer.error : undefined;
  }
}

/**
 * Asks the marketplace itself. It is another house: neither the editor's token, nor a cookie, nor the id of the
 * editor's use goes there.
 */
export function sendRequest(operation: string, request: MarketplaceRequest): Promise<RequestOutcome> {
  const { method = 'GET', url, headers, body } = request;
  return new Promise((resolve, reject) => {
    const call = new XMLHttpRequest();
    const fail = (textStatus: string) => reject(new MarketplaceRequestError(operation, call, textStatus));
    let silence: ReturnType<typeof setTimeout>;
    const hear = () => {
      clearTimeout(silence);
      silence = setTimeout(() => {
        fail('timeout');
        call.abort();
      }, PATIENCE);
    };
    call.open(method, url);
    for (const [name, value] of Object.entries(headers)) call.setRequestHeader(name, value);
    call.onprogress = hear;
    if (body) call.upload.onprogress = hear;
    call.onload = () => (call.status >= 200 && call.status < 300 ? resolve(call) : fail('error'));
    call.onerror = () => fail('error');
    call.onloadend = () => clearTimeout(silence);
    hear();
    call.send(body);
  });
}
