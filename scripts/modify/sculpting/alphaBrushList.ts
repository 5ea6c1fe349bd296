import { ImageMaps } from '../../../kernel/materials/imageMaps';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { longWork } from '../../tools/longWork';
import { readPicture } from '../../ui/dialogs/imageFiles';

const ID_LENGTH = 9;

type AlphaBrush = (typeof ImageMaps.alphaBrushes)[number];

const makeId = () =>
  Array.from(crypto.getRandomValues(new Uint32Array(ID_LENGTH)), (n) => (n % 36).toString(36)).join('');
const isOwn = ({ id }: AlphaBrush): boolean => id in ImageMaps.customAlphaBrushes;

/** A project's own brushes wait until somebody sculpts. */
export async function loadOwnAlphaBrushes(): Promise<void> {
  if (ImageMaps.customAlphaBrushesLoaded || Object.keys(ImageMaps.customAlphaBrushes).length === 0) return;
  const run = () => Services.sceneService.loadSceneAlphaBrushes();
  await longWork({ text: 'messages/sculpting/loadingAlphaBrushes', cancellable: false, run }).catch(() => {});
}

/** The panel's pictures to stamp with, the built-in ones and the user's. */
export class AlphaBrushList {
  alphaTypes: { label: string; picture: string; isSelected: boolean; select(): void }[] = [];
  /** The label of the chosen one. */
  selectedAlphaTypes = '';
  canDelete = false;

  constructor() {
    this.#select(ImageMaps.alphaBrushes[0]);
  }

  changeAlphaValue = (label: string): void => {
    const brush = ImageMaps.alphaBrushes.find((one) => one.label === label);
    if (brush) this.#select(brush);
  };

  selectFile = async ({ target }: Event): Promise<void> => {
    if (!(target instanceof HTMLInputElement)) return;
    const [file] = target.files ?? [];
    // Otherwise choosing the same file again would go unnoticed.
    target.value = '';
    if (file) await this.#add(file);
  };

  deleteElement = (): void => {
    const index = ImageMaps.alphaBrushes.findIndex(({ label }) => label === this.selectedAlphaTypes);
    const brush = ImageMaps.alphaBrushes[index];
    if (!brush || !isOwn(brush)) return;
    const { defaultStorageService, sceneService } = Services;
    ImageMaps.removeCustomAlphaBrush(index, brush.id);
    defaultStorageService.deleteProjectAlphaBrush(sceneService.getCurrentSceneToken(), brush.id);
    sceneService.refreshSceneAlphaBrushes();
    this.#select(ImageMaps.alphaBrushes[0]);
  };

  async #add(file: File): Promise<void> {
    if (!file.type.startsWith('image')) return warn('messages/noImageFile');
    if (ImageMaps.alphaBrushes.some(({ label }) => label === file.name)) return warn('messages/imageLoaded');
    const id = makeId();
    const url = await readPicture(file);
    const outcome = await ImageMaps.addCustomAlphaBrush(id, url, file.name).catch(() => 'broken');
    if (outcome === 'empty') return warn('messages/imageEmpty');
    if (outcome !== 'correct') return warn('messages/sculpting/alphaBrushUnreadable', { name: file.name });
    const { defaultStorageService, sceneService } = Services;
    defaultStorageService.saveProjectAlphaBrush(sceneService.getCurrentSceneToken(), id, file.name, {}, url);
    sceneService.refreshSceneAlphaBrushes();
    this.changeAlphaValue(file.name);
  }

  #select(chosen: AlphaBrush): void {
    this.selectedAlphaTypes = chosen.label;
    this.canDelete = isOwn(chosen);
    this.alphaTypes = ImageMaps.alphaBrushes.map(({ label, url }) => ({
      label,
      picture: url ? Services.referencesManager.resolvePrefixedUrl(url) : '',
      isSelected: label === chosen.label,
      select: () => this.changeAlphaValue(label),
    }));
    Services.sculptingService.setAlpha(chosen);
  }
}
