import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
export type Command = keyof Commands;
type EventName = keyof Events;
type Parameters<C extends Command> = Commands[C]['paramsType'];
type Result<C extends Command> = Commands[C]['returnType'];
type EventValue<E extends EventName> = Events[E][0];

interface Message {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

interface PendingCall {
  method: string;
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** The page or the whole browser ended before it answered. */
export class ConnectionLost extends Error {}

/** One conversation with the browser: with itself, or with one of its pages. */
export class ProtocolSession {
  private readonly listeners = new Map<string, Set<(value: unknown) => void>>();

  constructor(
    private readonly pipe: ProtocolPipe,
    readonly id: string | undefined,
  ) {}

  send<C extends Command>(method: C, ...params: Parameters<C>): Promise<Result<C>> {
    return this.pipe.call(method, params[0], this.id) as Promise<Result<C>>;
  }

  on<E extends EventName>(event: E, listener: (value: EventValue<E>) => void): () => void {
    const listeners = this.listeners.get(event) ?? new Set();
    const heard = (value: unknown) => listener(value as EventValue<E>);
    this.listeners.set(event, listeners.add(heard));
    return () => listeners.delete(heard);
  }

  receive(event: string, value: unknown): void {
    for (const listener of [...(this.listeners.get(event) ?? [])]) listener(value);
  }
}

/** Speaks the DevTools protocol over a pair of pipes: JSON texts that end in a zero byte. */
export class ProtocolPipe {
  readonly browser = new ProtocolSession(this, undefined);
  readonly closed: Promise<void>;
  private readonly sessions = new Map<string, ProtocolSession>();
  private readonly calls = new Map<number, PendingCall>();
  private lastId = 0;
  private isClosed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    let parts: Buffer[] = [];
    input.on('data', (chunk: Buffer) => {
      let start = 0;
      for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
        parts.push(chunk.subarray(start, end));
        const text = Buffer.concat(parts).toString('utf8');
        parts = [];
        start = end + 1;
        this.receive(JSON.parse(text));
      }
      if (start < chunk.length) parts.push(chunk.subarray(start));
    });
    this.closed = new Promise((resolve) => {
      input.once('close', resolve);
      // A browser that dies breaks the pipe under a write; the close above tells it.
      input.on('error', () => {});
      output.on('error', () => {});
    });
    void this.closed.then(() => {
      this.isClosed = true;
      for (const call of this.calls.values()) call.reject(new ConnectionLost(`${call.method}: the browser has ended.`));
      this.calls.clear();
    });
  }

  session(id: string): ProtocolSession {
    const known = this.sessions.get(id);
    if (known) return known;
    const session = new ProtocolSession(this, id);
    this.sessions.set(id, session);
    return session;
  }

  /** Fails what a gone page will never answer. */
  endSession(id: string): void {
    this.sessions.delete(id);
    for (const [callId, call] of this.calls) {
      if (call.sessionId !== id) continue;
      this.calls.delete(callId);
      call.reject(new ConnectionLost(`${call.method}: the page has ended.`));
    }
  }

  call(method: string, params: unknown, sessionId: string | undefined): Promise<unknown> {
    if (this.isClosed) return Promise.reject(new ConnectionLost(`${method}: the browser has ended.`));
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.calls.set(id, { method, sessionId, resolve, reject });
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  private receive(message: Message): void {
    if (message.id !== undefined) {
      const call = this.calls.get(message.id);
      this.calls.delete(message.id);
      if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message}`));
      else call?.resolve(message.result);
      return;
    }
    if (!message.method) return;
    const session = message.sessionId ? this.sessions.get(message.sessionId) : this.browser;
    session?.receive(message.method, message.params);
  }
}
