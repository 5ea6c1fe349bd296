import type { Mesh } from 'three';

/** Files by name. Names may hold folders, parted by slashes. */
export type FileMap = Record<string, Uint8Array<ArrayBuffer>>;

/** Where a format keeps its pictures: inside, as files beside it, or not at all. */
export type TextureMode = 'embed' | 'external' | 'ignore';

/** One file to write. */
export interface assimpExportEntry {
  /** The meshes of this file as binary glTF 2.0. */
  arrayBuffer: ArrayBuffer;
  /** The id of the exporter, such as "stlb". */
  format: string;
  /** Without ending, safe in every file system. */
  filename: string;
  ext: string;
  textures: TextureMode;
}

export interface assimpImportResult {
  success: boolean;
  /** Placement and scale are part of their vertices. */
  objects?: Mesh[];
  error?: string;
  /** The files that the model names, in its spelling, found or not. */
  requested_files: string[];
  /** What was left out, for the user to read. */
  warnings?: string[];
}

/** What the page asks of a conversion worker; one request each. */
export type ConversionRequest =
  | { type: 'import'; files: FileMap; filename: string }
  | { type: 'export'; filename: string; exports: assimpExportEntry[] };

/** What a conversion worker posts: "ready", any number of log lines, then one "done". */
export type ConversionMessage =
  | { type: 'ready'; import: string; export: string }
  | { type: 'log'; message: string }
  | { type: 'done'; success: true; files: FileMap; requested_files?: string[]; warnings?: string[] }
  | { type: 'done'; success: false; error: string; requested_files?: string[] };

/** Converts one file, or writes one set of files, in a worker of its own. */
export interface Importer {
  readonly worker: Worker;
  readonly ready: Promise<void>;
  /** Gets what the conversion logs. */
  onmessage: ((text: string) => void) | undefined;
  /** Rejects only when the worker fails. */
  import(filename: string, files: FileMap): Promise<assimpImportResult>;
  export(meshes: readonly Mesh[], format: string, baseName: string, extension: string): Promise<FileMap>;
  destructor(): void;
}
