import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import type { ToolSession } from '../../tools/explicitSaveTool';
import type { ToolPanelMembers } from '../../tools/toolPanel';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { readExpected } from '../../tools/tutorialSettings';
import type { ExpectedParameters } from '../../tutorials/tutorialModeService';
import type { OptionItem } from '../../ui/controls/selects';
import { hasParts } from '../csg/groupParts';

export interface BooleanSettings {
  /** By uuid: true for the objects that are subtracted. */
  subtractors: Record<string, boolean>;
}

interface ObjectItem extends OptionItem {
  value: string;
}

const OPERATIONS = ['union', 'difference', 'intersection'];
/** A tutorial's step has moved on by then, and with it which tool may be started. */
const BUTTONS_DELAY = 100;

const listButtons = () =>
  Services.toolsAPI.Toolkit.generateToolsButtonsListModel(OPERATIONS, { utiliseHintsPanel: true });

/** The panel of all four boolean tools, and what the user has chosen in it. */
export class BooleanPanel {
  readonly model;
  /** The list is still open, and what is marked in it has not been computed. */
  isListChanged = false;
  readonly #session: ToolSession<BooleanSettings>;

  constructor(members: ToolPanelMembers, session: ToolSession<BooleanSettings>) {
    const { tool, targets } = session;
    const objects = targets.map(
      ({ object: { uuid, name } }): ObjectItem => ({
        value: uuid,
        label: name,
        image: Services.objectSnapshotsCache.getCachedData(uuid)?.image,
        selected: false,
        highlighted: false,
      }),
    );
    this.#session = session;
    this.model = {
      ...members,
      blockedByTutorialsFeatures: { keepSubtractedObject: false, objectDropdown: false },
      booleanTools: listButtons(),
      isBoolean: tool.id === 'boolean',
      isDifference: tool.id === 'difference',
      isFirstTime: true,
      invalidInput: true,
      groupSelected: targets.some(({ object }) => hasParts(object)),
      showTemplateCallback: () =>
        void setTimeout(() => Object.assign(this.model, { booleanTools: listButtons() }), BUTTONS_DELAY),
      tool: {
        ...members.tool,
        objects,
        keepSubtractedObject: false,
        scoopOutSelectionChanged: () => this.#marksChanged(),
        objectDropdownClosed: () => this.#listClosed(),
        keepSubtractedChanged: () => this.#keepChanged(),
      },
    };
  }

  readSubtractors(): Record<string, boolean> {
    return Object.fromEntries(this.model.tool.objects.map(({ value, selected }) => [value, selected === true]));
  }

  /** Tells the user when nothing is left to subtract from. */
  refuseAllMarked(): boolean {
    const isRefused = this.model.tool.objects.every(({ selected }) => selected);
    if (isRefused) warn('messages/booleanOperations/notSelectedAllObjects');
    return isRefused;
  }

  /** Tells the user when nothing is marked to be subtracted. */
  refuseNoneMarked(): boolean {
    const isRefused = this.model.isDifference && !this.model.tool.objects.some(({ selected }) => selected);
    if (isRefused) warn('boolean/objectsToSubtract');
    return isRefused;
  }

  markForTutorial(expected: ExpectedParameters): void {
    const { tool, blockedByTutorialsFeatures: blocked } = this.model;
    tool.objects = tool.objects.map((item) => ({
      ...item,
      highlighted: expected.selectedObjects?.[item.value]?.validated === false,
    }));
    this.model.booleanTools = listButtons();
    blocked.objectDropdown = isTutorialPlaying() && !tool.objects.some(({ highlighted }) => highlighted);
  }

  playTutorialStep(): void {
    const expected = Services.tutorialModeService.getAvailableParameters();
    if (!expected) return;
    const { tool } = this.model;
    this.#setMarks(({ value }) => expected.selectedObjects?.[value]?.value === true);
    if (expected['keepSubtractedObject']) tool.keepSubtractedObject = expected['keepSubtractedObject'].value === true;
    this.#validate();
    this.#listClosed();
  }

  #setMarks(isMarked: (item: ObjectItem) => boolean): void {
    const { tool } = this.model;
    tool.objects = tool.objects.map((item) => ({ ...item, selected: isMarked(item) }));
    this.model.invalidInput = new Set(tool.objects.map(({ selected }) => selected)).size < 2;
  }

  #marksChanged(): void {
    this.isListChanged = true;
    const chosen = this.readSubtractors();
    const expected = isTutorialPlaying() ? readExpected() : undefined;
    this.#setMarks(({ value }) => {
      const entry = expected?.selectedObjects?.[value];
      return !expected || entry?.validated === false ? chosen[value] : entry?.value === true;
    });
    const isAccepted = this.model.tool.objects.every(({ value, selected }) => selected === chosen[value]);
    if (expected && isAccepted) this.#validate();
  }

  #listClosed(): void {
    this.isListChanged = false;
    this.model.isFirstTime = false;
    if (this.refuseAllMarked()) this.#session.discardPreview();
    else void this.#session.preview();
  }

  #keepChanged(): void {
    if (!isTutorialPlaying()) return;
    this.model.tool.keepSubtractedObject = readExpected()['keepSubtractedObject']?.value === true;
    this.#validate();
  }

  #validate(): void {
    Services.tutorialModeService.validateBooleanParameters(
      this.model.tool.keepSubtractedObject,
      this.readSubtractors(),
    );
    const expected = readExpected();
    this.model.blockedByTutorialsFeatures.keepSubtractedObject = expected['keepSubtractedObject']?.validated !== false;
    this.markForTutorial(expected);
  }
}
