import { hooks } from '../base/hooks';

/** A grey picture that shapes a brush: white works in full, black not at all. */
export interface AlphaStamp {
  _name: string;
  /** One byte per pixel, the top row first. */
  _texture: Uint8Array;
  _width: number;
  _height: number;
  _ratioX: number;
  _ratioY: number;
}

/** The stamps of all brushes, by the ids of the catalogue. */
export const ALPHAS: Record<string, AlphaStamp | null | undefined> = Object.assign(Object.create(null), {
  alphaNone: null,
});

/** A name that is taken gets a number. */
export function addAlpha(texture: Uint8Array, width: number, height: number, name: string): AlphaStamp {
  let key = name;
  for (let number = 1; ALPHAS[key]; number++) key = `${name}${number}`;
  const ratios = { _ratioX: Math.max(1, width / height), _ratioY: Math.max(1, height / width) };
  const stamp = { _name: key, _texture: texture, _width: width, _height: height, ...ratios };
  ALPHAS[key] = stamp;
  return stamp;
}

export function onLoadAlphaBrushImage(image: HTMLImageElement, name: string): AlphaStamp {
  const { width, height } = image;
  const context = hooks.makeCanvas(width, height)?.getContext('2d');
  if (!context || !('getImageData' in context))
    throw new Error(`The picture of the brush "${name}" could not be read.`);
  context.drawImage(image, 0, 0);
  const { data } = context.getImageData(0, 0, width, height);
  const greys = new Uint8Array(width * height);
  for (let pixel = 0; pixel < greys.length; pixel++) {
    greys[pixel] = Math.round((data[pixel * 4] + data[pixel * 4 + 1] + data[pixel * 4 + 2]) / 3);
  }
  return addAlpha(greys, width, height, name);
}
