import { Vector3 } from 'three';
import { isRecord } from '../../../kernel/base/isRecord';
import type { PlainPoint, SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import type { RegionLists } from '../../../kernel/tutorial/regionLists';
import { isPoint, type ParameterValues, type StepData } from '../../../kernel/tutorial/steps';
import { Services } from '../../core/services';
import { playing } from './playing';

const REGION_KINDS = ['vertex', 'edge', 'face', 'polygon', 'material'] as const;

const helper = () => Services.tutorialVisualizationHelperService;

export const inWorld = (point: PlainPoint, { matrix }: SceneObject): Vector3 =>
  new Vector3().copy(point).applyMatrix4(matrix);

export function markRegions(object: SceneObject, lists: RegionLists, toDeselect: boolean, isInTool: boolean): void {
  const { vertices, edges, arcs, splines, polygons, faces, materials } = lists;
  if (isMesh(object) && faces.length > 0) {
    Services.faceSelectionService.tutorialHighlightFaces(object, faces, toDeselect, isInTool);
  }
  if (isMesh(object) && polygons.length > 0) {
    Services.polygonSelectionService.tutorialHighlightPolygons(object, polygons, toDeselect, isInTool);
  }
  if (edges.length + splines.length + arcs.length > 0) {
    Services.edgeSelectionService.tutorialHighlightEdges(object, edges, splines, arcs, toDeselect);
  }
  if (vertices.length > 0) Services.vertexSelectionService.tutorialHighlightVertex(object, vertices, toDeselect);
  if (materials.length > 0) Services.materialSelectionService.tutorialHighlightMaterials(object, materials, toDeselect);
}

function markDetail(object: SceneObject, detailType: string | undefined, ids: ParameterValues): void {
  const list = (name: string, isMeant = detailType === name) => {
    const id = ids[`${name}Id`];
    return isMeant && typeof id === 'number' && id !== -1 ? [id] : [];
  };
  const isLine = detailType === 'edge' || detailType === 'arc' || detailType === 'spline';
  const [edges, arcs, splines] = ['edge', 'arc', 'spline'].map((name) => list(name, isLine));
  if (edges.length > 0 && arcs.length + splines.length === 0) {
    helper().setHighlightEdgeLine(object, edges[0]);
    return;
  }
  const [vertices, polygons, faces] = ['vertex', 'polygon', 'face'].map((name) => list(name));
  markRegions(object, { vertices, edges, arcs, splines, polygons, faces, materials: [] }, false, false);
}

export function markClickedDetail({ objectKey, detailType, additionalData }: StepData<'mouseClickOnDetail'>): void {
  const object = playing.objectOf(objectKey);
  if (object) markDetail(object, detailType, additionalData ?? {});
}

export function markDraggedDetail({ objectKey, detailType, additionalData }: StepData<'dragDetail'>): void {
  const object = playing.objectOf(objectKey);
  const { mouseDown, previewData: way } = additionalData ?? {};
  if (!object) return;
  if (isRecord(mouseDown)) markDetail(object, detailType, mouseDown);
  if (!isRecord(way) || !isPoint(way.a) || !isPoint(way.b)) return;
  helper().setPreviewLine(inWorld(way.a, object), inWorld(way.b, object));
  helper().showPreviewLine();
}

export const listSeamEdges = ({ isLoop, loopEdgeId, selection = [] }: StepData<'seamsEdit'>): number[] =>
  (isLoop ? [loopEdgeId] : selection).map(Number);

export function markSeams(data: StepData<'seamsEdit'>, edgeIds = listSeamEdges(data)): void {
  helper().setEdgesLine(playing.uuidOf(data.objectKey) ?? '', edgeIds, data.type);
  helper().showEdgesLine();
}

export function clearMarks(): void {
  for (const kind of REGION_KINDS) Services[`${kind}SelectionService`].clearTutorialHighlight();
  helper().hidePreviewCube();
  helper().hidePreviewLine();
  helper().hideEdgeHighlightLine();
  helper().hideEdgesLine();
}
