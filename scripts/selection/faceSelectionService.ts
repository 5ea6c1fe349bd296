import type { Mesh } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { findFaceLoop, isQuad, type Loop, thinOut } from '../../kernel/region/loops';
import { LISTS_OF_FREE } from '../../kernel/scene/partTree';
import { Services } from '../core/services';
import { warn } from '../core/texts';
import type { RegionSelectionToolMode } from '../tools/regionPickingModes';
import { LoopPicker } from './regions/loopPicker';
import { PickedElements } from './regions/pickedElements';
import { controller, region } from './regions/regionRecord';
import { faceCode, findCommonColor, flagFaces, forEachCorner, paintFaces, SurfaceMarks } from './regions/surfaceMarks';
import { measureRegion } from './regionUpdates';

/** A half-made or finished loop, as the history keeps it. */
export interface LoopOrRingSelectionData {
  activeMeshUUID: string | undefined;
  /** The first pick while the second is awaited, else -1. */
  loopRegion: number;
  beforeSelectedRegions?: number[];
  loopRegionIds: number[];
  loopRegionIdsBack?: number[];
}

/** The faces picked on one solid. */
interface FaceSelectionService {
  selectFaces(mesh: Mesh, faceIds: readonly number[], silent?: boolean): void;
  makeSelection(mesh: Mesh, faceIds: readonly number[]): void;
  selectAllFaces(mesh: Mesh): void;
  deselectFaces(): void;
  deselectFace(faceId: number): void;
  deselectFacesByIds(faceIds: readonly number[]): void;
  inverseFaceSelection(): void;
  updateSelection(): void;
  highlightFaces(mesh: Mesh, faceIds: readonly number[]): void;
  clearHighlight(): void;
  tutorialHighlightFaces(mesh: Mesh, faceIds: readonly number[], toDeselect?: boolean, forced?: boolean): void;
  clearTutorialHighlight(): void;
  /** The live list. */
  getFaceIds(): readonly number[];
  getFacesContainer(): Mesh | undefined;
  areAllFacesSelected(): boolean;
  populateFindFacePickingMode(mode: RegionSelectionToolMode): void;
  clearSelectionData(): void;
  updateFaceSelectionColor(
    mesh: Mesh,
    faceId: number,
    selected: boolean,
    highlighted?: boolean,
    marked?: boolean,
    toDeselect?: boolean,
    forced?: boolean,
  ): void;
  loopSelectionPick(mesh: Mesh, faceId: number): Promise<void>;
  updateSelectionLoop(): void;
  clearLoopSelection(): void;
  getLoopOrRingSelectionData(): LoopOrRingSelectionData;
  setLoopOrRingSelectionFromData(data: LoopOrRingSelectionData): void;
}

declare module '../core/services' {
  interface ServiceMap {
    faceSelectionService: FaceSelectionService;
  }
}

const pickedIds = () => region()._selectedFaceIds;
const countFaces = ({ forward, back }: Loop) => forward.length + back.length - 1;

const marks = new SurfaceMarks({
  flagsOf: (geometry) => geometry.getFaceSelectionFlags(),
  forEachFace: (_geometry, face, visit) => visit(face),
  litOn: (mesh): number => loops.firstPickOn(mesh),
});

function show(mesh: Mesh, selected: boolean): void {
  flagFaces(mesh.geometry, pickedIds(), selected);
  marks.draw(mesh, pickedIds());
}

const picked = new PickedElements<Mesh>({
  accepts: isMesh,
  lists: () => [pickedIds()],
  amounts: ({ geometry }) => [geometry.getFaceAmount()],
  free: LISTS_OF_FREE.face,
  mark(mesh, draft) {
    const normals = mesh.geometry.getFaceNormals();
    for (const face of pickedIds()) {
      draft.addNormal(normals, face);
      forEachCorner(mesh.geometry, face, draft.addVertex);
    }
    draft.color = findCommonColor(mesh, pickedIds());
    show(mesh, true);
  },
  unmark: (mesh) => show(mesh, false),
  showVertexPoints: (mesh) => controller().showVertexVisualization(mesh, true),
  clearHighlight: () => marks.clearHighlight(),
});

function showOne(mesh: Mesh, face: number, selected: boolean): void {
  mesh.geometry.getFaceSelectionFlags()[face] = Number(selected);
  marks.draw(mesh, [face]);
}

const loops = new LoopPicker<Mesh>({
  accepts: isMesh,
  selectedIds: pickedIds,
  select: (mesh, faces) => picked.add(mesh, [faces]),
  deselectAll: () => picked.clear(),
  showFirstPick: (mesh, face) => showOne(mesh, face, true),
  hideFirstPick: (mesh, face) => showOne(mesh, face, picked.container === mesh && pickedIds().includes(face)),
  count: countFaces,
  choose: (loop, pattern, isRenewal) => thinOut(loop.forward, pattern, countFaces(loop) + (isRenewal ? 0 : 1)),
  startsOver: true,
});

async function loopSelectionPick(mesh: Mesh, face: number): Promise<void> {
  loops.turnTo(mesh);
  if (!isQuad(mesh.geometry, face)) {
    warn('messages/selectQuadForLoopSelection');
    return;
  }
  marks.clearHighlight();
  loops.pick(mesh, face, (first) => findFaceLoop(mesh.geometry, first, face));
}

Services.addFactory(
  'faceSelectionService',
  (): FaceSelectionService => ({
    selectFaces: (mesh, faces, silent) => picked.add(mesh, [faces], silent),
    makeSelection: (mesh, faces) => picked.write(mesh, [faces]),
    selectAllFaces: (mesh) => picked.addAll(mesh),
    deselectFaces: () => picked.clear(),
    deselectFace: (face) => picked.removeOne(face),
    deselectFacesByIds: (faces) => picked.remove([faces]),
    inverseFaceSelection: () => picked.invert(true),
    updateSelection: measureRegion,
    highlightFaces: (mesh, faces) => marks.highlight(mesh, faces),
    clearHighlight: () => marks.clearHighlight(),
    tutorialHighlightFaces: (mesh, faces, toDeselect, forced) => marks.mark(mesh, faces, toDeselect, forced),
    clearTutorialHighlight: () => marks.clearMarks(),
    getFaceIds: pickedIds,
    getFacesContainer: () => picked.container,
    areAllFacesSelected: () => picked.areAllPicked(),
    populateFindFacePickingMode(mode) {
      loops.mode = mode;
    },
    clearSelectionData: () => controller().clearRegionSelection(),
    updateFaceSelectionColor: ({ geometry }, face, ...state) =>
      paintFaces(geometry, (paint) => paint(face, faceCode(...state))),
    loopSelectionPick,
    updateSelectionLoop: () => loops.renew(),
    clearLoopSelection: () => loops.clearPending(),
    getLoopOrRingSelectionData: () => loops.read(),
    setLoopOrRingSelectionFromData: (data) => loops.restore(data),
  }),
);
