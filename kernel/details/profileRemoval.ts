/*
 * Takes lines and vertices out of a sketch profile, and merges or moves its vertices. The two
 * operation classes find what lies under the hit, colour a preview by whether it may go, and hand
 * the desk an edit that repeats the check when it is called. The functions below them do their
 * work on a clone of the source and pass the result through finishSketch. Where a removal or merge
 * would leave no line at all, they return undefined instead of an empty profile.
 */
import { Vector3 } from 'three';
import type { Profile, ProfileGeometry } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { placeInScene } from '../geometry/meshElements';
import { joins, otherEnd } from '../profile/edgePaths';
import { listLines, onlyLine, segmentsOfLine } from '../region/elements';
import { copyWithoutLines } from '../region/subsets';
import type { DetailHits, DetailsDesk, Edit, EditOperation } from './contracts';
import { plainPlace, vertexOfHit } from './elements';
import { BAD, GOOD } from './preview';
import { finishSketch } from './sketchEditor';
import { findLine, nameLine } from './sketchPoints';
import { type MoveOption, meet } from './vertexCollapse';

/**
 * Edges, splines and arcs count alike, so a profile made of a single arc is as much at its last
 * line as one made of a single edge.
 */
const countLines = (profile: ProfileGeometry): number =>
  profile.getEdges().length + profile.getSplines().length + profile.getArcs().length;

/** Takes an edge, a spline or an arc away, with the vertices that nothing else uses. */
export class ProfileRemoveEdge implements EditOperation {
  constructor(
    private readonly desk: DetailsDesk,
    private readonly object: Profile,
  ) {}

  preview({ object: [hit] }: DetailHits): void {
    const line = hit && findLine(hit);
    if (!line) return;
    const { geometry, matrixWorld } = this.object;
    const positions = geometry.getPositions();
    // A segment takes six numbers, two ends of three, so segment 2 starts at 12 and its far end at
    // 15. The clone of the hit point is only a vector to read into; the matrix then brings each
    // end into the scene.
    const places = listLines(geometry, onlyLine(line.kind, line.id))
      .flatMap(segmentsOfLine)
      .flatMap((segment) => [segment * 6, segment * 6 + 3])
      .flatMap((at) => [...hit.point.clone().fromArray(positions, at).applyMatrix4(matrixWorld)]);
    this.desk.preview.showLines('edges', places, this.#canBeRemoved() ? GOOD : BAD);
  }

  stroke({ object: [hit] }: DetailHits): Promise<void> | undefined {
    const line = hit && findLine(hit);
    if (!line) return undefined;
    return this.desk.run({
      work: 'removing',
      refusal: 'notRemovable',
      lesson: {
        kind: 'clickDetail',
        detailType: line.kind,
        point: hit.point,
        data: { detailType: line.kind, ...nameLine(line), point: plainPlace(this.object, hit.point) },
        purpose: 'remove Edge from the selected object',
      },
      // Evaluated when the desk calls it, on the geometry the object has by then; undefined when
      // the line is the last one.
      edit: () =>
        this.#canBeRemoved()
          ? { profile: finishSketch(copyWithoutLines(this.object.geometry, onlyLine(line.kind, line.id))) }
          : undefined,
    });
  }

  #canBeRemoved = (): boolean => countLines(this.object.geometry) > 1;
}

/** What is left without a vertex: two edges there become one, others and arcs go, splines only lose it. */
export function removeProfileVertex(source: ProfileGeometry, vertex: number): ProfileGeometry | undefined {
  const profile = source.topologyClone();
  const edgesThere = profile.getEdges().filter(({ a, b }) => a === vertex || b === vertex);
  // Edges, splines and arcs, in that order. At first all edges at the vertex are to go; exactly
  // two of them may be joined below.
  const gone: [number[], number[], number[]] = [edgesThere.map(({ _ID }) => _ID), [], []];
  if (edgesThere.length === 2) {
    const [first, second] = edgesThere;
    const [start, end] = [otherEnd(first, vertex), otherEnd(second, vertex)];
    const isJoined = profile.getEdges().some((edge) => joins(edge, start, end));
    // Joining would give an edge from a vertex to itself when both edges end at the same place, or
    // a second edge between two vertices. Without vertex 1, a square 0-1-2-3 gets the edge 0-2,
    // but in a triangle 0-1-2 that edge exists already, so both edges at 1 go.
    if (start !== end && !isJoined) {
      gone[0] = [first._ID];
      // The second edge lives on and takes over the far end of the first, on the side where the
      // vertex was, so it keeps its direction.
      if (second.a === vertex) second.a = start;
      else second.b = start;
    }
  }
  for (const [id, spline] of profile.getSplines().entries()) {
    const kept = spline.vertexIds.filter((one) => one !== vertex);
    if (kept.length === spline.vertexIds.length) continue;
    // A closed spline names its seam twice, and the filter drops both. From 4,7,9,8,4 without 4
    // comes 7,9,8, closed again as 7,9,8,7; from 4,7,9,4 only the open 7,9 is left.
    const wasItsSeam = spline.vertexIds[0] === vertex && spline.vertexIds.at(-1) === vertex;
    if (kept.length < 2) gone[1].push(id);
    else if (wasItsSeam && kept.length > 2) kept.push(kept[0]);
    spline.vertexIds = kept;
  }
  for (const [id, arc] of profile.getArcs().entries()) if (arc.vertexIds.includes(vertex)) gone[2].push(id);
  // The clone still holds the lines that are to go, so equal counts mean that nothing would
  // remain. A joined edge is not among them and counts as left.
  if (countLines(profile) === gone.flat().length) return undefined;
  return finishSketch(copyWithoutLines(profile, gone));
}

export class ProfileRemoveVertex implements EditOperation {
  constructor(
    private readonly desk: DetailsDesk,
    private readonly object: Profile,
  ) {}

  preview({ object: [hit] }: DetailHits): void {
    const vertex = hit ? vertexOfHit(this.object, hit) : NO_ID;
    if (vertex === NO_ID) return;
    this.desk.preview.showMarker(placeInScene(this.object, vertex), this.#canBeRemoved(vertex) ? GOOD : BAD);
  }

  stroke({ object: [hit] }: DetailHits): Promise<void> | undefined {
    const vertex = hit ? vertexOfHit(this.object, hit) : NO_ID;
    // Without a hit the vertex is NO_ID already; testing the hit too lets the compiler accept
    // hit.point below.
    if (!hit || vertex === NO_ID) return undefined;
    return this.desk.run({
      work: 'removing',
      refusal: 'notRemovable',
      lesson: {
        kind: 'clickDetail',
        detailType: 'vertex',
        point: hit.point,
        data: { detailType: 'vertex', vertexId: vertex, point: plainPlace(this.object, hit.point) },
        purpose: 'remove Vertex from the selected object',
      },
      edit: () => {
        const profile = this.#canBeRemoved(vertex) ? removeProfileVertex(this.object.geometry, vertex) : undefined;
        return profile && { profile };
      },
    });
  }

  /** A line that does not pass through it remains, or a spline with two others. */
  #canBeRemoved(vertex: number): boolean {
    const { geometry } = this.object;
    const { edgeIds, splineIds, arcIds } = geometry.getVertices()[vertex];
    // The sets count a curve once even if its id is listed twice at the vertex. The two edges of a
    // path with no other line give 2 > 2, so its middle vertex is refused before any join is
    // tried.
    if (countLines(geometry) > edgeIds.length + new Set(splineIds).size + new Set(arcIds).size) return true;
    return splineIds.some((id) => geometry.getSplines()[id].vertexIds.filter((one) => one !== vertex).length > 1);
  }
}

/** Makes the second vertex the first. Nothing when a curve would lose its shape, or no line would remain. */
function mergeProfileVertices(profile: ProfileGeometry, first: number, second: number): ProfileGeometry | undefined {
  const nameOf = (vertex: number) => (vertex === second ? first : vertex);
  const gone: [number[], number[], number[]] = [[], [], []];
  const pairs = new Set<string>();
  for (const [id, edge] of profile.getEdges().entries()) {
    [edge.a, edge.b] = [nameOf(edge.a), nameOf(edge.b)];
    // The smaller id comes first, so 3-5 and 5-3 share a key. Merging 2 into 1 in a triangle turns
    // its edges into 0-1, 1-1 and 1-0: the second has no length, the third repeats the first, and
    // both go.
    const key = `${Math.min(edge.a, edge.b)},${Math.max(edge.a, edge.b)}`;
    if (edge.a === edge.b || pairs.has(key)) gone[0].push(id);
    pairs.add(key);
  }
  for (const spline of profile.getSplines()) {
    // Drops an id equal to the one before it: with 5 renamed to 3, the row 3,5,8 becomes 3,3,8 and
    // then 3,8. A closed spline keeps its seam at both ends, since first and last are not
    // compared.
    spline.vertexIds = spline.vertexIds.map(nameOf).filter((id, at, ids) => id !== ids[at - 1]);
    if (spline.vertexIds.length < 2) return undefined;
  }
  for (const arc of profile.getArcs()) {
    arc.vertexIds = arc.vertexIds.map(nameOf);
    // An arc needs all its vertices to differ; one that repeats a vertex gives up the whole merge.
    if (new Set(arc.vertexIds).size < arc.vertexIds.length) return undefined;
  }
  return countLines(profile) > gone.flat().length ? finishSketch(copyWithoutLines(profile, gone)) : undefined;
}

/** Without a gap the two vertices become one. */
export function collapseProfileVertices(
  source: ProfileGeometry,
  first: number,
  second: number,
  moveOption: MoveOption,
  gap: number,
): Edit | undefined {
  const profile = source.topologyClone();
  const [one, other] = [profile.getVertices()[first], profile.getVertices()[second]];
  const [firstPlace, secondPlace] = meet(new Vector3().copy(one), new Vector3().copy(other), moveOption, gap);
  one.copy(firstPlace);
  other.copy(secondPlace);
  // Both vertices are placed before the merge, and the lines then name the first, so its new place
  // is the one that counts.
  const collapsed = gap === 0 ? mergeProfileVertices(profile, first, second) : finishSketch(profile);
  return collapsed && { profile: collapsed };
}

/**
 * The place is in the profile's own coordinates, as it is copied straight into the vertex. No line
 * is dropped, so there is always an edit.
 */
export function moveProfileVertex(source: ProfileGeometry, vertex: number, place: Vector3): Edit {
  const profile = source.topologyClone();
  profile.getVertices()[vertex].copy(place);
  return { profile: finishSketch(profile) };
}
