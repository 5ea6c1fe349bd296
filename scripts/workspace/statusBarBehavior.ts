import { Services } from '../core/services';
import type { SimpleEvent } from '../core/simpleEvent';
import { text, warn } from '../core/texts';
import type { MenuItem } from '../tools/menus/menuItem';
import type { MenuItemDefinition } from '../tools/menus/menuItemDefinition';
import { closeMenuAfterUse } from '../ui/openMenus';

const SUBSCRIBER = 'statusBarBehavior';
const LAST_USED_TOOL = 'Last Used Tool (Space)';

interface QuickMenuGroup {
  id: string;
  iconCss: string;
  hasChild: true;
  children: MenuItem[];
  isEnabled: boolean;
  highlightedByTutorial: boolean;
  hoverTip: string;
}

type QuickMenu = MenuItem | QuickMenuGroup;

/** Bound to the markup, an item may get the member too, without a value. */
const isGroup = (entry: QuickMenu): entry is QuickMenuGroup => 'hasChild' in entry && entry.hasChild === true;

function describeCommand(id: string, iconCss: string, more: MenuItemDefinition = {}): MenuItemDefinition {
  return { id, iconCss, command: true, hotKeyId: true, displayHotKey: true, tutorialButtonId: id, ...more };
}

/** Items of commands that the editor does not have are left out. */
function makeItems(definitions: readonly MenuItemDefinition[]): MenuItem[] {
  const { uiManager, commandsManager } = Services;
  return definitions
    .filter(({ id, command }) => !command || commandsManager.isKnownCommand(String(id)))
    .map((definition) => new uiManager.MenuItem(null, definition));
}

function makeDeleteGroup(): QuickMenuGroup[] {
  const children = makeItems([
    describeCommand('delete', 'crv-icon-quick-delete'),
    describeCommand('deleteAll', 'crv-icon-delete-all'),
  ]);
  if (children.length === 0) return [];
  const state = { isEnabled: true, highlightedByTutorial: false, hoverTip: text('commands/delete') };
  return [{ id: 'deleteDropdown', iconCss: 'crv-icon-quick-delete', hasChild: true, children, ...state }];
}

function activateLastTool(): void {
  const { tutorialModeService, notificationsManager, toolsAPI } = Services;
  if (tutorialModeService.isTutorialMode()) notificationsManager.warning('Unavailable in tutorial mode.');
  else if (toolsAPI.getLastUsedTool()) toolsAPI.activateLastTool(true);
  else warn('messages/noToolUsedYet');
}

function makeButtonBar(): QuickMenu[] {
  return [
    ...makeItems([
      describeCommand('undo', 'crv-icon-menu-undo', { counter: { expression: 'with uiContext do undoCount' } }),
      describeCommand('redo', 'crv-icon-menu-redo', { counter: { expression: 'with uiContext do redoCount' } }),
      describeCommand('copy', 'crv-icon-quick-copy', { tutorialButtonId: 'copySelected' }),
    ]),
    ...makeDeleteGroup(),
    ...makeItems([
      {
        id: 'lastUsedTool',
        text: LAST_USED_TOOL,
        iconCss: 'crv-icon-repeat',
        tutorialButtonId: 'lastUsedTool',
        clickHandler: activateLastTool,
      },
    ]),
  ];
}

function highlightForTutorial(buttonBar: readonly QuickMenu[]): void {
  const isAsked = (item: MenuItem) => Services.tutorialModeService.isButtonPressAvailable(item.tutorialButtonId);
  for (const entry of buttonBar) {
    if (isGroup(entry)) {
      for (const child of entry.children) child.highlightedByTutorial = isAsked(child);
      entry.highlightedByTutorial = entry.children.some((child) => child.highlightedByTutorial);
    } else entry.highlightedByTutorial = isAsked(entry);
  }
}

/** The quick menus below the toolbar, and the line that says what to do next. */
Services.behaviorsManager.registerBehavior('statusBarBehavior', {
  dependencies: ['uiManager', 'hintsManager', 'eventManagerService', 'toolsAPI', 'templatesManager'],
  attach(element, uiManager, hints, events, toolsAPI, templates) {
    const model = {
      buttonBar: makeButtonBar(),
      helpMessage: '',
      hasHelpMessage: false,
      menuClick(event: Event, { item }: { item: QuickMenu }) {
        if (!isGroup(item)) uiManager.handleMenuClick(item, event, 'statusBar');
        refresh();
      },
      menuChildClick(event: Event, { child }: { child: MenuItem }) {
        closeMenuAfterUse(event, '.menu-row');
        child.onClick(event, 'statusBar');
        refresh();
      },
    };
    const view = templates.bindMarkup(element, model);
    const refresh = () => {
      uiManager.refreshMenuProperties([...model.buttonBar]);
      const lastUsed = model.buttonBar.find((entry) => !isGroup(entry) && entry.leafId === 'lastUsedTool');
      const tool = toolsAPI.getLastUsedTool();
      if (lastUsed) lastUsed.hoverTip = tool ? `${LAST_USED_TOOL} ${tool.getName()}` : LAST_USED_TOOL;
      view.update();
    };
    hints.addHintsListener(({ visible, text }) => {
      model.hasHelpMessage = visible;
      model.helpMessage = text;
    });
    let isRefreshDue = false;
    /** One change of the scene sends several signals, and many changes may come between two pictures of the page. */
    const refreshSoon = () => {
      if (isRefreshDue) return;
      isRefreshDue = true;
      requestAnimationFrame(() => {
        isRefreshDue = false;
        refresh();
      });
    };
    const { ApplicationTools, Central, GUI, Tutorial } = events;
    const refreshOn = <Args extends unknown[]>(signal: SimpleEvent<Args>) => signal.subscribe(refreshSoon, SUBSCRIBER);
    refreshOn(ApplicationTools.StateChanged);
    refreshOn(Central.CurrentSceneChanged);
    refreshOn(Central.SelectedObjectsLengthChanged);
    refreshOn(Central.UndoRedoToolStrokesAmountChanged);
    refreshOn(GUI.ContextChanged);
    Services.undoRedoLogService.subscribeForNewUndoRedoMolecules(refreshSoon);
    Tutorial.TutorialActiveStepChanged.subscribe(() => {
      highlightForTutorial(model.buttonBar);
      element.classList.toggle(
        'highlight-bar',
        model.buttonBar.some((entry) => entry.highlightedByTutorial),
      );
    }, SUBSCRIBER);
    refresh();
  },
});
