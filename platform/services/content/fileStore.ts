import path from 'node:path';
import { Readable } from 'node:stream';
import { type Disk, nodeDisk, temporaryName, UNFINISHED } from './disk';
import { recoverProject } from './recoveredProject';

export interface StoreLog {
  info(message: string): void;
  error(message: string, error: unknown): void;
}

const errorsOnly: StoreLog = { info: () => {}, error: (message, error) => console.error(`${message} ${error}`) };

const BACKUP = '.backup';
const TYPE = '.type';

const encodeCharacter = (character: string) =>
  [...Buffer.from(character)].map((byte) => `%${byte.toString(16).padStart(2, '0')}`).join('');

/** Makes a key of parts that may come from outside: no part reaches another folder or another letter case's file. */
export function storeKey(kind: string, ...parts: readonly string[]): string {
  return [kind, ...parts.map((part) => part.replace(/[^a-z0-9_-]/gu, encodeCharacter))].join('.');
}

export const decodeKeyPart = (part: string) => decodeURIComponent(part);

/** Documents and images as files named by their keys; every document has a backup twin, every image a type twin. */
export class FileStore {
  readonly folder: string;
  readonly disk: Disk;
  readonly #log: StoreLog;
  #runningFlush: Promise<unknown> = Promise.resolve();
  #nextFlush: Promise<void> | undefined;

  constructor(folder: string, disk: Disk = nodeDisk, log: StoreLog = errorsOnly) {
    this.folder = folder;
    this.disk = disk;
    this.#log = log;
    disk.makeFolder(folder);
  }

  filePath(key?: string): string {
    return key === undefined ? this.folder : path.join(this.folder, key);
  }

  listFinished(): string[] {
    return this.disk.list(this.folder).filter((name) => !name.endsWith(UNFINISHED));
  }

  /** Clears away what a kill in the middle of a write left behind. */
  removeUnfinished(): void {
    for (const name of this.disk.list(this.folder)) {
      if (name.endsWith(UNFINISHED)) this.disk.remove(this.filePath(name));
    }
  }

  has(key: string): boolean {
    return this.disk.exists(this.filePath(key));
  }

  hasJSON(key: string): boolean {
    return this.has(key) || this.has(key + BACKUP);
  }

  /** Reads the document, else its backup; of a project that lost both, what its geometry files still tell. */
  readJSON(key: string): unknown {
    let failure: unknown;
    for (const twin of [key, key + BACKUP]) {
      if (twin !== key && !this.has(twin)) continue;
      try {
        this.#log.info(`Reading json file ${this.filePath(twin)}`);
        return JSON.parse(this.disk.read(this.filePath(twin)).toString('utf8'));
      } catch (error) {
        this.#log.error(`${twin} cannot be read.`, error);
        failure = error;
      }
    }
    const projectId = /^project\.(.+)$/.exec(key)?.[1];
    const objects = projectId === undefined ? [] : this.findObjectsOf(projectId);
    if (projectId === undefined || objects.length === 0) throw failure;
    return recoverProject(decodeKeyPart(projectId), objects);
  }

  /** The objects of which the project, named as in its key, still has geometry. */
  findObjectsOf(projectId: string): string[] {
    const prefix = `geometry.${projectId}.`;
    const files = this.listFinished().filter((name) => name.startsWith(prefix));
    return [...new Set(files.map((name) => decodeKeyPart(name.split('.')[2] ?? '')))];
  }

  /** Whoever reads meanwhile, or after a power cut, finds the old or the new document. */
  writeJSON(key: string, value: unknown): void {
    const text = JSON.stringify(value);
    this.writeFlushed(key, text);
    this.writeFlushed(key + BACKUP, text);
  }

  deleteJSON(key: string): void {
    this.disk.remove(this.filePath(key));
    this.disk.remove(this.filePath(key + BACKUP));
  }

  getImage(key: string): { pathname: string; type: string } {
    const type = this.has(key + TYPE) ? this.disk.read(this.filePath(key + TYPE)).toString('utf8') : 'image/png';
    return { pathname: this.filePath(key), type };
  }

  /** Nothing for one that is missing or larger. */
  readSmallImage(key: string, largest: number): { type: string; bytes: Buffer } | undefined {
    if (!this.has(key) || this.disk.size(this.filePath(key)) > largest) return undefined;
    const { pathname, type } = this.getImage(key);
    return { type, bytes: this.disk.read(pathname) };
  }

  writeImage(key: string, bytes: Uint8Array, type: string): void {
    this.writeFlushed(key + TYPE, type);
    this.writeFlushed(key, bytes);
  }

  /** Takes a body as it arrives; a body that breaks off leaves the image as it was. */
  async receiveImage(key: string, type: string, body: Readable): Promise<number> {
    const temporary = temporaryName(this.filePath(key));
    const temporaryType = temporaryName(this.filePath(key + TYPE));
    try {
      const [received, typed] = await Promise.allSettled([
        this.disk.receive(temporary, body),
        this.disk.receive(temporaryType, Readable.from([Buffer.from(type)])),
      ]);
      if (received.status === 'rejected') throw received.reason;
      if (typed.status === 'rejected') throw typed.reason;
      this.disk.rename(temporaryType, this.filePath(key + TYPE));
      this.disk.rename(temporary, this.filePath(key));
      await this.#keepNames();
      return received.value;
    } catch (error) {
      this.disk.remove(temporary);
      this.disk.remove(temporaryType);
      throw error;
    }
  }

  /** The same for many small images, of which all or none are stored. */
  async receiveImages(images: readonly { key: string; type: string; bytes: Uint8Array }[]): Promise<void> {
    const files = images.flatMap(({ key, type, bytes }): [string, string | Uint8Array][] => [
      [this.filePath(key + TYPE), type],
      [this.filePath(key), bytes],
    ]);
    const written = files.map(([file, content]) => ({ file, content, temporary: temporaryName(file) }));
    try {
      for (const { temporary, content } of written) this.disk.write(temporary, content);
      await Promise.all(written.map(({ temporary }) => this.disk.flushMeanwhile(temporary)));
      for (const { temporary, file } of written) this.disk.rename(temporary, file);
      await this.#keepNames();
    } catch (error) {
      for (const { temporary } of written) this.disk.remove(temporary);
      throw error;
    }
  }

  /** Files often arrive together: one flush of the folder serves all whose names were there when it began. */
  #keepNames(): Promise<void> {
    this.#nextFlush ??= this.#runningFlush.then(() => {
      this.#nextFlush = undefined;
      const flush = this.disk.flushMeanwhile(this.folder);
      this.#runningFlush = flush.catch(() => {});
      return flush;
    });
    return this.#nextFlush;
  }

  deleteImage(key: string): void {
    this.disk.remove(this.filePath(key));
    this.disk.remove(this.filePath(key + TYPE));
  }

  writeFlushed(name: string, content: string | Uint8Array): void {
    const file = this.filePath(name);
    const temporary = temporaryName(file);
    try {
      this.disk.write(temporary, content);
      this.disk.flush(temporary);
      this.disk.rename(temporary, file);
    } catch (error) {
      this.disk.remove(temporary);
      throw error;
    }
    this.disk.flush(this.folder);
  }
}
