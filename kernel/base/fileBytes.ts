/** A small file as plain bytes: the browser registers every Blob with its main process, and the page waits for that. */
export interface FileBytes {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly type: string;
  readonly size: number;
}

export type FileContent = Blob | FileBytes;

export const bodyOf = (content: FileContent) => (content instanceof Blob ? content : content.bytes);

export const isFile = (value: object): value is FileContent =>
  value instanceof Blob || ('bytes' in value && value.bytes instanceof Uint8Array);

export const toBlob = (content: FileContent): Blob =>
  content instanceof Blob ? content : new Blob([content.bytes], { type: content.type });
