import { takeThumbnail, takeThumbnailBeside } from './scenePictures';

/** The project's picture. Drawing one holds the page up, so that it waits until somebody looks. */
export class ProjectPicture {
  #image = '';
  #isOutdated = false;

  get image(): string {
    if (this.#isOutdated) this.#image = takeThumbnail();
    this.#isOutdated = false;
    return this.#image;
  }

  markOutdated(): void {
    this.#isOutdated = true;
  }

  async take(): Promise<string> {
    this.#image = await takeThumbnailBeside();
    this.#isOutdated = false;
    return this.#image;
  }
}
