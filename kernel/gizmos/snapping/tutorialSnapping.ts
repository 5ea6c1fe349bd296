import { Color } from 'three';
import { THREEkv } from '../../base/namespace';

/** A tutorial's value for an axis that its step leaves alone. */
export const TUTORIAL_KEEP = Number.MAX_SAFE_INTEGER;

const REACHED = new Color(0x00ff00);
const AWAY = new Color(0xffff00);

/** Shows on the tutorial's cube whether the free handle has reached its place. */
export function tintTutorialCube(isReached: boolean): void {
  THREEkv.TUTORIAL_VISUALIZATION_HELPER?._tutorialPreviewCube.changeMaterialColors(isReached ? REACHED : AWAY);
}
