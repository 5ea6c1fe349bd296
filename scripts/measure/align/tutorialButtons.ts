import { Services } from '../../core/services';
import { addTutorialButtons } from '../../tutorials/autoplay/buttons';

addTutorialButtons({
  enableIndividualAlignment: () => Services.alignToolService.enableIndividualAlignment(),
  originSelection: () => Services.alignToolService.enableOriginSelection(),
  referenceSelection: () => Services.alignToolService.enableReferenceSelection(),
  changePickingMode: () => Services.alignToolService.enableChangePickingMode(),
  applyAlign: () => Services.alignToolService.applyAlign(),
});
