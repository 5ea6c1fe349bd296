import { isMesh } from '../../../kernel/geometry/isMesh';
import { Services } from '../../core/services';
import { listVisibleObjects } from '../../scene/objects/visibleObjects';
import type { InteractionFilterContext, PointerLike } from '../../scene/pointer/interactionService';
import { placesBeside } from '../../scene/pointer/placesBeside';
import { CANVAS_ID } from '../../scene/rendererService';
import { TYPES } from './attributes';
import type { EditedMaterials } from './editedMaterials';
import { readSlot, slotOfFace } from './materialRecords';

const CURSOR = 'color-picker-blue';
/** Pixels; a press that goes farther turns the camera. */
const LONGEST_CLICK = 3;

function copyLookAt(event: PointerLike, materials: EditedMaterials): boolean {
  const { threejsService } = Services;
  const meshes = listVisibleObjects().filter(isMesh);
  const hits = [event, ...placesBeside(event)].map((place) => threejsService.getIntersects(place, meshes, false)[0]);
  const hit = hits.find(Boolean);
  const mesh = meshes.find((one) => one === hit?.object);
  if (!hit || !mesh) return false;
  materials.restoreHighlightedMaterial();
  const values = readSlot(mesh, slotOfFace(mesh, hit.faceIndex ?? 0));
  if (!TYPES.all.some((type) => type === values.typeId)) return false;
  materials.copy(values);
  return true;
}

/** A click in the scene copies the look under it into the current record. Answers what ends that. */
export function installPickFilters(materials: EditedMaterials, picked: () => void): () => void {
  /** None once the pointer has moved, and before the first press. */
  let press: PointerLike | undefined;
  const follow = ({ clientX, clientY }: PointerLike) => {
    if (press && Math.hypot(clientX - press.clientX, clientY - press.clientY) > LONGEST_CLICK) press = undefined;
  };
  const pickMaterialFromScene = (event: PointerLike, context: InteractionFilterContext) => {
    follow(event);
    if (!press) return;
    press = undefined;
    context.markEventHandled();
    if (copyLookAt(event, materials)) picked();
  };
  const detach = Services.interactionService.attachToolFilters({
    mousedown(event) {
      press = event;
    },
    mousemove: follow,
    mouseup: pickMaterialFromScene,
    mouseout: pickMaterialFromScene,
  });
  Services.uiHelper.addClassBySelector(`#${CANVAS_ID}`, CURSOR);
  return () => {
    detach();
    Services.uiHelper.removeClassBySelector(`#${CANVAS_ID}`, CURSOR);
  };
}
