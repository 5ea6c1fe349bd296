/** Brings local files into the project and writes objects to files. */
export interface ImportExportService {
  /** Without files the user picks them. Resolves at once; the files are taken from the list before that. */
  import(approach?: unknown, files?: FileList | readonly File[] | null): Promise<void>;
  /** The selected objects in that format; without one, a dialog asks for objects and format. */
  export(approach?: unknown, formatId?: string): void;
  isImportHighlightedByTutorial(): boolean;
}

declare module '../core/services' {
  interface ServiceMap {
    importExportService: ImportExportService;
  }
}
