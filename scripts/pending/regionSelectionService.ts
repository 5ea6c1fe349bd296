/*
 * Registers a region selection that holds nothing and has no active picking mode. Its answers are
 * constants or echoes of the arguments, so no order of calls can change them.
 */
import { Services } from '../core/services';
import type { RegionSelectionService } from '../selection/regionSelectionService';
import { standIn } from './standIn';

/**
 * Builds new arrays on each call, so a caller that adds ids to one result does not alter the next.
 */
const nothing = () => ({ vertices: [], edges: [], arcs: [], splines: [], polygons: [], faces: [], materials: [] });

Services.addFactory('regionSelectionService', () =>
  standIn<RegionSelectionService>('regionSelectionService', {
    populatePickingModes: () => {},
    setPickingMode: () => {},
    // Reports failure through the callback, before returning, so code waiting for `onDone` still
    // continues; the callback may be omitted.
    trySetPickingMode: (_mode, _broadcast, _kind, onDone) => onDone?.(false),
    getActivePickingMode: () => undefined,
    // A name is given even though `getActivePickingMode` answers undefined, so the two must not be
    // taken as a pair.
    getActivePickingModeName: () => 'findObject',
    isPickingModePaused: () => false,
    // The argument comes straight back and is not stored.
    pickingModePauseState: (paused) => paused,
    toggleVertexVisibility: () => {},
    hasSelection: () => false,
    getSelectionContainer: () => undefined,
    getAllSelectionIds: nothing,
    getSelectionIds: () => [],
    getSelectionSize: () => 0,
    areAllElementsSelected: () => false,
    clearHighlight: () => {},
    clearLoopSelection: () => {},
    deselectRegions: () => {},
    clearSelection: () => {},
    updateSelection: () => {},
    updateSelectionStates: () => {},
  }),
);
