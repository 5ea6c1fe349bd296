import type { Mesh as ThreeMesh } from 'three';
import type { FileMap } from '../../libs/assimp/contracts';

/** Reads and writes the files of other programs. */
export interface AssimpService {
  /** Converts every file whose ending is known; the others lie beside them for the models that name them. */
  import(files: FileMap): Promise<ThreeMesh[]>;
  /** The written files by name; rejects when the format cannot be written. */
  export(meshes: readonly ThreeMesh[], format: string, baseName: string): Promise<FileMap>;
  /** Ends a simplification under way; the import it belongs to never resolves. */
  terminate(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    assimpService: AssimpService;
  }
}
