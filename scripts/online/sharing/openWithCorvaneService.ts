import { isRecord } from '../../../kernel/base/isRecord';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { delay } from '../../core/delay';
import { Services } from '../../core/services';
import { toKernelMesh } from '../../exchange/importedObjects';
import { longWork } from '../../tools/longWork';
import { addAndSelect } from '../addMeshes';
import { toSegment } from './addressKeys';
import { ArrivedFiles, type HandOver, tellLate } from './arrivedFiles';

/** Brings files into the project that other programs hand over. */
interface OpenWithCorvaneService {
  /** Ends when the file has arrived; it comes in as soon as the scene is free for it. */
  import(handOverId: string): Promise<void>;
  /** Whether one has arrived that is not in the project yet, or is expected any moment. */
  doFilesWait(): boolean;
  /** Ends when all that have arrived are in the project, or the user has been told why not. */
  filesAreIn(): Promise<void>;
}

declare module '../../core/services' {
  interface ServiceMap {
    openWithCorvaneService: OpenWithCorvaneService;
  }
}

const CHANNEL = 'open-with-corvane';
const RETRY_PAUSE = 1000;
/** How long a file is expected before the user hears that it is late. */
const PATIENCE = 30_000;

interface AwaitedFile {
  /** The one in which its link was followed last. */
  scene: AbortSignal;
  /** False once the user has been told that it is late: it still comes in, but holds up nothing. */
  isExpected: boolean;
}

function readHandOver(record: unknown, bytes: unknown): HandOver | undefined {
  if (!isRecord(record) || typeof record.filename !== 'string') return undefined;
  const name = typeof record.name === 'string' && record.name ? record.name : record.filename.replace(/\.[^.]*$/, '');
  if (bytes instanceof ArrayBuffer) return { name, filename: record.filename, buffer: new Uint8Array(bytes) };
  return bytes instanceof Uint8Array ? { name, filename: record.filename, buffer: new Uint8Array(bytes) } : undefined;
}

/** From the program's own server; nothing while the file isn't there yet. */
async function fetchOnce(address: string): Promise<HandOver | undefined> {
  const [file, record] = await Promise.all([fetch(`${address}/buffer`), fetch(address)]);
  return file.status === 200 && record.status === 200
    ? readHandOver(await record.json(), await file.arrayBuffer())
    : undefined;
}

async function fetchFromProgram(id: string): Promise<HandOver> {
  const address = `/${CHANNEL}/${id}`;
  for (;;) {
    const handOver = await fetchOnce(address).catch(() => undefined);
    if (handOver) {
      // Until it is gone, the same link would bring it again.
      await fetch(address, { method: 'DELETE' }).catch(() => {});
      return handOver;
    }
    await delay(RETRY_PAUSE);
  }
}

/** From another page of this address. */
function askOtherPages(id: string): Promise<HandOver> {
  const channel = new BroadcastChannel(CHANNEL);
  return new Promise((resolve) => {
    channel.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
      const handOver = isRecord(data) && data.id === id && readHandOver(data, data.buffer);
      if (!handOver) return;
      channel.close();
      resolve(handOver);
    });
    channel.postMessage({ id });
  });
}

async function nameProject(name: string): Promise<void> {
  const { saveScenesManagerService: projects, sceneService, eventManagerService } = Services;
  await new Promise((resolve) => projects.waitForAPIReady(resolve));
  const token = sceneService.getCurrentSceneToken();
  let free = name;
  for (let number = 1; !projects.isProjectNameAvailable(free, token); number++) free = `${name} (${number})`;
  const refusal = await projects.updateSavedProjectName(token, free);
  if (!refusal) eventManagerService.currentSceneChanged(token, free);
}

async function readMeshes({ name, filename, buffer }: HandOver): Promise<SceneObject[]> {
  const meshes: SceneObject[] = [];
  for (const source of await Services.assimpService.import({ [filename]: buffer })) {
    const mesh = await toKernelMesh(source);
    await Services.sceneService.handleMaterialImporting(mesh);
    meshes.push(Object.assign(mesh, { name }));
  }
  if (meshes.length === 0) throw new Error(`"${filename}" holds no model.`);
  return meshes;
}

/** One undo step takes all of them away again. */
async function addMeshes(handOver: HandOver): Promise<void> {
  const { threejsService, undoRedoLogService, sceneService } = Services;
  const wasEmpty = threejsService.getAllRealObjects().length === 0;
  const added: SceneObject[] = [];
  await longWork({
    text: 'sharing/loadingObject',
    cancellable: false,
    completionText: 'sharing/objectLoaded',
    failureText: 'sharing/notLoaded',
    async run(progress) {
      const meshes = await readMeshes(handOver);
      const step = undoRedoLogService.beginActionForUndo('import').captureCurrentSelection();
      await addAndSelect(meshes, added, progress);
      threejsService.enlargeWorkspaceIfObjectsTooHuge('import', step, added);
      step.objectsAdded(added, true).operationCompleted();
    },
    restore: () => threejsService.deleteObjects([...added], false),
  });
  if (wasEmpty && sceneService.isSceneLoaded()) await nameProject(handOver.name);
}

Services.addFactory('openWithCorvaneService', (): OpenWithCorvaneService => {
  const files = new ArrivedFiles(addMeshes);
  const awaited = new Map<string, AwaitedFile>();
  const arrived = new Set<string>();
  return {
    async import(handOverId) {
      const id = toSegment(handOverId);
      if (id === undefined) return;
      const scene = Services.sceneService.getSceneSignal();
      const followedBefore = awaited.get(id);
      if (followedBefore) {
        followedBefore.scene = scene;
        return;
      }
      // A link that is followed once more after its file has come will hardly bring another.
      const file: AwaitedFile = { scene, isExpected: !arrived.has(id) };
      awaited.set(id, file);
      const patience = setTimeout(() => {
        if (file.isExpected) tellLate();
        file.isExpected = false;
      }, PATIENCE);
      const handOver = await (globalThis.desktopBridge ? fetchFromProgram(id) : askOtherPages(handOverId));
      clearTimeout(patience);
      awaited.delete(id);
      arrived.add(id);
      files.add({ handOver, scene: file.scene });
    },
    doFilesWait: () => files.isAnyLeft() || [...awaited.values()].some(({ isExpected }) => isExpected),
    filesAreIn: () => files.settled(),
  };
});
