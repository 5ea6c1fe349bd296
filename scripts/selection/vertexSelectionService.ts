import type { Color, Vector3 } from 'three';
import { TUTORIAL_HIGHLIGHT_COLOR_DESELECT, TUTORIAL_HIGHLIGHT_COLOR_SELECT } from '../../kernel/base/constants';
import type { Geometry, Ids, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { NO_ID } from '../../kernel/geometry/layout';
import { cornersOfFace, endsOfEdge } from '../../kernel/geometry/meshElements';
import {
  findLooseEdges,
  findNearestVertex,
  isVertexSelected,
  LINE_KINDS,
  linesOf,
  listLines,
  verticesOfLine,
} from '../../kernel/region/elements';
import { forEachListed, mergeIds } from '../../kernel/region/idLists';
import { findSketchVertexLoop, thinOut } from '../../kernel/region/loops';
import { LISTS_OF_FREE } from '../../kernel/scene/partTree';
import { Services } from '../core/services';
import type { RegionSelectionToolMode } from '../tools/regionPickingModes';
import type { LoopOrRingSelectionData } from './faceSelectionService';
import { Anchor } from './regions/anchor';
import { LoopPicker } from './regions/loopPicker';
import { PickedElements } from './regions/pickedElements';
import { controller, flagVertices, isAnyObject, type RegionDraft, region } from './regions/regionRecord';

/** The vertices picked on one object. */
interface VertexSelectionService {
  selectVertices(object: SceneObject, vertexIds: readonly number[]): void;
  deselectVertices(): void;
  deselectVertex(vertexId: number): void;
  deselectVerticesByIds(vertexIds: readonly number[]): void;
  selectAllVertices(object: SceneObject): void;
  /** Selects the ends of the open edges and answers how many there are. */
  selectLooseVertices(object: SceneObject): number;
  inverseVertexSelection(): void;
  /** The nearest corner of a face, or vertex of a line; -1 when there is none within the limit. */
  findVertex(
    object: SceneObject,
    elementId: number,
    point: Vector3,
    kind?: string,
    limited?: boolean,
    limit?: number,
  ): number;
  highlightVertex(object: SceneObject, vertexId: number, color?: Color): void;
  clearHighlight(): void;
  tutorialHighlightVertex(object: SceneObject, vertexIds: readonly number[], toDeselect?: boolean): void;
  clearTutorialHighlight(): void;
  loopSelectionPick(object: SceneObject, vertexId: number): Promise<void>;
  updateSelectionLoop(): void;
  clearLoopSelection(): void;
  getLoopOrRingSelectionData(): LoopOrRingSelectionData;
  setLoopOrRingSelectionFromData(data: LoopOrRingSelectionData): void;
  getVertexIds(): readonly number[];
  getVertexContainer(): SceneObject | undefined;
  areAllVerticesSelected(): boolean;
  populateFindVertexPickingMode(mode: RegionSelectionToolMode): void;
}

declare module '../core/services' {
  interface ServiceMap {
    vertexSelectionService: VertexSelectionService;
  }
}

/** A vertex is taken for the one at a place within this distance, in millimetres. */
const VERTEX_REACH = 0.5;

const pickedIds = () => region()._selectedVertexIds;

/** Colours the dots on the vertices by their flags, the pointer and the marks of a tutorial. */
class PointMarks {
  readonly #hovered = new Anchor<SceneObject>();
  #hoveredId = NO_ID;
  readonly #marked = new Anchor<SceneObject>();
  #markedIds: Record<number, boolean> = {};
  #toDeselect = false;

  drawAll(object: SceneObject): void {
    controller().showVertexVisualization(object, false, this.#marksOn(object), this.#toDeselect);
  }

  highlight(object: SceneObject, vertex: number, color = Services.mainService.getHighlightColor()): void {
    if (vertex === NO_ID || isVertexSelected(object, vertex)) return;
    this.clearHighlight();
    controller().highlightOnGivenPoint(vertex, color);
    this.#hovered.hold(object);
    this.#hoveredId = vertex;
  }

  clearHighlight(): void {
    const object = this.#hovered.release();
    if (!object || isVertexSelected(object, this.#hoveredId)) return;
    const isAwaited = this.#marksOn(object)[this.#hoveredId] === true && !this.#toDeselect;
    controller().clearHighlight(isAwaited, this.#toDeselect);
  }

  mark(object: SceneObject, vertices: readonly number[], toDeselect = false): void {
    if (this.#marked.object !== object) this.clearMarks();
    this.#marked.hold(object);
    this.#toDeselect = toDeselect;
    for (const vertex of vertices) this.#markedIds[vertex] = true;
    const color = toDeselect ? TUTORIAL_HIGHLIGHT_COLOR_DESELECT : TUTORIAL_HIGHLIGHT_COLOR_SELECT;
    controller().highlightOnGivenPoints(vertices, color);
  }

  clearMarks(): void {
    const object = this.#marked.release();
    if (object) controller().clearHighlightOnGivenPoints(object, Object.keys(this.#markedIds).map(Number));
    this.#markedIds = {};
  }

  #marksOn(object: SceneObject): Record<number, boolean> {
    return this.#marked.object === object ? this.#markedIds : {};
  }
}

const marks = new PointMarks();

/** Edges and polygons that are picked at the same time move along. */
function measureOnMesh(geometry: Geometry, draft: RegionDraft): void {
  const { _selectedEdgeIds, _selectedPolygonIds } = region();
  const normals = geometry.getVertexNormals();
  for (const vertex of pickedIds()) draft.addNormal(normals, vertex);
  for (const vertex of _selectedEdgeIds.flatMap((edge) => endsOfEdge(geometry, edge))) {
    draft.addNormal(normals, vertex, 0.5);
    draft.addVertex(vertex);
  }
  for (const polygon of _selectedPolygonIds) {
    draft.addNormal(geometry.getPolygonNormals(), polygon);
    forEachListed(geometry.getPolygonVertexStartCount(), geometry.getPolygonVertexIds(), polygon, draft.addVertex);
  }
}

const picked = new PickedElements<SceneObject>({
  accepts: isAnyObject,
  lists: () => [pickedIds()],
  amounts: ({ geometry }) => [geometry.getVertexAmount()],
  free: LISTS_OF_FREE.vertex,
  mark({ geometry }, draft) {
    for (const vertex of pickedIds()) draft.addVertex(vertex);
    if (geometry.isMesh()) {
      measureOnMesh(geometry, draft);
      return;
    }
    const edges = listLines(geometry, [region()._selectedEdgeIds, [], []]);
    for (const vertex of edges.flatMap(verticesOfLine)) draft.addVertex(vertex);
  },
  unmark: (object) => flagVertices(object, pickedIds(), false),
  showVertexPoints: (object) => marks.drawAll(object),
  clearHighlight: () => marks.clearHighlight(),
});

function selectVertices(object: SceneObject, vertices: readonly number[]): void {
  if (vertices.length === 0) return;
  const { threejsService } = Services;
  marks.clearHighlight();
  threejsService.deselectObjects(threejsService.getSelectedObjectUUIDs().filter((uuid) => uuid !== object.uuid));
  picked.add(object, [vertices]);
}

function showOne(object: SceneObject, vertex: number, selected: boolean): void {
  flagVertices(object, [vertex], selected);
  marks.drawAll(object);
}

const loops = new LoopPicker<SceneObject>({
  accepts: isAnyObject,
  selectedIds: pickedIds,
  select: selectVertices,
  deselectAll: () => picked.clear(),
  showFirstPick: (object, vertex) => showOne(object, vertex, true),
  hideFirstPick: (object, vertex) =>
    showOne(object, vertex, picked.container === object && region()._verticesToTransform.includes(vertex)),
  count: ({ forward }) => forward.length,
  choose: ({ forward }, pattern) => thinOut(forward, pattern),
  startsOver: true,
});

async function loopSelectionPick(object: SceneObject, vertex: number): Promise<void> {
  const { geometry } = object;
  loops.turnTo(object);
  loops.pick(object, vertex, (first) =>
    geometry.isMesh() ? undefined : findSketchVertexLoop(geometry, first, vertex),
  );
}

function selectLooseVertices(object: SceneObject): number {
  if (!isMesh(object)) return 0;
  const { geometry } = object;
  const ends = findLooseEdges(geometry).flatMap((edge) => endsOfEdge(geometry, edge));
  const loose = mergeIds(geometry.getVertexAmount(), ends);
  selectVertices(object, loose);
  return loose.length;
}

function verticesOfElement({ geometry }: SceneObject, id: number, kind?: string): Ids {
  if (geometry.isMesh()) return cornersOfFace(geometry, id);
  const lineKind = LINE_KINDS.find((each) => each === kind);
  const line = lineKind && linesOf(geometry, lineKind)[id];
  return line ? verticesOfLine(line) : [];
}

Services.addFactory(
  'vertexSelectionService',
  (): VertexSelectionService => ({
    selectVertices,
    deselectVertices: () => picked.clear(),
    deselectVertex: (vertex) => picked.remove([[vertex]]),
    deselectVerticesByIds: (vertices) => picked.remove([vertices]),
    selectAllVertices: (object) => selectVertices(object, picked.listAll(object)[0]),
    selectLooseVertices,
    inverseVertexSelection: () => picked.invert(true),
    findVertex: (object, id, point, kind, limited, limit = VERTEX_REACH) =>
      findNearestVertex(object, verticesOfElement(object, id, kind), point, limited ? limit : Number.POSITIVE_INFINITY),
    highlightVertex: (object, vertex, color) => marks.highlight(object, vertex, color),
    clearHighlight: () => marks.clearHighlight(),
    tutorialHighlightVertex: (object, vertices, toDeselect) => marks.mark(object, vertices, toDeselect),
    clearTutorialHighlight: () => marks.clearMarks(),
    loopSelectionPick,
    updateSelectionLoop: () => loops.renew(),
    clearLoopSelection: () => loops.clearPending(),
    getLoopOrRingSelectionData() {
      const { loopRegionIdsBack, ...data } = loops.read();
      return data;
    },
    setLoopOrRingSelectionFromData: (data) => loops.restore(data),
    getVertexIds: pickedIds,
    getVertexContainer: () => picked.container,
    areAllVerticesSelected: () => picked.areAllPicked(),
    populateFindVertexPickingMode(mode) {
      loops.mode = mode;
    },
  }),
);
