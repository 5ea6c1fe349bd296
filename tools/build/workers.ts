import { readdir, readFile } from 'node:fs/promises';
import path from 'node:path';
import { build, type Plugin } from 'vite';
import { keepCopyleftApart } from './thirdParty';

const WORKER_ROOMS = ['libs', 'scripts/worker'];
const OWN_ADDRESS = /^\/\/ @address (\S+)$/m;

/** A line "// @address libs/name/place" names it; without one, a `worker.ts` is served as "wasm" in its folder. */
async function readAddress(root: string, source: string): Promise<string | undefined> {
  const named = OWN_ADDRESS.exec(await readFile(path.join(root, source), 'utf8'))?.[1];
  return named ?? (path.basename(source) === 'worker.ts' ? path.join(path.dirname(source), 'wasm') : undefined);
}

/** Workers at fixed addresses, each in one plain script: from its place in the deployment to its source. */
async function findWorkers(root: string): Promise<Map<string, string>> {
  const workers = new Map<string, string>();
  for (const room of WORKER_ROOMS) {
    for (const file of await readdir(path.join(root, room), { recursive: true })) {
      const source = path.join(room, file);
      const address = file.endsWith('.ts') && (await readAddress(root, source));
      if (!address) continue;
      if (workers.has(address)) throw new Error(`${workers.get(address)} and ${source} are both served as ${address}.`);
      workers.set(address, source);
    }
  }
  return workers;
}

/** A plain script has no `import.meta`; packages ask it for the files that lie beside the worker. */
const answerOwnAddress: Plugin = {
  name: 'corvane-worker-address',
  enforce: 'pre',
  transform: (code) =>
    code.includes('import.meta.url') ? code.replaceAll('import.meta.url', 'globalThis.location.href') : undefined,
};

export async function buildWorker(root: string, folder: string, source: string, address: string): Promise<void> {
  await build({
    root,
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    plugins: [answerOwnAddress, keepCopyleftApart()],
    define: { 'process.env.NODE_ENV': '"production"', 'import.meta.resolve': 'undefined' },
    build: {
      outDir: path.join(folder, path.dirname(address)),
      emptyOutDir: false,
      target: 'es2022',
      reportCompressedSize: false,
      chunkSizeWarningLimit: 20_000,
      rolldownOptions: {
        input: path.join(root, source),
        // Engines import it only when they find themselves in Node.
        external: ['node:module', 'module'],
        transform: { define: { 'import.meta': '{}' } },
        output: { format: 'iife', entryFileNames: path.basename(address) },
      },
    },
  });
}

/** Builds the workers that the page starts by their address. */
export async function buildWorkers(root: string, folder: string): Promise<void> {
  const workers = await findWorkers(root);
  await Promise.all([...workers].map(([address, source]) => buildWorker(root, folder, source, address)));
}
