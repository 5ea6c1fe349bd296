import { Matrix4, Quaternion, Vector3 } from 'three';
import type { SceneObject } from '../geometry/contracts';
import { placeInScene, readVertex } from '../geometry/meshElements';

/** A share of the length: a shape counts as flat or straight when it is thinner. */
const THIN = 1e-3;
const RIGHT = new Vector3(1, 0, 0);

const way = new Vector3();
const farthestWay = new Vector3();

/** Up to four, each as far as can be from the point, the line or the plane through those before it. */
function findCorners({ geometry }: SceneObject, vertices: readonly number[]): number[] {
  const corners = [vertices[0]];
  const start = readVertex(geometry, vertices[0]);
  const directions: Vector3[] = [];
  let least = 0;
  while (corners.length < 4) {
    farthestWay.setScalar(0);
    let farthest = vertices[0];
    for (const vertex of vertices) {
      readVertex(geometry, vertex, way).sub(start);
      for (const direction of directions) way.addScaledVector(direction, -way.dot(direction));
      if (way.lengthSq() <= farthestWay.lengthSq()) continue;
      farthestWay.copy(way);
      farthest = vertex;
    }
    if (farthestWay.length() <= least) break;
    least ||= farthestWay.length() * THIN;
    corners.push(farthest);
    directions.push(farthestWay.clone().normalize());
  }
  return corners;
}

const turnWith = (direction: Vector3): Vector3 =>
  new Vector3(0, 1, 0).applyQuaternion(new Quaternion().setFromUnitVectors(RIGHT, direction.clone().normalize()));

function readFrame(object: SceneObject, [first, ...others]: readonly number[]): Matrix4 {
  const start = placeInScene(object, first);
  const ways = others.map((vertex) => placeInScene(object, vertex).sub(start));
  const [x = RIGHT, y = turnWith(x), z = new Vector3().crossVectors(x, y).normalize()] = ways;
  return new Matrix4().makeBasis(x, y, z).setPosition(start);
}

/** A few vertices of an object that tell where it went: what belongs to it can be taken along. */
export class Footing {
  readonly #corners: readonly number[];
  readonly #vertexAmount: number;
  readonly #frame: Matrix4;

  /** `vertices` are those that move, unless all do. */
  constructor(object: SceneObject, vertices?: readonly number[]) {
    this.#vertexAmount = object.geometry.getVertexAmount();
    this.#corners = findCorners(object, vertices ?? Array.from({ length: this.#vertexAmount }, (_, vertex) => vertex));
    this.#frame = readFrame(object, this.#corners);
  }

  /** How the object was moved, turned and stretched since; undefined when it has another shape by now. */
  findMove(object: SceneObject): Matrix4 | undefined {
    if (object.geometry.getVertexAmount() !== this.#vertexAmount) return undefined;
    const frame = readFrame(object, this.#corners);
    return frame.equals(this.#frame) ? new Matrix4() : frame.multiply(this.#frame.clone().invert());
  }
}
