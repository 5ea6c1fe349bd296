import type { Mesh, Profile, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { linesOf, mapLineKinds } from '../../kernel/region/elements';
import { refill } from '../../kernel/region/idLists';
import { partIdsOf } from '../../kernel/scene/partTree';
import { Services } from '../core/services';
import type { RegionSelectionToolMode } from '../tools/regionPickingModes';
import {
  announceRegion,
  controller,
  leaveOtherObject,
  leaveRegion,
  lightUpForRegions,
  RegionDraft,
  region,
} from './regions/regionRecord';
import { forEachCorner } from './regions/surfaceMarks';

/** The picked parts of one object. */
interface PartSelectionService {
  selectParts(object: SceneObject, partIds: readonly number[], silent?: boolean): void;
  /** Exactly these; nobody is told. */
  makeSelection(object: SceneObject, partIds: readonly number[]): void;
  deselectParts(): void;
  deselectPartsByIds(partIds: readonly number[]): void;
  deselectPart(partId: number): void;
  getPartIds(): readonly number[];
  areAllPartsSelected(): boolean;
  clearSelectionData(): void;
  inversePartSelection(): void;
  selectAllParts(object: SceneObject): void;
  populateFindPartPickingMode(mode: RegionSelectionToolMode): void;
}

declare module '../core/services' {
  interface ServiceMap {
    partSelectionService: PartSelectionService;
  }
}

const pickedIds = () => region()._selectedPartIds;

function writePartsOfMesh(mesh: Mesh): void {
  const { geometry } = mesh;
  const draft = new RegionDraft(mesh);
  for (const face of geometry.facesFromParts(pickedIds())) {
    draft.addNormal(geometry.getFaceNormals(), face);
    forEachCorner(geometry, face, draft.addVertex);
  }
  draft.publish();
  mesh.drawParts(pickedIds());
  controller().showVertexVisualization(mesh, true);
}

/** A part of a sketch is the lines of its groups. */
function writePartsOfProfile(profile: Profile): void {
  const parts = new Set(pickedIds());
  const lines = mapLineKinds((kind) =>
    linesOf(profile.geometry, kind).flatMap(({ _groupID }, id) => (parts.has(_groupID) ? id : [])),
  );
  Services.edgeSelectionService.makeSelection(profile, ...lines);
}

function makeSelection(object: SceneObject, partIds: readonly number[]): void {
  refill(pickedIds(), [...new Set(partIds)]);
  if (isMesh(object)) writePartsOfMesh(object);
  else writePartsOfProfile(object);
}

function keepOnly(object: SceneObject, partIds: readonly number[], silent?: boolean): void {
  makeSelection(object, partIds);
  if (region()._verticesToTransform.length > 0) announceRegion(silent);
  else leaveRegion(object);
}

function selectParts(object: SceneObject, partIds: readonly number[], silent?: boolean): void {
  if (partIds.length === 0) return;
  leaveOtherObject(object);
  keepOnly(object, [...partIds, ...pickedIds()], silent);
  if (!isMesh(object)) lightUpForRegions(object);
}

function deselectPartsByIds(partIds: readonly number[]): void {
  const object = region()._mesh;
  const removed = new Set(partIds);
  const survivors = pickedIds().filter((part) => !removed.has(part));
  if (object && pickedIds().length > 0) keepOnly(object, survivors);
}

function areAllPartsSelected(): boolean {
  const root = region()._mesh?.geometry._groupObject;
  const picked = new Set(pickedIds());
  return root !== undefined && picked.size > 0 && partIdsOf(root).every((part) => picked.has(part));
}

Services.addFactory(
  'partSelectionService',
  (): PartSelectionService => ({
    selectParts,
    makeSelection,
    deselectParts: () => deselectPartsByIds(pickedIds()),
    deselectPartsByIds,
    deselectPart() {
      Services.eventManagerService.regionSelectionChanged();
      Services.mainService.updateHolder();
    },
    getPartIds: pickedIds,
    areAllPartsSelected,
    clearSelectionData: () => controller().clearRegionSelection(),
    inversePartSelection: () => {},
    selectAllParts: () => {},
    populateFindPartPickingMode: () => {},
  }),
);
