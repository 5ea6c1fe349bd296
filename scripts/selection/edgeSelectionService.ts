import { Vector3 } from 'three';
import { EPSILON } from '../../kernel/base/constants';
import type { Geometry, Mesh, ProfileGeometry, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import type { PrimitiveKind } from '../../kernel/profile/primitivePaths';
import {
  findLooseEdges,
  findNearestEdge,
  type LineIds,
  linesOf,
  listLines,
  mapLineKinds,
  onlyLine,
  readEdge,
  verticesOfLine,
} from '../../kernel/region/elements';
import {
  canStartEdgeLoop,
  findEdgeLoop,
  findEdgeRing,
  findSketchEdgeLoop,
  inLoopOrder,
  thinOut,
} from '../../kernel/region/loops';
import { LISTS_OF_FREE } from '../../kernel/scene/partTree';
import { Services } from '../core/services';
import { warn } from '../core/texts';
import type { RegionSelectionToolMode } from '../tools/regionPickingModes';
import type { LoopOrRingSelectionData } from './faceSelectionService';
import { LineMarks } from './regions/lineMarks';
import { LoopPicker } from './regions/loopPicker';
import { PickedElements } from './regions/pickedElements';
import { controller, isAnyObject, type RegionDraft, region } from './regions/regionRecord';

/** The edges of a solid, or the lines of a sketch, that are picked. */
interface EdgeSelectionService {
  selectEdges(
    object: SceneObject,
    edgeIds?: readonly number[],
    splineIds?: readonly number[],
    arcIds?: readonly number[],
    silent?: boolean,
  ): void;
  /** Exactly these; nobody is told. */
  makeSelection(object: SceneObject, ...ids: LineIds): void;
  deselectEdges(): void;
  deselectEdge(id: number, kind?: PrimitiveKind): void;
  deselectEdgesByIds(edgeIds?: readonly number[], splineIds?: readonly number[], arcIds?: readonly number[]): void;
  selectAllEdges(object: SceneObject): void;
  /** Selects the open edges and answers how many there are. */
  selectLooseEdges(object: SceneObject): number;
  inverseEdgeSelection(): void;
  /** The edge of the face that is nearest to the point; with `limited`, -1 beyond a millimetre. */
  findEdge(mesh: Mesh, face: number, point: Vector3, limited?: boolean): number;
  highlightEdges(
    object: SceneObject,
    edgeIds: readonly number[],
    splineIds: readonly number[],
    arcIds: readonly number[],
  ): void;
  clearHighlight(): void;
  tutorialHighlightEdges(
    object: SceneObject,
    edgeIds: readonly number[],
    splineIds: readonly number[],
    arcIds: readonly number[],
    toDeselect?: boolean,
  ): void;
  clearTutorialHighlight(): void;
  getEdgeIds(): readonly number[];
  getSplineIds(): readonly number[];
  getArcIds(): readonly number[];
  getEdgeContainer(): SceneObject | undefined;
  areAllEdgesSelected(): boolean;
  populateFindEdgePickingMode(mode: RegionSelectionToolMode): void;
  loopSelectionPick(object: SceneObject, edgeId: number, kind?: string): Promise<void>;
  ringSelectionPick(object: SceneObject, edgeId: number): Promise<void>;
  updateSelectionLoop(): void;
  clearLoopSelection(): void;
  getLoopOrRingSelectionData(): LoopOrRingSelectionData;
  setLoopOrRingSelectionFromData(data: LoopOrRingSelectionData): void;
}

declare module '../core/services' {
  interface ServiceMap {
    edgeSelectionService: EdgeSelectionService;
  }
}

/** In millimetres. */
const EDGE_REACH = 1;
const NUMBERS_PER_SEGMENT = 6;
const X_AXIS = new Vector3(1, 0, 0);

function pickedIds(): [edges: number[], splines: number[], arcs: number[]] {
  const { _selectedEdgeIds, _selectedSplineIds, _selectedArcIds } = region();
  return [_selectedEdgeIds, _selectedSplineIds, _selectedArcIds];
}

const marks = new LineMarks((object): number => loops.firstPickOn(object));

function show(object: SceneObject, ids: LineIds, selected: boolean): void {
  if (isMesh(object)) {
    const flags = object.geometry.getEdgeSelectionFlags();
    for (const edge of ids[0]) flags[edge] = Number(selected);
  } else for (const line of listLines(object.geometry, ids)) line._selected = selected;
  marks.draw(object, ids);
}

function measureEdges(geometry: Geometry, draft: RegionDraft): void {
  const normals = geometry.getVertexNormals();
  const addEnd = (vertex: number) => {
    draft.addNormal(normals, vertex);
    draft.addVertex(vertex);
  };
  for (const edge of region()._selectedEdgeIds) {
    addEnd(readEdge(geometry, edge, 'vertexA'));
    addEnd(readEdge(geometry, edge, 'vertexB'));
  }
}

function measureLines(geometry: ProfileGeometry, draft: RegionDraft): void {
  const [vertices, positions, { normal }] = [geometry.getVertices(), geometry.getPositions(), draft];
  for (const line of listLines(geometry, pickedIds())) {
    for (const vertex of verticesOfLine(line)) draft.addVertex(vertex);
    if ('a' in line) {
      normal.add(vertices[line.a]._normal).add(vertices[line.b]._normal);
      continue;
    }
    for (const segment of line._bufferIndexes) {
      draft.addDrawnPoint(positions, segment * NUMBERS_PER_SEGMENT);
      draft.addDrawnPoint(positions, segment * NUMBERS_PER_SEGMENT + 3);
    }
  }
  // The vertices of a sketch point along its lines; the handles want a direction across them.
  if (normal.normalize().dot(X_AXIS) > 1 - EPSILON) normal.set(-normal.y, normal.x, normal.z);
  else normal.cross(X_AXIS);
}

const picked = new PickedElements<SceneObject>({
  accepts: isAnyObject,
  lists: pickedIds,
  amounts: (object) =>
    isMesh(object)
      ? [object.geometry.getEdgeAmount(), 0, 0]
      : mapLineKinds((kind) => linesOf(object.geometry, kind).length),
  free: LISTS_OF_FREE.edge,
  mark(object, draft) {
    if (isMesh(object)) measureEdges(object.geometry, draft);
    else measureLines(object.geometry, draft);
    show(object, pickedIds(), true);
  },
  unmark: (object) => show(object, pickedIds(), false),
  showVertexPoints(object) {
    const picksObjects = Services.regionSelectionService.getActivePickingModeName() === 'findObject';
    controller().showVertexVisualization(object, isMesh(object) || picksObjects);
  },
  clearHighlight: () => marks.clearHighlight(),
});

const loops = new LoopPicker<SceneObject>({
  accepts: isAnyObject,
  selectedIds: () => region()._selectedEdgeIds,
  select: (object, edges) => picked.add(object, [edges]),
  deselectAll: () => picked.clear(),
  showFirstPick: (object, edge) => show(object, onlyLine('edge', edge), true),
  hideFirstPick: (object, edge) =>
    show(object, onlyLine('edge', edge), picked.container === object && region()._selectedEdgeIds.includes(edge)),
  count: (loop) => inLoopOrder(loop).length,
  choose: (loop, pattern) =>
    pattern.fullSelection ? loop.forward.concat(loop.back) : thinOut(inLoopOrder(loop), pattern),
  startsOver: false,
});

function beginPick(object: SceneObject): void {
  loops.turnTo(object);
  marks.clearHighlight();
}

async function loopSelectionPick(object: SceneObject, edge: number): Promise<void> {
  beginPick(object);
  const { geometry } = object;
  if (!geometry.isMesh()) loops.pick(object, edge, (first) => findSketchEdgeLoop(geometry, first, edge));
  else if (canStartEdgeLoop(geometry, edge)) loops.pick(object, edge, (first) => findEdgeLoop(geometry, first, edge));
  else warn('messages/selectQuadForLoopSelection');
}

async function ringSelectionPick(object: SceneObject, edge: number): Promise<void> {
  beginPick(object);
  const { geometry } = object;
  if (!geometry.isMesh()) return;
  if (canStartEdgeLoop(geometry, edge)) loops.pick(object, edge, (first) => findEdgeRing(geometry, first, edge));
  else warn('messages/selectQuadForRingSelection');
}

function selectLooseEdges(object: SceneObject): number {
  const loose = isMesh(object) ? findLooseEdges(object.geometry) : [];
  picked.add(object, [loose]);
  return loose.length;
}

function highlightEdges(object: SceneObject, ...[edges, splines, arcs]: LineIds): void {
  if (!isMesh(object)) marks.highlight(object, [edges, splines, arcs]);
  else if (edges[0] >= 0) marks.highlight(object, onlyLine('edge', edges[0]));
}

Services.addFactory(
  'edgeSelectionService',
  (): EdgeSelectionService => ({
    selectEdges: (object, edges, splines, arcs, silent) => picked.add(object, [edges, splines, arcs], silent),
    makeSelection: (object, ...ids) => picked.write(object, ids),
    deselectEdges: () => picked.clear(),
    deselectEdge: (id, kind = 'edge') => picked.remove(onlyLine(kind, id)),
    deselectEdgesByIds: (...ids) => picked.remove(ids),
    selectAllEdges: (object) => picked.addAll(object),
    selectLooseEdges,
    inverseEdgeSelection: () => picked.invert(),
    findEdge: (mesh, face, point, limited) =>
      findNearestEdge(mesh, face, point, limited ? EDGE_REACH : Number.POSITIVE_INFINITY),
    highlightEdges,
    clearHighlight: () => marks.clearHighlight(),
    tutorialHighlightEdges: (object, edges, splines, arcs, toDeselect) =>
      marks.mark(object, [edges, splines, arcs], toDeselect),
    clearTutorialHighlight: () => marks.clearMarks(),
    getEdgeIds: () => region()._selectedEdgeIds,
    getSplineIds: () => region()._selectedSplineIds,
    getArcIds: () => region()._selectedArcIds,
    getEdgeContainer: () => picked.container,
    areAllEdgesSelected: () => picked.areAllPicked(),
    populateFindEdgePickingMode(mode) {
      loops.mode = mode;
    },
    loopSelectionPick,
    ringSelectionPick,
    updateSelectionLoop: () => loops.renew(),
    clearLoopSelection: () => loops.clearPending(),
    getLoopOrRingSelectionData: () => loops.read(),
    setLoopOrRingSelectionFromData: (data) => loops.restore(data),
  }),
);
