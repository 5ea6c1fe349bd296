import type { Bytes, SettingTexts } from './schema';
import type { MeshFile } from './solids';

interface EngineModule {
  FS: {
    writeFile(path: string, content: string | Uint8Array, options?: { canOwn: boolean }): void;
    readFile(path: string): Bytes;
  };
  HEAPU8: Uint8Array;
  callMain(parameters: string[]): void;
}

/** What the engine's file exports. */
export type EngineFactory = (options: {
  noInitialRun: true;
  print(line: string): void;
  printErr(line: string): void;
}) => Promise<EngineModule>;

interface EngineListener {
  progress(amount: number): void;
  print(line: string): void;
  printErr(line: string): void;
}

export interface EngineOutput {
  /** The file as the engine wrote it, with a dummy for a header. */
  gcode: Bytes;
  /** The lines of the true header. */
  header: string[];
}

const SETTINGS_FILE = '/settings.def.json';
const OUTPUT_FILE = '/output.gcode';
const ERROR_TAG = '[ERROR]';
/** The memory ends at 2 GB; one large request can fail well below that. */
const NEARLY_FULL = 2 ** 30;

const toDefinitionFile = (settings: SettingTexts) =>
  JSON.stringify({
    settings: Object.fromEntries(Object.entries(settings).map(([id, text]) => [id, { default_value: text }])),
  });

function writeInput(engine: EngineModule, meshes: readonly MeshFile[], settings: SettingTexts): string[] {
  engine.FS.writeFile(SETTINGS_FILE, toDefinitionFile(settings));
  const meshParameters = meshes.flatMap((mesh, index) => {
    const file = `/object${index + 1}.stl`;
    engine.FS.writeFile(file, mesh.stl, { canOwn: true });
    return ['-l', file, ...Object.entries(mesh.settings).flatMap(([id, text]) => ['-s', `${id}=${text}`])];
  });
  return ['slice', '-v', '-p', '-j', SETTINGS_FILE, '-e0', '-j', SETTINGS_FILE, '-o', OUTPUT_FILE, ...meshParameters];
}

function describeCrash(engine: EngineModule, crash: unknown): Error {
  if (crash instanceof RangeError || engine.HEAPU8.length > NEARLY_FULL) {
    return new Error(
      'The model is too large for these settings. Choose thicker layers or less infill and support, or make it smaller.',
    );
  }
  const reason = crash instanceof Error ? crash.message : String(crash);
  return new Error(`The slicing engine stopped (${reason}). Check the settings that you changed last.`);
}

/** One run in a module of its own. The engine swallows its exit code: only its log tells of a failure. */
export async function runEngine(
  createEngine: EngineFactory,
  meshes: readonly MeshFile[],
  settings: SettingTexts,
  listener: EngineListener,
): Promise<EngineOutput> {
  const log: string[] = [];
  Object.assign(globalThis, {
    'cura-wasm-progress-callback': listener.progress,
    'cura-wasm-metadata-callback': () => {},
  });
  const engine = await createEngine({
    noInitialRun: true,
    print: listener.print,
    printErr(line) {
      log.push(line);
      listener.printErr(line);
    },
  });
  try {
    engine.callMain(writeInput(engine, meshes, settings));
  } catch (crash) {
    throw describeCrash(engine, crash);
  }
  const refusal = log.find((line) => line.startsWith(ERROR_TAG));
  if (refusal) {
    const reason = refusal.slice(ERROR_TAG.length).trim().replace(/\.+$/, '');
    throw new Error(`The slicing engine refused: ${reason}. Check the printer's settings.`);
  }
  const headerEnd = log.lastIndexOf('End of gcode header.');
  if (headerEnd < 0) throw describeCrash(engine, 'before the end of the file');
  const header = log.slice(log.lastIndexOf('Gcode header after slicing:') + 1, headerEnd).map((line) => line.trim());
  return { gcode: engine.FS.readFile(OUTPUT_FILE), header };
}
