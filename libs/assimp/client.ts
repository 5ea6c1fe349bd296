import { Cache, type Material, Mesh, MeshPhongMaterial, type Object3D } from 'three';
import { GLTFExporter } from 'three/examples/jsm/exporters/GLTFExporter.js';
import { GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';
import { nextTurn } from '../../kernel/base/slices';
import { workerFailure } from '../../kernel/base/workerFailure';
import type {
  assimpExportEntry,
  assimpImportResult,
  ConversionMessage,
  ConversionRequest,
  FileMap,
  Importer,
} from './contracts';
import { isSingleMeshFormat, sanitizeFileName, textureModeOf } from './formats';
import { bakeMatrix, copyForExport, packShapes, readMeshList } from './meshes';

type Done = Extract<ConversionMessage, { type: 'done' }>;

const ownFolder = import.meta.url.replace(/#.*$/, '').replace(/\/[^/]*$/, '');

const TAKEN_OVER = [
  'map',
  'bumpMap',
  'normalMap',
  'emissiveMap',
  'color',
  'emissive',
  'specular',
  'opacity',
  'shininess',
  'bumpScale',
  'vertexColors',
] as const;

const describe = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** The page's side of one conversion worker, for one import or one export. */
export class AssimpImporter implements Importer {
  /** The address of the folder with the worker and its modules; set it before making an importer. */
  static WORKER_PATH = ownFolder;

  readonly worker: Worker;
  readonly ready: Promise<void>;
  onmessage: ((text: string) => void) | undefined;

  constructor(workerAddress = `${AssimpImporter.WORKER_PATH.replace(/\/$/, '')}/wasm`) {
    this.worker = new Worker(workerAddress);
    this.ready = new Promise((resolve, reject) => {
      this.worker.addEventListener('message', () => resolve(), { once: true });
      this.worker.addEventListener('error', (event) => reject(new Error(workerFailure(event))), { once: true });
    });
    // Who waits for it is told; nobody else needs to be.
    this.ready.catch(() => {});
  }

  destructor(): void {
    this.worker.terminate();
  }

  async import(filename: string, files: FileMap): Promise<assimpImportResult> {
    const done = await this.#request({ type: 'import', filename, files }, 'Unknown error');
    const requested_files = done.requested_files ?? [];
    if (!done.success) return { success: false, error: done.error, requested_files };
    try {
      await nextTurn();
      const roots = done.files['assimp.glb'] ? await this._from_assimp(done.files) : this._from_step(done.files);
      await nextTurn();
      return { success: true, objects: this._import_objects(roots), requested_files, warnings: done.warnings };
    } catch (error) {
      return { success: false, error: describe(error), requested_files };
    }
  }

  async export(meshes: readonly Mesh[], format: string, baseName: string, extension: string): Promise<FileMap> {
    const single = isSingleMeshFormat(format) && meshes.length > 1;
    const groups = single ? meshes.map((mesh) => [mesh]) : [meshes];
    const exports: assimpExportEntry[] = [];
    for (const group of groups) {
      exports.push({
        arrayBuffer: format.startsWith('stl') ? await packShapes(group) : await this.#writeGlb(group),
        format,
        ext: extension,
        textures: textureModeOf(format),
        filename: sanitizeFileName(single ? group[0].name : baseName),
      });
    }
    const request: ConversionRequest = { type: 'export', filename: sanitizeFileName(baseName), exports };
    const done = await this.#request(
      request,
      'Export error',
      exports.map(({ arrayBuffer }) => arrayBuffer),
    );
    if (!done.success) throw new Error(done.error || 'Unknown error');
    return done.files;
  }

  async _from_assimp(files: FileMap): Promise<Object3D[]> {
    // Other parts of the program count on the cache; pictures of a model travel inside it and must not stay there.
    Cache.enabled = true;
    const { buffer } = files['assimp.glb'];
    try {
      const { scene } = await new GLTFLoader().parseAsync(buffer, '');
      return [scene];
    } catch {
      throw new Error('GLTFLoader error');
    } finally {
      for (const key of Object.keys(Cache.files)) if (key.includes('blob:')) Cache.remove(key);
    }
  }

  _from_step(files: FileMap): Object3D[] {
    return readMeshList(files);
  }

  /** Every mesh below the roots, placed where it stands. */
  _import_objects(roots: readonly Object3D[]): Mesh[] {
    const meshes: Mesh[] = [];
    for (const root of roots) {
      root.updateMatrixWorld(true);
      root.traverse((object) => {
        if (!(object instanceof Mesh)) return;
        const geometry = this._import_geometry(object.geometry);
        bakeMatrix(geometry, object.matrixWorld);
        const mesh = new Mesh(geometry, this._import_material([object.material].flat()[0]));
        // The loader makes names unique and drops what file names may not hold; the original lies beside.
        mesh.name = object.userData['name'] ?? object.name;
        meshes.push(mesh);
      });
    }
    return meshes;
  }

  _import_geometry(geometry: Mesh['geometry']): Mesh['geometry'] {
    return geometry.clone();
  }

  _import_material(source: Material): MeshPhongMaterial {
    const material = new MeshPhongMaterial();
    for (const name of TAKEN_OVER) {
      const value: unknown = Reflect.get(source, name);
      if (value) Reflect.set(material, name, value);
    }
    return material;
  }

  _export_objects = (objects: readonly Mesh[]): readonly Mesh[] => objects;
  _export_geometry = (geometry: Mesh['geometry']): Mesh['geometry'] => geometry;
  _export_material = (material: Mesh['material']): Mesh['material'] => material;

  async #writeGlb(meshes: readonly Mesh[]): Promise<ArrayBuffer> {
    const copies = this._export_objects(meshes).map((mesh) =>
      copyForExport(mesh, this._export_geometry(mesh.geometry), this._export_material(mesh.material)),
    );
    const file = await new GLTFExporter().parseAsync(copies, { binary: true, onlyVisible: false });
    if (!(file instanceof ArrayBuffer)) throw new Error('The meshes could not be packed for the conversion.');
    return file;
  }

  async #request(request: ConversionRequest, failure: string, transfer: Transferable[] = []): Promise<Done> {
    await this.ready;
    return new Promise((resolve, reject) => {
      this.worker.onmessage = ({ data }: MessageEvent<ConversionMessage>) => {
        if (data.type === 'log') this.onmessage?.(data.message);
        else if (data.type === 'done') resolve(data);
      };
      this.worker.onerror = (event) => {
        event.preventDefault();
        reject(new Error(failure));
      };
      this.worker.postMessage(request, transfer);
    });
  }
}
