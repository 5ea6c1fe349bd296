import { readdir } from 'node:fs/promises';
import path from 'node:path';
import { build, type Plugin, type Rolldown } from 'vite';
import { keepCopyleftApart } from './thirdParty';

/** The bundles in the order the page loads them, each with its address in the deployment. */
export const BUNDLES = {
  startup: 'scripts/startup',
  packages: 'vendor/packages',
  components: 'scripts/components',
  libs: 'scripts/libs',
  threekv: 'scripts/threekv',
  scripts: 'scripts/scripts',
} as const;

const CORE = 'core';
/** The chunk with the service registry: one for the page, whatever build its bundles come from. */
export const CORE_FILE = `chunks/${CORE}.js`;

const entries = Object.entries(BUNDLES).map(([name, address]) => [address, `scripts/bundles/${name}.ts`]);
const ALL_OF_CORE = 'corvane:core';

/** Gives the core chunk every name its modules export: bundles of an earlier build may use others than today's. */
function exportAllOfCore(root: string): Plugin {
  return {
    name: 'corvane-core',
    resolveId: (id) => (id === ALL_OF_CORE ? `\0${ALL_OF_CORE}` : undefined),
    async load(id) {
      if (id !== `\0${ALL_OF_CORE}`) return undefined;
      const folder = path.join(root, 'scripts/core');
      const files = (await readdir(folder, { recursive: true })).filter(
        (file) => file.endsWith('.ts') && !file.endsWith('.test.ts') && path.dirname(file) !== 'start',
      );
      return files.map((file) => `export * from ${JSON.stringify(path.join(folder, file))};`).join('\n');
    },
  };
}

/** A chunk that imports an entry would load it under a second address, with a second service registry in it. */
function refuseImportsOfEntries(chunks: Rolldown.OutputChunk[]): void {
  const entryFiles = new Set(chunks.filter((chunk) => chunk.isEntry).map((chunk) => chunk.fileName));
  for (const chunk of chunks) {
    const entry = [...chunk.imports, ...chunk.dynamicImports].find((imported) => entryFiles.has(imported));
    if (entry) throw new Error(`${chunk.fileName} imports the bundle ${entry}: move what it needs into a module.`);
  }
}

/** What the entries import from the first moment on; what they import later is fetched when it is used. */
function listStartChunks(chunks: Rolldown.OutputChunk[]): string[] {
  const importsOf = new Map(chunks.map((chunk) => [chunk.fileName, chunk.imports]));
  const found = new Set(chunks.filter((chunk) => chunk.isEntry).flatMap((chunk) => chunk.imports));
  // A set that grows in a loop over it hands out the new names too.
  for (const name of found) for (const next of importsOf.get(name) ?? []) found.add(next);
  return [...found].filter((name) => importsOf.has(name)).sort();
}

/** Builds the six bundles with their chunks and workers; answers the chunks to load ahead. */
export async function buildBundles(root: string, folder: string): Promise<string[]> {
  const result = await build({
    root,
    configFile: false,
    logLevel: 'warn',
    base: './',
    publicDir: false,
    plugins: [exportAllOfCore(root), keepCopyleftApart()],
    define: { 'process.env.NODE_ENV': '"production"' },
    // Whatever NODE_ENV the build itself runs under: React's production build has no JSX for development.
    oxc: { jsx: { development: false } },
    worker: {
      format: 'es',
      plugins: () => [keepCopyleftApart()],
      rolldownOptions: {
        output: { entryFileNames: 'workers/[name]-[hash].js', chunkFileNames: 'workers/[name]-[hash].js' },
      },
    },
    build: {
      outDir: folder,
      emptyOutDir: false,
      target: 'es2022',
      assetsInlineLimit: 0,
      modulePreload: false,
      chunkSizeWarningLimit: 20_000,
      reportCompressedSize: false,
      sourcemap: 'hidden',
      rolldownOptions: {
        input: { ...Object.fromEntries(entries), 'chunks/coreNames': ALL_OF_CORE },
        preserveEntrySignatures: 'strict',
        output: {
          entryFileNames: '[name].js',
          // The full name lists the entries that share a chunk: in a deep folder, Windows couldn't unpack it.
          chunkFileNames: ({ name }) => (name === CORE ? CORE_FILE : `chunks/${name.split('~', 1)}-[hash].js`),
          // A build that stands in for the core of an earlier one must know its names.
          minifyInternalExports: false,
          assetFileNames: 'assets/[name]-[hash][extname]',
          codeSplitting: {
            groups: [
              { name: CORE, test: /scripts[\\/]core[\\/]/ },
              { name: 'packages', test: /node_modules/, entriesAware: true },
              { name: 'editor', entriesAware: true },
            ],
          },
        },
      },
    },
  });
  const { output } = result as Rolldown.RolldownOutput;
  const chunks = output.filter((file) => file.type === 'chunk');
  refuseImportsOfEntries(chunks);
  return listStartChunks(chunks);
}

/** The scripts that run from the page itself, before any bundle: each as plain text for a script element. */
export async function buildPageScripts(root: string): Promise<Map<string, string>> {
  const folder = path.join(root, 'scripts/page');
  const files = (await readdir(folder)).filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'));
  const built = await Promise.all(files.map((file) => buildPageScript(path.join(folder, file))));
  return new Map(files.map((file, index) => [file.slice(0, -3), built[index] ?? '']));
}

export async function buildPageScript(file: string): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: {
      write: false,
      target: 'es2022',
      rolldownOptions: { input: file, output: { format: 'iife' } },
    },
  });
  const { output } = result as Rolldown.RolldownOutput;
  return output[0].code.replaceAll('</script', '<\\/script');
}
