import type { SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { warn } from '../../core/texts';
import { isTutorialPlaying } from '../../tools/tutorialGate';
import type { RegionExtrusion } from '../regionTransformationService';
import { readRegion } from '../selectedRegion';
import type { ExtrusionPath, FaceExtrusion } from './faceExtrusion';
import { LEAST_DISTANCE } from './slidingPreview';

type Kind = 'polygons' | 'faces' | 'edges' | 'vertices';

/** A drag that comes this near to what a tutorial waits for lands on it. */
const TUTORIAL_REACH = 2;

const selectedObject = (): SceneObject | undefined => Services.threejsService.getSelectedObjects()[0];

function chooseKind(): Kind {
  const region = readRegion();
  if (region._selectedPolygonIds.length > 0) return 'polygons';
  if (region._selectedFaceIds.length > 0) return 'faces';
  if (region._selectedEdgeIds.length + region._selectedSplineIds.length + region._selectedArcIds.length > 0)
    return 'edges';
  if (region._selectedVertexIds.length > 0) return 'vertices';
  if (!selectedObject()?.geometry.isMesh()) return 'edges';
  return Services.regionSelectionService.getActiveMaterialPolygonFaceMode() === 'polygon' ? 'polygons' : 'faces';
}

function faceServiceOf(kind: Kind | undefined): FaceExtrusion | undefined {
  if (kind === 'polygons') return Services.polygonTransformationService;
  return kind === 'faces' ? Services.faceTransformationService : undefined;
}

function serviceOf(kind: Kind | undefined) {
  if (kind === 'edges') return Services.edgeTransformationService;
  return kind === 'vertices' ? Services.vertexTransformationService : faceServiceOf(kind);
}

async function enable(kind: Kind | undefined, path?: ExtrusionPath): Promise<void> {
  const [object, region] = [selectedObject(), readRegion()];
  if (!object) return;
  if (kind === 'edges') {
    const { _selectedEdgeIds, _selectedSplineIds, _selectedArcIds } = region;
    await Services.edgeTransformationService.enableInteractiveExtrusion(
      object,
      _selectedEdgeIds,
      _selectedSplineIds,
      _selectedArcIds,
    );
  } else if (kind === 'vertices') {
    await Services.vertexTransformationService.enableInteractiveExtrusion(object, region._selectedVertexIds);
  } else if (isMesh(object)) {
    const ids = kind === 'polygons' ? region._selectedPolygonIds : region._selectedFaceIds;
    await faceServiceOf(kind)?.enableInteractiveExtrusion(object, ids, path);
  }
}

/** The step that the playing tutorial allows in place of the given one. */
function fitToTutorial(step: number, combined: number, useTutorialValue?: boolean): number {
  const { tutorialModeService: player } = Services;
  const expected = player.getAvailableParameters() ?? {};
  const name = ['extrusionAmount', 'insetAmount'].find((one) => Object.hasOwn(expected, one));
  if (!name) return 0;
  const value = Number(expected[name].value);
  if (expected[name].validated) return useTutorialValue ? value : value - combined;
  if (Math.abs(combined + step - value) > TUTORIAL_REACH) return step;
  player.validateParameters({ [name]: value });
  return value - combined;
}

function measureToPointer(...[event]: Parameters<RegionExtrusion['tryCalculateDeltaBasedOnIntersection']>): number {
  const { threejsService, mainService } = Services;
  const [hit] = threejsService.getIntersects(event, threejsService.getSelectedObjects(), false);
  if (typeof hit?.faceIndex !== 'number') return 0;
  const distance = mainService.getTransformations().calculateDistanceToIntersectionPoint(hit.point, hit.faceIndex);
  // The region's own edges are level with it but for rounding, and must not pull a drag back to the start.
  return Math.abs(distance) > LEAST_DISTANCE ? distance : 0;
}

export function createRegionExtrusion(): RegionExtrusion {
  let kind: Kind | undefined;
  let combined = 0;
  let combinedHoles = 0;
  let isOfSketch = false;

  async function updateExtrusionTopology(isAlongPath?: boolean, path?: ExtrusionPath): Promise<void> {
    await enable(kind, path);
    if (isAlongPath) return;
    serviceOf(kind)?.updateInteractiveExtrusion(combined);
    if (kind === 'edges') Services.edgeTransformationService.updateHolesExtrusion(combinedHoles);
  }

  return {
    updateExtrusionTopology,
    establishExtrusionMode() {
      kind = chooseKind();
    },
    enableInteractiveExtrusion(_interactive, path) {
      isOfSketch = !selectedObject()?.geometry.isMesh();
      return enable(kind, path);
    },
    updateInteractiveExtrusion(distance, absolute, useTutorialValue, checkTutorial) {
      const asked = absolute ? distance - combined : distance;
      if (asked === 0) return combined;
      const step = checkTutorial && isTutorialPlaying() ? fitToTutorial(asked, combined, useTutorialValue) : asked;
      combined = serviceOf(kind)?.updateInteractiveExtrusion(step) ?? combined;
      return combined;
    },
    updateHolesExtrusion(distance, absolute) {
      if (kind !== 'edges') return undefined;
      combinedHoles = Services.edgeTransformationService.updateHolesExtrusion(
        absolute ? distance - combinedHoles : distance,
      );
      return combinedHoles;
    },
    async finalizeInteractiveExtrusion(keepSelection, progress, skipCut, undoAction, skipReselect) {
      const object = selectedObject();
      combined = combinedHoles = 0;
      if (!object) return false;
      if (kind === 'vertices') return Services.vertexTransformationService.finalizeInteractiveExtrusion(object);
      if (kind === 'edges') {
        return Services.edgeTransformationService.finalizeInteractiveExtrusion(
          object,
          keepSelection,
          skipCut,
          undoAction,
          skipReselect,
        );
      }
      const faces = faceServiceOf(kind);
      return (
        !!faces &&
        isMesh(object) &&
        faces.finalizeInteractiveExtrusion(object, keepSelection, progress, skipCut, skipReselect)
      );
    },
    async updateExtrusionFlags(
      vertexNormals,
      side,
      individual,
      joined,
      duplicated,
      cut,
      isInset,
      isAlongPath,
      ...more
    ) {
      const [createMesh, fillTop, fillBottom, fillHoles, skipRebuild, _restoreEdges, path, faceNormals = true] = more;
      faceServiceOf(kind)?.updateExtrusionFlags(
        vertexNormals,
        side,
        individual,
        joined,
        duplicated,
        cut,
        isInset,
        isAlongPath,
        faceNormals,
      );
      if (kind === 'edges')
        Services.edgeTransformationService.updateExtrusionFlags(
          isInset,
          createMesh,
          fillTop,
          fillBottom,
          fillHoles,
          side,
        );
      if (kind === 'vertices') Services.vertexTransformationService.updateExtrusionFlags(isInset);
      if (!skipRebuild) await updateExtrusionTopology(isAlongPath, path);
    },
    cleanGeometryHolder(keepDistances) {
      serviceOf(kind)?.cleanGeometryHolder();
      if (!keepDistances) combined = combinedHoles = 0;
    },
    cancelExtrusion() {
      const object = selectedObject();
      if (object) object.visible = true;
      Services.regionSelectionService.updateSelection();
    },
    showNoExtrusionMessage: () => warn('messages/noExtrusionWarning'),
    setCombinedDistance(distance) {
      combined = distance;
    },
    setCombinedHolesDistance(distance) {
      combinedHoles = distance;
    },
    getCombinedDistance: () => combined,
    measureReach: () => faceServiceOf(kind)?.measureReach() ?? combined,
    getCombinedHolesDistance: () => combinedHoles,
    setExtrusionDirection: (direction) => void readRegion()._normal.copy(direction).normalize(),
    resetExtrusionDirection: () => Services.regionSelectionService.updateSelection(),
    getVertexNormalCheck: () => !!faceServiceOf(kind)?.getVertexNormalCheck(),
    getIndividualCheck: () => !!faceServiceOf(kind)?.getIndividualCheck(),
    getJoinedCheck: () => !!faceServiceOf(kind)?.getJoinedCheck(),
    getDuplicatedCheck: () => !!faceServiceOf(kind)?.getDuplicatedCheck(),
    getSideExtrusionCheck: () =>
      !!(kind === 'edges' ? Services.edgeTransformationService : faceServiceOf(kind))?.getSideExtrusionCheck(),
    getCreateMeshCheck: () => isOfSketch,
    tryCalculateDeltaBasedOnIntersection: measureToPointer,
  };
}
