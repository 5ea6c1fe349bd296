import { HiddenObject3D } from '../../../kernel/geometry/hiddenObject3D';
import { Services } from '../../core/services';
import type { PointedEdge } from '../../selection/edgePicking';
import type { ToolResult, ToolSession } from '../../tools/explicitSaveTool';
import type { ToolPanelMembers } from '../../tools/toolPanel';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { describeStart } from '../../tools/tutorialSettings';
import { readEdgeLine } from './edgeChoosing';
import { type MirrorStart, mirrorObjects } from './mirroredObjects';
import {
  adaptFields,
  chooseCustomPlane,
  limitFields,
  type MirrorFields,
  offerDirections,
  offerModes,
  PAIR_LABELS,
} from './mirrorFields';
import {
  findMirrorPlane,
  MIRROR_DEFAULTS,
  type MirrorBox,
  type MirrorPicks,
  type MirrorSettings,
  offsetTo,
  offsetToCentre,
  roundOffset,
} from './mirrorMath';
import { MirrorPicking, makeEmptyPicks, type PickKind } from './mirrorPicking';

/** What a stroke keeps. */
export interface MirrorSnapshot {
  settings: MirrorSettings;
  picks: MirrorPicks;
}

type MirrorPanel = ToolPanelMembers & {
  /** What the user is to click now. */
  pickKind: PickKind;
  blockedByTutorialsButtons: Record<string, boolean>;
};

function pickOfMode({ mirrorMode, edgeMode }: MirrorSettings): PickKind {
  if (mirrorMode === 'plane') return '';
  if (mirrorMode === 'point') return 'point';
  return edgeMode === 'choose' ? 'edge' : 'line';
}

const gridSize = () => Services.mainService.getGridSize();

/** One use of the tool, from opening it to its end: what the user picks, and the panel that asks for it. */
export class MirrorUse {
  readonly #session: ToolSession<MirrorSettings>;
  readonly #fields: MirrorFields;
  readonly #box: MirrorBox;
  readonly #starts: MirrorStart[];
  readonly #plane = new HiddenObject3D();
  readonly #picking: MirrorPicking;
  #picks = makeEmptyPicks();
  /** The settings as the panel has last followed them. */
  #known: MirrorSettings;
  #panel: MirrorPanel | undefined;

  constructor(session: ToolSession<MirrorSettings>, fields: MirrorFields) {
    const { min, max } = Services.mainService.getSurroundingBox();
    this.#session = session;
    this.#fields = fields;
    this.#box = { min: min.clone(), max: max.clone() };
    this.#starts = session.targets.map((target) => ({ ...target, place: target.object.position.clone() }));
    const readPicks = () => this.#picks;
    this.#picking = new MirrorPicking({
      get picks() {
        return readPicks();
      },
      findCopies: () => session.result?.added ?? [],
      done: (kind, point) => {
        this.#showPick();
        if (kind === 'plane') this.#takeCustomPlane();
        if (kind === 'offset' && point) {
          fields.write({ offset: roundOffset(offsetTo(point, fields.read(), this.#box, this.#picks)) });
        }
        void session.settingsChanged();
      },
    });
    fields.reset();
    this.#known = fields.read();
    offerModes(fields);
    this.#refreshFields();
  }

  createPanel(members: ToolPanelMembers): ToolPanelMembers {
    this.#panel = {
      ...members,
      ...this.#fields.fields,
      pickKind: this.#picking.kind,
      blockedByTutorialsButtons: { mirrorDrawPlane: false },
    };
    return Object.assign(this.#panel, {
      drawPlane: () => this.drawPlane(),
      snapOffset: () => this.#startPick('offset'),
      useCenterPlane: () => this.#centrePlane(),
      pickAgain: () => this.#startPick(pickOfMode(this.#fields.read())),
      stopPicking: () => {
        this.#picking.stop();
        this.#showPick();
        void this.#session.preview();
      },
    });
  }

  mirror(settings: MirrorSettings): Promise<ToolResult | undefined> {
    return mirrorObjects(this.#starts, settings, this.#box, this.#picks);
  }

  writeSettings(values: Partial<MirrorSettings>): void {
    this.#fields.write(values);
    this.#known = this.#fields.read();
    this.#offerDirections();
  }

  async settingsChanged(tell: () => unknown): Promise<void> {
    adaptFields(this.#fields, this.#known);
    if (this.#fields.read().createCopy !== this.#known.createCopy) this.#offerDirections();
    limitFields(this.#fields, this.#box);
    this.#followMode();
    await tell();
    // A tutorial may have given the mode back.
    if (this.#picking.isOfMode() && this.#picking.kind !== pickOfMode(this.#fields.read())) this.#picking.stop();
    this.#showPick();
  }

  takeSnapshot(): MirrorSnapshot {
    return { settings: this.#fields.read(), picks: this.#picks };
  }

  restore({ settings, picks }: MirrorSnapshot): void {
    this.#picking.stop();
    this.#picks = structuredClone(picks);
    this.#fields.write(settings);
    this.#known = this.#fields.read();
    this.#refreshFields();
    this.startMissingPick();
  }

  /** The plane itself is a help only where the mirror images lie on its other side. */
  showPlane(): void {
    const now = this.#fields.read();
    this.#plane.clear();
    if (!this.#session.result || !now.createCopy || now.mirrorMode !== 'plane') return;
    const plane = findMirrorPlane(now, this.#box, this.#picks);
    plane.updatePlaneMesh(gridSize());
    if (plane._planeMesh) this.#plane.add(plane._planeMesh);
    Services.mainService.addToSceneHelpers(this.#plane);
  }

  /** Asks for the three points of a plane of one's own. */
  drawPlane(): void {
    const { tutorialModeService: player } = Services;
    if (isTutorialPlaying() && !player.isButtonPressAvailable('mirrorDrawPlane')) return;
    this.#startPick('plane');
    if (isTutorialPlaying()) player.validateButtonPress('mirrorDrawPlane');
  }

  /** The mode may have been set by something else than a press on its button. */
  startMissingPick(): void {
    const values = this.#fields.read();
    const kind = pickOfMode(values);
    const isMissing = values.mirrorMode === 'line' ? !this.#picks.edgeData.isSet : !this.#picks.pointData.isSet;
    if (kind && isMissing && this.#picking.kind !== kind) this.#picking.start(kind);
    this.#showPick();
  }

  /** False while the tool mirrors around no line. */
  takeEdge(edge: PointedEdge): boolean {
    if (this.#fields.read().mirrorMode !== 'line') return false;
    this.#picking.stop();
    this.#picks.edgeData = readEdgeLine(edge);
    this.#showPick();
    void this.#session.settingsChanged();
    return true;
  }

  clickTaughtPoint(): void {
    this.#picking.clickTaughtPoint();
  }

  record(): void {
    const { tutorialRecordService: recorder, tutorialModeService: player } = Services;
    if (isTutorialPlaying()) player.refreshObjectsMap();
    if (!recorder.getTutorialRecordingStatus()) return;
    const values = this.#fields.read();
    const { offset, rotateX, rotateY } = values.createCopy ? values : MIRROR_DEFAULTS;
    recorder.recordMirrorChanges(
      ...describeStart(this.#session.tool),
      values.createCopy ? 'objectCreate' : 'editObject',
      { ...values, offset, rotateX, rotateY },
      MIRROR_DEFAULTS,
      this.#picks.edgeData,
      this.#picks.pointData,
      this.#picks.drawPlaneData,
      values.createCopy ? undefined : PAIR_LABELS,
    );
  }

  close(): void {
    this.#picking.stop();
    this.#plane.clear().removeFromParent();
  }

  #showPick(): void {
    if (this.#panel) this.#panel.pickKind = this.#picking.kind;
  }

  /** The objects stand unmirrored while the user picks what to mirror them by. */
  #startPick(kind: PickKind): void {
    if (kind !== 'offset') this.#session.discardPreview();
    this.#picking.start(kind);
    this.#showPick();
  }

  #offerDirections(): void {
    offerDirections(this.#fields, this.#picks.drawPlaneData.isSet);
  }

  #refreshFields(): void {
    this.#offerDirections();
    limitFields(this.#fields, this.#box);
  }

  #takeCustomPlane(): void {
    chooseCustomPlane(this.#fields);
    this.#session.acceptSettings();
    this.#known = this.#fields.read();
    this.#refreshFields();
  }

  #centrePlane(): void {
    const offset = offsetToCentre(this.#fields.read(), this.#box, this.#picks, gridSize());
    this.#fields.write({ offset: roundOffset(offset) });
    void this.#session.settingsChanged();
  }

  /** Another mode asks for another pick. */
  #followMode(): void {
    const [now, before] = [this.#fields.read(), this.#known];
    this.#known = now;
    if (now.mirrorMode === before.mirrorMode && now.edgeMode === before.edgeMode) return;
    this.#picking.stop();
    if (now.mirrorMode === 'line') this.#picks.edgeData = makeEmptyPicks().edgeData;
    if (now.mirrorMode === 'point') this.#picks.pointData = makeEmptyPicks().pointData;
    const kind = pickOfMode(now);
    if (kind) this.#startPick(kind);
    this.#showPick();
  }
}
