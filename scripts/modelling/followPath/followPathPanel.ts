/*
 * Holds the view model behind the tool's panel and the point picking that feeds it. Handlers pass
 * a changed setting through #write, which stores it, redraws the model and then reports the
 * change; a picked origin or plane is kept apart in `picked`, which the computation reads. One
 * picking runs at a time, and starting another stops the former. The preview helper is borrowed in
 * the constructor and given back in close, so an old panel has to be closed before a new one is
 * built.
 */
import type { Vector3 } from 'three';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { hasDividedOutlines } from '../../../kernel/profile/looseLines';
import { Services } from '../../core/services';
import { text, warn } from '../../core/texts';
import { type PointPicking, pickPoints } from '../../selection/pointPicking/pickPoints';
import {
  borrowPreviewHelper,
  prepareMarker,
  returnPreviewHelper,
  showMarker,
} from '../../selection/pointPicking/pointMarkers';
import type { ToolSession } from '../../tools/explicitSaveTool';
import type { HeldSettings } from '../../tools/heldSettings';
import type { ToolPanelMembers } from '../../tools/toolPanel';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { ExpectedParameters } from '../../tutorials/tutorialModeService';
import type { FollowPathTask } from './followPathTask';
import { type PickedPlaces, readSection } from './movedObject';
import type { Direction, FollowPathMode, FollowPathSettings } from './settings';

const ORIGIN = 'setFollowPathOrigin';
const PLANE = 'followPathDrawPlane';

function isRefused(button: string, action: string): boolean {
  const isMinded = isTutorialPlaying() && !Services.tutorialModeService.isButtonPressAvailable(button);
  if (isMinded) warn('messages/tutorials/actionBlockedByTutorial', { action });
  return isMinded;
}

const listDirections = (): { value: Direction; label: string }[] => [
  { value: 'Bottom / Top', label: text('followPath/directions/bottomTop') },
  { value: 'Back / Front', label: text('followPath/directions/backFront') },
  { value: 'Left / Right', label: text('followPath/directions/leftRight') },
  { value: 'Origin Based', label: text('followPath/directions/originBased') },
];

/** The settings of the three modes, and the clicks in the view that some of them need. Close it with the tool. */
export class FollowPathPanel {
  readonly model;
  readonly picked: PickedPlaces = {};
  planePoints: Vector3[] | undefined;
  #picking: PointPicking | undefined;
  /**
   * The direction as of the last refresh; #changeMode reads it to see whether the new mode can
   * keep it.
   */
  #direction: Direction;
  readonly #shownPlane = new IntersectionPlane();
  readonly #originMarker;

  constructor(
    members: ToolPanelMembers,
    private readonly session: ToolSession<FollowPathSettings>,
    private readonly settings: HeldSettings<FollowPathSettings>,
    private readonly task: FollowPathTask,
  ) {
    const { isSolid, hasOpenPath, paths } = task;
    const helper = borrowPreviewHelper();
    this.#originMarker = prepareMarker(helper._previewCube3);
    if (this.#shownPlane._planeMesh) {
      this.#shownPlane._planeMesh.visible = false;
      helper.add(this.#shownPlane._planeMesh);
    }
    this.#direction = settings.read().direction;
    this.model = {
      ...members,
      ...settings.fields,
      isDuplicate: true,
      isWrap: false,
      isExtrude: false,
      canWrap: isSolid,
      canExtrude: !isSolid,
      showFillStartEnd: hasOpenPath && !isSolid,
      canMerge: paths.length > 1,
      originSelection: false,
      planeSelection: false,
      planeOptions: [] as { value: Direction; label: string; selected: boolean; highlighted: boolean }[],
      blockedByTutorialsButtons: { [ORIGIN]: false, [PLANE]: false },
      changeMode: ({ target }: { target: Element }) => this.#changeMode(target.closest('button')?.name),
      planeOptionsChanged: ({ value }: { value: Direction }) => this.#changeDirection(value),
      mergeChanged: () => this.#mergeChanged(),
      turnOnOriginSetting: () => this.pickOrigin(),
      customPlaneEnable: () => this.drawPlane(),
      // While a tutorial plays, the running picking stays on.
      turnOffSelection: () => isTutorialPlaying() || this.#stopPicking(),
    };
    this.refresh();
  }

  pickOrigin(): void {
    if (isRefused(ORIGIN, 'Set origin')) return;
    this.#startPicking(1, ([origin]) => {
      this.picked.origin = origin;
      showMarker(this.#originMarker, origin);
      void this.session.picksChanged();
    });
    // Set after #startPicking, because that first calls #stopPicking, which clears both flags.
    this.model.originSelection = true;
    if (isTutorialPlaying()) Services.tutorialModeService.validateButtonPress(ORIGIN);
  }

  drawPlane(): void {
    if (isRefused(PLANE, 'Draw Plane')) return;
    this.#startPicking(3, ([a, b, c]) => {
      const plane = new IntersectionPlane(false).setFromCoplanarPoints(a, b, c);
      // Three points in a line span no plane and leave a normal without length. The negated
      // comparison also refuses NaN, which `<= 0` would let through.
      if (!(plane._normal.lengthSq() > 0)) {
        warn('tools/toolkit/followPath/pointsInLine');
        // The finished picking has already been stopped, so this begins afresh with three new
        // points.
        this.drawPlane();
        return;
      }
      // The plane has to be in place before the direction is written: refresh offers 'Custom
      // Plane' only when a plane was picked, and findPlane falls back to the object's own position
      // and z without one.
      this.picked.plane = plane;
      this.planePoints = [a, b, c];
      this.settings.write({ direction: 'Custom Plane' });
      this.session.acceptSettings();
      this.#setDirection('Custom Plane');
    });
    this.model.planeSelection = true;
    if (isTutorialPlaying()) Services.tutorialModeService.validateButtonPress(PLANE);
  }

  clickTaughtPoint = (): void => this.#picking?.clickTaughtPoint();

  /** Shows the plane of the object that is led along the path. */
  showPlane(plane: IntersectionPlane): void {
    this.#shownPlane.copy(plane);
    this.#shownPlane.updatePlaneMesh(Services.mainService.getGridSize() / 2);
    if (this.#shownPlane._planeMesh) this.#shownPlane._planeMesh.visible = true;
  }

  /** The settings were written by a tutorial, or by this panel. */
  refresh(): void {
    const { mode, direction } = this.settings.read();
    const { model } = this;
    model.isDuplicate = mode === 'duplicate';
    model.isWrap = mode === 'wrap';
    model.isExtrude = mode === 'extrude';
    const custom = { value: 'Custom Plane' as const, label: text('followPath/directions/custom') };
    // Rebuilt as a whole, so the selected entry follows the held settings even if the user's
    // choice was refused.
    model.planeOptions = [...listDirections(), ...(this.picked.plane ? [custom] : [])].map((option) => ({
      ...option,
      selected: option.value === direction,
      highlighted: false,
    }));
    this.#direction = direction;
  }

  markForTutorial({ direction }: ExpectedParameters): void {
    this.refresh();
    // A direction that the tutorial has already validated is not highlighted again; with undefined
    // here no option matches.
    const wanted = direction && !direction.validated ? direction.value : undefined;
    this.model.planeOptions = this.model.planeOptions.map((option) => ({
      ...option,
      highlighted: option.value === wanted,
    }));
  }

  close(): void {
    this.#stopPicking();
    returnPreviewHelper();
  }

  #startPicking(amount: 1 | 3, take: (points: Vector3[]) => void): void {
    this.#stopPicking();
    this.#picking = pickPoints({
      amount,
      // The origin must lie on the moved object, so only that is offered as a target; the three
      // points of a plane carry no such limit.
      findTargets: () => (amount === 1 ? { objects: [this.task.moved] } : {}),
      onDone: (points) => {
        // Stops before handing over the points, since `take` may start the next picking, which a
        // later stop would end.
        this.#stopPicking();
        take(points.map(({ point }) => point));
      },
    });
  }

  #stopPicking(): void {
    this.#picking?.stop();
    this.#picking = undefined;
    this.model.originSelection = false;
    this.model.planeSelection = false;
  }

  #dropOrigin(): void {
    this.picked.origin = undefined;
    this.#originMarker.visible = false;
  }

  async #write(values: Partial<FollowPathSettings>): Promise<void> {
    this.settings.write(values);
    this.refresh();
    // A playing tutorial may give the former value back.
    const following = this.settings.onChange();
    // Runs before the await, so the panel shows the values now held without waiting for the work
    // that the change set off.
    this.refresh();
    await following;
  }

  #changeMode(mode: string | undefined): void {
    const known: FollowPathMode[] = ['duplicate', 'wrap', 'extrude'];
    const chosen = known.find((one) => one === mode);
    // Clicks beside a button or on one with another name end here, as does the mode already in
    // use, which would otherwise lose its origin.
    if (!chosen || chosen === this.settings.read().mode) return;
    this.#dropOrigin();
    // 'Origin Based' is accepted for extrude alone. Going from extrude to wrap with it therefore
    // writes 'Back / Front' too; in other cases the spread adds nothing and the direction stays.
    const isOriginBased = this.#direction === 'Origin Based' && chosen !== 'extrude';
    if (chosen === 'extrude' && hasDividedOutlines(readSection(this.task.moved))) warn('messages/dividedOutlines');
    void this.#write({ mode: chosen, ...(isOriginBased && { direction: 'Back / Front' }) });
  }

  #changeDirection(direction: Direction): void {
    const isOriginBased = direction === 'Origin Based';
    if (isOriginBased && this.settings.read().mode !== 'extrude') {
      warn('tools/toolkit/followPath/originBasedNeedsExtrude');
      // Puts the list back to the held direction, as the control already shows the refused one.
      this.refresh();
      return;
    }
    // This direction takes its origin from the start of the first path, so a picked one and its
    // marker would mislead.
    if (isOriginBased) this.#dropOrigin();
    this.#setDirection(direction);
  }

  #setDirection = (direction: Direction): void => void this.#write({ direction });

  #mergeChanged(): void {
    if (this.settings.read().mergeAllObjects) warn('tools/toolkit/followPath/mergeMightCross');
  }
}
