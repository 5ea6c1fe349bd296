import { DrawingFonts } from '../../kernel/drawing/drawingFonts';
import type { ParsedFont } from '../../kernel/drawing/typeface';
import { Services } from '../core/services';
import { text, warn } from '../core/texts';
import { longWork } from '../tools/longWork';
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

  readonly addFont = async ({ target }: Event): Promise<void> => {
    if (!(target instanceof HTMLInputElement)) return;
    const file = target.files?.[0];
    target.value = '';
    if (!file) return;
    const font = await parseFontFile(file);
    if (font) await this.#add(font);
    else warn('messages/invalidFont');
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

  async #add(font: ParsedFont): Promise<void> {
    const known = new Set(DrawingFonts.getFontStylesList().map(({ value }) => value));
    let failure: unknown;
    const added = await longWork({
      text: 'messages/addingFont',
      run: () =>
        Services.fontStore.addCustomFont(font).catch((error: unknown) => {
          failure = error;
          // A font that could not be stored is there all the same, for as long as the page lives.
          return DrawingFonts.getFontStylesList().find(({ value }) => !known.has(value))?.value;
        }),
    }).catch(() => undefined);
    if (failure) globalThis.reportAppWarning('A font could not be added or stored.', failure);
    if (failure) warn(added ? 'messages/fontNotStored' : 'messages/invalidFont');
    else if (added === false) warn('messages/fontAlreadyAdded');
    this.refresh();
    if (added) this.use(added);
  }
}
