import { Services } from '../../core/services';
import { readText } from './customDialog';

const BIGGEST_IMAGE = 3 * 1024 * 1024;
const DRAWING_SIZE = 2048;

/** Lets the user choose a picture; whoever cancels chooses nothing. */
export function chooseImageFile(): Promise<File | undefined> {
  return new Promise((resolve) => {
    const chooser = document.createElement('input');
    chooser.type = 'file';
    chooser.accept = 'image/*';
    chooser.hidden = true;
    const finish = () => {
      chooser.remove();
      resolve(chooser.files?.[0]);
    };
    chooser.addEventListener('change', finish);
    chooser.addEventListener('cancel', finish);
    document.body.append(chooser);
    chooser.click();
  });
}

/** Says why a file can't be used as a picture. */
export function checkImageFile({ type, size }: File, limitSize = false): boolean {
  const problem = !type.startsWith('image/')
    ? 'messages/noImageFile'
    : type.startsWith('image/tiff')
      ? 'messages/tiffFile'
      : limitSize && size > BIGGEST_IMAGE
        ? 'messages/tooBigFile'
        : undefined;
  if (problem) Services.notificationsManager.warning(readText(problem));
  return !problem;
}

export function readAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error('The file could not be read.'));
    reader.readAsDataURL(file);
  });
}

export function loadImage(source: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('The picture could not be loaded.'));
    image.src = source;
  });
}

export function drawAtSize(image: HTMLImageElement, width: number, height: number): CanvasRenderingContext2D {
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
  if (!context) throw new Error(`A picture of ${width} × ${height} pixels could not be drawn.`);
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  return context;
}

/** The picture with its longer side brought to the size, as a PNG data URL. */
export async function scaleImage(source: string, size: number): Promise<string> {
  const image = await loadImage(source);
  const sides = [image.naturalWidth, image.naturalHeight];
  const [width, height] = sides.map((side) => Math.max(1, Math.round((side * size) / Math.max(...sides))));
  return drawAtSize(image, width, height).canvas.toDataURL('image/png');
}

/** An SVG drawing has no pixels: as an icon it may call itself 24 wide, and would be a smudge on any surface. */
export async function readPicture(file: File): Promise<string> {
  const source = await readAsDataUrl(file);
  if (file.type !== 'image/svg+xml') return source;
  // Whoever gets it says why it can't be shown.
  return scaleImage(source, DRAWING_SIZE).catch(() => source);
}
