import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';

export const listVisibleObjects = (): SceneObject[] =>
  Services.threejsService.getAllRealObjects(({ visible }) => visible);
