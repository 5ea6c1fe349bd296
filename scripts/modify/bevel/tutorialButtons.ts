import { Services } from '../../core/services';
import { addTutorialButtons } from '../../tutorials/autoplay/buttons';

addTutorialButtons({
  bevelContinue: () => Services.bevelMeshToolService.answerConnection('continue'),
  bevelDelete: () => Services.bevelMeshToolService.answerConnection('delete'),
  bevelDeleteSelected: () => Services.bevelMeshToolService.bevelDeleteSelected(),
  bevelConfirmDeletion: () => Services.bevelMeshToolService.bevelConfirmDeletion(),
});
