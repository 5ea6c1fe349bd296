import { LOAD_IMAGE_BUTTON, LOAD_OBJECTS_BUTTON } from '../../kernel/tutorial/embeddedFiles';
import { addTutorialButtons, byClick, byCommand, clickButton } from '../tutorials/autoplay/buttons';

const openImport = byCommand('import');

addTutorialButtons({
  importObject: openImport,
  [LOAD_OBJECTS_BUTTON]() {
    // The dialog has closed if an earlier try failed.
    if (!document.querySelector('#load-image-modal')) openImport();
    return clickButton(LOAD_OBJECTS_BUTTON);
  },
  ...byClick('loadImageButton', LOAD_IMAGE_BUTTON),
});
