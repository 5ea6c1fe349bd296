import { Services } from '../../core/services';
import { addTutorialButtons, byClick } from '../../tutorials/autoplay/buttons';

const BUTTONS = [
  'applyMap',
  'attributesResetDefaults',
  'mapsResetDefaults',
  'uvsResetDefaults',
  'lightResetDefaults',
  'resetMaterial',
  'mappingPreview',
  'generateUV',
  'unwrap',
  'editUVPreview',
  'addSeams',
  'removeSeams',
  'finalizeSeamsAdding',
  'selectParts',
  'splitSelectedParts',
  'packUV',
  'moveToTextureCenter',
  'fitToTexture',
  'autoRotate',
];
const PICKERS = ['material', 'emissive', 'specular', 'wireframe', 'light'].map((name) => `colorpicker${name}color`);

addTutorialButtons({
  ...Object.fromEntries(BUTTONS.map((id) => [id, () => Services.materialSectionService.invokeButtonClick(id)])),
  ...byClick(...PICKERS),
});
