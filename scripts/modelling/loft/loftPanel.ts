import type { ParametricLoft, RailAnswer } from '../../../kernel/algorithms/loft/parametricLoft';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { findChain, findTaughtLine, type PickedLine, startLinePicking } from '../../selection/linePicking';
import type { ToolSession } from '../../tools/explicitSaveTool';
import type { SettingField } from '../../tools/heldSettings';
import type { ToolPanelMembers } from '../../tools/toolPanel';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { ExpectedParameters } from '../../tutorials/tutorialModeService';
import { SegmentList } from '../segments/segmentList';
import { drawCurves } from './outlineLines';
import type { LoftSettings } from './settings';

type View = 'segmentSettings' | 'generalSettings' | 'railSettings';

interface RailRow {
  name: string;
  /** How tutorials know its button. */
  buttonId: string;
  highlightedByTutorial: boolean;
}

const ADD_RAIL = 'addRailLOFT';
const REMOVE_RAIL = 'removeLoftRail_';
const SEE_THROUGH = 0.5;

const isButtonOpen = (id: string) => !isTutorialPlaying() || Services.tutorialModeService.isButtonPressAvailable(id);

function pressed(id: string): void {
  if (isTutorialPlaying()) Services.tutorialModeService.validateButtonPress(id);
}

function tellRefusal(answer: RailAnswer): void {
  if (answer === 'exists') warn('messages/loft/usedPath');
  if (answer === 'intersection') warn('messages/loft/noIntersection');
}

let lastView: View = 'segmentSettings';

/** The lists of outlines and rails. Close it with the tool. */
export class LoftPanel {
  readonly list: SegmentList;
  readonly model;
  #stopPicking: (() => void) | undefined;

  constructor(
    members: ToolPanelMembers,
    private readonly session: ToolSession<LoftSettings>,
    private readonly loft: ParametricLoft,
    fields: object,
  ) {
    if (isTutorialPlaying()) lastView = 'segmentSettings';
    this.list = new SegmentList({
      linesOf: (segment) => drawCurves(loft.getSegments()[segment]?.curves ?? []),
      orderChanged: () => void session.picksChanged(),
    });
    this.model = Object.assign(this.list.model, {
      ...members,
      ...fields,
      view: lastView,
      showFillSettings: false,
      showCloseLoftSetting: false,
      rails: [] as RailRow[],
      addingRail: false,
      blockedByTutorialsButtons: { [ADD_RAIL]: false },
      views: [
        { value: 'segmentSettings', label: text('loft/views/segments') },
        { value: 'generalSettings', label: text('loft/views/settings') },
        { value: 'railSettings', label: text('loft/views/rails') },
      ].map((item) => ({ ...item, selected: false, highlighted: false })),
      chooseView: (_: Event, { item }: { item: { value: View } }) => this.#show(item.value),
      addRail: () => this.addRail(),
      backToLists: () => isTutorialPlaying() || this.#stopAdding(),
      removeRail: (_: Event, { rail }: { rail: RailRow }) => this.#removeRail(rail.buttonId),
    });
    this.#show(lastView);
  }

  /** After the outlines were found, also anew. */
  showOutlines(fieldOf: (segment: number) => SettingField): void {
    const { loft, model } = this;
    this.list.show(
      loft.getSegments().map(({ _ID, name, warning }) => ({
        id: _ID,
        name: `${_ID}.${name}`,
        warning,
        setting: fieldOf(_ID),
      })),
    );
    model.showFillSettings = !loft.isBridging();
    model.showCloseLoftSetting = loft.showCloseLoftSetting();
    this.#showRails();
  }

  addRail(): void {
    if (!isButtonOpen(ADD_RAIL)) return;
    this.#show('railSettings');
    this.model.addingRail = true;
    this.seeThrough();
    this.#stopPicking?.();
    this.#stopPicking = startLinePicking(
      () => true,
      (line) => this.#takeRail(line),
    );
    pressed(ADD_RAIL);
  }

  /** While a rail is chosen, what lies behind the preview has to be seen. */
  seeThrough(): void {
    for (const mesh of this.session.result?.added ?? []) mesh.setOpacity(this.model.addingRail ? SEE_THROUGH : 1);
  }

  /** In the learner's place. */
  pickTaughtRail(): void {
    const line = findTaughtLine();
    if (line) this.#takeRail(line);
  }

  pressRailButton(buttonId: string): void {
    if (this.model.rails.some((rail) => rail.buttonId === buttonId)) this.#removeRail(buttonId);
  }

  markForTutorial(expected: ExpectedParameters): void {
    const { model, session } = this;
    this.list.markForTutorial();
    const isMoved = model.segments.some(({ highlightedByTutorial }) => highlightedByTutorial);
    for (const rail of model.rails) rail.highlightedByTutorial = isTutorialPlaying() && isButtonOpen(rail.buttonId);
    const names = Object.keys(expected).filter((name) => !expected[name]?.validated);
    const asksForRail = isTutorialPlaying() && isButtonOpen(ADD_RAIL);
    let wanted: View | undefined;
    if (asksForRail || model.rails.some(({ highlightedByTutorial }) => highlightedByTutorial)) wanted = 'railSettings';
    else if (names.some((name) => !name.startsWith('segment_') && name in session.readSettings()))
      wanted = 'generalSettings';
    else if (isMoved || names.length > 0) wanted = 'segmentSettings';
    for (const view of model.views) view.highlighted = view.value === wanted && model.view !== wanted;
  }

  close(): void {
    this.#stopAdding();
    this.list.close();
  }

  #show(view: View): void {
    lastView = view;
    this.model.view = view;
    for (const item of this.model.views) {
      item.selected = item.value === view;
      if (item.selected) item.highlighted = false;
    }
    if (view !== 'railSettings') this.#stopAdding();
  }

  #stopAdding(): void {
    if (!this.model.addingRail) return;
    this.model.addingRail = false;
    this.#stopPicking?.();
    this.#stopPicking = undefined;
    this.seeThrough();
  }

  #takeRail(line: PickedLine): void {
    const [edgeIds, splineIds, arcIds] = findChain(line).map((ids) => [...ids]);
    const ids = { edgeId: -1, splineId: -1, arcId: -1, [`${line.kind}Id`]: line.id };
    const answer = this.loft.tryToAddRail(line.profile, { edgeIds, splineIds, arcIds }, { type: line.kind, ...ids });
    if (answer === 'success') {
      this.#stopAdding();
      this.#showRails();
      void this.session.picksChanged();
    } else tellRefusal(answer);
    if (isTutorialPlaying()) Services.tutorialModeService.validateMouseClickOnDetail(line.kind, line.id);
  }

  #removeRail(buttonId: string): void {
    if (!isButtonOpen(buttonId)) {
      warn('messages/tutorials/actionBlockedByTutorial', { action: 'Remove rail' });
      return;
    }
    this.loft.removeRail(this.model.rails.findIndex((rail) => rail.buttonId === buttonId));
    this.#showRails();
    void this.session.picksChanged();
    pressed(buttonId);
  }

  #showRails(): void {
    this.model.rails = this.loft.getRails().map(({ name, dataIndex }) => ({
      name,
      buttonId: `${REMOVE_RAIL}${dataIndex}`,
      highlightedByTutorial: false,
    }));
  }
}
