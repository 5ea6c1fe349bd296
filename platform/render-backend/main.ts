import { availableParallelism } from 'node:os';
import { parentPort, Worker } from 'node:worker_threads';
import { createOwnServer, listenForOwner } from '../services/connectionOwner';
import { FileStore } from './files/fileStore';
import { JOBS } from './jobs';
import { createBackend } from './server';
import { serveJobs, ThreadPool } from './threadPool';

async function listen(): Promise<void> {
  const { HOST, PORT, VERSION, TMPDIR } = process.env;
  if (!HOST || !PORT || !VERSION || !TMPDIR)
    throw new Error('Set HOST, PORT, VERSION and TMPDIR to start the renderer.');
  // One core stays free for the answers and the editor; a number after the program's name allows fewer threads.
  const threads = Number(process.argv[2]) || Math.max(1, availableParallelism() - 1);
  const files = new FileStore(TMPDIR);
  await files.dropOldFiles();
  const pool = new ThreadPool(threads, () => new Worker(new URL(import.meta.url)));
  const server = createOwnServer(createBackend({ version: VERSION, files, pool }));
  await listenForOwner(server, Number(PORT), HOST);
  console.log(`Listening on ${HOST}:${PORT} with ${threads} threads`);
  // Whoever started the program holds its input open: it does not outlive them, however they end.
  process.stdin.on('end', () => process.exit(0)).resume();
}

if (parentPort) serveJobs(parentPort, JOBS);
else await listen();
