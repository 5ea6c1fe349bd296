import { Services } from '../core/services';
import { AUTO_PLAY_SOURCE, addTutorialButtons, byCommand } from '../tutorials/autoplay/buttons';

addTutorialButtons({
  copySelected: () => Services.copyService.copySelected(AUTO_PLAY_SOURCE),
  delete: () => Services.deletionService.requestDeleteSelected(AUTO_PLAY_SOURCE, true),
  deleteAll: () => Services.deletionService.requestDeleteAll(AUTO_PLAY_SOURCE, true),
  selectAll: byCommand('selectAll'),
  deselectAll: byCommand('deselectAll'),
  inverseSelection: byCommand('inverseSelection'),
  lockSelected: byCommand('lockSelected'),
  isolate: byCommand('isolate'),
  hide: () => Services.visibilityService.hideSelectedObjects(),
  hideAll: () => Services.visibilityService.hideAll(),
  showAll: () => Services.visibilityService.showAll(),
});
