import { DoubleSide, Mesh, MeshBasicMaterial, PlaneGeometry, RepeatWrapping, type Texture, Vector3 } from 'three';
import { loadRulerPicture, scaleAround } from './directionLabels';
import type { PlaneName } from './planes';

const { PI } = Math;
/** Length of the shared strip before it is scaled. */
const STRIP_LENGTH = 200;

/** Ruler strips by place: four per plane, where the second of each wall stays free. */
const RULERS: readonly (readonly [key: string, rotation: readonly [number, number, number]] | undefined)[] = [
  ['XY0', [0, 0, 0]],
  undefined,
  ['XY2', [PI, 0, -PI / 2]],
  ['XY3', [PI, PI, -PI / 2]],
  ['YZ0', [0, PI / 2, 0]],
  undefined,
  ['YZ2', [-PI / 2, -PI / 2, 0]],
  ['YZ3', [PI / 2, PI / 2, 0]],
  ['XZ0', [-PI / 2, 0, 0]],
  ['XZ1', [-PI / 2, 0, PI]],
  ['XZ2', [-PI / 2, 0, PI / 2]],
  ['XZ3', [-PI / 2, 0, (3 * PI) / 2]],
];

/** The strips with numbers along the edges of the floor and of both walls. */
export class RulerStrips {
  readonly rulerRotations = RULERS.map((ruler) => ruler?.[1]);
  readonly rulerOffsets = RULERS.map(() => new Vector3());
  readonly rulerPlanes: Record<string, Mesh<PlaneGeometry, MeshBasicMaterial>> = {};
  readonly lightRulerTexture: Texture;
  readonly darkRulerTexture: Texture;
  readonly rulerPlaneMat: MeshBasicMaterial;

  constructor(onPicture: () => void) {
    this.lightRulerTexture = loadRulerPicture('ruler', onPicture);
    this.darkRulerTexture = loadRulerPicture('dark-ruler', onPicture);
    this.rulerPlaneMat = new MeshBasicMaterial({
      map: this.lightRulerTexture,
      side: DoubleSide,
      depthWrite: false,
      transparent: true,
      opacity: 0.6,
    });
    const strip = new PlaneGeometry(STRIP_LENGTH, 4);
    for (const ruler of RULERS) {
      if (ruler) this.rulerPlanes[ruler[0]] = new Mesh(strip, this.rulerPlaneMat);
    }
  }

  /** Lays them around a workspace of that size, with the walls on their first sides. */
  place(size: number): void {
    const half = size / 2;
    const width = scaleAround(size, STRIP_LENGTH);
    const outside = half + 2 * width;
    const below = -2 * width;
    const places: readonly (readonly [number, number, number])[] = [
      [0, below, -half],
      [0, 0, 0],
      [-outside, half, -half],
      [outside, half, -half],
      [-half, below, 0],
      [0, 0, 0],
      [-half, half, outside],
      [-half, half, -outside],
      [0, 0, outside],
      [0, 0, -outside],
      [outside, 0, 0],
      [-outside, 0, 0],
    ];
    const scale = size / STRIP_LENGTH;
    for (const [slot, ruler] of RULERS.entries()) {
      this.rulerOffsets[slot].set(...places[slot]);
      if (!ruler) continue;
      const strip = this.rulerPlanes[ruler[0]];
      strip.rotation.set(...ruler[1]);
      strip.position.copy(this.rulerOffsets[slot]);
      strip.scale.set(scale, width, scale);
    }
    for (const texture of [this.lightRulerTexture, this.darkRulerTexture]) {
      texture.wrapS = RepeatWrapping;
      texture.wrapT = RepeatWrapping;
      texture.repeat.set(size / 100, 1);
    }
  }

  /** The strips of a wall follow it to its other side. */
  followWall(plane: 'XY' | 'YZ', axis: 'x' | 'z', otherSide: (value: number) => number): void {
    const firstSlot = plane === 'XY' ? 0 : 4;
    for (const slot of [firstSlot, firstSlot + 2, firstSlot + 3]) {
      const offset = this.rulerOffsets[slot];
      offset[axis] = otherSide(offset[axis]);
      const ruler = RULERS[slot];
      if (ruler) this.rulerPlanes[ruler[0]].position.copy(offset);
    }
  }

  show(isShown: (plane: PlaneName) => boolean): void {
    for (const ruler of RULERS) {
      if (ruler) this.rulerPlanes[ruler[0]].visible = isShown(ruler[0].slice(0, 2) as PlaneName);
    }
  }

  showTheme(isDark: boolean): void {
    this.rulerPlaneMat.map = isDark ? this.darkRulerTexture : this.lightRulerTexture;
  }
}
