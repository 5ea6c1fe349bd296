import { takeThumbnail } from './scenePictures';

/** The project's picture. Drawing one holds the page up, so that it waits until somebody looks. */
export class ProjectPicture {
  #image = '';
  #isOutdated = false;

  get image(): string {
    return this.#isOutdated ? this.take() : this.#image;
  }

  markOutdated(): void {
    this.#isOutdated = true;
  }

  take(): string {
    this.#image = takeThumbnail();
    this.#isOutdated = false;
    return this.#image;
  }
}
