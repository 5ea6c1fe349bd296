import express, { type Request, Router } from 'express';
import { isRecord } from './outsideValues';
import { RecordStore } from './recordStore';

/** One stay in the editor: when, and how often what was done. */
interface UsagePeriod {
  usageId: string;
  userId?: string;
  deviceId?: string;
  begun?: unknown;
  latestSign: number;
  closed?: { closeTime?: number; totalActiveTime?: number; totalPassiveTime?: number };
  /** Events by category and type. */
  counts: Record<string, number>;
}

type Message = Record<string, unknown>;

const CATEGORY = 7;
const TYPE = 8;
const REPETITIONS = 4;
const MAX_KINDS = 2000;

const invalid = () => Object.assign(new Error('This is no usage message.'), { status: 400 });

/** Messages come as plain text, so that a closing page may still send them: one line that names the format, then JSON. */
function readMessage(request: Request): Message {
  const text = typeof request.body === 'string' ? request.body : '';
  try {
    const envelope: unknown = JSON.parse(text.slice(text.indexOf('\r\n') + 2));
    if (isRecord(envelope) && isRecord(envelope['data'])) return envelope['data'];
  } catch {
    throw invalid();
  }
  throw invalid();
}

function countEvents(counts: Record<string, number>, events: unknown): void {
  if (!Array.isArray(events)) throw invalid();
  for (const event of events) {
    if (!Array.isArray(event)) throw invalid();
    const kind = `${event[CATEGORY]}/${event[TYPE]}`.slice(0, 200);
    if (!Object.hasOwn(counts, kind) && Object.keys(counts).length >= MAX_KINDS) continue;
    counts[kind] = (counts[kind] ?? 0) + 1 + (Number(event[REPETITIONS]) || 0);
  }
}

/** Keeps how the editor is used, one record for each stay. */
export function createUsage(dataFolder: string): Router {
  const periods = new RecordStore<UsagePeriod>(dataFolder, 'usage');
  /** Changes of the records, one after another: two messages of one stay may arrive together. */
  let queue: Promise<unknown> = Promise.resolve();

  function change(message: Message, apply: (period: UsagePeriod) => void): Promise<void> {
    // A start that failed early has events, but no usage id yet: then the page's own id names the stay.
    const usageId = message['usageId'] ?? message['localUsageId'];
    if (typeof usageId !== 'string' || !/^[\w-]{1,64}$/.test(usageId)) throw invalid();
    const changed = queue.then(async () => {
      const period = (await periods.read(usageId)) ?? { usageId, latestSign: 0, counts: {} };
      period.latestSign = Date.now();
      apply(period);
      await periods.write(usageId, period);
    });
    queue = changed.catch(() => {});
    return changed;
  }

  const router = Router();
  router.use(express.text({ type: 'text/plain', limit: '10mb' }));
  router.get('/noop', (_request, response) => void response.json({ success: true }));

  const take = (path: string, apply: (period: UsagePeriod, message: Message) => void) =>
    router.post(path, async (request, response) => {
      const message = readMessage(request);
      await change(message, (period) => apply(period, message));
      response.sendStatus(204);
    });
  take('/begin', (period, message) => {
    period.begun = message;
    period.userId = String(message['userId'] ?? '');
    period.deviceId = String(message['deviceId'] ?? '');
  });
  take('/ping', (period, message) => countEvents(period.counts, message['events']));
  take('/beat', () => {});
  take('/end', (period, { closeTime, totalActiveTime, totalPassiveTime }) => {
    period.closed = {
      closeTime: Number(closeTime),
      totalActiveTime: Number(totalActiveTime),
      totalPassiveTime: Number(totalPassiveTime),
    };
  });
  return router;
}
