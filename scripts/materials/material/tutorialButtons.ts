import { Services } from '../../core/services';
import { addTutorialButtons, byClick } from '../../tutorials/autoplay/buttons';

const BUTTONS = [
  'applyMap',
  'attributesResetDefaults',
  'mapsResetDefaults',
  'uvsResetDefaults',
  'lightResetDefaults',
  'resetMaterial',
];
const PICKERS = ['material', 'emissive', 'specular', 'wireframe', 'light'].map((name) => `colorpicker${name}color`);

addTutorialButtons({
  ...Object.fromEntries(BUTTONS.map((id) => [id, () => Services.materialSectionService.invokeButtonClick(id)])),
  ...byClick(...PICKERS),
});
