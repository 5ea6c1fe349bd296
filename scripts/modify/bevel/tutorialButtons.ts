import { Services } from '../../core/services';
import { addTutorialButtons } from '../../tutorials/autoplay/buttons';

addTutorialButtons({
  bevelDeleteSelected: () => Services.bevelMeshToolService.bevelDeleteSelected(),
  bevelConfirmDeletion: () => Services.bevelMeshToolService.bevelConfirmDeletion(),
});
