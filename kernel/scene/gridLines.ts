import {
  BufferAttribute,
  BufferGeometry,
  Color,
  type ColorRepresentation,
  LineBasicMaterial,
  LineSegments,
  Vector3,
} from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import { THREEkv } from '../base/namespace';
import type { ProfileGeometry } from '../geometry/sketch/profileGeometry';
import { createWireGeometry } from './wireGeometry';

declare module '../base/namespace' {
  interface KernelMembers {
    GridHelper1: typeof GridHelper1;
    GridHelper2: typeof GridHelper2;
    GridHelper3: typeof GridHelper3;
    GridCenterLines1: typeof GridCenterLines1;
    GridCenterLines2: typeof GridCenterLines2;
  }
}

const DEFAULT_SIZE = 100;
const MAJOR_COLOR = 0x6f6f6e;
const MINOR_COLOR = 0x878686;
const MINOR_STRENGTH = 0.4;
const MAX_BLOCKS = 2000;
/** One block is four lines: the border, or a pair of lines each way. */
const VERTICES_PER_BLOCK = 8;

/** Red, green and blue for X, Y and Z, light enough to keep the strength of the lines. */
const AXIS_TINTS = [
  [1, 0.42, 0.4],
  [0.45, 1, 0.45],
  [0.4, 0.66, 1],
] as const;

const xAxis = new Vector3(1, 0, 0);
const yAxis = new Vector3(0, 1, 0);

/** The size and spacing that a line grid really has for what was asked. */
export function limitGrid(size: number | undefined, step: number): { size: number; step: number } {
  const limited = size || DEFAULT_SIZE;
  const half = limited / 2;
  return { size: limited, step: step > 0 && step <= half ? step : Math.floor(half) || half };
}

/** The same spacing, or every 10th, 100th … line of it where there would be too many to see or to hold. */
function drawnStep(size: number, step: number): number {
  let drawn = step;
  while (size / (2 * drawn) > MAX_BLOCKS) drawn *= 10;
  return drawn;
}

function createLines(size: number, step: number, u: Vector3, v: Vector3): BufferGeometry {
  const spacing = drawnStep(size, step);
  const blocks = Math.ceil(size / (2 * spacing));
  const positions = new Float32Array(blocks * VERTICES_PER_BLOCK * 3);
  const half = size / 2;
  let offset = 0;
  const put = (a: number, b: number) => {
    positions[offset++] = u.x * a + v.x * b;
    positions[offset++] = u.y * a + v.y * b;
    positions[offset++] = u.z * a + v.z * b;
  };
  const line = (a1: number, b1: number, a2: number, b2: number) => {
    put(a1, b1);
    put(a2, b2);
  };
  line(-half, half, half, half);
  line(half, half, half, -half);
  line(half, -half, -half, -half);
  line(-half, -half, -half, half);
  for (let block = 1; block < blocks; block++) {
    const at = block * spacing;
    line(at, half, at, -half);
    line(-at, half, -at, -half);
    line(half, at, -half, at);
    line(half, -at, -half, -at);
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(positions, 3));
  geometry.setAttribute('color', new BufferAttribute(new Float32Array(blocks * VERTICES_PER_BLOCK * 4), 4));
  return geometry;
}

function tintOf(axis: Vector3): readonly number[] {
  const along = axis.toArray().findIndex((component) => Math.abs(component) > 0.999);
  return AXIS_TINTS[along] ?? [1, 1, 1];
}

/** A square grid of lines in the plane of two unit vectors; the border and every tenth line stand out. */
export class GridHelper3 extends LineSegments<BufferGeometry, LineBasicMaterial> {
  readonly size: number;
  readonly step: number;
  color1: Color;
  color2: Color;

  constructor(
    size: number | undefined,
    step: number,
    u: Vector3,
    v: Vector3,
    color1: ColorRepresentation = MAJOR_COLOR,
    color2: ColorRepresentation = MINOR_COLOR,
  ) {
    const limited = limitGrid(size, step);
    super(
      createLines(limited.size, limited.step, u, v),
      new LineBasicMaterial({ vertexColors: true, transparent: true, opacity: 0.5, depthWrite: false }),
    );
    this.size = limited.size;
    this.step = limited.step;
    this.color1 = new Color(color1);
    this.color2 = new Color(color2);
    this.#paint();
  }

  setColors(major: ColorRepresentation, minor: ColorRepresentation): void {
    this.color1.set(major);
    this.color2.set(minor);
    this.#paint();
  }

  override dispose(): void {
    super.dispose();
    this.geometry.dispose();
    this.material.dispose();
  }

  #paint(): void {
    const colors = this.geometry.getAttribute('color');
    for (let vertex = 0; vertex < colors.count; vertex++) {
      const isMajor = Math.floor(vertex / VERTICES_PER_BLOCK) % 10 === 0;
      const { r, g, b } = isMajor ? this.color1 : this.color2;
      colors.setXYZW(vertex, r, g, b, isMajor ? 1 : MINOR_STRENGTH);
    }
    colors.needsUpdate = true;
  }
}

/** The line grid in its own XY plane. */
export class GridHelper1 extends GridHelper3 {
  constructor(size: number | undefined, step: number, color1?: ColorRepresentation, color2?: ColorRepresentation) {
    super(size, step, xAxis, yAxis, color1, color2);
  }
}

/** A line grid of so many lines each way, made even, at a spacing. */
export class GridHelper2 extends GridHelper3 {
  constructor(lines: number, spacing: number) {
    super((lines + (lines % 2)) * spacing, spacing, xAxis, yAxis, 0x444444, 0x888888);
  }
}

/** The two lines through the middle of a square in the plane of two unit vectors, each tinted as its axis. */
export class GridCenterLines2 extends LineSegments2 {
  declare geometry: ProfileGeometry;
  declare material: LineMaterial;
  readonly size: number;

  constructor(size: number | undefined, u: Vector3, v: Vector3, color: ColorRepresentation = MINOR_COLOR) {
    const length = size || DEFAULT_SIZE;
    const ends = [length / 2, -length / 2];
    const points = [u, v].flatMap((axis) => ends.map((at) => axis.clone().multiplyScalar(at)));
    const geometry = createWireGeometry(points, [
      [0, 1],
      [2, 3],
    ]);
    const material = new LineMaterial({
      color,
      transparent: true,
      depthWrite: false,
      linewidth: 2.8,
      vertexColors: true,
    });
    material.resolution.set(500, 500);
    super(geometry, material);
    this.size = length;
    this.tint(u, v);
  }

  /** Colours the lines for the world axes along which they run. */
  tint(first: Vector3, second: Vector3): void {
    this.geometry.setColors([first, second].flatMap((axis) => [...tintOf(axis), ...tintOf(axis)]));
  }

  override dispose(): void {
    super.dispose();
    this.geometry.dispose();
    this.material.dispose();
  }
}

export class GridCenterLines1 extends GridCenterLines2 {
  constructor(size?: number) {
    super(size, xAxis, yAxis, 0x000000);
  }
}

THREEkv.GridHelper1 = GridHelper1;
THREEkv.GridHelper2 = GridHelper2;
THREEkv.GridHelper3 = GridHelper3;
THREEkv.GridCenterLines1 = GridCenterLines1;
THREEkv.GridCenterLines2 = GridCenterLines2;
