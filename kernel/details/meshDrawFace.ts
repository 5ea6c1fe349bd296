/*
 * Collects the corners of a new face over several clicks and adds the face once its outline
 * closes. Hovers and clicks pass their hits to #findPoint, which picks a corner, and #plan decides
 * whether that corner continues the outline in #points or closes it. The preview draws the
 * outcome; stroke stores the corner or hands the outlines to the desk. Corners are kept in mesh
 * coordinates and turned into scene ones for drawing, while guide places are worked out in the
 * scene. The first corner has to be a vertex, because closing and the search for holes start from
 * its edges.
 */
import type { Vector3 } from 'three';
import type { Mesh } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { endsOfEdge, placeInScene } from '../geometry/meshElements';
import { type SnapResult, snapToTopology, snapToVerticesUsingPlanes } from '../profile/editing/snapping';
import type { DetailHit, DetailHits, DetailsDesk, EditOperation, FurtherHits, LessonStep } from './contracts';
import { findHole } from './edgeDrawing';
import { edgesOfVertex } from './edgeWalks';
import { toLocal, vertexOfHit } from './elements';
import { addDrawnFaceToMesh, fillDrawnOutline, isFaceThere, type OutlinePoint } from './faceDrawing';
import { roundToStep } from './offsets';
import { BAD, GOOD, PENDING, PLAIN } from './preview';
import { openEdgesAt, readVertex } from './surfacePoints';

/** A vertex so near to the pointer is meant, in millimetres. */
const VERTEX_REACH = 5;
const [FACE_MIDDLE, VERTEX_RATIO, EDGE_RATIO] = [5, 0.05, 0.1];

/** What a click would do. */
interface Plan {
  /** The first has the clicked point at its end, unless that is where it began. */
  outlines: OutlinePoint[][];
  /**
   * Decides what stroke does: true builds the face, false only stores the point.
   */
  closes: boolean;
  /**
   * Its vertex is NO_ID for a place on a guide or a profile.
   */
  point: OutlinePoint;
  /** The point is level with this vertex. */
  levelWith: number;
}

/** Draws a face corner by corner: from vertex to vertex, or over places on guide lines and sketches. */
export class MeshDrawFace implements EditOperation {
  readonly keepsOnReturn = true;
  readonly #desk: DetailsDesk;
  readonly #mesh: Mesh;
  /**
   * In click order and without the corner under the pointer. The first one is a vertex of the
   * mesh.
   */
  #points: OutlinePoint[] = [];
  /** Guide points are drawn level with these before all others: the border around the first vertex, or its neighbours. */
  #nearVertices: number[] = [];

  constructor(desk: DetailsDesk, mesh: Mesh) {
    this.#desk = desk;
    this.#mesh = mesh;
  }

  /**
   * Vertex points are asked for before the first corner even with vertex snapping off, as nothing
   * else can begin an outline. Guides make sense only once there is a corner to draw them from.
   */
  get furtherHits(): readonly FurtherHits[] {
    const { snapToGuides, snapToProfiles } = this.#desk.snapSettings;
    return [
      ...(this.#points.length === 0 || this.#desk.snapSettings.snapToVertices ? (['vertexPoints'] as const) : []),
      ...(snapToGuides && this.#points.length > 0 ? (['guides'] as const) : []),
      ...(snapToProfiles ? (['profiles'] as const) : []),
    ];
  }

  preview(hits: DetailHits, isDragging: boolean): void {
    const plan = isDragging ? undefined : this.#plan(hits);
    if (!plan) return;
    const { preview } = this.#desk;
    const { outlines, closes, point, levelWith } = plan;
    const isLevel = levelWith !== NO_ID;
    if (isLevel) preview.showSecondMarker(placeInScene(this.#mesh, levelWith), PLAIN);
    // The level line takes mesh coordinates because #draw converts them, unlike the marker above,
    // which needs the scene place at once.
    this.#draw(outlines, closes, isLevel ? [readVertex(this.#mesh.geometry, levelWith), point.place] : []);
    preview.showMarker(this.#toScene(point.place), closes ? GOOD : PENDING);
  }

  stroke(hits: DetailHits): Promise<void> | undefined {
    const plan = this.#plan(hits);
    if (!plan) return undefined;
    if (!plan.closes) {
      this.#add(plan.point);
      return undefined;
    }
    const { geometry } = this.#mesh;
    // Cleaning first is possible because the plan holds its own outline arrays; emptying #points
    // doesn't change them.
    this.clean();
    return this.#desk.run({
      work: 'adding',
      refusal: 'notDrawable',
      lesson: this.#describe(plan.point),
      edit() {
        // Falsy arrays are passed on as they are, so the desk gets no mesh when the outline can't
        // be added.
        const arrays = addDrawnFaceToMesh(geometry, plan.outlines);
        return arrays && { mesh: arrays };
      },
    });
  }

  /** Sets the length of the last side, when its end is free. */
  takeTypedValue(length: number): void {
    const [before, last] = this.#points.slice(-2);
    // With a single corner there is no last side, and a corner on a vertex must stay on it.
    if (!last || last.vertex !== NO_ID) return;
    const way = last.place.clone().sub(before.place).normalize();
    // Moves the stored corner itself, so later sides start from the new place. From (0, 0, 0)
    // towards (30, 40, 0), a typed 100 gives (60, 80, 0).
    last.place.copy(before.place).addScaledVector(way, length);
    this.#showGuides(last, before);
    this.#draw([this.#points], false);
  }

  clean(): void {
    this.#desk.preview.hideGuides();
    // Guides are hidden even without corners, but the undo flag is reset only if an outline was
    // begun. #nearVertices may stay, as the next first corner replaces it before it is read.
    if (this.#points.length === 0) return;
    this.#points = [];
    this.#desk.setCancelToolPreviewOnUndo(false);
  }

  #toScene = (place: Vector3): Vector3 => place.clone().applyMatrix4(this.#mesh.matrixWorld);

  #add(point: OutlinePoint): void {
    const { label } = this.#desk;
    const before = this.#points.at(-1);
    // Filled once per outline, from its first corner, and kept for the corners that follow.
    if (!before) this.#nearVertices = this.#listNearVertices(point.vertex);
    this.#points.push(point);
    this.#desk.noteClick(this.#describe(point));
    this.#showGuides(point, before);
    this.#desk.setCancelToolPreviewOnUndo(true);
    // A label that is disabled forgets its value.
    if (point.vertex === NO_ID) label.enable();
    else label.disable();
    label.setValue(before ? before.place.distanceTo(point.place) : 0);
    label.focus();
  }

  #describe = ({ vertex, place }: OutlinePoint): LessonStep => ({
    kind: 'click',
    point: this.#toScene(place),
    isOnGuide: vertex === NO_ID,
    data: { vertexId: vertex },
    purpose: 'draw a face',
  });

  #showGuides({ place, vertex }: OutlinePoint, before: OutlinePoint | undefined): void {
    const { preview, snapSettings, gridSize } = this.#desk;
    const previous = before && this.#toScene(before.place);
    if (snapSettings.snapToGuides) preview.showGuides(this.#mesh, previous, this.#toScene(place), vertex, gridSize);
    else preview.hideGuides();
  }

  /** Green closes the face, yellow goes on, red can't be filled. */
  #draw(outlines: readonly OutlinePoint[][], closes: boolean, level: readonly Vector3[] = []): void {
    const { preview } = this.#desk;
    // An outline of fewer than three corners adds no patch and doesn't count as a failure. An
    // undefined result survives flatMap as one entry, which is how a face that is already there,
    // or can't be filled, turns the whole drawing red.
    const patches = outlines.flatMap((outline) => {
      if (outline.length < 3) return [];
      if (closes && isFaceThere(this.#mesh.geometry, outline)) return undefined;
      const placeOf = (at: number, out: Vector3) => out.copy(outline[at].place);
      const faces = fillDrawnOutline([...outline.keys()], placeOf);
      // Splits each face into a fan of triangles: corners 0, 1, 2, 3 give 0-1-2 and 0-2-3.
      return faces?.flatMap((corners) =>
        corners.slice(2).flatMap((corner, at) => [corners[0], corners[at + 1], corner].map((id) => outline[id].place)),
      );
    });
    const isFilled = patches.every((place) => place !== undefined);
    const color = isFilled ? (closes ? GOOD : PENDING) : BAD;
    const [first] = outlines;
    // The index counts from the sliced list, so first[at] is the corner before the current one.
    // Sides are drawn for the first outline only, patches for all of them.
    const sides = first.slice(1).flatMap(({ place }, at) => [first[at].place, place]);
    if (closes) sides.push(first[first.length - 1].place, first[0].place);
    const flatten = (places: readonly Vector3[]) => places.flatMap((place) => [...this.#toScene(place)]);
    preview.showLines('edges', flatten([...sides, ...level]), color);
    if (isFilled && patches.length > 0) preview.showFaces(flatten(patches), color);
  }

  /** Nothing when the pointer is nowhere that counts. */
  #plan(hits: DetailHits): Plan | undefined {
    const found = this.#findPoint(hits);
    if (!found) return undefined;
    const { point, levelWith } = found;
    const [first] = this.#points;
    if (!first) return { outlines: [[point]], closes: false, point, levelWith };
    const throughHole = this.#alongHole(point);
    if (throughHole) return { outlines: throughHole, closes: true, point, levelWith };
    // Clicking the first corner again closes the outline without adding that corner twice.
    const isFirst = point.vertex === first.vertex;
    // A neighbour of the first vertex closes too, because an edge already joins them. Two stored
    // corners are needed, or the outline would have just two in all.
    const closes = isFirst || (this.#points.length > 1 && this.#isBesideFirst(point.vertex));
    return { outlines: [isFirst ? [...this.#points] : [...this.#points, point]], closes, point, levelWith };
  }

  #listNearVertices(vertex: number): number[] {
    const { geometry } = this.#mesh;
    const holes = openEdgesAt(geometry, vertex).map((edge) => findHole(geometry, edge) ?? []);
    // Vertices can repeat here: without a hole, each edge adds both its ends, so the first vertex
    // comes once for each of its edges.
    return holes.length > 0
      ? holes.flat()
      : [...edgesOfVertex(geometry, vertex)].flatMap((edge) => endsOfEdge(geometry, edge));
  }

  #isBesideFirst(vertex: number): boolean {
    const { geometry } = this.#mesh;
    const [first] = this.#points;
    return (
      vertex !== NO_ID &&
      edgesOfVertex(geometry, first.vertex).some((edge) => endsOfEdge(geometry, edge).includes(vertex))
    );
  }

  /** Closes the outline along the border of the hole on which it began: from one vertex alone, on both sides. */
  #alongHole({ vertex }: OutlinePoint): OutlinePoint[][] | undefined {
    const { geometry } = this.#mesh;
    const [first] = this.#points;
    if (!this.#desk.settings.automaticPathFinding || vertex === NO_ID || vertex === first.vertex) return undefined;
    const holes = openEdgesAt(geometry, first.vertex).map((edge) => findHole(geometry, edge));
    const hole = holes.find((vertices) => vertices?.includes(vertex));
    if (!hole) return undefined;
    const start = hole.indexOf(first.vertex);
    // Turns the border so that it starts at the first corner. For F, a, b, V, c, d and a click on
    // V, back becomes V, b, a and on becomes V, c, d.
    const turned = [...hole.slice(start), ...hole.slice(0, start)];
    const at = turned.indexOf(vertex);
    const pointAt = (id: number): OutlinePoint => ({ vertex: id, place: readVertex(geometry, id) });
    const [back, on] = [turned.slice(1, at + 1).reverse(), turned.slice(at)].map((ids) => ids.map(pointAt));
    // Corners drawn so far are closed along one side, chosen by where the vertex lies in the
    // border. Of six vertices, index 4 takes the way on, index 2 the way back.
    if (this.#points.length > 1) return [[...this.#points, ...(at >= Math.floor(turned.length / 2) ? on : back)]];
    // Both outlines share the side from F to V: F, V, b, a and F, V, c, d. If V is next to F, one
    // way holds two corners and is dropped.
    return [back, on].map((way) => [first, ...way]).filter(({ length }) => length > 2);
  }

  #findPoint(hits: DetailHits): { point: OutlinePoint; levelWith: number } | undefined {
    const { snapToVertices } = this.#desk.snapSettings;
    const isBegun = this.#points.length > 0;
    const [hit] = hits.object;
    const mayBeVertex = snapToVertices || !isBegun || hit?.vertexId !== undefined;
    const [marker] = hits.vertexPoints ?? [];
    // Beside the border of a hole, the pointer sees a face far behind it.
    const isMarker = !hit || (marker?.distance ?? Number.POSITIVE_INFINITY) < (hit.distance ?? 0) - VERTEX_REACH;
    let vertex = NO_ID;
    if (mayBeVertex) vertex = isMarker ? (marker?.index ?? NO_ID) : vertexOfHit(this.#mesh, hit, VERTEX_REACH);
    if (vertex !== NO_ID)
      return { point: { vertex, place: readVertex(this.#mesh.geometry, vertex) }, levelWith: NO_ID };
    // Guides and profiles can continue an outline but never begin one.
    if (!isBegun) return undefined;
    const [guide] = hits.guides ?? [];
    // Cloned because #placeOnGuide changes the place it is given.
    if (guide) return this.#placeOnGuide(guide.point.clone());
    const [profile] = hits.profiles ?? [];
    return profile && { point: { vertex, place: toLocal(this.#mesh, snapToProfile(profile)) }, levelWith: NO_ID };
  }

  #placeOnGuide(place: Vector3): { point: OutlinePoint; levelWith: number } {
    const { settings, snapSettings } = this.#desk;
    const last = this.#toScene(this.#points[this.#points.length - 1].place);
    if (settings.autoPrecision) {
      const length = roundToStep(last.distanceTo(place), settings.minStepSize);
      // Slides the place along its line from the last corner, keeping the direction. With the
      // corner at x = 10 and a rounded length of 25, a place further along x ends at 35.
      place.sub(last).setLength(length).add(last);
    }
    const levelWith = snapSettings.snapToVertices
      ? snapToVerticesUsingPlanes([this.#mesh], last, place, { [this.#mesh.uuid]: this.#nearVertices }).snappedVertexId
      : NO_ID;
    // Conversion to mesh coordinates comes last, since rounding and levelling both work in the
    // scene.
    return { point: { vertex: NO_ID, place: toLocal(this.#mesh, place) }, levelWith };
  }
}

function snapToProfile({ point, object, type, ...hit }: DetailHit): Vector3 {
  if (!object) return point;
  const { edgeId = NO_ID, splineId = NO_ID, arcId = NO_ID, bufferIndex = NO_ID } = hit;
  const result: SnapResult = {
    point: point.clone(),
    snappedToTopology: 'none',
    object,
    type,
    faceId: NO_ID,
    edgeId,
    splineId,
    arcId,
    bufferIndex,
  };
  // The result is read back from the object passed in, whose point starts as a clone of the hit's
  // point. Ids that the hit lacks are set to NO_ID beforehand.
  snapToTopology(result, FACE_MIDDLE, VERTEX_RATIO, EDGE_RATIO);
  return result.point;
}
