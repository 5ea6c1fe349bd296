/*
 * Turns an island of the open layout so that a clicked edge runs along the u axis. The pointer's
 * ray is tested against the outlines of the visible islands; the edge found is highlighted on
 * hover and aligned on press. A tutorial can mark an edge and play the same click, which ends in
 * the same aligning step. That step turns the outline, bakes it and hands the new coordinates to
 * the faces before it reports the edit. Call leave when done, as it detaches the pointer and
 * removes both lines.
 */
import { Color, Quaternion, Vector3 } from 'three';
import { readVertex } from '../../../../kernel/geometry/meshElements';
import { Services } from '../../../core/services';
import type { InteractionFilterContext, PointerLike } from '../../../scene/pointer/interactionService';
import { isTutorialPlaying } from '../../../tools/tutorialGate';
import { attachEditing, FORBIDDEN, HoverLines, isOnLayout, type OpenLayout } from './editing';

const ASKED = new Color(0x00ff00);
const ALONG_U = new Vector3(1, 0, 0);
/**
 * Scratch value shared by all instances: each alignment overwrites it, so its result has to be
 * copied out.
 */
const turn = new Quaternion();

interface PointedEdge {
  island: number;
  edge: number;
}

/** A click on an edge of an island turns the island until that edge runs along u. */
export class EdgeAligning {
  readonly #layout: OpenLayout;
  readonly #done: () => void;
  readonly #detach: () => void;
  readonly #hoverLine = new HoverLines(5, 0.75);
  /**
   * Its render order is below that of the hover line, and neither is depth tested, so the hover
   * colour covers the mark where both lie on one edge.
   */
  readonly #askedLine = new HoverLines(5, 0.72);

  constructor(layout: OpenLayout, done: () => void) {
    this.#layout = layout;
    this.#done = done;
    layout.islands.group.add(this.#hoverLine.line, this.#askedLine.line);
    this.#detach = attachEditing({
      mousedown: (event, context) => this.#click(event, context),
      mousemove: (event) => this.#hover(event),
    });
  }

  get lines(): HoverLines[] {
    return [this.#hoverLine, this.#askedLine];
  }

  leave(): void {
    this.#detach();
    for (const line of this.lines) line.remove();
  }

  /** Shows the edge that a tutorial asks for. */
  markAskedEdge(island: number, edge: number): void {
    // An island that the layout does not have is passed over.
    if (this.#layout.islands.previews[island]) this.#askedLine.show(this.#endsOf({ island, edge }), ASKED);
  }

  /** Does the click that a tutorial asks for. */
  play(): void {
    const { tutorialModeService: player } = Services;
    const data = player.getActiveStepData('unwrappingMouseClickOnProfileDetail');
    if (data?.regionType !== 'edge' || data.edgeId === undefined) return;
    this.#align({ island: data.profileId, edge: data.edgeId });
    player.validateClickOnUnwrappedDetail(data.profileId, 'edge', data.edgeId);
  }

  #find(event: PointerLike): PointedEdge | undefined {
    if (!isOnLayout(event)) return undefined;
    const { islands } = this.#layout;
    const visible = islands.listVisible();
    const outlines = visible.map((island) => islands.previews[island].profile);
    const [hit] = Services.threejsService.getIntersects(event, outlines, false);
    const edge: unknown = hit && Reflect.get(hit, 'edgeId');
    // The hit counts among the visible islands, the result among all. With islands 0, 2 and 5
    // visible, a hit on the second outline gives island 2.
    return typeof edge === 'number' ? { island: visible[outlines.indexOf(hit.object)], edge } : undefined;
  }

  #isAllowed = ({ island, edge }: PointedEdge): boolean =>
    !isTutorialPlaying() || Services.tutorialModeService.isMouseClickOnUnwrappedDetailAvailable(island, 'edge', edge);

  #click(event: PointerLike, context: InteractionFilterContext): void {
    const pointed = this.#find(event);
    if (!pointed) return;
    // Marked before the tutorial's check, so a press on a forbidden edge is used up as well.
    context.markEventHandled();
    if (!this.#isAllowed(pointed)) return;
    const { tutorialRecordService: recorder, tutorialModeService: player } = Services;
    if (recorder.getTutorialRecordingStatus())
      recorder.recordClickOnUnwrappedDetail(pointed.island, 'edge', pointed.edge);
    this.#align(pointed);
    if (isTutorialPlaying()) player.validateClickOnUnwrappedDetail(pointed.island, 'edge', pointed.edge);
  }

  #align(pointed: PointedEdge): void {
    const [from, to] = this.#endsOf(pointed);
    const preview = this.#layout.islands.previews[pointed.island];
    // An edge from (0, 0, 0) to (0, 0, 2) gives (0, 0, 1), and the turn that takes this to (1, 0,
    // 0) is a quarter turn about y.
    const direction = to.sub(from).normalize();
    // Opposite directions have no shortest way; a half turn must stay in the plane.
    if (direction.x < -1 + 1e-9) turn.setFromAxisAngle(new Vector3(0, 1, 0), Math.PI);
    else turn.setFromUnitVectors(direction, ALONG_U);
    preview.profile.quaternion.copy(turn);
    preview.bake();
    this.#layout.applyLayout([pointed.island]);
    // The end of the picking is announced before the edit is finished, so whatever finishEdit sets
    // off runs after it.
    this.#done();
    this.#layout.finishEdit();
  }

  /**
   * The ends are given in the layout's plane, with the outline's present matrix applied. An
   * unknown edge gives an empty list, for which HoverLines shows nothing.
   */
  #endsOf({ island, edge }: PointedEdge): Vector3[] {
    const { geometry, matrix } = this.#layout.islands.previews[island].profile;
    const line = geometry.getEdges()[edge];
    return line ? [line.a, line.b].map((vertex) => readVertex(geometry, vertex).applyMatrix4(matrix)) : [];
  }

  #hover(event: PointerLike): void {
    const pointed = this.#find(event);
    if (!pointed) {
      this.#hoverLine.hide();
      return;
    }
    const color = this.#isAllowed(pointed) ? Services.mainService.getHighlightColor() : FORBIDDEN;
    this.#hoverLine.show(this.#endsOf(pointed), color);
  }
}
