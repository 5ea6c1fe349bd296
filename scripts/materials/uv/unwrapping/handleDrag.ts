/*
 * Lets the pointer drag the handles of an island or of the picture on the open layout, with the
 * faces following at each move. A press on a handle stores a grip with the state at that moment;
 * moves are worked out from this grip, and release, leaving the view or losing the window's focus
 * ends it. The end either keeps the result and reports an edit or puts an island back. While a
 * tutorial plays, only the handle it asks for can be gripped, and an island has to be dropped on
 * the target cube. Recording writes down the same values that play later reads.
 */
import type { Object3D, Vector3 } from 'three';
import { roundToHundredths } from '../../../../kernel/base/numbers';
import { plainPoint } from '../../../../kernel/geometry/plainPoint';
import { isPoint, type ParameterValues } from '../../../../kernel/tutorial/steps';
import type { HeldIsland, IslandTransformation } from '../../../../kernel/uv/islandDeforming';
import { IslandHandle } from '../../../../kernel/uv/islandHandles';
import { Services } from '../../../core/services';
import type { InteractionFilterContext, PointerLike } from '../../../scene/pointer/interactionService';
import { isTutorialPlaying } from '../../../tools/tutorialGate';
import { attachEditing, isOnLayout, type OpenLayout, readGround } from './editing';
import { PICTURE_HANDLES, type PictureHandleName } from './texturePicture';

const TOOL_ID = 'material';

/** Which handles the user sees. */
interface HandleChoice {
  /**
   * Read anew at each use and not copied, so a change by the owner takes effect without a new
   * HandleDrag.
   */
  readonly transformation: IslandTransformation;
  readonly isPictureHeld: boolean;
}

interface IslandGrip {
  island: number;
  handle: IslandHandle;
  /**
   * The island as it was at the press. Each move starts from it, and a refused drop is undone with
   * it.
   */
  held: HeldIsland;
  from: Vector3;
}

interface PictureGrip {
  name: PictureHandleName;
  /** Of the picture when it was taken hold of: read anew, they would drift at the border of the workspace. */
  centre: Vector3;
  /**
   * Missing for a handle without an opposite corner; the picture is then moved as a whole instead
   * of scaled.
   */
  fixedCorner: Vector3 | undefined;
}

const roundPoint = ({ x, y, z }: Vector3) => ({
  x: roundToHundredths(x),
  y: roundToHundredths(y),
  z: roundToHundredths(z),
});

/** What a playing tutorial wants dragged, when that belongs to the layout. */
function readAskedDrag(): ParameterValues | undefined {
  // The answer is undefined when no tutorial plays, when the step belongs to another tool, or when
  // it carries no data.
  const data = isTutorialPlaying() ? Services.tutorialModeService.getActiveStepData('dragDetail') : undefined;
  return data?.toolId === TOOL_ID ? (data.additionalData ?? undefined) : undefined;
}

const cube = () => Services.mainService.getTutorialPreviewHelper()._tutorialPreviewCube;

function isOnCube(event: PointerLike): boolean {
  return Services.threejsService.getIntersects(event, cube() as Object3D, false).length > 0;
}

/** The user drags the handles of an island or of the picture, and the faces follow. */
export class HandleDrag {
  readonly #layout: OpenLayout;
  readonly #choice: HandleChoice;
  readonly #detach: () => void;
  /**
   * The field `island` tells the two kinds apart; a picture grip has none.
   */
  #grip: IslandGrip | PictureGrip | undefined;
  /**
   * Exists only during a drag. Aborting it removes both window listeners that #take adds.
   */
  #drag: AbortController | undefined;

  constructor(layout: OpenLayout, choice: HandleChoice) {
    this.#layout = layout;
    this.#choice = choice;
    this.#detach = attachEditing({
      mousedown: (event, context) => this.#take(event, context),
      mousemove: (event, context) => {
        // Without a grip a move only lights the handle under the pointer. With one it is followed
        // even outside the layout's view.
        if (!this.#grip) this.#paintHandles(isOnLayout(event) ? this.#findHandle(event) : undefined);
        else this.#follow(event, context);
      },
      mouseup: (event, context) => this.#finish(event, context),
      mouseout: (event, context) => this.#finish(event, context),
    });
  }

  leave(): void {
    this.#detach();
    this.#letGo();
    // Without an argument no handle counts as pointed at, so only those marked by a tutorial stay
    // lit.
    this.#paintHandles();
  }

  /** Marks the handle that a tutorial asks for. */
  markAskedHandle(): void {
    const asked = readAskedDrag();
    const { islands, picture } = this.#layout;
    // Goes through all handles, not just the wanted one, so the marks of an earlier step are
    // cleared too.
    for (const [island, { gizmos }] of islands.previews.entries()) {
      for (const handle of gizmos.children) {
        handle.isHighlightedByTutorial =
          asked !== undefined &&
          !this.#choice.isPictureHeld &&
          asked['selectedProfileIndex'] === island &&
          asked['gizmoName'] === handle.name;
      }
    }
    for (const name of PICTURE_HANDLES)
      picture.handles[name].isHighlightedByTutorial = this.#choice.isPictureHeld && asked?.['gizmoName'] === name;
    this.#paintHandles();
  }

  /** Does the drag that a tutorial asks for. */
  play(): void {
    const asked = readAskedDrag();
    const to = asked?.['position'];
    if (!asked || !isPoint(to)) return;
    // Both functions are taken off the layout and called on their own, so an OpenLayout must
    // supply ones that work without `this`.
    const { islands, picture, applyLayout, finishEdit } = this.#layout;
    // Cloning a vector at hand turns the plain point into a real Vector3, as this module imports
    // that class only as a type.
    const target = picture.image.position.clone().copy(to);
    if (this.#choice.isPictureHeld) {
      const name = PICTURE_HANDLES.find((one) => one === asked['gizmoName']);
      if (!name) return;
      this.#movePicture(this.#holdPicture(name), target);
      finishEdit();
    } else {
      const island = Number(asked['selectedProfileIndex']);
      const preview = islands.previews[island];
      // A missing or unreadable island index finds no preview, hence no handle, and the step is
      // left alone.
      const handle = preview?.gizmos.find(String(asked['gizmoName']));
      const from = asked['mouseDownPos'];
      if (!handle || !isPoint(from)) return;
      // The same steps as a drag by hand, in one go: hold, move, bake, give the faces their
      // coordinates, finish.
      this.#moveIsland({ island, handle, held: preview.hold(), from: target.clone().copy(from) }, target);
      preview.bake();
      applyLayout([island]);
      finishEdit();
    }
    Services.tutorialVisualizationHelperService.hidePreviewCube();
    Services.tutorialModeService.validateDetailGizmoDrag();
  }

  #listHandles(): Object3D[] {
    const { islands, picture } = this.#layout;
    const ofIslands = islands.listVisible().flatMap((island) => islands.previews[island].gizmos.children);
    const ofPicture = PICTURE_HANDLES.map((name) => picture.handles[name]);
    // The raycaster of three also hits objects that are not visible, so hidden handles have to be
    // dropped here.
    return [...(ofIslands as Object3D[]), ...ofPicture].filter(({ visible }) => visible);
  }

  #findHandle = (event: PointerLike): Object3D | undefined =>
    Services.threejsService.getIntersects(event, this.#listHandles(), false)[0]?.object;

  #paintHandles(pointedAt?: Object3D): void {
    const { islands, picture } = this.#layout;
    // Handles of islands paint themselves; those of the picture get their colour set directly
    // below.
    for (const { gizmos } of islands.previews) for (const handle of gizmos.children) handle.paint(handle === pointedAt);
    for (const name of PICTURE_HANDLES) {
      const { material, selectedColor, unselectedColor, isHighlightedByTutorial } = picture.handles[name];
      const isLit = picture.handles[name] === pointedAt || isHighlightedByTutorial;
      material.uniforms.diffuse.value.copy(isLit ? selectedColor : unselectedColor);
    }
  }

  #take(event: PointerLike, context: InteractionFilterContext): void {
    const point = readGround(event);
    const object = point && this.#findHandle(event);
    // An island's handle is tried first. In a tutorial a handle that is not asked for gives no
    // grip either way, so the press is treated like one beside the handles.
    const grip = object && (this.#gripIsland(object, point) ?? this.#gripPicture(object));
    // Beside the handles the press turns the view.
    if (!grip) return;
    this.#grip = grip;
    this.#drag = new AbortController();
    const { signal } = this.#drag;
    // A blur event has no pointer position, so the press event stands in for it. The island itself
    // stays where the last move put it, unless the drop is refused.
    window.addEventListener('blur', () => this.#finish(event), { signal });
    // The keys would undo or leave what the pointer still holds.
    window.addEventListener('keydown', (key) => key.stopImmediatePropagation(), { signal, capture: true });
    context.markEventHandled();
  }

  #gripIsland(object: Object3D, point: Vector3): IslandGrip | undefined {
    const { islands } = this.#layout;
    // A handle belongs to the island whose group of handles is its parent; handles of the picture
    // find none.
    const island = islands.previews.findIndex(({ gizmos }) => gizmos === object.parent);
    if (island < 0) return undefined;
    if (!(object instanceof IslandHandle)) return undefined;
    const handle = object;
    const grip = { island, handle, held: islands.previews[island].hold(), from: point };
    if (!isTutorialPlaying()) return grip;
    const asked = readAskedDrag();
    const from = asked?.['mouseDownPos'];
    const isAsked = asked?.['selectedProfileIndex'] === island && asked['gizmoName'] === handle.name;
    if (!isAsked || !isPoint(from)) return undefined;
    this.#showTarget(asked);
    // The recorded start replaces the real one. If it is (1, 0, 1) and the user presses at (1.1,
    // 0, 1), the drag still counts from (1, 0, 1), so reaching the cube repeats the recorded
    // movement exactly.
    return { ...grip, from: point.copy(from) };
  }

  #gripPicture(object: Object3D): PictureGrip | undefined {
    const { picture } = this.#layout;
    const name = PICTURE_HANDLES.find((one) => picture.handles[one] === object);
    if (!name) return undefined;
    if (isTutorialPlaying()) {
      const asked = readAskedDrag();
      if (asked?.['gizmoName'] !== name) return undefined;
      this.#showTarget(asked);
    }
    return this.#holdPicture(name);
  }

  #holdPicture(name: PictureHandleName): PictureGrip {
    const { picture } = this.#layout;
    // The position is cloned because the drag moves the picture itself, and the live vector would
    // change along with it.
    return { name, centre: picture.image.position.clone(), fixedCorner: picture.oppositeOf(name) };
  }

  #showTarget({ position }: ParameterValues): void {
    if (isPoint(position)) Services.tutorialVisualizationHelperService.showPreviewCube(position);
  }

  #follow(event: PointerLike, context: InteractionFilterContext): void {
    context.markEventHandled();
    // The cube's exact position wins over the ground under the pointer. With neither, the move
    // changes nothing and the last place stays.
    const point = this.#readTarget(event) ?? readGround(event);
    if (!point || !this.#grip) return;
    if ('island' in this.#grip) {
      this.#moveIsland(this.#grip, point);
      this.#layout.applyLayout([this.#grip.island]);
    } else this.#movePicture(this.#grip, point);
  }

  /** The cube of a tutorial draws the pointer to itself. */
  #readTarget(event: PointerLike): Vector3 | undefined {
    const position = readAskedDrag()?.['position'];
    if (!isPoint(position)) return undefined;
    const { tutorialVisualizationHelperService: marks } = Services;
    if (!isOnCube(event)) {
      marks.cleanCubeHighlight();
      return undefined;
    }
    marks.highlightCube();
    return this.#layout.picture.image.position.clone().copy(position);
  }

  #moveIsland({ island, handle, held, from }: IslandGrip, to: Vector3): void {
    const { transformation } = this.#choice;
    // Each move passes the whole way from the press, so steps do not add up. After a press at x =
    // 1 and moves to 2 and 3, the second call gets 1 to 3, not 2 to 3.
    this.#layout.islands.previews[island].drag(held, {
      transformation,
      direction: handle.direction ?? 'XZfree',
      from,
      to,
    });
  }

  #movePicture({ centre, fixedCorner }: PictureGrip, to: Vector3): void {
    const { picture, applyLayout } = this.#layout;
    if (fixedCorner) picture.dragCorner(to, centre, fixedCorner);
    else picture.place({ ...picture.placement, x: to.x, y: to.y, z: to.z });
    // Without arguments this covers all islands, since the coordinates of each depend on where the
    // picture lies.
    applyLayout();
  }

  #finish(event: PointerLike, context?: InteractionFilterContext): void {
    const grip = this.#grip;
    // Release, mouseout and blur can follow one another. The first one clears the grip, so the
    // later ones stop here and the edit is finished once.
    if (!grip) return;
    context?.markEventHandled();
    this.#letGo();
    const isKept = 'island' in grip ? this.#finishIsland(grip, event) : this.#finishPicture(grip, event);
    if (isKept) this.#layout.finishEdit();
  }

  #finishIsland({ island, handle, held, from }: IslandGrip, event: PointerLike): boolean {
    const { islands, applyLayout } = this.#layout;
    const preview = islands.previews[island];
    const { tutorialRecordService: recorder, tutorialModeService: player } = Services;
    const drop = readGround(event);
    const isRecorded = recorder.getTutorialRecordingStatus();
    const isAsked = readAskedDrag() !== undefined;
    const isDone = isAsked && isOnCube(event);
    // An island goes back if a recording has no drop point to store, or if a tutorial's drag ends
    // off the cube. In ordinary use a drop beside the view is kept at the last place reached.
    if ((isRecorded && !drop) || (isAsked && !isDone)) {
      // Position and places return to the held ones, then the faces get their coordinates again,
      // because the moves have already changed them. The false keeps this from becoming an edit.
      preview.profile.position.set(held.centre.x, 0, held.centre.z);
      preview.setPlaces(held.places);
      preview.bake();
      applyLayout([island]);
      return false;
    }
    preview.bake();
    applyLayout([island]);
    if (isRecorded && drop) {
      const data = {
        selectedProfileIndex: island,
        gizmoName: handle.name,
        mouseDownPos: plainPoint(from),
        position: roundPoint(drop),
      };
      recorder.recordDragDetaileGizmo(TOOL_ID, 'Material', data, `${this.#choice.transformation} profile`);
    }
    if (isDone) player.validateDetailGizmoDrag();
    return true;
  }

  #finishPicture({ name }: PictureGrip, event: PointerLike): boolean {
    const { tutorialRecordService: recorder, tutorialModeService: player } = Services;
    if (recorder.getTutorialRecordingStatus()) {
      // Records where the picture's handle ended up, not where the pointer was released, as the
      // two may differ.
      const data = { gizmoName: name, position: roundPoint(this.#layout.picture.cornerOf(name)) };
      recorder.recordDragDetaileGizmo(TOOL_ID, 'Material', data, name === 'move' ? 'move texture' : 'scale texture');
    }
    if (readAskedDrag() && isOnCube(event)) player.validateDetailGizmoDrag();
    // A picture is never put back: its drag counts as an edit even when a tutorial's cube was
    // missed.
    return true;
  }

  /**
   * Also called by leave when nothing is held, so each step has to cope with an empty grip.
   */
  #letGo(): void {
    this.#drag?.abort();
    this.#drag = undefined;
    this.#grip = undefined;
    if (isTutorialPlaying()) Services.tutorialVisualizationHelperService.hidePreviewCube();
  }
}
