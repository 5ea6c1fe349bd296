import {
  BoxGeometry,
  Color,
  InstancedMesh,
  type Intersection,
  Matrix4,
  MeshBasicMaterial,
  type Raycaster,
  Vector3,
} from 'three';
import { PointerRay } from '../../geometry/pointerRay';
import { placePathPoint } from '../../profile/planes/planeUtils';
import type { ViewCamera } from '../../scene/viewCamera';
import type { Sheet } from './sheets';

/** Stands for a corner of an outline, or for a vertex of lines. */
export interface PointHandle {
  sheet: number;
  kind: 'corner' | 'drawn' | 'erasing';
  /** The place of the path, or of the vertex. */
  item: number;
  /** The place within the path. */
  corner: number;
  position: Vector3;
}

export type HandleColor = 'selected' | 'unselected' | 'awaited';

const SIZE = 1.35;
const COLORS: Record<HandleColor, Color> = {
  selected: new Color(0xffff22),
  unselected: new Color(0x2222ff),
  awaited: new Color(0x00b300),
};
/** A handle under the pointer is so much larger. */
const HOVERED = 1.5;
const PLAIN_DISTANCE = 180;
const LARGEST = 2.5;
const LARGEST_PARALLEL = 6;

const matrix = new Matrix4();

export function listHandles(sheets: readonly Sheet[]): PointHandle[] {
  return sheets.flatMap(({ plane, paths, drawn, erasing }, sheet) => [
    ...paths.flatMap((path, item) =>
      path.map((point, corner): PointHandle => {
        const position = placePathPoint(point, plane, new Vector3());
        return { sheet, kind: 'corner', item, corner, position };
      }),
    ),
    ...[['drawn', drawn] as const, ['erasing', erasing] as const].flatMap(([kind, { vertices }]) =>
      vertices.map(
        (vertex, item): PointHandle => ({ sheet, kind, item, corner: -1, position: new Vector3().copy(vertex) }),
      ),
    ),
  ]);
}

/** Small cubes on points, drawn and picked in one go. */
export class HandleCubes extends InstancedMesh<BoxGeometry, MeshBasicMaterial> {
  #shown: readonly PointHandle[] = [];
  #sizeAt: (position: Vector3) => number = () => 1;
  #hovered = -1;

  constructor(handles: readonly PointHandle[]) {
    const material = new MeshBasicMaterial({ transparent: true, opacity: 0.9, depthTest: false });
    super(new BoxGeometry(SIZE, SIZE, SIZE), material, handles.length);
    this.#shown = handles;
    // Over the lines, which would hide them from some sides.
    this.renderOrder = 2;
    this.frustumCulled = false;
    for (let at = 0; at < handles.length; at++) this.setColorAt(at, COLORS.unselected);
  }

  paint(at: number, color: HandleColor): void {
    this.setColorAt(at, COLORS[color]);
    if (this.instanceColor) this.instanceColor.needsUpdate = true;
  }

  /** The handles keep their size on the screen, up to a point. */
  updateCamera(camera: ViewCamera): void {
    const parallel = Math.min(((camera._workspaceSize / 700) * 500) / (camera.zoom * 120), LARGEST_PARALLEL);
    this.#sizeAt = (position) =>
      camera.inPerspectiveMode ? Math.min(position.distanceTo(camera.position) / PLAIN_DISTANCE, LARGEST) : parallel;
    this.follow(this.#shown.keys());
  }

  /** Handles at these places have moved. */
  follow(places: Iterable<number>): void {
    for (const at of places) {
      const { position } = this.#shown[at];
      const size = this.#sizeAt(position) * (at === this.#hovered ? HOVERED : 1);
      this.setMatrixAt(at, matrix.makeScale(size, size, size).setPosition(position));
    }
    this.instanceMatrix.needsUpdate = true;
    this.boundingSphere = this.boundingBox = null;
  }

  hover(at: number): void {
    if (at === this.#hovered) return;
    const changed = [this.#hovered, at].filter((place) => place >= 0 && place < this.#shown.length);
    this.#hovered = at;
    this.follow(changed);
  }

  /** From afar a handle is smaller than what a hand can aim at: the nearest one beside the pointer counts as well. */
  override raycast(raycaster: Raycaster, found: Intersection[]): void {
    const before = found.length;
    super.raycast(raycaster, found);
    if (found.length > before || !(raycaster instanceof PointerRay)) return;
    const { ray } = raycaster;
    let nearest: Intersection | undefined;
    let least = 1;
    for (const [instanceId, { position }] of this.#shown.entries()) {
      const distance = position.distanceTo(ray.origin);
      const miss = ray.distanceToPoint(position) / raycaster.reachAt(distance, 0);
      if (miss >= least) continue;
      least = miss;
      nearest = { distance, point: position.clone(), object: this, instanceId };
    }
    if (nearest) found.push(nearest);
  }

  override dispose(): this {
    this.geometry.dispose();
    this.material.dispose();
    super.dispose();
    return this;
  }
}
