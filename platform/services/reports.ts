import { randomBytes } from 'node:crypto';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import express, { type Request, Router } from 'express';
import { RecordStore } from './recordStore';

/** An editor that fails in a circle must not fill the disk: the oldest reports go first. */
const MAX_REPORTS = 1000;

interface Letter {
  /** Sent along: the sender's name for the file, and ours, which lies beside the letter. */
  attachments?: { name: string; file: string }[];
  [field: string]: unknown;
}

/** Letters and error reports, as they came in. */
class Mailbox {
  readonly #letters: RecordStore<Letter>;
  readonly #folder: string;

  constructor(dataFolder: string, kind: string) {
    this.#letters = new RecordStore(dataFolder, kind);
    this.#folder = path.join(dataFolder, kind);
  }

  async put(letter: Letter, files: readonly File[] = []): Promise<void> {
    const id = `${new Date().toISOString().replace(/\D/g, '')}-${randomBytes(4).toString('hex')}`;
    const attachments = files.map(({ name }, place) => ({ name, file: `${id}.${place + 1}.attachment` }));
    await mkdir(this.#folder, { recursive: true, mode: 0o700 });
    for (const [place, { file }] of attachments.entries()) {
      await writeFile(path.join(this.#folder, file), await files[place].bytes(), { mode: 0o600 });
    }
    await this.#letters.write(id, attachments.length > 0 ? { ...letter, attachments } : letter);
    const ids = (await this.#letters.ids()).sort();
    for (const old of ids.slice(0, -MAX_REPORTS)) await this.#remove(old);
  }

  async #remove(id: string): Promise<void> {
    const { attachments = [] } = (await this.#letters.read(id).catch(() => undefined)) ?? {};
    for (const { file } of attachments) await rm(path.join(this.#folder, path.basename(file)), { force: true });
    await this.#letters.delete(id);
  }
}

interface PostedForm {
  fields: Record<string, string>;
  files: File[];
}

async function readForm(request: Request): Promise<PostedForm> {
  const contentType = request.headers['content-type'] ?? '';
  const body: unknown = request.body;
  if (!Buffer.isBuffer(body)) return { fields: {}, files: [] };
  try {
    const form = await new Response(new Uint8Array(body), { headers: { 'content-type': contentType } }).formData();
    const posted: PostedForm = { fields: {}, files: [] };
    for (const [name, value] of form) {
      if (typeof value === 'string') posted.fields[name] = value;
      else posted.files.push(value);
    }
    return posted;
  } catch {
    throw Object.assign(new Error('The form could not be read.'), { status: 400 });
  }
}

/** Takes what users and the editor itself report to the maker. */
export function createReports(dataFolder: string): Router {
  const errors = new Mailbox(dataFolder, 'error-reports');
  const messages = new Mailbox(dataFolder, 'messages');
  const router = Router();
  const json = express.json({ limit: '5mb' });
  const form = express.raw({ type: 'multipart/form-data', limit: '20mb' });
  // The editor takes nothing but a 200 for a success here.
  router.post('/contactUs', form, async (request, response) => {
    const { fields, files } = await readForm(request);
    await messages.put(fields, files);
    response.status(200).json({ success: true });
  });
  router.post('/feedback/contact-us', json, async (request, response) => {
    await messages.put(request.body);
    response.json({ success: true });
  });
  router.post('/registerAppError', json, async (request, response) => {
    await errors.put({ environment: String(request.query['env'] ?? ''), ...request.body });
    response.json({ success: true });
  });
  return router;
}
