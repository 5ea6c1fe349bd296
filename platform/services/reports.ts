import { randomBytes } from 'node:crypto';
import express, { type Request, Router } from 'express';
import { RecordStore } from './recordStore';

/** An editor that fails in a circle must not fill the disk: the oldest reports go first. */
const MAX_REPORTS = 1000;

/** Letters and error reports, as they came in. */
class Mailbox {
  readonly #letters: RecordStore<unknown>;

  constructor(dataFolder: string, kind: string) {
    this.#letters = new RecordStore(dataFolder, kind);
  }

  async put(letter: unknown): Promise<void> {
    const id = `${new Date().toISOString().replace(/\D/g, '')}-${randomBytes(4).toString('hex')}`;
    await this.#letters.write(id, letter);
    const ids = (await this.#letters.ids()).sort();
    for (const old of ids.slice(0, -MAX_REPORTS)) await this.#letters.delete(old);
  }
}

/** The fields of a posted form; files are only named. */
async function readForm(request: Request): Promise<Record<string, string>> {
  const contentType = request.headers['content-type'] ?? '';
  const body: unknown = request.body;
  if (!Buffer.isBuffer(body)) return {};
  try {
    const form = await new Response(new Uint8Array(body), { headers: { 'content-type': contentType } }).formData();
    return Object.fromEntries([...form].map(([name, value]) => [name, typeof value === 'string' ? value : value.name]));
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
    await messages.put(await readForm(request));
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
