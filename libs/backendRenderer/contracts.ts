export type RendererState = 'waiting' | 'ok' | 'error' | 'closed';
export type RendererError = 'version_mismatch' | 'renderer_exception' | 'no_backend';

export type RenderSceneAction =
  { action: 'Parse'; config: string } | { action: 'DeleteLight' | 'DeleteObject'; name: string };

export interface RenderFilmFrame {
  /** Draws the fetched pixels onto the client's canvas. */
  render(): void;
  convergence: number;
}
