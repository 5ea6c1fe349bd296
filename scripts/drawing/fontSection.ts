import { DrawingFonts } from '../../kernel/drawing/drawingFonts';
import type { ParsedFont } from '../../kernel/drawing/typeface';
import { Services } from '../core/services';
import { text, warn } from '../core/texts';
import { longWork, type WorkProgress } from '../tools/longWork';
import { isTutorialPlaying } from '../tools/tutorialGate';

/** Whose font a section shows. */
interface FontTool {
  /** Of the field that takes a font file. */
  inputId: string;
  getFont(): string;
  setFont(id: string): void;
  /** For tutorials. Where the font is a parameter like others, they hear of it as of one. */
  fontChosen?(): void;
}

/** What a file holds, when it is an outline font. */
async function parseFontFile(file: File): Promise<ParsedFont | undefined> {
  try {
    const { default: opentype } = await import('opentype.js');
    return opentype.parse(await file.arrayBuffer());
  } catch {
    return undefined;
  }
}

/** Answers the id of the new font; nothing after the user was told why there is none. */
async function takeFont(file: File, progress: WorkProgress): Promise<string | undefined> {
  const font = await parseFontFile(file);
  if (progress.aborting) return undefined;
  if (!font) {
    warn('messages/invalidFont');
    return undefined;
  }
  const known = new Set(DrawingFonts.getFontStylesList().map(({ value }) => value));
  try {
    const added = await Services.fontStore.addCustomFont(font);
    if (added) return added;
    warn('messages/fontAlreadyAdded');
    return undefined;
  } catch (error) {
    globalThis.reportAppWarning('A font could not be added or stored.', error);
    // A font that could not be stored is there all the same, for as long as the page lives.
    const added = DrawingFonts.getFontStylesList().find(({ value }) => !known.has(value))?.value;
    warn(added ? 'messages/fontNotStored' : 'messages/invalidFont');
    return added;
  }
}

/** The choice of a font, with the user's own: `<drawing-fonts section="fonts">`. */
export class FontSection {
  font: string;
  fontStyles: { value: string; label: string }[] = [];
  canFontBeRemoved = false;
  isBlocked = false;
  readonly inputId: string;
  readonly #tool: FontTool;

  constructor(tool: FontTool) {
    this.#tool = tool;
    this.inputId = tool.inputId;
    this.font = tool.getFont();
    this.refresh();
    // The catalogue may still be on its way.
    void Services.fontStore.init().then(() => this.refresh());
  }

  refresh(): void {
    this.fontStyles = DrawingFonts.getFontStylesList();
    this.font = this.#tool.getFont();
    this.canFontBeRemoved = DrawingFonts.canFontBeRemoved(this.font);
  }

  readonly selectFont = (): void => {
    const { tutorialRecordService: recorder, tutorialModeService: player } = Services;
    const previous = this.#tool.getFont();
    const expected = isTutorialPlaying() ? player.getAvailableParameters()?.['font'] : undefined;
    if (recorder.getTutorialRecordingStatus() && DrawingFonts.canFontBeRemoved(this.font)) {
      warn('messages/tutorials/customFontBlockedByTutorial');
      this.font = previous;
      return;
    }
    if (isTutorialPlaying() && (!expected || expected.validated)) this.font = String(expected?.value ?? previous);
    this.use(this.font);
    if (this.#tool.fontChosen) this.#tool.fontChosen();
    else if (isTutorialPlaying()) player.validateParameters({ font: this.font });
  };

  use(id: string): void {
    this.#tool.setFont(id);
    this.refresh();
  }

  /** Keeps the file dialog shut while a tutorial is at work. */
  readonly openFont = (event: Event): void => {
    const isRecording = Services.tutorialRecordService.getTutorialRecordingStatus();
    if (!isTutorialPlaying() && !isRecording) return;
    event.preventDefault();
    if (isTutorialPlaying()) warn('messages/tutorials/actionBlockedByTutorial', { action: 'Add Font' });
    else warn('messages/tutorials/functionalityBlockedByTutorial');
  };

  /** The user waits: a tool that ended meanwhile would set the font in the next one. */
  readonly addFont = async ({ target }: Event): Promise<void> => {
    if (!(target instanceof HTMLInputElement)) return;
    const file = target.files?.[0];
    target.value = '';
    if (!file) return;
    const run = (progress: WorkProgress) => takeFont(file, progress);
    const added = await longWork({ text: 'messages/addingFont', run }).catch(() => undefined);
    this.refresh();
    if (added) this.use(added);
  };

  readonly removeFont = async (): Promise<void> => {
    const isWanted = await Services.dialogsHelper.makeChoice({
      message: text('messages/removeFont'),
      choices: [
        { value: true, text: text('buttons/yes'), isDefaultOption: true },
        { value: false, text: text('buttons/no') },
      ],
      showDefaultCancel: false,
    });
    if (!isWanted) return;
    const removal = Services.fontStore.removeCustomFont(this.font);
    this.use(this.#tool.getFont());
    await removal;
  };
}
