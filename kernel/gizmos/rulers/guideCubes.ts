import { BoxGeometry, Color, InstancedMesh, Matrix4, MeshBasicMaterial, Vector3 } from 'three';
import { HiddenObject3D } from '../../geometry/hiddenObject3D';
import type { ViewCamera } from '../../scene/viewCamera';

type Axis = 'x' | 'y' | 'z';

/** Four entries per point: its place, and the axis whose side of a box it lies on. */
export type AlignmentPoints = (number | Axis)[];

const ENTRIES = 4;
const FAR = 500;
const LARGEST = 3.5;
/** Apart only by rounding. */
const LEVEL = 1e-5;

const APART_COLOR = new Color(0x0000ff);
const LEVEL_COLOR = new Color(0x00ff00);
const OWN_COLOR = new Color(0xffff00);

const cubeShape = new BoxGeometry(1.6, 1.6, 1.6);
const point = new Vector3();
const placement = new Matrix4();

/** Cubes at the sides of boxes, drawn in one go: a scene of hundreds of objects has thousands. */
export class CubeSwarm extends InstancedMesh<BoxGeometry, MeshBasicMaterial> {
  readonly #color: Color;
  #points: AlignmentPoints = [];

  constructor(color: Color, renderOrder: number) {
    super(cubeShape, new MeshBasicMaterial({ transparent: true, depthTest: false }), 0);
    this.#color = color;
    this.renderOrder = renderOrder;
    this.frustumCulled = false;
  }

  /** Keeps the list: its owner may refill it before the next call. */
  place(points: AlignmentPoints): void {
    this.#points = points;
    this.count = points.length / ENTRIES;
    if (this.count * 16 > this.instanceMatrix.array.length) this.#grow();
  }

  followCamera(camera: ViewCamera, parallelScale: number): void {
    for (let index = 0; index < this.count; index++) {
      this.#read(index);
      const scale = camera.inPerspectiveMode
        ? Math.min(camera.position.distanceTo(point) / FAR, LARGEST)
        : parallelScale;
      this.setMatrixAt(index, placement.makeScale(scale, scale, scale).setPosition(point));
    }
    this.instanceMatrix.needsUpdate = true;
  }

  /** Shows which sides lie level with a side of the other swarm, at the very same place. */
  markLevelWith(others: CubeSwarm): void {
    const places = Array.from({ length: others.count }, (_, index) => ({
      axis: others.#read(index),
      place: point.clone(),
    }));
    for (let index = 0; index < this.count; index++) {
      const axis = this.#read(index);
      const isLevel = places.some((other) => other.axis === axis && other.place.distanceTo(point) < LEVEL);
      this.setColorAt(index, isLevel ? LEVEL_COLOR : this.#color);
    }
    if (this.instanceColor) this.instanceColor.needsUpdate = true;
  }

  /** Puts the cube's place into the shared point and answers its axis. */
  #read(index: number): unknown {
    const at = index * ENTRIES;
    point.set(Number(this.#points[at]), Number(this.#points[at + 1]), Number(this.#points[at + 2]));
    return this.#points[at + 3];
  }

  #grow(): void {
    const { count } = this;
    const larger = new InstancedMesh(cubeShape, undefined, count);
    this.dispose();
    this.instanceMatrix = larger.instanceMatrix;
    this.instanceColor = null;
    for (let index = 0; index < count; index++) this.setColorAt(index, this.#color);
  }
}

/** Yellow cubes stand for the selection, blue ones for the other objects; these turn green where both are level. */
export class GuideCubes extends HiddenObject3D {
  readonly own = new CubeSwarm(OWN_COLOR, 0.9);
  readonly others = new CubeSwarm(APART_COLOR, 1);

  constructor() {
    super();
    this.add(this.own, this.others);
  }

  hide(): void {
    this.own.place([]);
    this.others.place([]);
  }

  followCamera(camera: ViewCamera, parallelScale: number): void {
    this.own.followCamera(camera, parallelScale);
    this.others.followCamera(camera, parallelScale);
  }
}
