/*
 * Builds the recorder's two dialogs: one writes a tutorial to a JSON file, the other loads one
 * from a shared link or a chosen file. Each model holds the field values and handlers for its
 * template, and the handlers use the `close` that `openDialog` returns. Both ways of loading go
 * through `load`, which closes the dialog only once the recorder has accepted the tutorial.
 */
import type { Tutorial } from '../../../kernel/tutorial/tutorial';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { saveFile } from '../../exchange/saveFile';
import { longWork } from '../../tools/longWork';
import { openDialog, readChosenFile } from './panelFrame';

/** How its text begins. */
const SAVED_TUTORIAL = /^\s*\{/;

export function openSaveDialog(tutorial: Tutorial): void {
  const model = {
    name: tutorial.getTitle(),
    description: tutorial.getDescription(),
    async save(event: Event) {
      event.preventDefault();
      // The edited texts have to reach the tutorial before it is packed below.
      tutorial.setTitle(model.name);
      tutorial.setDescription(model.description);
      close();
      const saved = tutorial.packToString();
      const isKept = await saveFile(new Blob([saved], { type: 'application/json' }), 'tutorial.JSON');
      // The recorder gets the same string that went into the file, and only if `saveFile` reports
      // that it was kept.
      if (isKept) Services.tutorialRecordService.tutorialSaved(saved);
    },
  };
  const close = openDialog('object-sharing-modal', 'save-tutorial-modal.html', model);
}

/** Answers whether the recorder has taken the tutorial; if not, the user has been told. */
async function loadShared(link: string): Promise<boolean> {
  // The last path segment is the id: a link ending in /a/b7 asks for "sharedTutorials.b7". Text
  // that is no URL gives false, which skips the request and leads to the warning.
  const itemId = URL.canParse(link) && `sharedTutorials.${new URL(link).pathname.split('/').at(-1)}`;
  const shared = itemId && (await Services.urlSharingService.loadTutorial(itemId));
  if (shared) return Services.tutorialRecordService.setFromString(shared.stringData, shared.name);
  warn('messages/tutorials/invalidTutorialUrl');
  return false;
}

export function openEditDialog(): void {
  const load = async (run: () => Promise<boolean>) => {
    // A rejection counts as not loaded, so the dialog stays open for another try.
    const isLoaded = await longWork({ text: 'messages/tutorials/loading', cancellable: false, run }).catch(() => false);
    if (isLoaded) close();
  };
  const model = {
    url: '',
    isUrl: true,
    isFile: false,
    changeMode({ currentTarget }: Event) {
      const mode = currentTarget instanceof HTMLButtonElement && currentTarget.name;
      Object.assign(model, { isUrl: mode === 'url', isFile: mode === 'file' });
    },
    loadFromUrl(event: Event) {
      event.preventDefault();
      return load(() => loadShared(model.url.trim()));
    },
    loadFromHardDrive: () => document.getElementById('editTutorialSelector')?.click(),
    async loadFile(event: Event) {
      const saved = await readChosenFile(event);
      if (saved === undefined) return;
      if (SAVED_TUTORIAL.test(saved)) await load(() => Services.tutorialRecordService.setFromString(saved));
      else warn('messages/tutorials/noTutorialInFile');
    },
  };
  const close = openDialog('edit-tutorial-modal', 'edit-tutorial-modal.html', model);
}
