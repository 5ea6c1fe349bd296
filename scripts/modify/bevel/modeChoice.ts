import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { ToolSession } from '../../tools/explicitSaveTool';
import type { HeldSettings } from '../../tools/heldSettings';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { ExpectedParameters } from '../../tutorials/tutorialModeService';
import { Connecting, type ConnectionAnswer } from './connecting';

const FILL_SETTINGS = ['fillPolygons', 'fillEdges', 'fillCorners'];

export type BevelMode = 'convert' | 'connect';

/** What the panels of both kinds of objects have besides their settings. */
interface ModeMembers {
  /** Only a bevel of several segments has a bulge. */
  showprofileOffset: boolean;
  highglightFillSettings: boolean;
  /** Faces that are in the way of a connection can be taken away. */
  selectionDeletionEnabled: boolean;
  deleteSelected(): void;
  confirmDeletion(): void;
  turnOffConvert(): void;
}

/** The choice between changing the corners of an object and joining two of its outlines, with all that hangs on it. */
export class ModeChoice<Settings extends { mode: BevelMode } & Record<string, unknown>> {
  connecting: Connecting | undefined;
  readonly members: ModeMembers = {
    showprofileOffset: false,
    highglightFillSettings: false,
    selectionDeletionEnabled: false,
    deleteSelected: () => this.connecting?.deleteSelected(),
    confirmDeletion: () => this.connecting?.confirmDeletion(),
    turnOffConvert: () => void (isTutorialPlaying() || this.#convert()),
  };
  /** The panel's own copy of the members. */
  panel: ModeMembers = this.members;
  #session: ToolSession<Settings> | undefined;

  constructor(private readonly settings: HeldSettings<Settings>) {
    const field = settings.fields.mode;
    const commit = field.valueChanged;
    field.valueChanged = () => void this.#choose(field.value as BevelMode, commit);
  }

  open(session: ToolSession<Settings>): void {
    this.end();
    this.#session = session;
    this.settings.setChoices('mode', [
      ['convert', text('bevel/modes/convert')],
      ['connect', text('bevel/modes/connect')],
    ]);
  }

  end(): void {
    this.connecting?.end();
    this.connecting = undefined;
    this.panel.selectionDeletionEnabled = false;
  }

  /** After every preview. */
  refresh(): void {
    this.panel.showprofileOffset = Number(this.settings.read().level) > 1;
  }

  /** While a tutorial waits for one of the settings under the fold. */
  markFillSettings(expected: ExpectedParameters): void {
    this.panel.highglightFillSettings = FILL_SETTINGS.some((name) => expected[name]?.validated === false);
  }

  /** A tutorial may set the mode without a question. */
  current(): Connecting {
    if (!this.#session) throw new Error('The tool is not open.');
    this.connecting ??= new Connecting(this.#session.targets[0], () => this.#refresh());
    return this.connecting;
  }

  /** In the learner's place, who would be asked. */
  answer(answer: ConnectionAnswer): void {
    this.current().take(answer);
    this.#refresh();
    Services.tutorialModeService.validateButtonPress(answer === 'delete' ? 'bevelDelete' : 'bevelContinue');
  }

  /** Faces that were chosen but not confirmed count when the tool is applied. */
  async confirm(): Promise<boolean> {
    if (!this.connecting?.isRemoving) return true;
    this.connecting.end();
    this.panel.selectionDeletionEnabled = false;
    return (await this.#session?.preview()) === true;
  }

  async #choose(mode: BevelMode, commit: () => void): Promise<void> {
    const isExpected =
      !isTutorialPlaying() || Services.tutorialModeService.getAvailableParameters()?.mode?.value === mode;
    if (!isExpected) return commit();
    this.end();
    // The answer is the next step of the lesson.
    if (isTutorialPlaying()) commit();
    const answer = mode === 'connect' ? await this.current().begin() : mode;
    if (answer !== 'connect') {
      this.end();
      this.#showMode('convert');
    }
    if (answer === 'close') return void (await Services.toolsAPI.complexTransform.tryCancelChanges('toolUI'));
    this.panel.selectionDeletionEnabled = this.connecting?.isRemoving === true;
    commit();
  }

  #refresh(): void {
    this.panel.selectionDeletionEnabled = this.connecting?.isRemoving === true;
    void this.#session?.preview();
  }

  async #convert(): Promise<void> {
    this.end();
    this.#showMode('convert');
    await this.#session?.preview();
  }

  #showMode(mode: BevelMode): void {
    this.settings.write({ mode } as Partial<Settings>);
  }
}
