/** A file that another program hands to the editor. */
export interface OpenWithHandOver {
  name: string;
  filename: string;
  buffer: Buffer;
}

interface NamedValues {
  /** The deep link of this start, or "". */
  'start-url': string;
  /** The query of the last deep link with its "?", or "". */
  'start-url-params': string;
  /** Those of the links before it; nothing once the editor's window has taken them. */
  'earlier-url-params': string[] | undefined;
  /** Where the rendering program listens, once it was started. */
  'renderer-port': number;
}

type HandOverKey = `open-with-corvane-${string}`;

type ValueOf<Key> = Key extends keyof NamedValues ? NamedValues[Key] : OpenWithHandOver | null;

export interface RuntimeValue<Value> {
  get(): Value | undefined;
  set(value: Value): void;
}

export type RuntimeValues = <Key extends keyof NamedValues | HandOverKey>(key: Key) => RuntimeValue<ValueOf<Key>>;

/** What the shell knows for as long as it runs. */
export function createRuntimeValues(): RuntimeValues {
  const values = new Map<string, unknown>();
  return <Key extends keyof NamedValues | HandOverKey>(key: Key) => ({
    get: () => values.get(key) as ValueOf<Key> | undefined,
    set: (value: ValueOf<Key>) => void values.set(key, value),
  });
}
