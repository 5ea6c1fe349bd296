import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { ImageUtils } from '../../create/imageUtils';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { NO_PATTERN } from '../patternStore';

const PICTURE_SIZE = 512;
const NAMES = [
  [NO_PATTERN, 'tools/drawing/brushDrawing/patternStyles/none'],
  ['Text', 'tools/drawing/brushDrawing/patternStyles/Text'],
  ['Stars', 'tools/drawing/brushDrawing/patternStyles/Stars'],
  ['Pattern', 'tools/drawing/brushDrawing/patternStyles/Pattern'],
] as const;

function isRefused(action: string): boolean {
  const isRecording = Services.tutorialRecordService.getTutorialRecordingStatus();
  if (isTutorialPlaying()) warn('messages/tutorials/actionBlockedByTutorial', { action });
  else if (isRecording) warn('messages/tutorials/functionalityBlockedByTutorial');
  return isTutorialPlaying() || isRecording;
}

const isSvg = ({ name, type }: File) => type === 'image/svg+xml' || name.toLowerCase().endsWith('.svg');

/** A picture becomes outlines in the tracing dialog. */
async function trace(file: File): Promise<string | false | undefined> {
  const address = URL.createObjectURL(file);
  try {
    const { dialogsHelper } = Services;
    return await dialogsHelper.convertImageToSVGDialog(await ImageUtils.scaleImage(address, PICTURE_SIZE));
  } finally {
    URL.revokeObjectURL(address);
  }
}

/** The pattern that strokes show, with the user's own. */
export class PatternSection {
  pattern = Services.freehandEngine.patternName;
  patternStyles: { value: string; label: string }[] = [];
  canBeRemoved = false;

  constructor() {
    this.#refresh();
  }

  readonly valueChanged = (): void => {
    if (isRefused('Pattern Style')) this.pattern = Services.freehandEngine.patternName;
    else this.#use(this.pattern);
  };

  readonly valueDeleted = (): void => {
    if (isRefused('Delete Pattern')) return;
    Services.patternStore.remove(this.pattern);
    this.#use(NO_PATTERN);
  };

  /** Keeps the file dialog shut while a tutorial is at work. */
  readonly openSvg = (event: Event): void => {
    if (isRefused('Select SVG')) event.preventDefault();
  };

  readonly selectSvg = async ({ target }: Event): Promise<void> => {
    if (!(target instanceof HTMLInputElement)) return;
    const file = target.files?.[0];
    target.value = '';
    if (!file) return;
    if (Services.patternStore.getPatternTypes().includes(file.name)) warn('messages/basicDrawing/patternExist');
    else await this.#add(file);
  };

  async #add(file: File): Promise<void> {
    try {
      const svg = isSvg(file) ? await file.text() : await trace(file);
      if (!svg) return;
      if (Services.patternStore.add(file.name, svg)) this.#use(file.name);
      else warn('messages/basicDrawing/patternEmpty');
    } catch (error) {
      globalThis.reportAppWarning(`The pattern "${file.name}" could not be read.`, error);
      warn('messages/basicDrawing/patternEmpty');
    }
  }

  #use(name: string): void {
    const { freehandEngine: engine } = Services;
    engine.patternName = name;
    engine.updatePattern();
    engine.drawing?.mode?.cancelCurrentStroke();
    this.#refresh();
  }

  #refresh(): void {
    const { patternStore, freehandEngine } = Services;
    this.pattern = freehandEngine.patternName;
    this.canBeRemoved = patternStore.canBeRemoved(this.pattern);
    this.patternStyles = patternStore.getPatternTypes().map((value) => {
      const key = NAMES.find(([name]) => name === value)?.[1];
      return { value, label: key ? text(key) : value };
    });
  }
}
