import { Vector3 } from 'three';
import type { Geometry } from '../../kernel/geometry/contracts';
import { Mesh } from '../../kernel/geometry/mesh';
import { Viewport } from '../../kernel/scene/viewport';
import type { SculptBaseBrush } from '../../kernel/sculpt/baseBrush';
import type { BrushManager, BrushName } from '../../kernel/sculpt/brushManager';
import { BrushVisuals } from '../../kernel/sculpt/brushVisuals';
import { SculptApp, type SculptPointer } from '../../kernel/sculpt/sculptApp';

/** The middle of the view, which looks down the Z axis at the origin. */
const MIDDLE = { x: 400, y: 300 };

/** Pixels from the middle of the view, to the right and down. */
export type Offset = readonly [x: number, y: number];

export const pointerAt = ([x, y]: Offset): SculptPointer => ({ x: MIDDLE.x + x, y: MIDDLE.y + y });

/** Brushes on one mesh, without a page. */
export class SculptStudio {
  readonly app: SculptApp;
  readonly mesh: Mesh;
  /** How many steps were recorded. */
  steps = 0;
  readonly failures: unknown[] = [];

  constructor(
    readonly geometry: Geometry,
    eyeDistance = 300,
  ) {
    geometry.activateSculptState();
    geometry.initSculptingData();
    this.mesh = new Mesh(geometry);
    const viewport = new Viewport();
    const camera = viewport.getActiveCamera();
    camera.position.set(0, 0, eyeDistance);
    camera.lookAt(camera._lookAt.set(0, 0, 0));
    camera.updateMatrixWorld();
    const count = () => void this.steps++;
    const history = {
      beginGestureStroke: () => ({ movedVertices() {}, rememberVerticesColors() {}, gestureCompleted: count }),
      beginGeometryReplacement: () => count,
    };
    this.app = new SculptApp(viewport, new BrushVisuals(), history, {
      isPlatformModifierDown: () => false,
      requestDrawing() {},
      reportFailure: (error) => this.failures.push(error),
    });
    this.app.addMesh(this.mesh);
  }

  choose(name: BrushName, values: Partial<SculptBaseBrush> = {}, options: Partial<BrushManager> = {}): SculptBaseBrush {
    Object.assign(this.app._sculpt, options, { _tool: name });
    return Object.assign(this.app._sculpt.getCurrentTool(), values);
  }

  stroke(first: Offset, ...rest: Offset[]): void {
    this.app.onDeviceDown(pointerAt(first));
    for (const offset of rest) this.app.onDeviceMove(pointerAt(offset));
    this.app.onDeviceUp();
  }

  readVertices = (): Float64Array => this.geometry.getVertices().slice(0, this.geometry.getVertexAmount() * 3);

  listPoints(vertices = this.readVertices()): Vector3[] {
    return Array.from({ length: vertices.length / 3 }, (_, vertex) => new Vector3().fromArray(vertices, vertex * 3));
  }

  /** Where the vertices that have moved were before. */
  listMoved(before: Float64Array): Vector3[] {
    const now = this.listPoints();
    return this.listPoints(before).filter((point, vertex) => !point.equals(now[vertex]));
  }

  /** The pixels that a length at the origin takes. */
  pixelsOf = (length: number): number => this.app._picking.project(new Vector3(length, 0, 0)).x - MIDDLE.x;
}
