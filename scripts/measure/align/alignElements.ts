/*
 * Holds the two sides of an alignment, the edges, point and plane that were picked, and keeps
 * their marks in the view in step with them. Setting an edge stores it first and then draws it
 * with its anchor, which depends on the chosen swap. Beside the geometry it keeps records for
 * tutorials and a text of each watched object's place, by which it finds out later that something
 * has moved. The preview helper is borrowed on construction, so close has to be called to return
 * it.
 */
import { Vector3 } from 'three';
import { fingerprintOf } from '../../../kernel/base/fingerprint';
import { type Anchored, anchorEdge, type EdgeAnchor, findLocalFrame } from '../../../kernel/dimension/alignFrames';
import type { SceneObject } from '../../../kernel/geometry/contracts';
import { IntersectionPlane } from '../../../kernel/geometry/intersectionPlane';
import { NO_ID } from '../../../kernel/geometry/layout';
import type { PreviewHelper } from '../../../kernel/scene/previewHelper';
import { Services } from '../../core/services';
import {
  borrowPreviewHelper,
  drawLine,
  prepareLine,
  prepareMarker,
  returnPreviewHelper,
  showMarker,
} from '../../selection/pointPicking/pointMarkers';
import type { SnappedPoint } from '../../selection/pointPicking/snappedPoint';
import type { AlignElement } from '../../tutorials/record/measuringSteps';

export type AlignSide = 'origin' | 'reference';
export type ElementMode = 'angle' | 'plane';

interface PickedEdge {
  start: Vector3;
  end: Vector3;
}

/**
 * In the order of the picked points: index 0 fills pointA, vertexAID and vertexAObjUUID of a
 * record, index 1 those of B.
 */
const CORNERS = ['A', 'B', 'C'] as const;
/**
 * Shared by all instances and expected to stay at zero, so whoever needs a vector to write into
 * takes a clone.
 */
const BESIDE = new Vector3();

/**
 * Each call makes new vectors, so the two sides never write into each other's points.
 */
const makeElement = (): AlignElement => ({
  edgeId: NO_ID,
  faceId: NO_ID,
  objectUUID: '',
  vertexAID: NO_ID,
  vertexBID: NO_ID,
  vertexCID: NO_ID,
  vertexAObjUUID: '',
  vertexBObjUUID: '',
  vertexCObjUUID: '',
  pointA: new Vector3(),
  pointB: new Vector3(),
  pointC: new Vector3(),
});

/** The same text for as long as no vertex of the object is moved. */
function describePlace({ geometry, matrix }: SceneObject): string {
  // A mesh's array can be longer than what is in use, so it is cut to three numbers for each
  // vertex: 8 vertices give 24 numbers.
  const vertices = geometry.isMesh()
    ? geometry.getVertices().subarray(0, geometry.getVertexAmount() * 3)
    : Float64Array.from(geometry.getVertices().flatMap(({ x, y, z }) => [x, y, z]));
  // The matrix belongs to the text, as moving an object as a whole changes it and leaves the
  // vertices alone.
  return [fingerprintOf(vertices), ...matrix.elements].join();
}

/** One side's marks in the view. */
class SideMarks {
  readonly #line: PreviewHelper['_previewLine'];
  readonly #marker: PreviewHelper['_previewCube'];

  constructor(line: PreviewHelper['_previewLine'], marker: PreviewHelper['_previewCube']) {
    this.#line = prepareLine(line);
    this.#marker = prepareMarker(marker);
  }

  showEdge({ start, end }: PickedEdge, anchor: Vector3): void {
    drawLine(this.#line, start, end);
    showMarker(this.#marker, anchor);
  }

  showPoint(point: Vector3): void {
    showMarker(this.#marker, point);
  }

  hide(): void {
    this.#line.visible = this.#marker.visible = false;
  }
}

/** What is laid on what: the two edges, or the point and the plane, that the user has picked; they show in the view. */
export class AlignElements {
  readonly plane = new IntersectionPlane();
  /** How each side was picked, for a recording. */
  readonly records = { origin: makeElement(), reference: makeElement() };
  /**
   * A side is missing or undefined until its edge is picked, and again after forget.
   */
  readonly edges: Partial<Record<AlignSide, PickedEdge>> = {};
  readonly swaps: Record<AlignSide, EdgeAnchor> = { origin: 'start', reference: 'start' };
  originPoint: Vector3 | undefined;
  /** It keeps its place beside the selection when that is moved back into the workspace. */
  referenceObject: SceneObject | undefined;
  readonly #marks: Record<AlignSide, SideMarks>;
  /** Of the objects that the picked places belong to. */
  #places = new Map<SceneObject, string>();

  constructor() {
    const helper = borrowPreviewHelper();
    this.#marks = {
      origin: new SideMarks(helper._previewLine2, helper._previewCube3),
      reference: new SideMarks(helper._previewLine3, helper._previewCube5),
    };
    if (this.plane._planeMesh) helper.add(this.plane._planeMesh);
    this.showPlane(false);
  }

  /**
   * The edge must be stored before anchored is asked, which reads it from this field.
   */
  setEdge(side: AlignSide, edge: PickedEdge, object?: SceneObject): void {
    this.edges[side] = edge;
    if (side === 'reference') this.referenceObject = object;
    this.#marks[side].showEdge(edge, this.anchored(side).anchor);
  }

  setOriginPoint(point: Vector3): void {
    this.originPoint = point;
    this.#marks.origin.showPoint(point);
  }

  showPlane(isShown: boolean): void {
    this.plane.updatePlaneMesh(Services.mainService.getGridSize());
    if (this.plane._planeMesh) this.plane._planeMesh.visible = isShown;
  }

  /**
   * May be called before an edge is picked: the choice is kept and takes effect in setEdge.
   */
  swap(side: AlignSide, choice: EdgeAnchor): void {
    this.swaps[side] = choice;
    const edge = this.edges[side];
    if (edge) this.#marks[side].showEdge(edge, this.anchored(side).anchor);
  }

  /**
   * Without an edge both ends are the zero vector, so callers that need a real direction have to
   * check edges first, as showLocalAxes does.
   */
  anchored(side: AlignSide): Anchored {
    const { start, end } = this.edges[side] ?? { start: BESIDE, end: BESIDE };
    return anchorEdge(start, end, this.swaps[side]);
  }

  readLocalFrame = () => findLocalFrame(this.anchored('origin').anchor, this.anchored('reference'));

  /** The axes along which an offset goes, at the reference edge. */
  showLocalAxes(isShown: boolean): void {
    const { _localAxes: axes } = Services.mainService.getTransformations();
    axes.visible = isShown && !!this.edges.reference;
    if (!axes.visible) return;
    // Position and rotation go straight into the axes; the scale is thrown away with the clone.
    this.readLocalFrame().decompose(axes.position, axes.quaternion, BESIDE.clone());
    axes.updateMatrixWorld();
  }

  /** Notes the points of a drawn edge or plane, or the origin's point. */
  recordPoints(side: AlignSide, points: readonly SnappedPoint[]): void {
    // Emptied first, so two points fill A and B while C is blank again, even if a plane of three
    // was recorded before. More than three points have no corner to go to.
    const record = this.#renewRecord(side);
    for (const [at, { point, vertexId, object }] of points.entries()) {
      const corner = CORNERS[at];
      record[`point${corner}`] = point.clone();
      record[`vertex${corner}ID`] = vertexId;
      record[`vertex${corner}ObjUUID`] = object?.uuid ?? '';
    }
  }

  recordDetail(side: AlignSide, object: SceneObject, detail: { edgeId?: number; faceId?: number }): void {
    Object.assign(this.#renewRecord(side), { objectUUID: object.uuid, ...detail });
  }

  /** What is picked are places of the scene, which stay behind when their objects are moved. */
  watchObjects(): void {
    // Blank uuids of unused corners may be in this list. The selected objects are watched as well
    // as the picked ones.
    const picked = Object.values(this.records).flatMap((record) => [
      record.objectUUID,
      ...CORNERS.map((corner) => record[`vertex${corner}ObjUUID`]),
    ]);
    const objects = Services.threejsService.getAllRealObjects(
      ({ selected, uuid }) => selected || picked.includes(uuid),
    );
    this.#places = new Map(objects.map((object) => [object, describePlace(object)]));
  }

  haveObjectsMoved(): boolean {
    // An object taken out of its parent counts as moved too. With nothing watched the answer is
    // false.
    return [...this.#places].some(([object, place]) => !object.parent || describePlace(object) !== place);
  }

  /**
   * Brings one side back to its first state: marks hidden, record emptied, swap at 'start'. The
   * plane and the local axes belong to the reference, so they go with that side only.
   */
  forget(side: AlignSide): void {
    this.#marks[side].hide();
    this.#renewRecord(side);
    this.swaps[side] = 'start';
    this.edges[side] = undefined;
    if (side === 'origin') this.originPoint = undefined;
    else {
      this.referenceObject = undefined;
      this.showPlane(false);
      this.showLocalAxes(false);
    }
  }

  forgetAll(): void {
    this.forget('origin');
    this.forget('reference');
    this.#places.clear();
  }

  /**
   * The plane's mesh is owned here, so its geometry and material are disposed of before the
   * borrowed helper is returned.
   */
  close(): void {
    this.showLocalAxes(false);
    this.plane._planeMesh?.geometry.dispose();
    this.plane._planeMesh?.material.dispose();
    returnPreviewHelper();
  }

  #renewRecord(side: AlignSide): AlignElement {
    // The record object itself stays and only its contents are exchanged, so a reference to it
    // held elsewhere remains valid.
    return Object.assign(this.records[side], makeElement());
  }
}
