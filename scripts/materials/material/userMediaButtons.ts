import { ImageMaps } from '../../../kernel/materials/imageMaps';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { ToolBackup } from '../../tools/toolBackup';
import { isTutorialRecorded, performGated } from '../../tools/tutorialGate';
import type { EditedMaterials } from './editedMaterials';
import { categoriesOf } from './mapKinds';
import { isRefusedInTutorials, type MaterialGate } from './materialGate';
import { readTileId, type Told } from './panelRows';
import { addUserEnvironment, addUserImage, isInUse, removeUserMedium, type UserMedium, wasInUse } from './userMedia';

export const LOAD_IMAGE_BUTTON = 'loadImageButton';

/** Adds and removes the user's own pictures and surroundings. They stay with the project, also after Cancel. */
export class UserMediaButtons {
  readonly #materials: EditedMaterials;
  readonly #gate: MaterialGate;
  readonly #backup: ToolBackup;
  #isClosed = false;
  /** The objects have got a new surrounding, which is no stroke. */
  hasAssigned = false;

  constructor(materials: EditedMaterials, gate: MaterialGate, backup: ToolBackup) {
    this.#materials = materials;
    this.#gate = gate;
    this.#backup = backup;
  }

  /** Dialogs and pictures may answer after the tool has ended. */
  close(): void {
    this.#isClosed = true;
  }

  readonly loadCustom = async (): Promise<void> => {
    const isAllowed = await performGated({
      isExpected: (player) => player.isButtonPressAvailable(LOAD_IMAGE_BUTTON),
      warning: 'messages/tutorials/actionBlockedByTutorial',
      warningValues: { action: 'Add Map' },
      perform: () => true,
      report: (player) => player.validateButtonPress(LOAD_IMAGE_BUTTON),
    });
    if (!isAllowed) return;
    const { name, src } = await Services.dialogsHelper.openLoadImageDialog({ panelTitle: 'Add Map' }, true);
    const isAdded = await addUserImage(name, src);
    if (this.#isClosed || !isAdded) return;
    if (isTutorialRecorded()) Services.tutorialRecordService.recordImageLoad('referenceImage', name, src);
    this.#gate.finish();
  };

  readonly openCustomEnvironmentMaps = async (): Promise<void> => {
    if (isRefusedInTutorials('Add Custom Environment Map')) return;
    const answer = await Services.dialogsHelper.openCustomEnvironmentMapsDialog();
    if (!answer.apply) return;
    const { record } = this.#materials;
    const id = await addUserEnvironment(answer);
    if (this.#isClosed || id === false) return;
    this.#materials.assignEnvironmentMap(record, id);
    this.hasAssigned = true;
    this.#gate.ending.keepWithoutStroke();
  };

  readonly removeCustom = (event: Told) => this.#remove('image', readTileId(event, 'map'), 'Remove Custom Map');

  readonly removeCustomEnvironmentMap = (event: Told) =>
    this.#remove('environment', readTileId(event, 'env'), 'Remove Custom Environment Map');

  /** The addresses of the user's pictures by their ids, as a recording needs them. */
  captureImages(): [id: string, url: string][] {
    return (categoriesOf('texture').at(-1)?.elements ?? []).map(({ id, url }) => [id, url ?? '']);
  }

  /** A recording that has lost the step that loads a picture must not go on to use it. */
  async restoreImages(images: readonly [id: string, url: string][]): Promise<void> {
    for (const [id, url] of images) if (!(id in ImageMaps.customTextures)) await addUserImage(id, url);
    for (const [id] of this.captureImages()) {
      const isKept = images.some(([wanted]) => wanted === id) || wasInUse('image', id, this.#backup);
      if (!isKept && !isInUse('image', id)) await this.#drop('image', id);
    }
  }

  async #remove(medium: UserMedium, id: string | undefined, action: string): Promise<void> {
    if (id === undefined || isRefusedInTutorials(action)) return;
    if (isInUse(medium, id)) warn('material/inUse');
    else if (wasInUse(medium, id, this.#backup)) warn('material/wasInUse');
    else await this.#drop(medium, id);
  }

  async #drop(medium: UserMedium, id: string): Promise<void> {
    this.#materials.restoreHighlightedMaterial();
    // A failure has been told.
    await removeUserMedium(medium, id, this.#backup).catch(() => {});
    this.#materials.refreshActiveMapEntries();
    this.#gate.ending.keepWithoutStroke();
  }
}
