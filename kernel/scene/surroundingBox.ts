import { Box3, Vector3 } from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js';
import { THREEkv } from '../base/namespace';
import type { SceneObject } from '../geometry/contracts';
import type { RegionParameters } from '../gizmos/regionParameters';
import { InnerBox } from './innerBox';

declare module '../base/namespace' {
  interface KernelMembers {
    SurroundingBox: typeof SurroundingBox;
  }
}

const SEGMENTS = [0, 1, 1, 2, 2, 3, 3, 0, 4, 5, 5, 7, 7, 6, 6, 4];
const GROUND = 0.1;
/** The accents of the two themes: a grey would be lost on the floor or before a grey object. */
const ON_LIGHT = 0x0a6b7d;
const ON_DARK = 0x3fbdd3;
const worldBox = new Box3();

/** Drawn a little nearer than they are, or the faces that stand on the same lines cover half of every pixel. */
function createLineMaterial(): LineMaterial {
  const material = new LineMaterial({ color: ON_LIGHT, transparent: true, opacity: 0.8, linewidth: 2 });
  material.onBeforeCompile = (shader) => {
    shader.vertexShader = shader.vertexShader.replace(
      '#include <logdepthbuf_vertex>',
      `#include <logdepthbuf_vertex>
      // Only a parallel view reads this one. Its depth is even, so the step is a share of what the view shows.
      gl_Position.z += 0.01 * projectionMatrix[2][2] / projectionMatrix[1][1];
      vFragDepth *= 0.998;`,
    );
  };
  return material;
}

/** A straight sketch has no box worth showing. */
function isLongInTwoDirections({ min, max }: Box3): boolean {
  return [max.x - min.x, max.y - min.y, max.z - min.z].filter((length) => length > 1).length >= 2;
}

/** The box around the selected objects or the picked region, drawn as its footprint at its bottom and on the ground. */
export class SurroundingBox extends LineSegments2 {
  readonly min = new Vector3();
  readonly max = new Vector3();
  readonly center = new Vector3();
  /** Added to the faces by the cube selection: min x, max x, min y, max y, min z, max z. */
  readonly offsets = [0, 0, 0, 0, 0, 0];
  readonly innerBox: InnerBox;
  readonly #corners = Array.from({ length: 8 }, () => new Vector3());

  constructor() {
    super(new LineSegmentsGeometry(), createLineMaterial());
    this.visible = false;
    this.innerBox = new InnerBox(this);
    this.add(this.innerBox);
  }

  showTheme(isDark: boolean): void {
    this.material.color.set(isDark ? ON_DARK : ON_LIGHT);
  }

  /** `force` shows the box of sketches too. */
  update(items?: readonly SceneObject[] | RegionParameters, region?: false, force?: boolean): this;
  update(items: RegionParameters | readonly SceneObject[], region: boolean, force?: boolean): this;
  update(items: readonly SceneObject[] | RegionParameters = [], _region?: boolean, force?: boolean): this {
    if ('_verticesToTransform' in items) {
      this.min.copy(items._min);
      this.max.copy(items._max);
      this.visible = items._mesh?.geometry.isMesh() === true;
    } else {
      this.#surround(items, force === true);
    }
    this.center.addVectors(this.min, this.max).multiplyScalar(0.5);
    this.#draw();
    return this;
  }

  size(): Vector3 {
    return new Vector3().subVectors(this.max, this.min);
  }

  #surround(objects: readonly SceneObject[], force: boolean): void {
    worldBox.makeEmpty();
    let hasProfile = false;
    for (const object of objects) {
      object.updateMatrixWorld();
      object.geometry.computeWorldBoundingBox(object.matrixWorld);
      worldBox.union(object.geometry._worldBoundingBox);
      hasProfile ||= !object.geometry.isMesh();
    }
    if (worldBox.isEmpty()) worldBox.set(this.min.setScalar(0), this.max.setScalar(0));
    this.min.copy(worldBox.min);
    this.max.copy(worldBox.max);
    this.visible = objects.length > 0 && (!hasProfile || (force && isLongInTwoDirections(worldBox)));
  }

  #draw(): void {
    const { min, max } = this;
    const [c0, c1, c2, c3, c4, c5, c6, c7] = this.#corners;
    c0.set(max.x, min.y, max.z);
    c1.set(min.x, min.y, max.z);
    c2.set(min.x, min.y, min.z);
    c3.set(max.x, min.y, min.z);
    c4.set(max.x, GROUND, max.z);
    c5.set(max.x, GROUND, min.z);
    c6.set(min.x, GROUND, max.z);
    c7.set(min.x, GROUND, min.z);
    this.geometry.setPositions(SEGMENTS.flatMap((corner) => this.#corners[corner].toArray()));
  }
}

THREEkv.SurroundingBox = SurroundingBox;
