import { Vector3 } from 'three';
import type { Mesh } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { edgeIdsOfFace, endsOfEdge, placeInScene } from '../geometry/meshElements';
import { pointToLineDistance } from '../mesh/orientation';
import { facesOfEdge } from '../region/elements';
import type { DetailHit, DetailHits, DetailsDesk, EditOperation, LengthTarget, LessonStep } from './contracts';
import {
  type Crossing,
  crossAlongEdge,
  crossAtCorner,
  crossFromFarSide,
  insertCrossings,
  isClear,
  locateSidePoint,
  type Offset,
} from './crossings';
import { type LoopStep, prepareEdgeLoopData, prepareEdgeRingData, withoutRepeatedStep } from './edgeWalks';
import { computeVertexTolerance, edgeOfHit, facesAround, plainPlace, toLocal, vertexOfHit } from './elements';
import { type AlphaData, computeAlphaValue, computeDiagonalAlphaValue, type OffsetSettings } from './offsets';
import { BAD, GOOD, PLAIN } from './preview';

/** The pressed side of a face, or its pressed corner. */
interface Press {
  hit: DetailHit;
  edgeId: number;
  vertexId: number;
  /** The faces around the corner. */
  faces: readonly number[];
}

interface Plan {
  data: AlphaData;
  /** The dragged edges, and their twins on the other side. */
  lists: Crossing[][];
  alpha: number;
  labelMax: number;
  snapped: boolean;
  halfLimit?: boolean;
  /** What a lesson says that this is. */
  purpose: string;
}

const start = new Vector3();
const end = new Vector3();

/** Drags new edges out of a side of a face: one, a loop, a ring, each with a twin if wanted; or cuts a corner off. */
export class MeshDragEdge implements EditOperation {
  readonly #desk: DetailsDesk;
  readonly #mesh: Mesh;
  #press: Press | undefined;
  /** The side that was under the pointer last: it is held until another is clearly meant. */
  #hovered = { face: NO_ID, edge: NO_ID };

  constructor(desk: DetailsDesk, mesh: Mesh) {
    this.#desk = desk;
    this.#mesh = mesh;
  }

  onMouseDown({ object: [hit] }: DetailHits): void {
    const { geometry } = this.#mesh;
    const face = hit.faceIndex ?? NO_ID;
    const vertexId = vertexOfHit(this.#mesh, hit, computeVertexTolerance(this.#mesh, face));
    const faces = vertexId === NO_ID ? [] : facesAround(geometry, vertexId);
    this.#press = { hit, edgeId: this.#findEdge(hit), vertexId, faces: [...faces] };
  }

  preview({ object: [hit] }: DetailHits, isDragging: boolean): void {
    const { marks, label, preview, settings } = this.#desk;
    if (!hit) return;
    const corner = vertexOfHit(this.#mesh, hit, computeVertexTolerance(this.#mesh, hit.faceIndex ?? NO_ID));
    if (!isDragging && corner !== NO_ID) {
      marks.highlightVertex(corner);
      return;
    }
    const edge = isDragging && this.#press ? this.#press.edgeId : this.#findEdge(hit);
    const isCornerCut = isDragging && this.#press?.vertexId !== NO_ID;
    if (!isCornerCut) {
      marks.highlightEdge(edge);
      if (this.#isLocked(edge)) {
        const ends = endsOfEdge(this.#mesh.geometry, edge).flatMap((vertex) =>
          placeInScene(this.#mesh, vertex).toArray(),
        );
        preview.showLines('edges', ends, BAD);
        return;
      }
    }
    const plan = isCornerCut ? this.#planCornerCut(hit) : this.#planEdges(hit, edge);
    if (!plan) return;
    this.#hovered = { face: hit.faceIndex ?? NO_ID, edge };
    if (isDragging) label.setValue(this.#shown(plan.alpha));
    const segments = plan.lists.flat().flatMap(({ from, to }) => [from, to]);
    const places = segments.flatMap((point) =>
      locateSidePoint(this.#mesh.geometry, point, start).applyMatrix4(this.#mesh.matrixWorld).toArray(),
    );
    const color = this.#isPossible(plan) ? (plan.snapped ? GOOD : PLAIN) : BAD;
    preview.showLines('edges', places, settings.ringFinding && plan.halfLimit && color === GOOD ? PLAIN : color);
  }

  stroke({ object: [hit] }: DetailHits): Promise<void> | undefined {
    const press = this.#press;
    this.#press = undefined;
    if (!hit || !press) return undefined;
    const isCornerCut = press.vertexId !== NO_ID;
    if (!isCornerCut && this.#isLocked(press.edgeId)) return undefined;
    const plan = isCornerCut ? this.#planCornerCut(hit, press) : this.#planEdges(hit, press.edgeId);
    if (!plan) return undefined;
    const { lists, halfLimit } = plan;
    return this.#desk.run({
      work: 'adding',
      refusal: 'exists',
      lesson: this.#describe(press, hit, plan),
      measured: { value: this.#shown(plan.alpha), max: plan.labelMax },
      edit: () => {
        if (!this.#isPossible(plan)) return undefined;
        const { arrays, placed, selectedEdges } = insertCrossings(this.#mesh.geometry, ...lists);
        const targets = placed.map((vertexData): LengthTarget => ({ kind: 'length', vertexData, halfLimit }));
        return { mesh: arrays, targets, selectedEdges };
      },
      done: () => {
        this.#hovered = { face: NO_ID, edge: NO_ID };
      },
    });
  }

  clean(): void {
    this.#press = undefined;
    this.#hovered = { face: NO_ID, edge: NO_ID };
  }

  #describe(
    { hit: pressed, edgeId, vertexId }: Press,
    released: DetailHit,
    { data, lists, purpose }: Plan,
  ): LessonStep {
    const isCornerCut = vertexId !== NO_ID;
    const detailType = isCornerCut ? 'vertex' : 'edge';
    const ends = isCornerCut ? [vertexId] : endsOfEdge(this.#mesh.geometry, edgeId);
    const own =
      lists[0].find(({ from, to }) => ends.includes(from.startId) && ends.includes(to.startId)) ?? lists[0][0];
    const [a, b] = [own.from, own.to].map((point) => {
      const { x, y, z } = locateSidePoint(this.#mesh.geometry, point, start);
      return { x, y, z };
    });
    const mouseDown = { point: plainPlace(this.#mesh, pressed.point), faceId: pressed.faceIndex, edgeId, vertexId };
    const mouseUp = { point: plainPlace(this.#mesh, released.point), faceId: released.faceIndex };
    return {
      kind: 'drag',
      detailType,
      point: released.point,
      data: { detailType, mouseDown, mouseUp, alphaData: data, previewData: { a, b } },
      purpose,
    };
  }

  get #offsetSettings(): OffsetSettings {
    const { basedOn, autoPrecision, minStepSize } = this.#desk.settings;
    return { isPercentage: basedOn === 'percentage', autoPrecision, minStepSize };
  }

  #isPossible = ({ lists }: Plan): boolean => lists.flat().every((crossing) => isClear(this.#mesh.geometry, crossing));

  #shown = (alpha: number): number => (this.#offsetSettings.isPercentage ? alpha * 100 : alpha);

  /** Only selected edges may be dragged. */
  #isLocked = (edge: number): boolean =>
    this.#desk.settings.useSelectionOnly && this.#mesh.geometry.getEdgeSelectionFlags()[edge] !== 1;

  #findEdge(hit: DetailHit): number {
    const nearest = edgeOfHit(this.#mesh, hit);
    const { face, edge } = this.#hovered;
    if (hit.edgeId !== undefined || face !== hit.faceIndex || edge === NO_ID) return nearest;
    const [a, b] = endsOfEdge(this.#mesh.geometry, nearest);
    start.copy(placeInScene(this.#mesh, a));
    end.copy(placeInScene(this.#mesh, b));
    const isClose = pointToLineDistance(hit.point, start, end) < Math.max(start.distanceTo(end) / 20, 0.1);
    return isClose ? nearest : edge;
  }

  #planCornerCut(hit: DetailHit, press = this.#press): Plan | undefined {
    const face = hit.faceIndex ?? NO_ID;
    if (!press?.faces.includes(face) || this.#desk.settings.useSelectionOnly) return undefined;
    const { geometry } = this.#mesh;
    const point = toLocal(this.#mesh, hit.point);
    const data =
      hit.alphaData ?? computeDiagonalAlphaValue(geometry, face, press.vertexId, point, this.#offsetSettings);
    if (!data) return undefined;
    const offset = { alpha: data.alpha, isPercentage: this.#offsetSettings.isPercentage };
    const lists = [[crossAtCorner(geometry, face, press.vertexId, offset)]];
    return { ...data, data, lists, purpose: 'add diagonal edge' };
  }

  #planEdges(hit: DetailHit, edge: number): Plan | undefined {
    const { geometry } = this.#mesh;
    const face = hit.faceIndex ?? NO_ID;
    if (!edgeIdsOfFace(geometry, face).includes(edge)) return undefined;
    const data =
      hit.alphaData ?? computeAlphaValue(geometry, face, edge, toLocal(this.#mesh, hit.point), this.#offsetSettings);
    const { isPercentage } = this.#offsetSettings;
    const { settings } = this.#desk;
    const offset: Offset = { alpha: data.alpha, isPercentage };
    const sides = [face, facesOfEdge(geometry, edge).find((id) => id !== face) ?? NO_ID];
    const used = settings.offset && sides[1] !== NO_ID ? sides : [face];
    const loops = used.map((side) => prepareEdgeLoopData(geometry, edge, side, offset, settings.loopFinding));
    if (loops[0].length < 2 && settings.ringFinding) {
      const ring = this.#planRing(face, edge, data);
      if (ring) return ring;
    }
    const cross = (steps: readonly LoopStep[]) =>
      withoutRepeatedStep(steps).map(({ edgeId, faceId }) => crossAlongEdge(geometry, faceId, edgeId, offset));
    const hasLoop = loops[0].length > 1;
    const lists = used.map((faceId, at) =>
      cross(hasLoop && loops[at].length > 1 ? loops[at] : [{ edgeId: edge, faceId }]),
    );
    return { ...data, data, lists, purpose: hasLoop ? 'add edge loop' : 'add edge' };
  }

  #planRing(face: number, edge: number, data: AlphaData): Plan | undefined {
    const { geometry } = this.#mesh;
    const { isPercentage } = this.#offsetSettings;
    const halfLimit = this.#desk.settings.offset;
    const alpha = halfLimit ? Math.min(data.cleanAlpha, isPercentage ? 0.49 : Number.POSITIVE_INFINITY) : data.alpha;
    const offset: Offset = { alpha, isPercentage, halfLimit };
    const steps = prepareEdgeRingData(geometry, edge, face, offset);
    if (steps.length < 2) return undefined;
    const crossings = withoutRepeatedStep(steps)
      .filter(({ faceId }) => faceId !== NO_ID)
      .map(({ edgeId, faceId }) => ({ ...crossAlongEdge(geometry, faceId, edgeId, offset), isSelected: false }));
    const twins = halfLimit ? crossings.flatMap((crossing) => crossFromFarSide(geometry, crossing, offset)) : [];
    const labelMax = halfLimit && isPercentage ? 49 : data.labelMax;
    const snapped = data.snapped && !halfLimit;
    const purpose = 'add edge ring';
    return { data, lists: [[...crossings, ...twins]], alpha, labelMax, snapped, halfLimit, purpose };
  }
}
