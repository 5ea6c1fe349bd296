import { Services } from '../../core/services';
import { addTutorialButtons } from '../../tutorials/autoplay/buttons';

addTutorialButtons({
  textGeneratorDrawPlane: () => Services.textGeneratorService.textGeneratorDrawPlane(),
});
