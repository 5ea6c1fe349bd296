/*
 * Registers an empty scene: the object lists are new empty arrays on each call, lookup by uuid
 * gives undefined, and deleting or changing the rendering mode does nothing.
 */
import { Services } from '../core/services';
import type { ThreejsService } from '../scene/threejsService';
import { standIn } from './standIn';

Services.addFactory('threejsService', () =>
  standIn<ThreejsService>('threejsService', {
    getAllRealObjects: () => [],
    getAllRealObjectUUIDs: () => [],
    getObjectMetadataForScene: () => [],
    deleteObjects: () => {},
    setRenderingMode: () => {},
    getSelectedObjects: () => [],
    getObjectByUUID: () => undefined,
  }),
);
