/*
 * Turns the pixel counts of a lasso into a change of the selection, made inside a single
 * changeSelection call. The counts become a list of caught ids and a test for groups of elements,
 * and the mode of the stroke decides whether those ids stand for objects, faces, edges, vertices
 * or sketch lines. The ids carry no kind of their own, so they must be read under the same picking
 * mode in which gpuSelection2Service drew them.
 */
import type { Mesh, Profile, SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { faceIdsOfPolygon } from '../../../kernel/geometry/meshElements';
import { type LineIds, mapLineKinds, polygonOfFace } from '../../../kernel/region/elements';
import { findLinePaths, joinLines } from '../../../kernel/region/linePaths';
import { Services } from '../../core/services';
import { changeSelection } from '../../history/selectionStep';
import type { PixelCounts } from '../gpuSelection2Service';
import { changeLines, changeRegions, chooseChange, type RegionChange } from '../regions/regionChange';
import { isObjectAllowed } from '../regions/tutorialGates';
import type { Stroke } from './selectionGesture';

/** What lies under a lasso. */
interface Catch {
  ids: number[];
  /** Whether elements that are picked as one count as caught. */
  takes(group: readonly number[]): boolean;
}

function readCatch(counts: PixelCounts, needsWhole: boolean): Catch {
  // An id that is missing from the counts gets 0 of 0. With `needsWhole` that passes, so a face
  // that doesn't show can't keep the rest of its polygon from being taken.
  const isCaught = (id: number) => {
    const { selected = 0, total = 0 } = counts.get(id) ?? {};
    return needsWhole ? selected === total : selected > 0;
  };
  const ids = [...counts.keys()].filter(isCaught).sort((one, other) => one - other);
  return { ids, takes: (group) => !needsWhole || group.every(isCaught) };
}

function findPolygons(mesh: Mesh, { ids, takes }: Catch): number[] {
  const { geometry } = mesh;
  // One flag per polygon. Several caught faces often lead to the same group, which must be looked
  // up and returned once only.
  const isCollected = new Uint8Array(geometry.getPolygonAmount());
  const takesPolygon = (polygon: number) => takes([...faceIdsOfPolygon(geometry, polygon)]);
  return ids.flatMap((face) => {
    if (isCollected[polygonOfFace(geometry, face)] === 1) return [];
    const polygons = Services.polygonSelectionService.findPolygons(mesh, face);
    for (const polygon of polygons) isCollected[polygon] = 1;
    // The group is taken or dropped as a whole. A dropped group stays marked, so its other faces
    // don't test it again.
    return polygons.every(takesPolygon) ? polygons : [];
  });
}

function findSlots(mesh: Mesh, { ids, takes }: Catch): number[] {
  const { materialSelectionService: materials } = Services;
  // A slot is judged by all the faces that use it, not just by those under the lasso.
  const takesSlot = (slot: number) => takes(materials.getRegionsFromMaterials(mesh, [slot]).faceIds);
  return materials.getMaterialsFromFaces(mesh, ids).filter(takesSlot);
}

/** The lines of a sketch are numbered through: edges, splines, arcs. */
function findLines({ geometry }: Profile, { ids, takes }: Catch, { mode }: Stroke): LineIds {
  const edges = geometry.getEdgeAmount();
  // With 4 edges and 2 splines this is [0, 4, 6, Infinity]: id 5 falls in the second range and
  // becomes spline 5 - 4 = 1, id 7 becomes arc 1.
  const firstIds = [0, edges, edges + geometry.getSplineAmount(), Number.POSITIVE_INFINITY];
  const lines = mapLineKinds((_, at) =>
    ids.filter((id) => firstIds[at] <= id && id < firstIds[at + 1]).map((id) => id - firstIds[at]),
  );
  if (mode === 'findEdge') return lines;
  // Paths hold numbers per kind, so the offsets are added back before the counts can be asked.
  const takesPath = (path: LineIds) => takes(path.flatMap((members, at) => members.map((id) => id + firstIds[at])));
  return joinLines(findLinePaths(geometry, lines).filter(takesPath));
}

function pickElements(subject: SceneObject, caught: Catch, stroke: Stroke, change: RegionChange): void {
  const { mode } = stroke;
  if (mode === 'findVertex') changeRegions(subject, 'vertex', caught.ids, change);
  else if (!isMesh(subject)) {
    // A sketch has no materials, so that mode leaves its lines alone.
    if (mode !== 'findMaterial') changeLines(subject, findLines(subject, caught, stroke), change);
  } else if (mode === 'findPolygon') changeRegions(subject, 'polygon', findPolygons(subject, caught), change);
  else if (mode === 'findMaterial') changeRegions(subject, 'material', findSlots(subject, caught), change);
  else changeRegions(subject, mode === 'findEdge' ? 'edge' : 'face', caught.ids, change);
}

function pickObjects({ ids }: Catch, change: RegionChange): void {
  const { threejsService } = Services;
  const all = threejsService.getAllObjects();
  // Here an id is a place in the scene's list, the same list that was walked when the objects were
  // drawn.
  const objects = ids.map((id) => all[id]).filter(({ uuid }) => isObjectAllowed(uuid, change === 'remove'));
  if (change === 'replace') threejsService.deselectAllObjects();
  if (change === 'remove') threejsService.deselectObjects(objects);
  else threejsService.selectObjects(objects);
}

function takeCatch(caught: Catch, stroke: Stroke): void {
  const { regionSelectionService, threejsService } = Services;
  const change = chooseChange(stroke.deselect, stroke.multi, stroke.shift);
  if (stroke.mode === 'findObject') {
    pickObjects(caught, change);
    return;
  }
  // Also a lasso around nothing replaces what was picked.
  if (change === 'replace') regionSelectionService.deselectRegions();
  // Elements are picked on the first selected object only; without one the step ends here.
  const [subject] = threejsService.getSelectedObjects();
  if (subject) pickElements(subject, caught, stroke, change);
}

/** With `needsWhole` an element counts only when nothing of it shows outside the lasso. */
export const pickByLasso = (counts: PixelCounts, needsWhole: boolean, stroke: Stroke): void =>
  changeSelection('selectionUpdate', () => takeCatch(readCatch(counts, needsWhole), stroke));
