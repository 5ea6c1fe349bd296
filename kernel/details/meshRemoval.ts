/*
 * Removes an edge, an edge loop, the faces around a vertex or a single face at a click. Each mode
 * supplies a plan that says what to highlight and, where removal is possible, how to do it; the
 * base class takes the hover colour and the click's edit from such plans. Edge removal tries to
 * dissolve edges before it deletes faces, and it remembers its latest plan between hovers.
 * Deletion shares one check that keeps the mesh from losing its last face.
 */
import type { Mesh } from '../geometry/contracts';
import { NO_ID } from '../geometry/layout';
import { cornersOfFace, endsOfEdge, placeInScene } from '../geometry/meshElements';
import { facesOfEdge } from '../region/elements';
import { copyWithoutFaces } from '../region/subsets';
import type { DetailHit, DetailHits, DetailsDesk, Edit, EditOperation, LessonStep } from './contracts';
import {
  canEdgeBeRemoved,
  findRemovableLoop,
  findSecondEdge,
  removeEdgeFromMesh,
  removeLoopEdgesFromMesh,
  removeTwoEdgesFromMesh,
} from './edgeRemoval';
import { edgeOfHit, facesAround, plainPlace, vertexOfHit } from './elements';
import { readMeshArrays } from './meshArrays';
import { BAD, GOOD } from './preview';

/** Deletes faces with the vertices, slots and parts that only they have. */
function withoutFaces(mesh: Mesh, faces: ArrayLike<number>): Edit {
  // Whatever the copy returns besides its geometry is passed on as slots.
  const { geometry, ...slots } = copyWithoutFaces(mesh, faces);
  return { mesh: { ...readMeshArrays(geometry), faceUVs: null }, slots };
}

/** What a click takes away. */
interface Plan {
  lesson: Pick<LessonStep, 'detailType' | 'data' | 'purpose'>;
  /**
   * Takes the colour late, since the caller picks it from whether an edit is present.
   */
  draw(color: number): void;
  /** Absent for what has to stay. */
  edit?(): Edit;
}

/** What the three removing modes share: the hover shows in green what a click takes away, in red what it can't. */
abstract class MeshRemoval implements EditOperation {
  constructor(
    protected readonly desk: DetailsDesk,
    protected readonly mesh: Mesh,
  ) {}

  /**
   * Callers take the plan apart before they use it, so draw and edit must not rely on being called
   * on the plan object.
   */
  protected abstract plan(hit: DetailHit): Plan;

  preview({ object: [hit] }: DetailHits): void {
    if (!hit) return;
    const { draw, edit } = this.plan(hit);
    draw(edit ? GOOD : BAD);
  }

  stroke({ object: [hit] }: DetailHits): Promise<void> | undefined {
    if (!hit) return undefined;
    const { edit, lesson } = this.plan(hit);
    const place = { faceId: hit.faceIndex, point: plainPlace(this.mesh, hit.point) };
    // The lesson's own data comes last and wins over the values from the hit. A face lesson has
    // empty data, so its faceId is the one that was hit.
    const data = { detailType: lesson.detailType, ...place, ...lesson.data };
    return this.desk.run({
      work: 'removing',
      refusal: 'notRemovable',
      lesson: { kind: 'clickDetail', point: hit.point, ...lesson, data },
      // Without an edit this returns undefined, and the desk is still called, with the refusal at
      // hand.
      edit: () => edit?.(),
    });
  }

  /** Undefined when no face would remain. */
  protected deleting(faces: ArrayLike<number>): Pick<Plan, 'edit'> {
    // Compares counts, so the list must name each face once. Of 12 faces, 11 may go; for all 12
    // the result is an empty object, which leaves the plan without an edit when spread into it.
    const remains = this.mesh.geometry.getFaceAmount() > faces.length;
    return remains ? { edit: () => withoutFaces(this.mesh, faces) } : {};
  }
}

/** Dissolves an edge, or its whole loop, into the faces around; else deletes its faces when the solid may open. */
export class MeshRemoveEdge extends MeshRemoval {
  /** Looking for a loop takes long on a large solid. */
  #known: { edge: number; isLoopWanted: boolean; plan: Plan } | undefined;

  protected plan(hit: DetailHit): Plan {
    const edge = edgeOfHit(this.mesh, hit);
    const isLoopWanted = this.desk.settings.loopFinding;
    // One plan is kept, for one edge and one loop setting; a change of either has it found anew.
    if (this.#known?.edge !== edge || this.#known.isLoopWanted !== isLoopWanted)
      this.#known = { edge, isLoopWanted, plan: this.#find(edge) };
    return this.#known.plan;
  }

  override stroke(hits: DetailHits): Promise<void> | undefined {
    // Clearing beforehand makes the click plan from the current geometry and settings instead of
    // the hover's plan. Clearing afterwards keeps the next hover from using a plan made before the
    // edit.
    this.clean();
    const stroke = super.stroke(hits);
    this.clean();
    return stroke;
  }

  clean(): void {
    this.#known = undefined;
  }

  /**
   * Goes from the gentlest removal to the harshest: a whole loop, a pair of edges, one edge, and
   * last the deletion of the faces beside it. The first that is possible decides both the
   * highlight and the edit.
   */
  #find(edge: number): Plan {
    const { geometry } = this.mesh;
    // Takes the edges now and the colour later; each edge gives two scene points, one line.
    const drawing = (edges: readonly number[]) => (color: number) =>
      this.desk.preview.showLines(
        'edges',
        edges.flatMap((id) => endsOfEdge(geometry, id).flatMap((vertex) => [...placeInScene(this.mesh, vertex)])),
        color,
      );
    const { edges, canLoopBeRemoved } = this.desk.settings.loopFinding
      ? findRemovableLoop(geometry, edge)
      : { edges: [], canLoopBeRemoved: false };
    const describe = (what: string) => ({
      lesson: {
        detailType: 'edge',
        data: { edgeId: edge },
        purpose: `remove ${what} from the selected object`,
      } as const,
    });
    if (canLoopBeRemoved)
      return {
        ...describe('Edge loop'),
        draw: drawing(edges),
        edit: () => ({ mesh: removeLoopEdgesFromMesh(geometry, edges) }),
      };
    const second = findSecondEdge(geometry, edge);
    // The pair is highlighted together because both edges go in one edit.
    if (second !== NO_ID)
      return {
        ...describe('Edge loop'),
        draw: drawing([edge, second]),
        edit: () => ({ mesh: removeTwoEdgesFromMesh(geometry, edge, second) }),
      };
    const draw = drawing([edge]);
    if (canEdgeBeRemoved(geometry, edge))
      return { ...describe('Edge'), draw, edit: () => ({ mesh: removeEdgeFromMesh(geometry, edge) }) };
    // Deleting faces would open the solid, so the plan stays without an edit and the edge is shown
    // in red.
    if (this.desk.settings.keepObjectManifold) return { ...describe('Edge'), draw };
    return {
      ...describe('Edge'),
      draw,
      ...this.deleting(facesOfEdge(geometry, edge).filter((face) => face !== NO_ID)),
    };
  }
}

/** Deletes the faces around a vertex. */
export class MeshRemoveVertex extends MeshRemoval {
  protected plan(hit: DetailHit): Plan {
    const vertex = vertexOfHit(this.mesh, hit);
    const draw = (color: number) => this.desk.preview.showMarker(placeInScene(this.mesh, vertex), color);
    const lesson = {
      detailType: 'vertex',
      data: { vertexId: vertex },
      purpose: 'remove Vertex from the selected object',
    } as const;
    // All faces around the vertex go at once; if the mesh has no others, the vertex is shown in
    // red and stays.
    return { lesson, draw, ...this.deleting(facesAround(this.mesh.geometry, vertex)) };
  }
}

export class MeshRemoveFace extends MeshRemoval {
  protected plan({ faceIndex = NO_ID }: DetailHit): Plan {
    const places = Array.from(cornersOfFace(this.mesh.geometry, faceIndex), (corner) =>
      placeInScene(this.mesh, corner),
    );
    // A fan from the first corner covers the face: four corners give triangles 0-1-2 and 0-2-3,
    // nine numbers each.
    const fan = places.slice(2).flatMap((place, at) => [...places[0], ...places[at + 1], ...place]);
    const lesson = { detailType: 'face', data: {}, purpose: 'remove Face from the selected object' } as const;
    const draw = (color: number) => this.desk.preview.showFaces(fan, color);
    // Refused only for a mesh with a single face, as 1 > 1 fails.
    return { lesson, draw, ...this.deleting([faceIndex]) };
  }
}
