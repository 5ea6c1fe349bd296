import { Matrix4, Mesh, MeshPhongMaterial } from 'three';
import { DEFAULT_COLOR } from '../../kernel/base/constants';
import type { Mesh as SceneMesh } from '../../kernel/geometry/contracts';
import { makePrintedShape } from '../../kernel/geometry/drawn/printedShape';
import { isMesh } from '../../kernel/geometry/isMesh';
import type { SlicerHandoffMessage } from '../../libs/assimp/handoff';
import { Services } from '../core/services';
import { text, warn } from '../core/texts';
import { settlePendingTool } from '../selection/selectionQuestions';
import { mayOpenWindow } from '../ui/dialogs/mayOpenWindow';

/** Hands the selected objects to the slicer, which opens in a window of its own. */
interface SlicerService {
  initializeToPrintSelectedObject(approach?: string): void;
  isEnabled(): boolean;
}

declare module '../core/services' {
  interface ServiceMap {
    slicerService: SlicerService;
  }
}

/** The editor's height is Y, the printer's is Z. */
const TO_Z_UP = new Matrix4().set(1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1);

/** Editor and slicer have one origin, on the desktop too: a browser would keep their databases apart otherwise. */
const slicerRoot = () => `${location.origin}/slicer${globalThis.desktopBridge ? '' : '/fdm'}`;

/** The page in this frame stores what it is sent, where the slicer's window looks for it. */
function loadHandoverFrame(): Promise<HTMLIFrameElement> {
  const frame = Object.assign(document.createElement('iframe'), { id: 'slicer_iframe', hidden: true });
  frame.src = `${slicerRoot()}/iframe.html`;
  document.body.append(frame);
  return new Promise((resolve) => frame.addEventListener('load', () => resolve(frame), { once: true }));
}

function toHandoffMesh(object: SceneMesh): Mesh {
  object.updateMatrixWorld();
  const mesh = new Mesh(makePrintedShape(object), new MeshPhongMaterial({ color: DEFAULT_COLOR }));
  mesh.name = object.name;
  mesh.matrix.multiplyMatrices(TO_Z_UP, object.matrixWorld);
  mesh.matrixAutoUpdate = false;
  return mesh;
}

async function exportForSlicer(id: string, objects: readonly SceneMesh[]): Promise<SlicerHandoffMessage> {
  try {
    return { id, files: await Services.assimpService.export(objects.map(toHandoffMesh), 'glb2', objects[0].name) };
  } catch (error) {
    globalThis.reportAppWarning('The slicer gets no objects', error);
    return { id, error: `Unable to export object from Corvane: ${error instanceof Error ? error.message : error}` };
  }
}

async function handOver(frame: Promise<HTMLIFrameElement>, approach?: string): Promise<void> {
  const { threejsService, toolsAPI, usageMonitor } = Services;
  if (threejsService.getSelectedObjects().length === 0) return;
  if (toolsAPI.complexTransform.chosen() && !(await settlePendingTool('confirmToolChangeToPrint'))) return;
  const solids = threejsService.getSelectedObjects().filter(isMesh);
  if (solids.length === 0) {
    warn('messages/nothingToSlice');
    return;
  }
  if (!(await mayOpenWindow(text('messages/slicerReady'), text('buttons/openSlicer')))) return;
  usageMonitor.appFeatureUsed('slicer', true, approach);
  const id = Math.random().toString(36).slice(2);
  // Without an opener the window gets a thread of its own, and neither page holds up the other.
  window.open(`${slicerRoot()}/index.html#/object/${id}`, '_blank', 'noopener');
  const message = await exportForSlicer(id, solids);
  const buffers = new Set(Object.values(message.files ?? {}).map(({ buffer }) => buffer));
  (await frame).contentWindow?.postMessage(message, location.origin, [...buffers]);
}

Services.addFactory('slicerService', () => {
  const frame = loadHandoverFrame();
  return {
    initializeToPrintSelectedObject: (approach) => void handOver(frame, approach),
    isEnabled: () => !Services.toolsAPI.isTutorialMode() && Services.threejsService.getSelectedObjects().length > 0,
  };
});
