import type { WorkProgress } from './longWork';

/** Lends a worker's client to one piece of work. The worker ends with the work, and at once when that is stopped. */
export async function withWorker<Client extends { destructor(): void }, Result>(
  { signal }: WorkProgress,
  client: Client,
  work: (client: Client) => Promise<Result>,
): Promise<Result> {
  let stop = () => {};
  // A call whose worker is gone never ends by itself.
  const stopped = new Promise<never>((_, reject) => {
    stop = () => reject(false);
  });
  signal.addEventListener('abort', stop);
  try {
    if (signal.aborted) throw false;
    return await Promise.race([work(client), stopped]);
  } finally {
    signal.removeEventListener('abort', stop);
    client.destructor();
  }
}
