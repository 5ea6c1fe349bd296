/*
 * Draws a line of text on a canvas and shows it as a sprite. The sprite keeps its texture, so a
 * new text needs just another `draw`, which wipes the old picture and flags the texture for
 * upload.
 */
import { CanvasTexture, Sprite, SpriteMaterial } from 'three';
import { hooks } from '../base/hooks';

const WIDTH = 512;
const HEIGHT = 256;
const BASELINE = 128;
const FONT = '75px Bookman, sans-serif';

/** A picture of one line of text. */
export class TextTexture extends CanvasTexture {
  readonly #context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D | null;
  readonly #height: number;
  readonly #font: string;

  constructor({ height = HEIGHT, font = FONT } = {}) {
    // There may be no canvas; the texture then stays without a picture and `draw` returns at once.
    const canvas = hooks.makeCanvas(WIDTH, height);
    super((canvas ?? undefined) as HTMLCanvasElement | undefined);
    this.#height = height;
    this.#font = font;
    this.anisotropy = 0;
    this.#context = canvas?.getContext('2d') as CanvasRenderingContext2D | null;
  }

  draw(text: string, color: string): void {
    const context = this.#context;
    if (!context) return;
    context.clearRect(0, 0, WIDTH, this.#height);
    context.font = this.#font;
    context.textAlign = 'center';
    context.fillStyle = color;
    // The last argument is the greatest width: longer text is squeezed into 512 pixels, not cut
    // off.
    context.fillText(text, WIDTH / 2, BASELINE, WIDTH);
    this.needsUpdate = true;
  }
}

export function makeLabel(texture: TextTexture): Sprite {
  // Without the depth test, the label is not hidden behind solids.
  const material = new SpriteMaterial({ map: texture, color: 0xffffff, transparent: true, depthTest: false });
  const sprite = new Sprite(material);
  sprite.renderOrder = 1;
  sprite.scale.set(45, 25, 1);
  return Object.assign(sprite, { type: 'Dimension', isCube: false, isSprite: true });
}
