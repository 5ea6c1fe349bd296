import { Services } from '../core/services';
import { addTutorialButtons, byClick } from '../tutorials/autoplay/buttons';

addTutorialButtons({
  ...byClick('selectionSettings'),
  selectAllSelectionSettings: () => Services.selectionToolService.invokeSelectAll(),
  deselectAllSelectionSettings: () => Services.selectionToolService.invokeDeselectAll(),
  selectLooseSelectionSettings: () => Services.selectionToolService.invokeSelectLoose(),
});
