/*
 * Runs the panel controls for the drawing planes of one tool: which of them show, their names,
 * copies, removal, offset, rotation and a new plane through three clicked points. The registry
 * holds the planes themselves, while the section keeps lists for the panel and the last accepted
 * names and values. Moves and visibility are written to the plane first, then checked against a
 * playing tutorial, then recorded beside the old values. Playback enters through the follower and
 * two events, and reuses the same press and rename paths as the user. A section has to be closed,
 * or its subscriptions stay.
 */
import type { Vector3 } from 'three';
import type { DrawingPlane } from '../../kernel/drawing/drawingPlane';
import { Services } from '../core/services';
import { warn } from '../core/texts';
import { isNameAsked, isTutorialPlaying, performGated } from '../tools/tutorialGate';
import { followTutorial, type TutorialFollower } from '../tools/tutorialSettings';
import type { ExpectedParameters, ParameterValues } from '../tutorials/tutorialModeService';
import type { TutorialRecordService } from '../tutorials/tutorialRecordService';
import type { OptionItem } from '../ui/controls/selects';
import { type PlanePoints, pickPlaneOffset, pickPlanePoints, stopPlanePicking } from './planePicking';
import type { PlaneRegistry } from './planeRegistry';
import type { PlaneTargets } from './planeSnapping';

/** Whose planes a section shows, and who hears of their changes. */
interface PlaneTool {
  /**
   * Decides the id of the points button, the category of recorded steps and the flags that go with
   * them.
   */
  kind: 'sketch' | 'freehand' | 'cut';
  /**
   * Its list is live, and the position of a plane in it is part of each tutorial key.
   */
  registry: PlaneRegistry;
  /** As the steps of a recording name it. */
  describe(): { id: string; typeId: string; name: string };
  /** The list, or which of them show. */
  planesChanged(): void;
  /** One has slid or turned. */
  planeMoved(plane: DrawingPlane): void;
  /** The user has finished a change of any kind. */
  changeFinished?(): void;
  /** What the magnet and the three points are drawn to beside the objects. */
  findTargets?(): PlaneTargets | undefined;
}

interface PlaneScope {
  plane: DrawingPlane;
}

type PlaneButton = 'save' | 'remove' | 'magnet';
type PlaneValue = 'isVisible' | 'rotateX' | 'rotateY' | 'offset';

/**
 * Both texts go into the recorded step; the magnet's phrase is used again for the click that ends
 * the slide.
 */
const BUTTONS: Record<PlaneButton, [name: string, phrase: string]> = {
  save: ['Save Plane', 'add new plane'],
  remove: ['Remove Plane', 'remove plane'],
  magnet: ['Magnet Offset', 'adjust plane offset'],
};
const POINTS_BUTTONS = {
  sketch: 'setPlaneFromPoints3d',
  freehand: 'setPlaneFromPointsBasic',
  cut: 'setPlaneFromPointsCut',
};
const LABELS = { rotateX: 'Rotate X', rotateY: 'Rotate Y', offset: 'Offset' };

/**
 * How each value is read from a plane and written back. Writing a rotation or an offset only
 * stores the number; the caller must then have the plane updated, as #writeValues does.
 */
const VALUES: Record<
  PlaneValue,
  { read(plane: DrawingPlane): unknown; write(plane: DrawingPlane, to: unknown): void }
> = {
  isVisible: {
    read: ({ _isVisible }) => _isVisible,
    // Goes through show, so that the time of the change is kept as well.
    write: (plane, to) => show(plane, Boolean(to)),
  },
  rotateX: {
    read: ({ _rotate }) => _rotate.x,
    write({ _rotate }, to) {
      _rotate.x = Number(to);
    },
  },
  rotateY: {
    read: ({ _rotate }) => _rotate.y,
    write({ _rotate }, to) {
      _rotate.y = Number(to);
    },
  },
  offset: {
    read: ({ _offset }) => _offset.value,
    write({ _offset }, to) {
      _offset.value = Number(to);
    },
  },
};
const VALUE_NAMES = Object.keys(VALUES) as PlaneValue[];

/**
 * Position 2 and 'offset' give plane_2_offset. Keys hold positions, not plane ids, so a step fits
 * only while the planes stand in the same order as when it was recorded.
 */
const keyOf = (index: number, part: string) => `plane_${index}_${part}`;

/** Whether the active step of a playing tutorial is done among the planes. */
export function arePlanesAwaited(expected: ExpectedParameters): boolean {
  // The tool isn't known here, so the points buttons of all three kinds are tried.
  const { tutorialModeService: player } = Services;
  return (
    Object.entries(expected).some(([name, { validated }]) => name.startsWith('plane_') && !validated) ||
    player.getActiveStepData('pressPlaneButton') !== undefined ||
    player.getActiveStepData('planeRename') !== undefined ||
    Object.values(POINTS_BUTTONS).some((id) => player.isButtonPressAvailable(id))
  );
}

function show(plane: DrawingPlane, isVisible: boolean): void {
  // Compared before the new state is written, and stamped only on a real change: the registry
  // sorts by this time, so a plane that is merely shown again keeps its place.
  if (plane._isVisible !== isVisible) plane._visibleChangeTime = Date.now();
  plane._isVisible = isVisible;
}

/**
 * Gives each section a subscriber name of its own, so that closing one leaves the subscriptions of
 * another in place.
 */
let sections = 0;

/** The planes of a tool in its panel: `<drawing-planes section="planes">`. Close it with the panel. */
export class PlaneSection {
  /** Those that show, the latest first. */
  planes: DrawingPlane[] = [];
  /**
   * One for each plane in the order of the registry, unlike the sorted list above; the code
   * matches the two by position.
   */
  planeOptions: OptionItem[] = [];
  isSetPlaneFromPointsActive = false;
  readonly pointsButton: string;
  isPointsButtonBlocked = false;
  isPointsButtonHighlighted = false;
  highlightPlanesDropdown = false;
  /** Then the controls that aren't locked are lit. */
  isTutorialPlaying = false;
  readonly #tool: PlaneTool;
  readonly #subscriber = `planeSection${++sections}`;
  readonly #follower: TutorialFollower;
  /** Names and values as a recording, or a tutorial's next refusal, last knew them. */
  #names: [name: string, nameToSave: string][] = [];
  /**
   * These serve as the values before the change when a step is recorded.
   */
  #values: ParameterValues = {};

  constructor(tool: PlaneTool) {
    this.#tool = tool;
    this.pointsButton = POINTS_BUTTONS[tool.kind];
    // Has to come before the follower, whose mark callback reaches into planeOptions by position.
    this.refresh();
    this.#follower = followTutorial({
      model: { isTutorialPlaying: false, blockedByTutorialsFeatures: {} },
      read: () => this.#readValues(),
      write: (values) => this.#writeValues(values),
      played: () => this.#tool.planesChanged(),
      // A key is awaited while the active step names it and hasn't yet accepted it.
      mark: (expected) => this.#markForTutorial((key) => key in expected && !expected[key].validated),
    });
    const { Tutorial } = Services.eventManagerService;
    Tutorial.InvokePlaneButtonPressFromAutoPlay.subscribe(this.#subscriber, () => this.#playButton());
    Tutorial.InvokePlaneRenameFromAutoPlay.subscribe(this.#subscriber, () => this.#playRename());
  }

  get #category(): string {
    return this.#tool.kind === 'cut' ? 'editObject' : 'objectCreate';
  }

  close(): void {
    // A waiting pick still calls back, without points, which resets the points button or the
    // plane's magnet.
    stopPlanePicking();
    this.#follower.stop();
    const { Tutorial } = Services.eventManagerService;
    Tutorial.InvokePlaneButtonPressFromAutoPlay.unsubscribe(this.#subscriber);
    Tutorial.InvokePlaneRenameFromAutoPlay.unsubscribe(this.#subscriber);
  }

  /** After every change of the list that came from elsewhere. */
  refresh(): void {
    const { registry } = this.#tool;
    this.planes = registry.getSorted().filter(({ _isVisible }) => _isVisible);
    this.planeOptions = registry.planes.map(({ _name, _planeId, _isVisible }) => ({
      label: _name,
      value: _planeId,
      selected: _isVisible,
      highlighted: false,
    }));
    // Copies of the texts, because the fields on the plane may hold the user's new input by the
    // time #rename needs the old name.
    this.#names = registry.planes.map(({ _name, _nameToSave }) => [_name, _nameToSave]);
    this.#values = this.#readValues();
  }

  readonly planeOptionsChanged = (): void => {
    for (const [index, plane] of this.#tool.registry.planes.entries())
      show(plane, Boolean(this.planeOptions[index]?.selected));
    // Must come before #planesChanged, whose refresh overwrites the old values that the recording
    // compares with.
    this.#settle(() => this.#recordVisibility());
    this.#planesChanged();
  };

  readonly updatePlaneNames = (_event: Event, { plane }: PlaneScope): void => this.#rename(plane, false);
  readonly planeNameToSaveChanged = (_event: Event, { plane }: PlaneScope): void => this.#rename(plane, true);
  readonly savePlane = (_event: Event, { plane }: PlaneScope): Promise<void> => this.#press(plane, 'save');
  readonly removePlane = (_event: Event, { plane }: PlaneScope): Promise<void> => this.#press(plane, 'remove');
  readonly planeSnap = (_event: Event, { plane }: PlaneScope): Promise<void> => this.#press(plane, 'magnet');

  /**
   * Only moves the plane; the check against a tutorial and the recording wait for
   * recordPlaneOffset.
   */
  readonly changePlaneOffset = (_event: Event, { plane }: PlaneScope): void => {
    plane.updateOffset();
    this.#tool.planeMoved(plane);
  };

  readonly updatePlaneRotation = (_event: Event, { plane }: PlaneScope): void => {
    plane.updatePlaneRotation();
    this.#tool.planeMoved(plane);
  };

  readonly recordPlaneOffset = (event: Event, scope: PlaneScope): void => {
    // Applies the latest offset first, so that the check and the recording see the plane where it
    // ended.
    this.changePlaneOffset(event, scope);
    this.#settle(() => this.#recordMove(scope.plane, ['offset']));
    this.#tool.changeFinished?.();
  };

  readonly recordPlaneRotation = (event: Event, scope: PlaneScope): void => {
    this.updatePlaneRotation(event, scope);
    // Both angles go into one step, even when only one of them was turned.
    this.#settle(() => this.#recordMove(scope.plane, ['rotateX', 'rotateY']));
    this.#tool.changeFinished?.();
  };

  /** A second press ends the pick. */
  readonly setPlaneFromPoints = (): void => {
    const { tutorialModeService: player } = Services;
    if (this.isSetPlaneFromPointsActive) {
      stopPlanePicking();
      return;
    }
    if (isTutorialPlaying() && !player.isButtonPressAvailable(this.pointsButton)) return;
    pickPlanePoints((points) => {
      // Reached after three clicks, after Esc and when another pick takes over, so the button
      // can't stay active without a pick.
      this.isSetPlaneFromPointsActive = false;
      if (points) this.#addThrough(points);
    }, this.#tool.findTargets);
    this.isSetPlaneFromPointsActive = true;
    if (isTutorialPlaying()) player.validateButtonPress(this.pointsButton);
  };

  #addThrough(points: PlanePoints): void {
    this.#record((recorder, { id, typeId, name }) => recorder.recordSetPlaneFromPoints(id, typeId, name, points));
    this.#tool.registry.addThrough(...points);
    this.#planesChanged();
  }

  #planesChanged(): void {
    this.#tool.planesChanged();
    this.refresh();
    this.#follower.accept();
    this.#tool.changeFinished?.();
    // Also holds for an empty list, as after the last plane was removed.
    if (!this.#tool.registry.isAnyVisible()) warn('messages/allPlanesAreHidden');
  }

  async #press(plane: DrawingPlane, button: PlaneButton): Promise<void> {
    // Taken before anything changes: once a plane is removed, a later search would give -1, but
    // the recorded step needs the position it had.
    const index = this.#tool.registry.planes.indexOf(plane);
    const id = keyOf(index, button);
    const [name, phrase] = BUTTONS[button];
    const { kind, registry } = this.#tool;
    await performGated({
      isExpected: (player) => player.isButtonPressAvailable(id),
      perform: () => {
        // Nothing has moved yet at this point, so the list is only refreshed inside #snapOffset
        // and the change is finished in #slideTo.
        if (button === 'magnet') this.#snapOffset(plane);
        else {
          if (button === 'save') registry.addCopy(index);
          else registry.planes.splice(index, 1);
          this.#planesChanged();
        }
      },
      report: (player) => player.validateButtonPress(id),
      record: (recorder) =>
        recorder.recordPressPlaneButton(id, name, phrase, this.#category, index, kind === 'freehand', kind === 'cut'),
    });
  }

  #snapOffset(plane: DrawingPlane): void {
    // Started before beginPlaneSnap, because a new pick first ends the running one. If that
    // belonged to the same plane, its callback would otherwise stop the snap that had just begun.
    pickPlaneOffset((point) => {
      plane.stopPlaneSnap();
      this.refresh();
      // Without a point, as after Esc or a missed click, the plane keeps its offset.
      if (point) this.#slideTo(plane, point);
    }, this.#tool.findTargets);
    plane.beginPlaneSnap();
    this.refresh();
  }

  #slideTo(plane: DrawingPlane, point: Vector3): void {
    plane.slideTo(point);
    this.#tool.planeMoved(plane);
    this.refresh();
    this.#follower.accept();
    this.#tool.changeFinished?.();
    // The slide is recorded as a click on a plane, with the point rounded to thousandths: 12.34567
    // becomes 12.346. The rounding works on a clone and leaves the point itself alone.
    this.#record((recorder, { id, typeId, name }) =>
      recorder.recordMouseClick(
        id,
        typeId,
        name,
        this.#category,
        'plane',
        undefined,
        point.clone().multiplyScalar(1000).round().multiplyScalar(0.001),
        null,
        {},
        BUTTONS.magnet[1],
      ),
    );
  }

  /** A name that is empty, or that a playing tutorial doesn't ask for, goes back. */
  #rename(plane: DrawingPlane, isToSave: boolean): void {
    const index = this.#tool.registry.planes.indexOf(plane);
    // The first is the name that a copy of this plane will be based on, the second the name of the
    // plane itself.
    const field = isToSave ? '_nameToSave' : '_name';
    // The plane already carries the new text here; the old one survives only in #names.
    const name = plane[field].trim();
    const { tutorialModeService: player } = Services;
    const isAllowed = () =>
      (isToSave ? player.canPlaneToSaveBeRenamed(index) : player.canPlaneBeRenamed(index)) &&
      isNameAsked(player.getActiveStepData('planeRename')?.newName, name);
    if (name === '' || (isTutorialPlaying() && !isAllowed())) {
      // Each entry holds the plane's name at 0 and the name to save at 1, which is what the flag
      // turns into.
      plane[field] = this.#names[index][Number(isToSave)];
      return;
    }
    const { kind } = this.#tool;
    this.#record((recorder) =>
      recorder.recordPlaneRename(index, name, isToSave, kind === 'freehand', kind === 'cut', this.#category),
    );
    // Stores the trimmed text, so " Roof " ends as "Roof"; the refresh then makes it the name that
    // a later refusal returns to.
    plane[field] = name;
    this.refresh();
    this.#tool.changeFinished?.();
    if (isTutorialPlaying()) player.validatePlaneRename(index, name);
  }

  /** A change that a playing tutorial doesn't ask for has gone back when this is over. */
  #settle(record: () => void): void {
    // When the follower refuses, nothing is recorded and the old values stay the basis for the
    // next change.
    if (!this.#follower.check()) return;
    record();
    // Moves on only after the recording, which still needs the state before the change.
    this.#values = this.#readValues();
  }

  #recordVisibility(): void {
    const { planes } = this.#tool.registry;
    // Narrows a full set of values to the visibility of each plane, so that the step holds the
    // whole choice before and after, not just the planes that were switched.
    const pick = (values: ParameterValues) =>
      Object.fromEntries(planes.map((_, index) => [keyOf(index, 'isVisible'), values[keyOf(index, 'isVisible')]]));
    const names = Object.fromEntries(planes.map(({ _name }, index) => [keyOf(index, 'isVisible'), _name]));
    this.#record((recorder, { id, name }) =>
      recorder.recordDrawingPlaneSelect(id, name, this.#category, pick(this.#readValues()), pick(this.#values), names),
    );
  }

  #recordMove(plane: DrawingPlane, parts: readonly (keyof typeof LABELS)[]): void {
    const { kind, registry } = this.#tool;
    const index = registry.planes.indexOf(plane);
    // Keeps only the keys of this plane and these parts. Turning the first plane from 0 to 30
    // about X gives plane_0_rotateX 30 and plane_0_rotateY 0 now, against 0 and 0 before.
    const pick = (values: ParameterValues) =>
      Object.fromEntries(parts.map((part) => [keyOf(index, part), values[keyOf(index, part)]]));
    const labels = Object.fromEntries(parts.map((part) => [keyOf(index, part), LABELS[part]]));
    const [now, before] = [pick(this.#readValues()), pick(this.#values)];
    this.#record((recorder, { id, name }) =>
      recorder.recordPlaneParameterChange(
        id,
        name,
        this.#category,
        now,
        before,
        labels,
        index,
        kind === 'freehand',
        kind === 'cut',
      ),
    );
  }

  #record(tell: (recorder: TutorialRecordService, tool: ReturnType<PlaneTool['describe']>) => void): void {
    const { tutorialRecordService: recorder } = Services;
    // The tool is asked to describe itself only while a recording runs.
    if (recorder.getTutorialRecordingStatus()) tell(recorder, this.#tool.describe());
  }

  #readValues(): ParameterValues {
    // One flat object with four entries for each plane, so three planes give twelve, from
    // plane_0_isVisible to plane_2_offset.
    return Object.fromEntries(
      this.#tool.registry.planes.flatMap((plane, index) =>
        VALUE_NAMES.map((name) => [keyOf(index, name), VALUES[name].read(plane)]),
      ),
    );
  }

  #writeValues(values: ParameterValues): void {
    for (const [index, plane] of this.#tool.registry.planes.entries()) {
      // A step may name just a few values; what it leaves out stays as it is, and keys beyond the
      // end of the list are ignored.
      const written = VALUE_NAMES.filter((name) => keyOf(index, name) in values);
      for (const name of written) VALUES[name].write(plane, values[keyOf(index, name)]);
      // Stored angles and offsets take effect through these updates; a change of visibility alone
      // needs none of them.
      if (written.some((name) => name !== 'isVisible')) {
        plane.updatePlaneRotation();
        plane.updateOffset();
        this.#tool.planeMoved(plane);
      }
    }
    this.refresh();
  }

  /**
   * Outside a lesson this clears the blocks on the planes. Within one, a control stays blocked
   * unless the active step asks for it.
   */
  #markForTutorial(isAwaited: (key: string) => boolean): void {
    const { tutorialModeService: player } = Services;
    const isPlaying = isTutorialPlaying();
    this.isTutorialPlaying = isPlaying;
    for (const [index, plane] of this.#tool.registry.planes.entries()) {
      const flags = plane._blockedByTutorialsFeatures;
      for (const name of ['rotateX', 'rotateY', 'offset'] as const)
        flags[name] = isPlaying && !isAwaited(keyOf(index, name));
      for (const name of ['save', 'remove', 'magnet'] as const)
        flags[name] = isPlaying && !player.isButtonPressAvailable(keyOf(index, name));
      flags.name = isPlaying && !player.canPlaneBeRenamed(index);
      flags.nameToSave = isPlaying && !player.canPlaneToSaveBeRenamed(index);
      // Relies on refresh having built one option for each plane in the same order.
      this.planeOptions[index].highlighted = isAwaited(keyOf(index, 'isVisible'));
    }
    this.isPointsButtonHighlighted = isPlaying && player.isButtonPressAvailable(this.pointsButton);
    this.isPointsButtonBlocked = isPlaying && !this.isPointsButtonHighlighted;
    this.highlightPlanesDropdown =
      this.isPointsButtonHighlighted || this.planeOptions.some(({ highlighted }) => highlighted);
    // The marks were set on the options in place; a new array lets whoever compares references
    // notice them.
    this.planeOptions = [...this.planeOptions];
  }

  #playButton(): void {
    const data = Services.tutorialModeService.getActiveStepData('pressPlaneButton');
    const { planes } = this.#tool.registry;
    const buttons = Object.keys(BUTTONS) as PlaneButton[];
    // Walks over a copy, since a press can add to or remove from the live list during the loop.
    // Without step data no key matches and nothing is pressed.
    for (const [index, plane] of [...planes].entries()) {
      const button = buttons.find((name) => keyOf(index, name) === data?.buttonId);
      if (button) void this.#press(plane, button);
    }
  }

  #playRename(): void {
    const data = Services.tutorialModeService.getActiveStepData('planeRename');
    const plane = data && this.#tool.registry.planes[data.planeIndex];
    if (!plane) return;
    // Puts the name where the user's input would have put it, so that #rename can check, store and
    // report it in the same way.
    plane[data.isPlaneToSave ? '_nameToSave' : '_name'] = data.newName;
    this.#rename(plane, Boolean(data.isPlaneToSave));
  }
}
