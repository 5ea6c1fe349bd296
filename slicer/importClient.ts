import { type Mesh, MeshPhongMaterial } from 'three';
import { AssimpImporter } from '../libs/assimp/client';
import type { FileMap } from '../libs/assimp/contracts';
import { isConvertible } from '../libs/assimp/formats';

/** A print has one colour. */
class PlainImporter extends AssimpImporter {
  override _import_material(): MeshPhongMaterial {
    return new MeshPhongMaterial();
  }
}

/** Pictures mean nothing to a print; a model that lacks a part of its surface would come out wrong. */
const tellsOfLostSurface = (warning: string) => !warning.startsWith('The picture ');

async function importOne(name: string, files: FileMap): Promise<Mesh[]> {
  const importer = new PlainImporter(ASSIMP_WORKER_PATH);
  const result = await importer.import(name, files).catch(() => undefined);
  importer.destructor();
  if (!result?.success) throw new Error(`"${name}" could not be read: ${result?.error || 'Unknown error'}`);
  const loss = result.warnings?.find(tellsOfLostSurface);
  if (loss) throw new Error(loss);
  return result.objects ?? [];
}

/** Files with other endings only travel along, for the models that name them. */
globalThis.importFiles = async (files) => {
  const meshes: Mesh[] = [];
  for (const name of Object.keys(files).filter(isConvertible)) meshes.push(...(await importOne(name, files)));
  return meshes;
};
