export interface GifSize {
  width: number;
  height: number;
}

/** The part of the picture that is kept, from its top left corner on. */
interface GifTrim {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export interface GifPicture {
  /** What the canvas has to be: as small as covers the picture, in its own proportions. */
  canvas: GifSize;
  /** The kept part, from the canvas's top left corner on. */
  crop: GifSize & { x: number; y: number };
}

export function planPicture(canvas: GifSize, picture: GifSize, trim: GifTrim): GifPicture {
  const scale = Math.max(picture.width / canvas.width, picture.height / canvas.height);
  const width = Math.round(canvas.width * scale);
  const height = Math.round(canvas.height * scale);
  return {
    canvas: { width, height },
    crop: {
      x: Math.floor((width - picture.width) / 2) + trim.left,
      y: Math.floor((height - picture.height) / 2) + trim.top,
      width: trim.right - trim.left,
      height: trim.bottom - trim.top,
    },
  };
}

/** The moments of the film that its frames show, all times in seconds but the delay. */
export function planFrames(totalTime: number, fps: number, speed: number): { delay: number; times: number[] } {
  const delay = Math.ceil(1000 / fps);
  const last = Math.round((1000 * totalTime) / delay / speed);
  return { delay, times: Array.from({ length: last + 1 }, (_, frame) => (frame * speed) / fps) };
}
