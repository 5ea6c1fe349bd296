import type { Ids, Mesh } from '../../../kernel/geometry/contracts';
import { rebuildFromTopology } from '../../../kernel/geometry/drawn/completion';
import {
  type ExtrudedFaces,
  extrudeFaces,
  type FaceExtrusionOptions,
} from '../../../kernel/region/extrusion/faceExtrusion';
import { type OfferedOptions, PickedSurface } from '../../../kernel/region/extrusion/pickedSurface';
import type { SweepBuilder } from '../../../kernel/region/extrusion/sweep';
import { allIds } from '../../../kernel/region/idLists';
import { Services } from '../../core/services';
import type { WorkProgress } from '../../tools/longWork';
import type { ExtrusionFlags } from '../regionTransformationService';
import { cutWhereNeeded, type FacesAtDistance, replaceGeometry } from './extrudedSolids';
import { readArrow, SlidingPreview } from './slidingPreview';

/** What sweeps the faces along a path; true stands for a path that has no builder. */
export type ExtrusionPath = SweepBuilder | true;

/** An extrusion of faces or polygons, from its preview to the changed solid. */
export interface FaceExtrusion {
  /** Without ids, of all. */
  enableInteractiveExtrusion(mesh: Mesh, ids: Ids, path?: ExtrusionPath): Promise<void>;
  /** Answers the distance so far. */
  updateInteractiveExtrusion(step: number): number;
  /** Of the distance so far what an inset has really gone. */
  measureReach(): number;
  finalizeInteractiveExtrusion(
    mesh: Mesh,
    keepSelection?: boolean,
    progress?: WorkProgress,
    skipCut?: boolean,
    skipReselect?: boolean,
  ): Promise<boolean>;
  updateExtrusionFlags(...flags: [...ExtrusionFlags, useFaceNormals: boolean]): void;
  getVertexNormalCheck(): boolean;
  getSideExtrusionCheck(): boolean;
  getIndividualCheck(): boolean;
  getJoinedCheck(): boolean;
  getDuplicatedCheck(): boolean;
  cleanGeometryHolder(): void;
}

type Kind = 'face' | 'polygon';

function reselect(mesh: Mesh, faceIds: number[], kind: Kind, silent?: boolean): void {
  const { regionSelectionService: regions, polygonSelectionService, faceSelectionService } = Services;
  regions.setActiveMaterialPolygonFaceMode(kind);
  regions.setPickingMode(kind === 'face' ? 'findFace' : 'findPolygon', false);
  if (kind === 'face') faceSelectionService.selectFaces(mesh, faceIds, silent);
  else polygonSelectionService.selectPolygons(mesh, mesh.geometry.polygonsFromFaces(faceIds), silent);
}

export function createFaceExtrusion(kind: Kind): FaceExtrusion {
  const preview = new SlidingPreview();
  const byPolygons = kind === 'polygon';
  let flags: FaceExtrusionOptions & { isCutIntersection?: boolean; isAlongPath?: boolean } = { useFaceNormals: true };
  let offered: Partial<OfferedOptions> = {};
  let work: (Omit<FacesAtDistance, 'distance'> & { moving: ExtrudedFaces }) | undefined;

  function cleanGeometryHolder(): void {
    preview.clear();
    work = undefined;
  }

  return {
    cleanGeometryHolder,
    async enableInteractiveExtrusion(mesh, ids, path) {
      const { geometry } = mesh;
      // The new vertices are numbered the same in whatever order the faces were picked.
      const picked = Array.from(byPolygons ? geometry.facesFromPolygons(ids) : ids).sort((a, b) => a - b);
      const faceIds = picked.length > 0 ? picked : allIds(geometry.getFaceAmount());
      const surface = new PickedSurface(geometry, faceIds);
      const sweep = flags.isAlongPath && path !== true ? path : undefined;
      const options = { ...flags, byPolygons, normal: readArrow(), sweep };
      const moving = extrudeFaces(surface, options);
      await preview.showSolid(moving, mesh, mesh, faceIds);
      if (sweep) preview.step(moving.sweepDistance, false);
      offered = surface.findOfferedOptions(byPolygons);
      work = { surface, options, moving };
    },
    updateInteractiveExtrusion: (step) => preview.step(step, !!flags.isInset),
    measureReach: () => (work && flags.isInset ? work.moving.reachOf(preview.distance) : preview.distance),
    async finalizeInteractiveExtrusion(mesh, keepSelection, progress, skipCut, skipReselect) {
      const done = work && preview.hasDistance() ? { ...work, distance: preview.distance } : undefined;
      cleanGeometryHolder();
      if (!done) return false;
      done.moving.moveTo(done.distance);
      const settled = done.moving.settle();
      await rebuildFromTopology(settled.geometry, mesh.getMaterialParameters());
      const cuts = flags.isCutIntersection && !flags.isInset && !flags.useSideExtrusion && !skipCut;
      const cut = cuts && !progress?.aborting ? await cutWhereNeeded(done, mesh, progress) : undefined;
      if (progress?.aborting) return false;
      const { geometry, faceIds } = cut ?? settled;
      replaceGeometry(mesh, geometry);
      const moved = Array.from(faceIds);
      if (moved.length > 0 && !skipReselect && !done.options.sweep) reselect(mesh, moved, kind, keepSelection);
      else {
        Services.regionSelectionService.deselectRegions();
        Services.eventManagerService.objectTransformationCompleted();
      }
      Services.mainService.updateHolder();
      return true;
    },
    updateExtrusionFlags(useVertexNormals, useSideExtrusion, isIndividual, isJoined, isDuplicated, ...more) {
      const [isCutIntersection, isInset, isAlongPath, useFaceNormals] = more;
      flags = {
        useVertexNormals,
        useSideExtrusion,
        isIndividual,
        isJoined,
        isDuplicated,
        isCutIntersection,
        isInset,
        isAlongPath,
        useFaceNormals,
      };
    },
    getVertexNormalCheck: () => !!offered.vertexNormals,
    getSideExtrusionCheck: () => !!offered.sideExtrusion,
    getIndividualCheck: () => !!offered.individual,
    getJoinedCheck: () => !!offered.joined,
    getDuplicatedCheck: () => !!offered.duplicated,
  };
}
