import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  type Vector3,
} from 'three';
import { TextTexture } from '../../dimension/dimensionLabel';
import { HiddenObject3D } from '../../geometry/hiddenObject3D';

import { GuideCubes } from './guideCubes';

export type RulerPlane = 'XZ' | 'XY' | 'YZ';

/** Where the ruler is to be laid. */
interface RulerPlacement {
  point: Vector3;
  plane: RulerPlane;
  /** The grid's edges on x and z. */
  low: number;
  high: number;
  gridSize: number;
  /** Which quarter of the floor the camera stands over: 1 and 3 low in x, 2 and 3 low in z. */
  quadrant: number;
  isTransforming: boolean;
}

type Segment = readonly [number, number, number, number, number, number];

const SEGMENTS = 7;
const BOX_EDGES = 12;
const AXES = [0, 1, 2];
const FLOOR = 0.1;
const LABEL_TEXT = { height: 128, font: 'bold 100px Verdana, sans-serif' };
const NOTHING: Segment = [0, 0, 0, 0, 0, 0];

function layOnFloor({ point, low, high, gridSize, isTransforming }: RulerPlacement): Segment[] {
  const { x, y, z } = point;
  return [
    [x, y, high, x, y, low],
    [high, FLOOR, z, high, y, z],
    [low, FLOOR, z, low, y, z],
    [x, FLOOR, high, x, y, high],
    [x, FLOOR, low, x, y, low],
    [high, y, z, low, y, z],
    isTransforming ? [x, FLOOR, z, x, gridSize, z] : NOTHING,
  ];
}

function layOnSide({ point, low, high, gridSize, quadrant }: RulerPlacement): Segment[] {
  const { x, y, z } = point;
  const edge = quadrant === 1 || quadrant === 3 ? low : high;
  return [
    [x, y, high, x, y, low],
    [x, FLOOR, z, x, gridSize, z],
    [edge, FLOOR, z, edge, y, z],
    [edge, y, z - gridSize / 50, edge, y, z + gridSize / 50],
    [high, FLOOR, z, low, FLOOR, z],
  ];
}

function layOnBack({ point, low, high, gridSize, quadrant }: RulerPlacement): Segment[] {
  const { x, y, z } = point;
  const edge = quadrant >= 2 ? low : high;
  return [
    [x, FLOOR, high, x, FLOOR, low],
    [x, FLOOR, z, x, gridSize, z],
    [x, FLOOR, edge, x, y, edge],
    [x - gridSize / 50, y, edge, x + gridSize / 50, y, edge],
    [high, y, z, low, y, z],
  ];
}

const LAYOUTS = { XZ: layOnFloor, YZ: layOnSide, XY: layOnBack };

function makeSegments(count: number, color: number, opacity: number): LineSegments<BufferGeometry, LineBasicMaterial> {
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(count * 6), 3));
  const lines = new LineSegments(geometry, new LineBasicMaterial({ color, transparent: true, opacity }));
  lines.renderOrder = 1;
  return lines;
}

/** The value of one axis, lying on the edge of the grid. */
class RulerLabel extends Mesh<PlaneGeometry, MeshBasicMaterial> {
  readonly #texture: TextTexture;

  constructor() {
    const texture = new TextTexture(LABEL_TEXT);
    // Seen from low over the floor, the thin strokes would fade away.
    texture.anisotropy = 16;
    super(
      new PlaneGeometry(20, 5),
      new MeshBasicMaterial({
        map: texture,
        side: DoubleSide,
        transparent: true,
        opacity: 0.9,
        depthWrite: false,
        depthTest: false,
      }),
    );
    this.#texture = texture;
  }

  write(text: string, color: string): void {
    this.#texture.draw(text, color);
  }
}

/** Lines through a point of the workspace with the point's three values at the edges of the grid. */
export class RulerMeasurements extends HiddenObject3D {
  readonly _rulerLine = makeSegments(SEGMENTS, 0x2e2e2e, 0.3);
  /** Where the selection stood before the drag: the edges of its box. */
  readonly _helperLine = makeSegments(BOX_EDGES, 0x008e00, 0.6);
  /** At the sides of the selection and of the other objects. */
  readonly _helperCubes = new GuideCubes();
  /** Of x, y and z. */
  readonly _labels = [new RulerLabel(), new RulerLabel(), new RulerLabel()] as const;
  _labelColor = '#3311AA';

  constructor() {
    super();
    this._helperLine.visible = false;
    this.add(this._rulerLine, ...this._labels, this._helperLine, this._helperCubes);
  }

  outlineBox(min: Vector3, max: Vector3): void {
    const ends = [min.toArray(), max.toArray()];
    const corner = (...sides: number[]) => sides.map((side, axis) => ends[side][axis]);
    const edges = AXES.flatMap((along) =>
      [0, 1, 2, 3].flatMap((other) => {
        const sides = [other & 1, other >> 1];
        return [0, 1].flatMap((end) => corner(...sides.toSpliced(along, 0, end)));
      }),
    );
    const positions = this._helperLine.geometry.getAttribute('position');
    positions.array.set(edges);
    positions.needsUpdate = true;
    this._helperLine.geometry.computeBoundingSphere();
    this._helperLine.visible = true;
  }

  lay(placement: RulerPlacement): void {
    this.#write(LAYOUTS[placement.plane](placement));
    this._rulerLine.material.depthTest = !placement.isTransforming;
  }

  clearLines(): void {
    this.#write([]);
  }

  clearLabels(): void {
    for (const label of this._labels) label.write('', this._labelColor);
  }

  updateThemeColor(dark: boolean): void {
    for (const { material } of [this._rulerLine, this._helperLine]) material.color.set(dark ? 0xffffff : 0x000000);
    this._labelColor = dark ? '#FFFFFF' : '#3311AA';
  }

  #write(segments: readonly Segment[]): void {
    const positions = this._rulerLine.geometry.getAttribute('position');
    for (let index = 0; index < SEGMENTS; index++) positions.array.set(segments[index] ?? NOTHING, index * 6);
    positions.needsUpdate = true;
    this._rulerLine.geometry.computeBoundingSphere();
  }
}
