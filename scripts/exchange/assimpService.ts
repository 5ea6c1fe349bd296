import { createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { type BufferGeometry, Matrix4, type MeshPhongMaterial, type Texture, type Mesh as ThreeMesh } from 'three';
import { AssimpImporter } from '../../libs/assimp/client';
import type { FileMap } from '../../libs/assimp/contracts';
import { EXPORT_ENDINGS, isConvertible } from '../../libs/assimp/formats';
import { QEEC } from '../../libs/qeec/client';
import type { SiteLoader } from '../core/loading/siteLoader';
import { Services } from '../core/services';
import type { AssimpServiceUI } from './assimpService_UI';
import { tellFailedFile } from './failedFile';
import { joinCorners, restoreLook } from './simplifiedLook';

/** Reads and writes the files of other programs. */
interface AssimpService {
  /**
   * Converts every file whose ending is known; the others lie beside them for the models that name them. The `userData`
   * of a mesh names its `file`. `requested` gets the names of the files that the models ask for.
   */
  import(files: FileMap, requested?: Set<string>): Promise<ThreeMesh[]>;
  /** The written files by name; rejects when the format cannot be written. */
  export(meshes: readonly ThreeMesh[], format: string, baseName: string): Promise<FileMap>;
  /** Ends the conversion and the simplification under way; the import they belong to never resolves. */
  terminate(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    assimpService: AssimpService;
  }
}

const MOST_TRIANGLES = 500_000;
const IDENTITY = new Matrix4();

/** Foreign textures hang from their upper edge, the kernel's stand on the lower one. */
function standUpright(texture: Texture): void {
  if (texture.flipY) return;
  const source = texture.image as CanvasImageSource & { width: number; height: number };
  const { width, height } = source;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('The browser gives no canvas to turn a picture on.');
  context.setTransform(1, 0, 0, -1, 0, height);
  context.drawImage(source, 0, 0);
  texture.image = canvas;
  texture.flipY = true;
  texture.needsUpdate = true;
}

function adoptPictures(material: MeshPhongMaterial): void {
  for (const texture of [material.map, material.bumpMap, material.normalMap]) if (texture) standUpright(texture);
  if (!material.emissiveMap) return;
  material.emissive.setHex(0);
  material.emissiveMap = null;
}

const countTriangles = ({ index, attributes }: BufferGeometry) => (index?.count ?? attributes['position'].count) / 3;

class ForeignFiles implements AssimpService {
  readonly #dialog: AssimpServiceUI;
  #simplifier: QEEC | undefined;
  #closeDialog: () => void = () => {};

  constructor({ resolveDeploymentUrl }: SiteLoader, dialog: AssimpServiceUI) {
    AssimpImporter.WORKER_PATH = resolveDeploymentUrl('~currentDeployment/libs/assimp');
    QEEC.WORKER_PATH = resolveDeploymentUrl('~currentDeployment/libs/qeec');
    this.#dialog = dialog;
  }

  async import(files: FileMap, requested = new Set<string>()): Promise<ThreeMesh[]> {
    const converted: { file: string; mesh: ThreeMesh }[] = [];
    for (const file of Object.keys(files).filter(isConvertible)) {
      for (const mesh of await this.#convert(file, files, requested)) converted.push({ file, mesh });
    }
    const meshes: ThreeMesh[] = [];
    for (const { file, mesh } of converted) {
      try {
        adoptPictures(mesh.material as MeshPhongMaterial);
        if (countTriangles(mesh.geometry) > MOST_TRIANGLES) await this.#simplify(mesh);
        mesh.userData['file'] = file;
        meshes.push(mesh);
      } catch (error) {
        tellFailedFile(file, error);
      }
    }
    this.#endSimplifier();
    return meshes;
  }

  async export(meshes: readonly ThreeMesh[], format: string, baseName: string): Promise<FileMap> {
    const importer = new AssimpImporter();
    try {
      return await importer.export(meshes, format, baseName, EXPORT_ENDINGS[format] ?? format);
    } finally {
      importer.destructor();
    }
  }

  terminate(): void {
    this.#closeDialog();
    this.#endSimplifier();
  }

  /** The dialog shows only when it has something to ask or to tell. */
  #convert(filename: string, files: FileMap, requested: Set<string>): Promise<ThreeMesh[]> {
    const place = document.createElement('div');
    document.body.append(place);
    const root = createRoot(place);
    return new Promise((resolve) => {
      this.#closeDialog = () => {
        this.#closeDialog = () => {};
        root.unmount();
        place.remove();
      };
      const finish = (objects: ThreeMesh[]) => {
        this.#closeDialog();
        resolve(objects);
      };
      const inputs = {
        AssimpImporter,
        filename,
        files,
        onRequests: (names: readonly string[]) => names.forEach((name) => void requested.add(name)),
        onDone: finish,
        onCancel: () => finish([]),
      };
      root.render(createElement(this.#dialog.UI, inputs));
    });
  }

  async #simplify(mesh: ThreeMesh): Promise<void> {
    this.#simplifier ??= new QEEC();
    mesh.updateMatrix();
    if (!mesh.matrixWorld.equals(IDENTITY)) mesh.geometry.applyMatrix4(mesh.matrix);
    mesh.geometry = await this.#thin(mesh.geometry, this.#simplifier);
    mesh.matrix.identity().decompose(mesh.position, mesh.quaternion, mesh.scale);
    mesh.matrixAutoUpdate = false;
  }

  /** Keeps the border, which another piece of the solid may meet, and the seams of a picture, where these leave room. */
  async #thin(geometry: BufferGeometry, simplifier: QEEC): Promise<BufferGeometry> {
    const options = { target_simplices: MOST_TRIANGLES, optimal_placement: false, normal_check: true };
    const joined = geometry.hasAttribute('uv') ? [await joinCorners(geometry)] : [];
    for (const source of [...joined, geometry]) {
      const kept = { preserve_boundary: true, preserve_topology: source !== geometry };
      const simplified = await simplifier.run({ geometry: source, ...options, ...kept });
      if (countTriangles(simplified) <= MOST_TRIANGLES) return restoreLook(source, simplified);
    }
    return restoreLook(geometry, await simplifier.run({ geometry, ...options }));
  }

  #endSimplifier(): void {
    this.#simplifier?.destructor();
    this.#simplifier = undefined;
  }
}

Services.addFactory('assimpService', [
  'siteLoader',
  'assimpService_UI',
  (loader, dialog) => new ForeignFiles(loader, dialog),
]);
