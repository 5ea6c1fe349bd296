import type { Texture } from 'three';

/** Rows that are looked at in one go: the largest pictures would not fit into the memory a second time. */
const ROWS = 256;

/** The picture of a texture, in its own size. */
export function drawPicture({ image }: Texture): HTMLCanvasElement {
  const source = image as CanvasImageSource & { width: number; height: number };
  const canvas = Object.assign(document.createElement('canvas'), { width: source.width, height: source.height });
  canvas.getContext('2d')?.drawImage(source, 0, 0);
  return canvas;
}

/** Whether the surface behind the picture, or what lies behind that, shows through it anywhere. */
export function hasClearAreas(canvas: HTMLCanvasElement): boolean {
  const { width, height } = canvas;
  const context = canvas.getContext('2d');
  for (let row = 0; row < height; row += ROWS) {
    const pixels = context?.getImageData(0, row, width, Math.min(ROWS, height - row)).data ?? [];
    for (let at = 3; at < pixels.length; at += 4) if (pixels[at] < 255) return true;
  }
  return false;
}
