import { Services } from '../core/services';
import { text, warn } from '../core/texts';
import { inTurn } from '../core/turns';

interface ObjectOption {
  name: string;
  iconClass: string;
  isActive: boolean;
  isEnabled: boolean;
  buttonId: string;
  isHightlightedByTutorial: boolean;
  modeName?: string;
  tooltip: string;
  click(): void;
}

const hasSelection = () => Services.threejsService.isObjectSelected();

/** Lock and hide say what they need; the others do nothing without it. */
function withSelection(act: () => void): () => void {
  return () => (hasSelection() ? act() : warn('messages/noSelectedObject'));
}

function showAll(): void {
  const { visibilityService } = Services;
  if (visibilityService.getHiddenObjectsCount() === 0) warn('menus/view/showAll/noHiddenObjects');
  else void visibilityService.showAll();
}

/** The menu of the scene's list, for what concerns several objects. */
export function makeObjectOptions(refreshList: () => void): ObjectOption[] {
  const option = (buttonId: string, name: string, icon: string, tooltip: string, click: () => void): ObjectOption => ({
    name,
    iconClass: `crv-icon-${icon}`,
    isActive: false,
    isEnabled: true,
    buttonId,
    isHightlightedByTutorial: false,
    tooltip: text(tooltip),
    click: () => void inTurn(click),
  });
  const lock = withSelection(() => {
    if (Services.toolsAPI.complexTransform.tryGetTool()) {
      Services.notificationsManager.warning('You cannot lock objects in the current context');
    } else {
      Services.lockCommandsService.lockSelectedObjects();
      refreshList();
    }
  });
  return [
    { ...option('lockSelected', 'Lock', 'locked', 'scene/lock/lockTooltipText', lock), modeName: 'lock' },
    {
      ...option(
        'hide',
        'Hide',
        'eye-closed',
        'scene/visibility/hideTooltipText',
        withSelection(() => void Services.visibilityService.tryHideSelectedObjects()),
      ),
      modeName: 'visibility',
    },
    option('showAll', 'Show All', 'eye-open', 'scene/visibility/showAllTolltipText', showAll),
    option('selectAll', 'Select All', 'menu-select-all', 'scene/visibility/selectAllTolltipText', () => {
      void Services.commandsManager.tryUseCommand('selectAll', 'rightPanel');
    }),
    option('isolate', 'Isolate', 'object-isolate', 'scene/visibility/isolateTooltipText', () => {
      if (hasSelection()) void Services.visibilityService.hideAllWithoutDeselectObjects();
    }),
  ];
}
