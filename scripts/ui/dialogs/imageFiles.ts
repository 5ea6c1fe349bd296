import { Services } from '../../core/services';
import { readText } from './customDialog';

const BIGGEST_IMAGE = 3 * 1024 * 1024;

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
