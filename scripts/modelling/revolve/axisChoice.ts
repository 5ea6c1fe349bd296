import type { Vector3 } from 'three';
import type { RevolveSource } from '../../../kernel/algorithms/revolve/revolveGeometry';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import { type PointedEdge, readEdgeEnds } from '../../selection/edgePicking';
import { type PointPicking, pickPoints } from '../../selection/pointPicking/pickPoints';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import { AxisHandles } from './axisHandles';
import { chooseEdge } from './edgeChoosing';

/** How the axis is being set: by its handles, by a click on an edge, by two clicks, or no more. */
type StageName = 'handles' | 'choose' | 'draw' | 'settled';

interface AxisListener {
  /** The axis lies elsewhere. */
  moved(): void;
  /** An edge was clicked or a line drawn. */
  picked(): void;
  /** The only objects that can be clicked; all that show when absent. */
  listTargets(): readonly SceneObject[] | undefined;
}

/** The axis of one use of the tool. Close it with the tool. */
export class AxisChoice {
  /** What each handle was dragged, for the record of a tutorial. */
  readonly deltas = [0, 0, 0, 0, 0, 0];
  chosen: PointedEdge | undefined;
  drawn: [Vector3, Vector3] | undefined;
  #stage: StageName = 'settled';
  #leave: () => void = () => {};
  #handles: AxisHandles | undefined;
  #drawing: PointPicking | undefined;

  constructor(
    private readonly source: RevolveSource,
    private readonly listener: AxisListener,
  ) {}

  get isPicking(): boolean {
    return this.#stage === 'choose' || this.#stage === 'draw';
  }

  enter(stage: StageName): void {
    this.#leave();
    this.#stage = stage;
    this.#leave = this.#open(stage);
  }

  close(): void {
    this.enter('settled');
  }

  /** After the offset has changed. */
  placeHandles(): void {
    this.#handles?.place();
  }

  markForTutorial(): void {
    this.#handles?.markForTutorial();
  }

  replayDrag(): void {
    this.#handles?.replay();
  }

  clickTaughtPoint(): void {
    this.#drawing?.clickTaughtPoint();
  }

  takeEdge(edge: PointedEdge): void {
    const isAsked = () =>
      Services.tutorialModeService.validateToolRegionSelection(edge.object.uuid, [], [], [edge.edgeId], [], [], []);
    if (isTutorialPlaying() && !isAsked()) return;
    if (!this.source.setPivotFromPoints(...readEdgeEnds(edge))) return;
    this.chosen = edge;
    this.drawn = undefined;
    this.#settle();
  }

  #settle(): void {
    this.enter('settled');
    this.listener.picked();
  }

  #open(stage: StageName): () => void {
    if (stage === 'choose') return chooseEdge(this.listener.listTargets, (edge) => this.takeEdge(edge));
    if (stage === 'draw') return this.#draw();
    if (stage === 'settled') return () => {};
    const handles = new AxisHandles(this.source, this.deltas, this.listener.moved);
    this.#handles = handles;
    return () => {
      this.#handles = undefined;
      handles.close();
    };
  }

  #draw(): () => void {
    const drawing = pickPoints({
      amount: 2,
      findTargets: () => ({ objects: this.listener.listTargets() }),
      onDone: ([from, to]) => {
        this.source.setPivotFromPoints(from.point, to.point);
        this.drawn = [from.point, to.point];
        this.chosen = undefined;
        this.#settle();
      },
    });
    this.#drawing = drawing;
    return () => {
      this.#drawing = undefined;
      drawing.stop();
    };
  }
}
