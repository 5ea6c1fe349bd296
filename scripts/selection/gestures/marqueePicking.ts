/*
 * Selects by a rectangle: whole objects, or the lines or faces of an object that is already
 * selected. A stroke first tests the sketches against the frustum, then has the solids drawn and
 * read, and the second answer arrives in a callback nested in the first. The direction of the drag
 * matters throughout, which is why the corners are passed on as drawn and not put in order.
 */
import { THREEkv } from '../../../kernel/base/namespace';
import type { Mesh, Profile, SceneObject } from '../../../kernel/geometry/contracts';
import { isMesh } from '../../../kernel/geometry/isMesh';
import { FrustumTest } from '../../../kernel/region/frustum';
import { allIds } from '../../../kernel/region/idLists';
import { listFreeFaces } from '../../../kernel/scene/partTree';
import { Services } from '../../core/services';
import { changeSelection } from '../../history/selectionStep';
import type { ProfileHits } from '../frustumSelectionService';
import type { PickedFaces } from '../gpuSelectionService';
import { controller } from '../regions/regionRecord';
import { isObjectAllowed } from '../regions/tutorialGates';
import type { Stroke } from './selectionGesture';

/** A rectangle drawn to the right takes only what lies wholly inside it. */
const isWindow = ({ corners: [x1, , x2] }: Stroke): boolean => x1 <= x2;

/** Whole objects, in one step of the history. */
export function selectObjects(objects: readonly SceneObject[], { deselect, multi, shift }: Stroke): void {
  // Whether regions were picked has to be read before the step, since the step itself clears them
  // and the answer is needed again at the end.
  const { regionSelectionService: regions, threejsService, eventManagerService: events } = Services;
  const hadRegions = regions.hasSelection();
  changeSelection('selectionUpdate', () => {
    if (hadRegions) regions.deselectRegions();
    if (deselect) threejsService.deselectObjects(objects);
    else {
      // With `multi` set and no shift the new objects replace the old ones; in the other cases
      // they are added. An empty list therefore still clears the selection in the first case.
      if (multi && !shift) threejsService.deselectAllObjects();
      // Objects are handed over from the lowest to the highest. The copy is needed because sort
      // works in place and the list is read-only.
      threejsService.selectObjects([...objects].sort((one, other) => one.position.y - other.position.y));
    }
  });
  controller().setSelectionMode('object');
  events.enableSelectionMode('object');
  if (hadRegions) events.objectTransformationCompleted();
}

function selectTouched(touched: readonly SceneObject[], stroke: Stroke): void {
  // One frustum serves all candidates. The costlier test for lying wholly inside runs only for a
  // window; otherwise having been touched is enough.
  const frustum = Services.frustumSelectionService.initPlanes(...stroke.corners);
  const isTaken = (object: SceneObject) =>
    isObjectAllowed(object.uuid, stroke.deselect) &&
    (!isWindow(stroke) || new FrustumTest(frustum, object).holdsObject());
  selectObjects(touched.filter(isTaken), stroke);
}

function pickLines(profile: Profile, hits: ProfileHits, stroke: Stroke): void {
  const { corners, deselect, multi, shift } = stroke;
  const keys = [isWindow(stroke), deselect, multi, shift] as const;
  changeSelection('selectionUpdate', () =>
    Services.regionSelectionService.handleRightClickSelectionForProfiles(
      ...corners,
      profile,
      ...hits[profile.uuid],
      ...keys,
    ),
  );
}

function pickFaces(mesh: Mesh, picked: PickedFaces, stroke: Stroke): void {
  const { corners, deselect, multi, shift } = stroke;
  // Kept as a function so that the list is built only in wireframe, where the candidates don't
  // depend on which faces were drawn.
  const listFaces = () => listFreeFaces(mesh.geometry) ?? allIds(mesh.geometry.getFaceAmount());
  const faces = THREEkv.RENDERING_MODE === 'wireframe' ? listFaces() : picked[mesh.uuid];
  const keys = [isWindow(stroke), deselect, multi, shift] as const;
  changeSelection('selectionUpdate', () =>
    Services.regionSelectionService.handleRightClickSelectionForMeshes(...corners, mesh, faces, ...keys),
  );
}

/** Sketches answer at once, solids when their faces have been drawn and read. */
export function pickByMarquee(stroke: Stroke): void {
  const { threejsService, frustumSelectionService, gpuSelectionService, regionSelectionService, toolsAPI } = Services;
  const picksObjects = stroke.mode === 'findObject';
  if (stroke.isClick) {
    // A click on nothing goes the same way as an empty rectangle; in the element modes it changes
    // nothing.
    if (picksObjects) selectObjects([], stroke);
    return;
  }
  const shown = threejsService.getAllRealObjects((object) => object.visible && threejsService.isVisible(object.uuid));
  const meshes = shown.filter(isMesh);
  const profiles = shown.filter((object): object is Profile => !isMesh(object));
  frustumSelectionService.frustumCheckForProfiles(...stroke.corners, profiles, (hits) => {
    const touchedProfiles = profiles.filter(({ uuid }) => uuid in hits);
    // Elements are taken from a selected object only, and a touched sketch goes before a solid.
    const profile = picksObjects ? undefined : touchedProfiles.find(({ selected }) => selected);
    if (profile) pickLines(profile, hits, stroke);
    // When a sketch has answered, no solid is drawn, yet the call is still made because its
    // callback is what notifies the active tool.
    gpuSelectionService.pick(...stroke.corners, profile ? [] : meshes, (picked) => {
      // The mode may have changed before the answer came; it would then be applied to the wrong
      // kind of element.
      if (regionSelectionService.getActivePickingModeName() !== stroke.mode) return;
      const touched = meshes.filter(({ uuid }) => uuid in picked);
      const mesh = touched.find(({ selected }) => selected);
      if (picksObjects) selectTouched([...touchedProfiles.filter(({ parent }) => parent), ...touched], stroke);
      else if (mesh) pickFaces(mesh, picked, stroke);
      toolsAPI.notifyActiveToolOnRightClickSelectionIfNeed();
    });
  });
}
