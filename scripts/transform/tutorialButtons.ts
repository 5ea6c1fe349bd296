import { Services } from '../core/services';
import { addTutorialButtons, byClick } from '../tutorials/autoplay/buttons';

addTutorialButtons({
  repeatLastAction: () => Services.transformationsService.repeatLastTransformationFromHotKey(),
  centerObject: () => Services.transformationsService.resetPositionFromHotKey(),
  ...byClick('transformationManualOrigin', 'manualTransformationDirection'),
});
