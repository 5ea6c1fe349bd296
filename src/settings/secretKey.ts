import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';

/** The system's secret store, reduced to the one entry that the shell keeps there. */
export interface SecretStore {
  read(): string | null;
  write(secret: string): void;
}

/** Seals what must not lie on the disk in the clear. */
export interface Sealer {
  seal(text: string): string;
  open(sealed: string): string;
}

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

function readKeyFile(file: string): Buffer | undefined {
  try {
    const key = Buffer.from(readFileSync(file, 'utf8'), 'hex');
    return key.length === KEY_BYTES ? key : undefined;
  } catch {
    return undefined;
  }
}

function readOrMakeKey(store: SecretStore, file: string): Buffer {
  // Once a key file exists it stays the key: a store that comes and goes would lose the sign-in.
  const kept = readKeyFile(file);
  if (kept) return kept;
  const made = randomBytes(KEY_BYTES);
  try {
    const known = Buffer.from(store.read() ?? '', 'hex');
    if (known.length === KEY_BYTES) return known;
    store.write(made.toString('hex'));
  } catch {
    mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 });
    writeFileSync(file, made.toString('hex'), { mode: 0o600 });
  }
  return made;
}

/** The key comes from the system's secret store, or from a file that only the user can read. */
export function createSealer(store: SecretStore, userDataFolder: string): Sealer {
  let key: Buffer | undefined;
  const findKey = () => {
    key ??= readOrMakeKey(store, path.join(userDataFolder, 'settings.key'));
    return key;
  };
  return {
    seal(text) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv('aes-256-gcm', findKey(), nonce);
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64');
    },
    open(sealed) {
      const bytes = Buffer.from(sealed, 'base64');
      const decipher = createDecipheriv('aes-256-gcm', findKey(), bytes.subarray(0, NONCE_BYTES));
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
      return decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8');
    },
  };
}
