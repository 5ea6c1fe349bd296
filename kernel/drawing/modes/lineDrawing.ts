import { THREEkv } from '../../base/namespace';
import type { ProfileVertex } from '../../geometry/contracts';
import type { StrokePlace } from '../contracts';
import { PathMode, SAME_POINT } from './pathMode';

declare module '../../base/namespace' {
  interface KernelMembers {
    LineDrawing: typeof LineDrawing;
  }
}

export class LineDrawing extends PathMode {
  protected readonly actionName = 'draw edge';
  protected readonly endsAtVertices = true;

  protected get pieces(): number {
    return this.drawing.parameters.edges ?? 1;
  }

  /** A double click on a place makes no line, but older lessons may ask for one. */
  protected spacing(): number {
    return this.drawing.host.tutorial.isPlaying ? 0 : SAME_POINT;
  }

  protected beginPath(): void {}

  protected join(from: ProfileVertex | undefined, to: ProfileVertex, place: StrokePlace): void {
    if (from) this.drawing.target.addEdge(from._ID, to._ID, place);
  }
}

THREEkv.LineDrawing = LineDrawing;
