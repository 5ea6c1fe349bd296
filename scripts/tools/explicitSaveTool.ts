import type { RenderingMode } from '../../kernel/base/constants';
import type { SceneObject } from '../../kernel/geometry/contracts';
import type { UndoRedoOperation } from '../history/undoRedoOperation';
import type { AddToSceneOptions } from '../scene/objects/objectAdding';
import type { TutorialSnapshot } from '../tutorials/tutorialRecordService';
import type { WorkProgress } from './longWork';
import type { ObjectBackup } from './objectBackup';
import type { Tool } from './tool';
import type { ToolImplementation } from './toolImplementation';
import type { ToolPanelMembers } from './toolPanel';
import { Session } from './toolSession';
import type { TutorialFields } from './tutorialGate';
import { describeStart, recordOpening, type TutorialMarks, takeBackRecording } from './tutorialSettings';

/** One object of the tool, with the geometry that it had and the regions that were picked when the tool opened. */
export type ToolTarget = Pick<ObjectBackup, 'object' | 'original' | 'region' | 'editableGeometry'>;

export interface Computation<Settings> {
  readonly tool: Tool;
  /** Read the originals, never write into them: every result starts there. The objects may show an older result. */
  readonly targets: readonly ToolTarget[];
  /** A copy of the settings as they were when the computation began. */
  readonly settings: Settings;
  readonly progress: WorkProgress;
}

/** What a computation makes of the scene; Apply turns all of it into one step of the history. */
export interface ToolResult {
  /** Puts new geometries, matrices and slots into the tool's objects, which stand as they did when it opened. */
  change?(): void;
  /** Ready to be drawn. They are shown among the helpers, and added and selected at Apply. */
  added?: readonly SceneObject[];
  /** At Apply: makes the objects that enter the scene out of those that were shown, which may share a geometry. */
  finish?(): Promise<readonly SceneObject[]>;
  adding?: Pick<AddToSceneOptions, 'skipSnap' | 'hasEdges'>;
  /** What nameless new objects are called, with a number behind it; "mesh" or "profile" when absent. */
  namedAs?: string;
  /** Runs at Apply, before the new objects enter the scene: the place for names that are counted. */
  beforeAdding?(): void;
  /** The selection stays as it is, without the added objects. */
  keepsSelection?: boolean;
  /** Objects that keep their selection beside the added ones. */
  staySelected?: readonly SceneObject[];
  /** The corners keep their numbers, though the tool otherwise makes new ones. */
  keepsDimensions?: boolean;
  /** Hidden in the preview, deleted at Apply. */
  removed?: readonly SceneObject[];
  /** Hidden in the preview only. */
  hidden?: readonly SceneObject[];
}

/** One use of a tool, from opening it to its end. Its promises never reject: what went wrong has been told. */
export interface ToolSession<Settings> {
  readonly tool: Tool;
  readonly targets: readonly ToolTarget[];
  /** The one that is shown. */
  readonly result: ToolResult | undefined;
  /** The recording of a lesson as it was before the tool, where that writes steps while it is open. */
  readonly tutorialData: TutorialSnapshot | undefined;
  /** For the handlers of held settings: asks a playing tutorial, previews, and records the stroke. */
  settingsChanged(): Promise<void>;
  /** After a pick in the view has changed settings along with it: a playing tutorial, which asked for that, leaves them. */
  acceptSettings(): void;
  /** Computes anew and shows the result, also when no setting has changed; false when it failed or was stopped. */
  preview(): Promise<boolean>;
  /** Previews what the user has changed beside the settings, such as an order or a pick in the view. */
  picksChanged(): Promise<boolean>;
  /** Shows the objects as they were. */
  discardPreview(): void;
  readSettings(): Settings;
}

/** Dictionary keys; their texts may name `toolName`, that of a failure also `message`. */
interface ToolTexts {
  progress?: string;
  applying?: string;
  completion?: string;
  cancel?: string;
  failure?: string;
  /** When Apply fails on a result that is there; `failure` when absent. */
  applyFailure?: string;
  /** The warning of an Apply that has nothing to apply. */
  noResult?: string;
}

/** What a tool whose changes wait for a save has to tell; everything else is done for it. */
export interface ExplicitSaveToolDefinition<Settings extends object> {
  /** The objects that the tool works on; the selected ones when absent, in a tutorial in its order. */
  objects?(tool: Tool): readonly SceneObject[];
  /** A turn or scale in the objects' matrices is baked into the originals that computations read. */
  bakes?: boolean;
  /** How the scene is drawn while the tool is open. */
  renderingMode?: RenderingMode;
  /** Plain values that the service holds, most simply as `HeldSettings`; the declared parameters when absent. */
  settings?: {
    read(): Settings;
    /** Takes values from a tutorial or an undone stroke and shows them in the panel, without computing. */
    write(values: Partial<Settings>): void;
    /** These are locked and marked in tutorials, and their changes come through `onChange`, which the session sets. */
    readonly fields?: TutorialFields;
    onChange?: () => unknown;
    /** Shows lengths in another unit, without a change of the settings. */
    followUnits?(): void;
  };
  /**
   * Computes without touching the scene; nothing when there is no result. A newer computation and Cancel stop it
   * through its progress, and whatever it answers then is thrown away.
   */
  compute(computation: Computation<Settings>): ToolResult | undefined | Promise<ToolResult | undefined>;
  /** When a result is computed ahead of Apply; at every change when absent. */
  previews?: 'onChange' | 'onRequest' | 'never';
  /** After a cancel of its dialog, the computation ends early, and its result counts all the same. */
  keepsCancelledWork?: boolean;
  /** Builds the panel's model around the shared members. Declared parameters are added to it as `parameters`. */
  createPanel?(members: ToolPanelMembers, session: ToolSession<Settings>): ToolPanelMembers;
  /** Each change of the settings is a step that can be undone while the tool is open. */
  recordsStrokes?: boolean;
  /** What a stroke keeps, where the settings are not all of it. It is stored: plain data only. */
  snapshot?: { take(): unknown; restore(snapshot: unknown): unknown };
  tutorial?: TutorialMarks;
  /** For tools that write steps of a lesson while they are open: the category of the first, which says so. */
  recordedAs?: string;
  texts?: ToolTexts;
  /** False refuses Apply; tell the user why. */
  mayApply?(session: ToolSession<Settings>): boolean | Promise<boolean>;
  /**
   * The tool's own part of Apply, after the new objects were added. What it changes of the tool's objects is recorded
   * and, when it throws, taken back; so are objects that it adds, but their record is its own to write.
   */
  completing?(undoUsage: UndoRedoOperation, session: ToolSession<Settings>, progress: WorkProgress): unknown;
  /** The step is in the history: the place for notices and for the record of a tutorial. */
  completed?(session: ToolSession<Settings>): unknown;
  /** A result was shown or taken away. */
  shown?(session: ToolSession<Settings>): void;
  opened?(session: ToolSession<Settings>): unknown;
  /** Closes whatever `opened` opened, whether the work was saved or not. */
  closed?(session: ToolSession<Settings>): unknown;
}

export interface ExplicitSaveTool<Settings> extends ToolImplementation {
  /** Nothing while the tool is not open. */
  currentSession(): ToolSession<Settings> | undefined;
}

/** Makes the service of a tool whose changes wait for a save. */
export function createExplicitSaveTool<Settings extends object = Record<string, unknown>>(
  definition: ExplicitSaveToolDefinition<Settings>,
): ExplicitSaveTool<Settings> {
  const { recordedAs } = definition;
  let session: Session<Settings> | undefined;

  const end = async (ended: Session<Settings> | undefined) => {
    if (!ended || ended !== session) return;
    session = undefined;
    ended.close();
    await definition.closed?.(ended);
  };
  const cancel = async () => {
    const cancelled = session;
    await cancelled?.cancel();
    await end(cancelled);
    await takeBackRecording(cancelled?.tutorialData);
  };
  const replay = (_tool: Tool, _stroke: unknown, data: unknown) => session?.replay(data);

  return {
    currentSession: () => session,
    async activate(tool) {
      session = await Session.open(tool, definition);
      try {
        await definition.opened?.(session);
        if (recordedAs) session.tutorialData = recordOpening(describeStart(tool), recordedAs);
      } catch (error) {
        await cancel();
        throw error;
      }
    },
    createUIModel(tool) {
      if (!session) throw new Error(`The ${tool.typeId} tool ${tool.id} is not open`);
      return session.createPanel();
    },
    parametersUpdated: () => void session?.settingsChanged(),
    async saveChanges(tool, callback) {
      const saved = session;
      await saved?.apply();
      try {
        if (saved) await definition.completed?.(saved);
        await end(saved);
      } catch (error) {
        // The step is in the history: the tool has to end all the same.
        globalThis.reportAppError(error);
        await end(saved);
      }
      tool.invokeCallback(callback);
    },
    pendingWork: () => session?.pendingWork() ?? 'changed',
    findUntried: () => session?.untried,
    cancelChanges: cancel,
    ...(definition.recordsStrokes && { makeUndoForStroke: replay, makeRedoForStroke: replay }),
  };
}
