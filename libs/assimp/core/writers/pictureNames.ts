/*
 * Gives each picture a file name and keeps its bytes under that name. The same picture object gets
 * its first name again, so callers may ask repeatedly.
 */
import type { FileMap } from '../../contracts';
import type { Picture } from '../model';

const ENDINGS: Record<string, string> = { 'image/jpeg': 'jpg', 'image/svg+xml': 'svg' };

/** Names the pictures of one written model, and collects them as files beside it. */
export class PictureNames {
  readonly files: FileMap = {};
  readonly #names = new Map<Picture, string>();
  readonly #baseName: string;

  constructor(baseName: string) {
    this.#baseName = baseName;
  }

  nameOf(picture: Picture): string {
    const known = this.#names.get(picture);
    if (known) return known;
    const type = picture.mimeType ?? 'image/png';
    // The count of pictures named so far keeps the names apart: texture0, then texture1.
    const name = `${this.#baseName}_texture${this.#names.size}.${ENDINGS[type] ?? type.replace(/^image\//, '')}`;
    this.#names.set(picture, name);
    this.files[name] = picture.bytes;
    return name;
  }
}
