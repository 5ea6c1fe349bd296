import { Services } from '../core/services';
import { addTutorialButtons, byClick, byCommand } from '../tutorials/autoplay/buttons';
import { PALETTE } from '../ui/widgets/colors';

addTutorialButtons({
  mesh: byCommand('renderMesh'),
  wireframe: byCommand('renderWireframe'),
  combined: byCommand('renderCombined'),
  referenceImage: byCommand('referenceImage'),
  flatSmoothRendering: () => Services.tutorialService.smoothToggle(),
  cullingMode: () => Services.tutorialService.cullingToggle(),
  coloringMode: () => Services.tutorialService.coloringToggle(),
  ...byClick('objectColorPicker', 'colorPickerPicker', 'colorPickerHSB', 'colorPickerOK'),
  ...byClick(...Object.keys(PALETTE).map((name) => `pallet_${name}`)),
});
