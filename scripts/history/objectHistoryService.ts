/*
 * Shows the undo and redo steps as one list and takes the project to the row that the user picks.
 * Changes reported by the log, and a change of scene, run refresh, which rebuilds the entries from
 * the log's present content and puts them into the panel's model. Picking a row stores its index,
 * works out how many steps should be done at that point, and undoes or redoes the difference.
 * Before the panel is first opened there is no model, and refresh does nothing.
 */
import { Services } from '../core/services';
import { text } from '../core/texts';
import { inTurn } from '../core/turns';
import type { ToolTypes } from '../tools/toolsAPI';
import { openHistoryPicture } from '../ui/dialogs/historyPicture';
import type { SidebarClient } from '../ui/panels/panelsManager';
import type { UndoRedoMolecule } from './undoMolecule';

const TEMPLATE = '~currentDeployment/modules/project/templates/historyPanel.html';
const DEFAULT_ICON = 'crv-icon-basic-shapes-cube';
const TOOL_TYPES: readonly (keyof ToolTypes)[] = [
  'Transformation',
  'Selection',
  'Sculpting',
  'BasicDrawing',
  'Drawing',
  'Primitives',
  'Helpers',
  'Toolkit',
  'Rendering',
  'Utilities',
];

/** Steps that only changed the selection: they can be undone, but would bury the others in the list. */
const HIDDEN_ACTIONS: readonly string[] = ['Object selection added', 'Object selection removed', 'Clear selection'];

/** One row of the panel. */
interface HistoryEntry {
  /** The step's place among those that can be undone, the oldest first, followed by the undone ones as they were undone. */
  index: number;
  time: string;
  action: string;
  objectData: { name: string; names: string[] };
  toolIcon: string;
  /** How the scene looked after the step, small; a step that was followed at once has none. */
  picture: string;
  showPicture(): void;
  /** The step has been undone. */
  isUndone: boolean;
  isLatest: boolean;
  /** What the button of the row does. */
  restoreText: string;
  restore(): void;
}

interface HistoryPanelModel {
  gridData: HistoryEntry[];
  /** The same entries with the latest change on top, whether it is undone or not. */
  rows: HistoryEntry[];
  isLogSelected: boolean;
  selectHistoryLog(item: { value: number }): Promise<void>;
  applyHistory(): Promise<void>;
  closeCallback(): Promise<void>;
}

/** The panel that lists the project's history and goes back to any point of it. */
interface ObjectHistoryService {
  openHistoryPanel(): Promise<void>;
  captureInitialUndoRedoState(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    objectHistoryService: ObjectHistoryService;
  }
}

/** Such as 9:05 pm. */
function formatTimeOfDay(date: Date): string {
  const hours = date.getHours();
  const minutes = String(date.getMinutes()).padStart(2, '0');
  // Hours 0 and 12 both leave no remainder and are shown as 12: hour 0 gives 12 am, hour 12 gives
  // 12 pm, and hour 21 gives 9 pm.
  return `${hours % 12 || 12}:${minutes} ${hours < 12 ? 'am' : 'pm'}`;
}

function actionText(operationName: string): string {
  // A name that starts with a lower-case letter and has no slash is taken for a short key, so
  // rename would become history/rename. Other names without a slash are shown as they stand, and a
  // key that yields no text is shown itself.
  const isKey = !operationName.includes('/') && /^[a-z]/.test(operationName);
  const key = isKey ? `history/${operationName}` : operationName;
  return key.indexOf('/') > 0 ? Services.localizationService.tryResolveString(key) || key : key;
}

function nameOfObjects(names: readonly string[]): string {
  if (names.length > 1) return text('history/severalObjects');
  return names[0] ?? ' ';
}

/** The icons of all tools, made when the first list is. */
function createIconTable(): (molecule: UndoRedoMolecule) => string {
  const toolsAPI = Services.toolsAPI;
  const icons = new Map(
    TOOL_TYPES.flatMap((name) => toolsAPI[name].getTools()).map((tool) => [
      `${tool.typeId}/${tool.id}`,
      tool.getIconClass() || DEFAULT_ICON,
    ]),
  );
  return (molecule) => {
    if (!molecule.toolId && !molecule.toolType) return DEFAULT_ICON;
    // A drag source, where there is one, decides the icon ahead of the molecule's own tool. A tool
    // that is not in the table gives an empty class; the default icon is for steps without a tool
    // and for tools that name no icon.
    const source = molecule.getDNDSource();
    const key = source ? `${source.type}/${source.uuid}` : `${molecule.toolType}/${molecule.toolId}`;
    return icons.get(key) ?? '';
  };
}

/** How many steps are done right after the entry's change. The step that was undone first is redone last. */
const countDoneAt = (index: number, undoCount: number, redoCount: number): number =>
  index < undoCount ? index + 1 : 2 * undoCount + redoCount - index;

Services.addFactory('objectHistoryService', [
  'panelsManager',
  'undoRedoLogService',
  'undoRedoService',
  'eventManagerService',
  (panelsManager, log, undoRedoService, events) => {
    let panel: SidebarClient | undefined;
    let model: HistoryPanelModel | undefined;
    // -1 means that no row has been picked yet, and apply then leaves the history alone.
    let chosenIndex = -1;
    let findIcon: ((molecule: UndoRedoMolecule) => string) | undefined;

    // A lone small picture serves for both sizes, and without any both are empty strings. The
    // timestamp counts microseconds, so it is divided by 1000 to give the milliseconds that Date
    // expects.
    const describe = (
      molecule: UndoRedoMolecule,
      index: number,
      undoCount: number,
      [small = '', large = small]: readonly (string | undefined)[],
    ): HistoryEntry => {
      findIcon ??= createIconTable();
      const names = molecule.getAffectedObjectNames();
      const [action, name] = [actionText(molecule.operationName), nameOfObjects(names)];
      return {
        index,
        time: formatTimeOfDay(new Date(Math.floor(molecule.timestamp / 1000))),
        action,
        objectData: { names, name },
        toolIcon: findIcon(molecule),
        picture: small,
        showPicture: () => openHistoryPicture({ actionName: action, objName: name, hqImage: large }),
        isUndone: index >= undoCount,
        isLatest: false,
        restoreText: text(index < undoCount ? 'history/restore' : 'history/repeat'),
        restore: () => void model?.selectHistoryLog({ value: index }),
      };
    };

    const refresh = () => {
      if (!model) return;
      const { undo, redo, ...pictures } = log.getUndoRedoHistoryContent();
      // Joined in the same order as the steps, so that one index fits them all. This needs one
      // picture entry for each undo step, even an empty one; otherwise the pictures of the undone
      // steps would shift.
      const small = [...pictures.undoSnapShots, ...pictures.redoSnapShots];
      const large = [...pictures.undoSnapShotsHQ, ...pictures.redoSnapShotsHQ];
      const entries = [...undo, ...redo].map((molecule, index) =>
        describe(molecule, index, undo.length, [small[index], large[index]]),
      );
      // Rows are left out after numbering, so the indexes still count the hidden steps, as apply
      // needs. The listed names start with a capital and have no slash, so actionText leaves them
      // unchanged and they match in any language.
      const shown = entries.filter(({ action }) => !HIDDEN_ACTIONS.includes(action));
      const latest = shown.findLast(({ isUndone }) => !isUndone);
      if (latest) latest.isLatest = true;
      model.gridData = shown.toReversed();
      // Suppose steps a to e were made, then e and d undone. The log gives a, b, c and e, d, so
      // rows becomes e, d, c, b, a, while gridData, a plain reversal, holds d, e, c, b, a.
      model.rows = [...shown.filter(({ isUndone }) => isUndone), ...shown.filter((entry) => !entry.isUndone).reverse()];
    };

    const apply = async () => {
      if (Services.tutorialModeService.isTutorialMode()) {
        const message = text('messages/tutorials/actionBlockedByTutorial', { action: text('history/title') });
        Services.notificationsManager.warning(message);
        return;
      }
      if (chosenIndex < 0) return;
      const { undo, redo } = log.getUndoRedoHistoryContent();
      // With 3 steps done and 2 undone, index 0 asks for 1 done step. Index 4 was undone last and
      // is redone first, so it asks for 2 * 3 + 2 - 4 = 4, and index 3 asks for 5.
      const wanted = countDoneAt(chosenIndex, undo.length, redo.length);
      await inTurn(async () => {
        // Counted when the turn comes, because work queued earlier may have changed the number of
        // done steps. Wanting 2 with 4 done gives -2, so two steps are undone; 0 leaves everything
        // as it is.
        const steps = wanted - log.getUndoRedoHistoryContent().undo.length;
        if (steps > 0) await undoRedoService.redoMultipleSteps(steps);
        else if (steps < 0) await undoRedoService.undoMultipleSteps(-steps);
      });
    };

    const createModel = (): HistoryPanelModel => ({
      gridData: [],
      rows: [],
      isLogSelected: false,
      async selectHistoryLog({ value }) {
        chosenIndex = value;
        await apply();
      },
      applyHistory: apply,
      closeCallback: async () => {},
    });

    panelsManager.registerClientForLeftSidebar('objectHistoryService', text('history/tab'), (client) => {
      panel = client;
    });
    log.subscribeForNewUndoRedoMolecules(refresh);
    log.subscribeForRevertedMolecules(refresh);
    log.subscribeForUnrevertedMolecules(refresh);
    log.subscribeForUndoRedoLimitChange(refresh);
    log.subscribeForPictures(refresh);
    events.Central.CurrentSceneChanged.subscribe('services/objectHistoryService', refresh);

    return {
      async openHistoryPanel() {
        if (model && panel?.isVisible()) {
          refresh();
          panel.makeCurrent();
          return;
        }
        // The model has to exist before refresh, which returns without one, and is filled before
        // the template is shown.
        model = createModel();
        refresh();
        await panel?.showTemplate(TEMPLATE, model, text('history/title'));
      },
      captureInitialUndoRedoState: refresh,
    };
  },
]);
