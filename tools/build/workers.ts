import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir } from 'node:fs/promises';
import path from 'node:path';
import { build } from 'vite';

/** Modules that their worker loads on need; whoever wants to can replace them by another build. */
const SEPARATE_FILES = {
  assimp: {
    'assimpjs/dist': ['assimpjs.js', 'assimpjs.wasm', 'license.assimp.txt', 'license.assimpjs.txt'],
    'occt-import-js/dist': [
      ...['occt-import-js.js', 'occt-import-js.wasm', 'license.occt-import-js.txt', 'license.occt.txt'],
    ],
  },
};

/** Workers at fixed addresses, each in one plain script: from its source to its place in the deployment. */
async function listWorkers(root: string): Promise<[source: string, address: string][]> {
  const modules = await readdir(path.join(root, 'libs'));
  return [
    ['scripts/worker/svg-intersections.ts', 'scripts/worker/svg-intersections'],
    ...modules
      .filter((name) => existsSync(path.join(root, 'libs', name, 'worker.ts')))
      .map((name): [string, string] => [`libs/${name}/worker.ts`, `libs/${name}/wasm`]),
  ];
}

async function buildWorker(root: string, folder: string, source: string, address: string): Promise<void> {
  await build({
    root,
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      outDir: path.join(folder, path.dirname(address)),
      emptyOutDir: false,
      target: 'es2022',
      reportCompressedSize: false,
      chunkSizeWarningLimit: 20_000,
      rolldownOptions: {
        input: path.join(root, source),
        output: { format: 'iife', entryFileNames: path.basename(address) },
      },
    },
  });
}

async function copySeparateFiles(root: string, folder: string): Promise<void> {
  for (const [module, packages] of Object.entries(SEPARATE_FILES)) {
    const target = path.join(folder, 'libs', module);
    await mkdir(target, { recursive: true });
    for (const [source, files] of Object.entries(packages)) {
      for (const file of files) await copyFile(path.join(root, 'node_modules', source, file), path.join(target, file));
    }
  }
}

/** Builds the workers that the page starts by their address. */
export async function buildWorkers(root: string, folder: string): Promise<void> {
  const workers = await listWorkers(root);
  await Promise.all([
    ...workers.map(([source, address]) => buildWorker(root, folder, source, address)),
    copySeparateFiles(root, folder),
  ]);
}
