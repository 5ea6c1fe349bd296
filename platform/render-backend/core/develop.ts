import type { FilmSettings } from '../texts/filmSettings';
import type { Rows } from './denoise';
import { Channel, type Film, PIXEL_SIZE } from './film';

/** A film on its way to the screen. */
export interface Print {
  film: Film;
  settings: FilmSettings;
  /** Light and shadow of each pixel: the film's own, or the filter's. */
  light: Float32Array;
  /** 4 with alpha, else 3. */
  channels: number;
  target: Float32Array;
}

/** An atlas has no corners of a lens. */
function findExposure({ width, height, brightness, vignetting, mode }: FilmSettings, pixel: number): number {
  if (vignetting === 0 || mode === 'bake') return brightness;
  const x = (2 * ((pixel % width) + 0.5)) / width - 1;
  const y = (2 * (Math.floor(pixel / width) + 0.5)) / height - 1;
  return brightness * Math.max(0, 1 - (vignetting * (x * x + y * y)) / 2);
}

export function developRows({ film, settings, light, channels, target }: Print, { first, end }: Rows): void {
  const { width, height, pixels } = film;
  const stride = light.length / (width * height);
  const power = 1 / settings.gamma;
  const isCutOut = channels === 4 || settings.background !== 'original';
  const backdrop = channels === 3 && settings.background === 'color' ? settings.backgroundColor : [0, 0, 0];
  for (let pixel = first * width; pixel < end * width; pixel++) {
    const exposure = findExposure(settings, pixel);
    const cover = pixels[pixel * PIXEL_SIZE + Channel.cover];
    const shadow = light[pixel * stride + Channel.shadow];
    const alpha = isCutOut ? Math.min(1, cover + shadow) : 1;
    const backgroundShare = isCutOut ? 0 : Math.max(0, 1 - shadow / Math.max(1e-6, 1 - cover));
    for (let channel = 0; channel < 3; channel++) {
      const background = backgroundShare * pixels[pixel * PIXEL_SIZE + Channel.background + channel];
      const radiance = exposure * (light[pixel * stride + channel] + background);
      const shown = alpha > 0 && radiance > 0 ? Math.exp(power * Math.log(radiance / alpha)) * alpha : 0;
      target[pixel * channels + channel] = shown + backdrop[channel] * (1 - alpha);
    }
    if (channels === 4) target[pixel * 4 + 3] = alpha;
  }
}
