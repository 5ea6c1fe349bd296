/** Draws the scene, once per view and at most 60 times a second. */
export interface ViewportService {
  /** Puts the passes together anew; starts the loop unless told not to. */
  init(noStart?: boolean): void;
  /** Draws a frame at once, paused or not. `after` can read the canvas. */
  renderSingleScreen(before?: () => void, after?: () => void): void;
  renderSingleScreenWithoutPasses(): void;
  /** Follows a changed drawing buffer. */
  renderSingleScreenResize(): void;
  setPauseAnimationFrame(paused: boolean): void;
  stopAnimation(): void;
  restartAnimation(): void;
  setUVUnwrappingMode(on: boolean): void;
}

declare module '../core/services' {
  interface ServiceMap {
    viewportService: ViewportService;
  }
}
