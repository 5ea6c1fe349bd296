import type { SceneObject } from '../../kernel/geometry/contracts';
import { Services } from '../core/services';

/** Gives the user something to start from. */
interface UserStateManagementService {
  applicationStarted(): Promise<SceneObject | false>;
  /** Puts the first primitive of the catalogue on the middle of the floor and selects it. */
  addDefaultShape(skipUndo?: boolean): Promise<SceneObject | false>;
}

declare module '../core/services' {
  interface ServiceMap {
    userStateManagementService: UserStateManagementService;
  }
}

function standOnFloor(mesh: SceneObject): void {
  if (!mesh.geometry.boundingBox) mesh.geometry.computeBoundingBox();
  const box = mesh.geometry.boundingBox;
  if (box) mesh.position.set(-(box.min.x + box.max.x) / 2, -box.min.y, -(box.min.z + box.max.z) / 2);
}

async function addDefaultShape(skipUndo?: boolean): Promise<SceneObject | false> {
  const { sceneCellBrowserService, threejsService, eventManagerService } = Services;
  const [primitive] = Object.values(sceneCellBrowserService.getPrimitives());
  const mesh = await primitive.mesh();
  standOnFloor(mesh);
  const added = await threejsService.addToScene(mesh, { skipUndo });
  if (added) {
    threejsService.selectObject(added);
    setTimeout(() => eventManagerService.refreshSceneGraph());
  }
  return added;
}

Services.addFactory('userStateManagementService', () => ({
  addDefaultShape,
  applicationStarted() {
    const { dialogsHelper, localizationService } = Services;
    dialogsHelper
      .getApplicationStartupOperation()
      .updateInfiniteProgress(localizationService.tryResolveString('messages/addingDefaultObject'));
    return addDefaultShape();
  },
}));
