import { THREEkv } from '../../base/namespace';
import type { ProfileVertex } from '../../geometry/contracts';
import type { StrokePlace } from '../contracts';
import { PathMode } from './pathMode';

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

  protected spacing(): number {
    return 0;
  }

  protected beginPath(): void {}

  protected join(from: ProfileVertex | undefined, to: ProfileVertex, place: StrokePlace): void {
    if (from) this.drawing.target.addEdge(from._ID, to._ID, place);
  }
}

THREEkv.LineDrawing = LineDrawing;
