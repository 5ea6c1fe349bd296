export const makeCanvas = (width: number, height: number) =>
  Object.assign(document.createElement('canvas'), { width, height });

export function encodePng(canvas: HTMLCanvasElement): Promise<Blob> {
  return new Promise((resolve, reject) => {
    const size = `${canvas.width} x ${canvas.height}`;
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error(`A picture of ${size} could not be encoded.`))));
  });
}

/** Draws the part of a picture that begins at `left`, at its top, and is as large as the canvas. */
export function drawUpsideDown(canvas: HTMLCanvasElement, picture: CanvasImageSource, left = 0): void {
  const { width, height } = canvas;
  const context = canvas.getContext('2d');
  context?.setTransform(1, 0, 0, -1, 0, height);
  context?.drawImage(picture, left, 0, width, height, 0, 0, width, height);
}
