import {
  type ConnectSettings,
  connectPaths,
  copyKeptFaces,
  findPathPair,
  hasFacesOnBothSides,
} from '../../../kernel/algorithms/bevel/connectPaths';
import type { Geometry } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Mesh } from '../../../kernel/geometry/mesh';
import { Profile } from '../../../kernel/geometry/profile';
import { createRegionParameters } from '../../../kernel/gizmos/regionParameters';
import { Services } from '../../core/services';
import { text } from '../../core/texts';
import type { RegionSelectionIds } from '../../history/capturedValues';
import type { InteractionFilterContext } from '../../scene/pointer/interactionService';
import type { ToolTarget } from '../../tools/explicitSaveTool';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { withFacesOfParts } from '../changedSolids';

type PointerLike = Parameters<typeof Services.threejsService.getIntersects>[0];

/** The object with the geometry that it had, whatever is shown of it now. */
function standInFor({ object, original }: ToolTarget) {
  const standIn = original.isMesh() ? new Mesh(original, []) : new Profile(original);
  standIn.matrixAutoUpdate = false;
  standIn.matrix.copy(object.matrix);
  standIn.matrixWorld.copy(object.matrixWorld);
  return standIn;
}

/** The answer, or nothing when the question was closed without one. */
async function ask(message: string, ...choices: { value: string; name: string; tip: string; buttonId: string }[]) {
  const answer = await Services.dialogsHelper.makeChoice({
    message: text(message),
    showDefaultCancel: false,
    blockButtonsForTutorial: true,
    choices: choices.map(({ value, name, tip, buttonId }, at) => ({
      value,
      text: text(name),
      tooltip: text(tip),
      isDefault: at === 0,
      tutorialButtonId: buttonId,
    })),
  });
  if (answer && isTutorialPlaying()) {
    const pressed = choices.find(({ value }) => value === answer);
    if (pressed) Services.tutorialModeService.validateButtonPress(pressed.buttonId);
  }
  return answer || undefined;
}

/** What to do about faces that are in the way. */
export type ConnectionAnswer = 'continue' | 'delete';

/** One use of the mode that joins two outlines, with the faces that are taken away for it. */
export class Connecting {
  /** By face: true for one that is taken away, false for one that was brought back. */
  readonly marks: Record<number, boolean> = {};
  isRemoving = false;
  usedDeleteSelected = false;
  answer: ConnectionAnswer | undefined;
  readonly #target: ToolTarget;
  readonly #picked: RegionSelectionIds;
  readonly #standIn: Mesh | Profile;
  readonly #region;
  readonly #changed: () => void;
  #detach: (() => void) | undefined;

  /** `changed` is called when other faces are taken away. */
  constructor(target: ToolTarget, changed: () => void) {
    this.#target = target;
    this.#changed = changed;
    this.#standIn = standInFor(target);
    this.#picked = withFacesOfParts(target.original, target.region ?? {});
    const { edges = [], splines = [], arcs = [], vertices = [], polygons = [], faces = [] } = this.#picked;
    this.#region = {
      ...createRegionParameters(),
      ...(target.region && { _mesh: this.#standIn }),
      _selectedEdgeIds: [...edges],
      _selectedSplineIds: [...splines],
      _selectedArcIds: [...arcs],
      _selectedVertexIds: [...vertices],
      _selectedPolygonIds: [...polygons],
      _selectedFaceIds: [...faces],
    };
  }

  /** Asks what the selection leaves open; "close" ends the tool. */
  async begin(): Promise<'connect' | 'convert' | 'close'> {
    if (!findPathPair(this.#standIn, this.#region)) {
      const answer = await ask(
        'messages/bevel/notConnectable',
        { value: 'convert', name: 'bevel/answers/convert', tip: 'bevel/tips/convert', buttonId: 'bevelConvert' },
        { value: 'close', name: 'bevel/answers/close', tip: 'bevel/tips/close', buttonId: 'bevelClose' },
      );
      return answer === 'close' ? 'close' : 'convert';
    }
    const { original } = this.#target;
    if (!original.isMesh() || !hasFacesOnBothSides(original, this.#region)) return 'connect';
    const answer = await ask(
      'messages/bevel/attachedGeometry',
      { value: 'continue', name: 'bevel/answers/continue', tip: 'bevel/tips/continue', buttonId: 'bevelContinue' },
      { value: 'delete', name: 'bevel/answers/delete', tip: 'bevel/tips/delete', buttonId: 'bevelDelete' },
    );
    if (answer !== 'continue' && answer !== 'delete') return 'convert';
    this.take(answer);
    return 'connect';
  }

  take(answer: ConnectionAnswer): void {
    this.answer = answer;
    if (answer === 'delete') this.#startRemoving();
  }

  /** In the scene's coordinates; while faces are being chosen, the object without them. */
  build(settings: Omit<ConnectSettings, 'isSkipped'>): Geometry | undefined {
    const isSkipped = (face: number) => this.marks[face] === true;
    const { original } = this.#target;
    if (this.isRemoving && original.isMesh()) return copyKeptFaces(this.#standIn, original, isSkipped);
    const pair = findPathPair(this.#standIn, this.#region);
    return pair && connectPaths(this.#standIn, pair, { ...settings, isSkipped });
  }

  /** The faces that were picked when the tool opened. */
  listPickedFaces = (): number[] => {
    const { original } = this.#target;
    const { polygons = [], faces = [] } = this.#picked;
    return original.isMesh() ? [...original.facesFromPolygons(polygons), ...faces] : [];
  };

  deleteSelected(): void {
    if (!this.#mayPress('bevelDeleteSelected')) return;
    this.usedDeleteSelected = true;
    this.mark(this.listPickedFaces());
    if (isTutorialPlaying()) Services.tutorialModeService.validateButtonPress('bevelDeleteSelected');
  }

  confirmDeletion(): void {
    if (!this.#mayPress('bevelConfirmDeletion')) return;
    this.end();
    this.#changed();
    if (isTutorialPlaying()) Services.tutorialModeService.validateButtonPress('bevelConfirmDeletion');
  }

  mark(faces: readonly number[]): void {
    for (const face of faces) this.marks[face] = true;
    this.#changed();
  }

  /** Without those that the button has taken away, which was a step of its own. */
  tellMarkedFaces(): void {
    const covered = new Set(this.usedDeleteSelected ? this.listPickedFaces() : []);
    const faces = Object.keys(this.marks)
      .map(Number)
      .filter((face) => this.marks[face] && !covered.has(face));
    const { object } = this.#target;
    Services.tutorialModeService.validateToolRegionSelection(object.uuid, [], faces, [], [], [], []);
  }

  /** Lights up the faces that a lesson still wants taken away: each one gone leaves new geometry, numbered anew. */
  markForTutorial(): void {
    const { object, original } = this.#target;
    const step = Services.tutorialModeService.getActiveStepData('toolRegionSelection');
    if (!step || !this.isRemoving || !isMesh(object) || !original.isMesh()) return;
    const asked = new Set(step.faces?.map(Number));
    const kept = [...Array(original.getFaceAmount()).keys()].filter((face) => !this.marks[face]);
    const shown = kept.flatMap((face, at) => (asked.has(face) ? at : []));
    Services.faceSelectionService.clearTutorialHighlight();
    Services.faceSelectionService.tutorialHighlightFaces(object, shown, false, true);
  }

  /** Gives the pointer back. */
  end(): void {
    this.isRemoving = false;
    this.#detach?.();
    this.#detach = undefined;
    Services.faceSelectionService.clearHighlight();
  }

  #mayPress = (buttonId: string): boolean =>
    this.isRemoving && (!isTutorialPlaying() || Services.tutorialModeService.isButtonPressAvailable(buttonId));

  #startRemoving(): void {
    this.isRemoving = true;
    this.#detach = Services.interactionService.attachToolFilters({
      mousemove: (event) => this.#highlight(event),
      mousedown: (event, context) => this.#toggleFace(event, context),
    });
  }

  /** Also finds faces that are taken away, so that they can be brought back. */
  #findFace = (event: PointerLike): number | undefined =>
    Services.threejsService.getIntersects(event, [this.#standIn])[0]?.faceIndex ?? undefined;

  #highlight(event: PointerLike): void {
    const { faceSelectionService } = Services;
    faceSelectionService.clearHighlight();
    const face = this.#findFace(event);
    if (face !== undefined && this.#standIn instanceof Mesh) faceSelectionService.highlightFaces(this.#standIn, [face]);
  }

  #toggleFace(event: PointerLike, context: InteractionFilterContext): void {
    const face = this.#findFace(event);
    if (face === undefined) return;
    context.markEventHandled();
    const isMarked = this.marks[face] === true;
    if (isTutorialPlaying() && (isMarked || !Services.tutorialModeService.canRegionBeSelected('face', face))) return;
    this.marks[face] = !isMarked;
    Services.faceSelectionService.clearHighlight();
    this.#changed();
    if (isTutorialPlaying()) this.tellMarkedFaces();
  }
}
