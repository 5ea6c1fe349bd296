import previewWorkerScript from 'virtual:preview-worker';
import { BufferAttribute, BufferGeometry, CylinderGeometry, Group, Mesh, MeshPhongMaterial, Sphere } from 'three';
import type { LayerOptimized } from '../../platform/slicing-engine/schema';
import { disposeAll } from '../state/disposeAll';
import { InlineWorker } from './inlineWorker';
import { PrintTimeline } from './printTimeline';
import { createMaterial, type ReplayUniforms } from './toolpathMaterial';
import type { LayerManifestEntry, PreviewWorkerMessage, ToolpathOutput } from './toolpathMesh';

const N_WORKERS = navigator.hardwareConcurrency || 4;

function createPrintHeadMesh(): Group {
  const material = new MeshPhongMaterial({ color: 0x999999, shininess: 1 });
  const nozzle = new Mesh(new CylinderGeometry(1, 0.2, 2, 20), material).translateY(1);
  const body = new Mesh(new CylinderGeometry(1, 1, 20, 20), material).translateY(12);
  const upright = new Group().add(nozzle, body);
  upright.matrix.set(1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1);
  upright.matrixAutoUpdate = false;
  return new Group().add(upright);
}

function toGeometry(output: ToolpathOutput): BufferGeometry {
  const geometry = new BufferGeometry()
    .setAttribute('position', new BufferAttribute(output.aVertices, 3))
    .setAttribute('normal', new BufferAttribute(output.aNormal, 3, true))
    .setIndex(new BufferAttribute(output.index, 1));
  for (const name of ['aLayerId', 'aSeqId', 'aLineType'] as const)
    geometry.setAttribute(name, new BufferAttribute(output[name], 1));
  // Always drawn; else the page would go through millions of vertices to measure it.
  geometry.boundingSphere = new Sphere(undefined, Number.POSITIVE_INFINITY);
  return geometry;
}

/** The toolpaths of one run: built by a pool of workers as the layers arrive, and replayed through uniforms alone. */
export class GeometryBuilder {
  readonly printHead = createPrintHeadMesh();
  readonly object = new Group().add(this.printHead);
  /** The share of the print time that the replay stands at. */
  pos = 0;
  readonly #uniforms: ReplayUniforms = {
    uLayerId: { value: 0 },
    uSeqId: { value: 0 },
    uGrayPrevLayers: { value: false },
    uShowTravel: { value: false },
  };
  readonly #material = createMaterial(this.#uniforms);
  readonly #manifest = new Map<number, LayerManifestEntry>();
  #workers: InlineWorker<PreviewWorkerMessage, ToolpathOutput>[] = [];
  #nextWorkerId = 0;
  #failure: Promise<never> | undefined;
  #timeline: PrintTimeline | undefined;

  get timeTotal(): number {
    return this.#timeline?.timeTotal ?? 0;
  }

  initialize(): void {
    this.#workers = Array.from({ length: N_WORKERS }, () => new InlineWorker(previewWorkerScript));
    this.#failure = new Promise((_, reject) => {
      for (const worker of this.#workers) worker.onerror = ({ message }) => reject(new Error(message));
    });
    // `finalize` tells of it.
    this.#failure.catch(() => {});
  }

  /** Takes the layer's bytes over. */
  addLayer(layerOptimized: LayerOptimized): void {
    const buffers = layerOptimized.pathSegment.slice(0, 1).map(({ points }) => points.buffer);
    this.#workers[this.#nextWorkerId].postMessage({ action: 'addLayer', layerOptimized }, buffers);
    this.#nextWorkerId = (this.#nextWorkerId + 1) % N_WORKERS;
  }

  /** Rejects when a worker has failed; never settles when the builder is disposed meanwhile. */
  async finalize(): Promise<void> {
    try {
      const meshes = Promise.all(this.#workers.map((_, index) => this.getWorkerOutput(index)));
      this.object.add(...(await Promise.race([meshes, this.#failure ?? meshes])));
    } finally {
      this.#stopWorkers();
    }
    this.#timeline = new PrintTimeline(this.#manifest);
    this.setPos(1);
  }

  async getWorkerOutput(index: number): Promise<Mesh> {
    const worker = this.#workers[index];
    const output = await new Promise<ToolpathOutput>((resolve) => {
      worker.onmessage = resolve;
      worker.postMessage({ action: 'getOutput' });
    });
    this.mergeManifest(output.manifest);
    return new Mesh(toGeometry(output), this.#material);
  }

  mergeManifest(manifest: ToolpathOutput['manifest']): void {
    for (const [id, entry] of manifest) this.#manifest.set(id, entry);
  }

  setPos(share: number): void {
    if (!this.#timeline) return;
    const { layerId, step, entry } = this.#timeline.find(share);
    this.pos = share;
    this.#uniforms.uLayerId.value = layerId;
    this.#uniforms.uSeqId.value = step;
    this.printHead.visible = share < 1;
    this.printHead.position.set(entry.head_position[step * 2], entry.head_position[step * 2 + 1], entry.z);
  }

  getGrayoutCompletedLayers(): boolean {
    return this.#uniforms.uGrayPrevLayers.value;
  }

  setGrayoutCompletedLayers(isOn: boolean): void {
    this.#uniforms.uGrayPrevLayers.value = isOn;
  }

  getShowTravel(): boolean {
    return this.#uniforms.uShowTravel.value;
  }

  setShowTravel(isOn: boolean): void {
    this.#uniforms.uShowTravel.value = isOn;
  }

  dispose(): void {
    this.#stopWorkers();
    disposeAll(this.object.removeFromParent());
  }

  #stopWorkers(): void {
    for (const worker of this.#workers.splice(0)) worker.terminate();
  }
}
