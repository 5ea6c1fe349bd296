import { Mesh, MeshBasicMaterial } from 'three';
import { THREEkv } from '../base/namespace';

/** A tutorial's value for an axis that its step leaves alone. */
export const TUTORIAL_KEEP = Number.MAX_SAFE_INTEGER;

const REACHED = 0x00ff00;
const AWAY = 0xffff00;

/** Shows on the tutorial's cube whether the free handle has reached its place. */
export function tintTutorialCube(isReached: boolean): void {
  const cube = THREEkv.TUTORIAL_VISUALIZATION_HELPER?._tutorialPreviewCube;
  if (cube instanceof Mesh && cube.material instanceof MeshBasicMaterial) {
    cube.material.color.set(isReached ? REACHED : AWAY);
  }
}
