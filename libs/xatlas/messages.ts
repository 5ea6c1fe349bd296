import type { ChartOptions, PackOptions } from 'watlas';

export type AtlasConfig = ChartOptions & PackOptions & { triangulate?: boolean; createImage?: boolean };

export interface AtlasRequest {
  action: 'run';
  /** Triangles as Wavefront OBJ text. */
  obj: string;
  config: AtlasConfig;
}

/** "ready" comes once; the file of the answer has the triangles in their order, with texture coordinates. */
export type AtlasReply = { action: 'ready' } | { action: 'output'; 'output.obj': Uint8Array };
