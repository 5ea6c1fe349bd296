import type { Geometry, Mesh } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { findAdjacentFaces, findAdjacentFacesBasedOnAngle } from '../../kernel/mesh/faceAdjacency';
import { polygonOfFace } from '../../kernel/region/elements';
import { forEachListed } from '../../kernel/region/idLists';
import { LISTS_OF_FREE } from '../../kernel/scene/partTree';
import { Services } from '../core/services';
import type { RegionSelectionToolMode } from '../tools/regionPickingModes';
import { PickedElements } from './regions/pickedElements';
import { controller, region } from './regions/regionRecord';
import { findCommonColor, flagFaces, SurfaceMarks } from './regions/surfaceMarks';
import { measureRegion } from './regionUpdates';

/** The polygons picked on one solid. */
interface PolygonSelectionService {
  selectPolygons(mesh: Mesh, polygonIds: readonly number[], silent?: boolean): void;
  makeSelection(mesh: Mesh, polygonIds: readonly number[]): void;
  selectPolygonsFromFaces(mesh: Mesh, faceIds: readonly number[]): void;
  selectAllPolygons(mesh: Mesh): void;
  /** All of them without a list. */
  deselectPolygons(polygonIds?: readonly number[]): void;
  deselectPolygon(polygonId: number): void;
  deselectPolygonsByIds(polygonIds: readonly number[]): void;
  inversePolygonSelection(): void;
  updateSelection(): void;
  /** What a pick on the face selects. */
  findPolygons(mesh: Mesh, face: number, tolerance?: number, deep?: boolean): number[];
  highlightPolygons(mesh: Mesh, polygonIds: readonly number[]): void;
  clearHighlight(): void;
  tutorialHighlightPolygons(mesh: Mesh, polygonIds: readonly number[], toDeselect?: boolean, forced?: boolean): void;
  clearTutorialHighlight(): void;
  /** The live list. */
  getPolygonIds(): readonly number[];
  getPolygonsContainer(): Mesh | undefined;
  areAllFacesSelected(): boolean;
  populateFindPolygonPickingMode(mode: RegionSelectionToolMode): void;
  clearSelectionData(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    polygonSelectionService: PolygonSelectionService;
  }
}

/** The panel's scale goes from 0 to 10. */
const TOLERANCE_PER_STEP = 0.1;
const LEAST_TOLERANCE = 0.00001;

let pickingMode: RegionSelectionToolMode | undefined;

const pickedIds = () => region()._selectedPolygonIds;

const marks = new SurfaceMarks({
  flagsOf: (geometry) => geometry.getPolygonSelectionFlags(),
  forEachFace: (geometry, polygon, visit) =>
    forEachListed(geometry.getPolygonFaceStartCount(), geometry.getPolygonFaceIds(), polygon, visit),
});

/** Answers the faces of the picked polygons. */
function show(mesh: Mesh, selected: boolean): number[] {
  const flags = mesh.geometry.getPolygonSelectionFlags();
  const faces = mesh.geometry.facesFromPolygons(pickedIds());
  for (const polygon of pickedIds()) flags[polygon] = Number(selected);
  flagFaces(mesh.geometry, faces, selected);
  marks.draw(mesh, pickedIds());
  return faces;
}

const picked = new PickedElements<Mesh>({
  accepts: isMesh,
  lists: () => [pickedIds()],
  amounts: ({ geometry }) => [geometry.getPolygonAmount()],
  free: LISTS_OF_FREE.polygon,
  mark(mesh, draft) {
    const { geometry } = mesh;
    const [startCount, vertexIds] = [geometry.getPolygonVertexStartCount(), geometry.getPolygonVertexIds()];
    for (const polygon of pickedIds()) {
      draft.addNormal(geometry.getPolygonNormals(), polygon);
      forEachListed(startCount, vertexIds, polygon, draft.addVertex);
    }
    draft.color = findCommonColor(mesh, show(mesh, true));
  },
  unmark: (mesh) => show(mesh, false),
  showVertexPoints: (mesh) => controller().showVertexVisualization(mesh, true),
  clearHighlight: () => marks.clearHighlight(),
});

function findPolygons(geometry: Geometry, face: number, tolerance?: number, deep?: boolean): number[] {
  const parameters = pickingMode?.getParameters();
  if (parameters?.partSelection) return [polygonOfFace(geometry, face)];
  const margin = (tolerance ?? TOLERANCE_PER_STEP * (parameters?.tolerance ?? 0)) || LEAST_TOLERANCE;
  const gather = (deep ?? parameters?.deepSelection) ? findAdjacentFacesBasedOnAngle : findAdjacentFaces;
  return geometry.polygonsFromFaces(gather(geometry, face, margin));
}

Services.addFactory(
  'polygonSelectionService',
  (): PolygonSelectionService => ({
    selectPolygons: (mesh, polygons, silent) => picked.add(mesh, [polygons], silent),
    makeSelection: (mesh, polygons) => picked.write(mesh, [polygons]),
    selectPolygonsFromFaces(mesh, faces) {
      if (isMesh(mesh)) picked.add(mesh, [mesh.geometry.polygonsFromFaces(faces)]);
    },
    selectAllPolygons: (mesh) => picked.addAll(mesh),
    deselectPolygons: (polygons) => (polygons ? picked.remove([polygons]) : picked.clear()),
    deselectPolygon: (polygon) => picked.removeOne(polygon),
    deselectPolygonsByIds: (polygons) => picked.remove([polygons]),
    inversePolygonSelection: () => picked.invert(true),
    updateSelection: measureRegion,
    findPolygons: ({ geometry }, face, tolerance, deep) => findPolygons(geometry, face, tolerance, deep),
    highlightPolygons: (mesh, polygons) => marks.highlight(mesh, polygons),
    clearHighlight: () => marks.clearHighlight(),
    tutorialHighlightPolygons: (mesh, polygons, toDeselect, forced) => marks.mark(mesh, polygons, toDeselect, forced),
    clearTutorialHighlight: () => marks.clearMarks(),
    getPolygonIds: pickedIds,
    getPolygonsContainer: () => picked.container,
    areAllFacesSelected: () => picked.areAllPicked(),
    populateFindPolygonPickingMode(mode) {
      pickingMode = mode;
    },
    clearSelectionData: () => controller().clearRegionSelection(),
  }),
);
