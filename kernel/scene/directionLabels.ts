import {
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  NearestFilter,
  Object3D,
  PlaneGeometry,
  type Texture,
  type Vector3,
} from 'three';
import { hooks } from '../base/hooks';
import { THREEkv } from '../base/namespace';
import { TexturesLoading } from '../materials/texturesLoading';

declare module '../base/namespace' {
  interface KernelMembers {
    DirectionLabels: typeof DirectionLabels;
  }
}

const SIDES = ['front', 'back', 'left', 'right'] as const;
const TURNS = [0, Math.PI, -Math.PI / 2, Math.PI / 2];
const FOLDER = '~currentDeployment/img/rulers/';

/** Below this size of the workspace, what lies around it shrinks along: it would hide the floor. */
const SMALL_WORKSPACE = 300;

/** Else it grows by 1 with so many millimetres of the workspace. */
export function scaleAround(size: number, growth: number): number {
  const full = Math.max(size, SMALL_WORKSPACE);
  return ((5 + full / growth) * size) / full;
}

export function loadRulerPicture(name: string, onLoad?: () => void): Texture {
  const texture = TexturesLoading.loadTextureForEagerUse(hooks.resolveAddress(`${FOLDER}${name}.png`), onLoad);
  texture.minFilter = NearestFilter;
  return texture;
}

/** "Front", "back", "left" and "right", lying on the floor around the workspace. */
export class DirectionLabels extends Object3D {
  readonly positions: Vector3[];
  readonly scales: Vector3[];
  readonly lightTextures: Texture[];
  readonly darkTextures: Texture[];
  readonly #labels: Mesh<PlaneGeometry, MeshBasicMaterial>[];

  constructor(size: number) {
    super();
    const capital = (side: string) => side.charAt(0).toUpperCase() + side.slice(1);
    this.lightTextures = SIDES.map((side) => loadRulerPicture(`${side}Label`));
    this.darkTextures = SIDES.map((side) => loadRulerPicture(`dark${capital(side)}Label`));
    const geometry = new PlaneGeometry(10, 5);
    this.#labels = this.lightTextures.map((map, index) => {
      const material = new MeshBasicMaterial({
        map,
        side: DoubleSide,
        transparent: true,
        opacity: 0.6,
        depthWrite: false,
      });
      const label = new Mesh(geometry, material);
      label.rotation.set(-Math.PI / 2, 0, TURNS[index]);
      return label;
    });
    this.positions = this.#labels.map(({ position }) => position);
    this.scales = this.#labels.map(({ scale }) => scale);
    this.add(...this.#labels);
    this.update(size);
  }

  update(size: number, fromOrigin?: boolean): void {
    const labelScale = scaleAround(size, 100);
    const gap = 5 * labelScale;
    const [front, back, left, right] = this.positions;
    const near = fromOrigin ? 0 : -size / 2;
    const middle = fromOrigin ? size / 2 : 0;
    front.set(middle, 0, near + size + gap);
    back.set(middle, 0, near - gap);
    left.set(near - gap, 0, middle);
    right.set(near + size + gap, 0, middle);
    for (const scale of this.scales) scale.setScalar(labelScale);
  }

  showTheme(dark: boolean): void {
    const textures = dark ? this.darkTextures : this.lightTextures;
    for (const [index, { material }] of this.#labels.entries()) material.map = textures[index];
  }
}

THREEkv.DirectionLabels = DirectionLabels;
