import { Box3, Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { HiddenObject3D } from '../geometry/hiddenObject3D';
import type { IntersectionPlane } from '../geometry/intersectionPlane';
import { type PathSet, toPathPoint } from '../profile/outlines/paths';

declare module '../base/namespace' {
  interface KernelMembers {
    DrawingTools: typeof DrawingTools;
  }
}

const workspace = new Box3();
const corners = Array.from({ length: 8 }, () => new Vector3());

/** What all modes share of a drawing. */
export class DrawingTools extends HiddenObject3D {
  _pathColor = 0x000000;
  readonly _holeColor = 0xff0000;
  /** The workspace as seen in the plane of the stroke: shapes end there. */
  _planePath: PathSet = [];

  /** Takes half the edge of the workspace. */
  preparePlanePath(halfSize: number, plane: IntersectionPlane): void {
    workspace.min.set(-halfSize, 0, -halfSize);
    workspace.max.set(halfSize, 2 * halfSize, halfSize);
    plane.projectBox(workspace, corners);
    const places = corners.map((corner) => plane.projectPoint(corner).toArray());
    const [lowX, highX] = [Math.min, Math.max].map((pick) => pick(...places.map(([x]) => x)));
    const [lowY, highY] = [Math.min, Math.max].map((pick) => pick(...places.map(([, y]) => y)));
    this._planePath = [
      [toPathPoint(lowX, lowY), toPathPoint(lowX, highY), toPathPoint(highX, highY), toPathPoint(highX, lowY)],
    ];
  }
}

THREEkv.DrawingTools = DrawingTools;
