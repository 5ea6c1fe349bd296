/** "main" takes a mesh as OFF text and its seams, "pack" a JSON text of islands. */
export type UnwrapRequest = { type: 'main'; input: string; selection?: string } | { type: 'pack'; input: string };

/** Empty once, when the worker is ready. */
export interface UnwrapReply {
  output?: string;
}
