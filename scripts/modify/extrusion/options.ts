import { Services } from '../../core/services';
import { text } from '../../core/texts';

export const EXTRUSION_DEFAULTS = {
  isIndividual: false,
  isDuplicated: false,
  isCutIntersection: true,
  isJoined: false,
  isCreateMesh: true,
  isFillTop: true,
  isFillBottom: true,
  isFillHoles: false,
  useVertexNormals: false,
  useFaceNormals: true,
  useSideExtrusion: false,
  extrusionAmount: 5,
  insetAmount: 1,
  holesExtrusionAmount: 1,
};

export type ExtrusionSettings = typeof EXTRUSION_DEFAULTS;

export const isOption = (name: string): boolean => !name.endsWith('Amount');

const BOTH_CAPS = { isFillTop: true, isFillBottom: true };

/** What has to give way to the option that was just switched. */
export function findYieldingOptions(before: ExtrusionSettings, now: ExtrusionSettings): Partial<ExtrusionSettings> {
  const wentOn = (name: keyof ExtrusionSettings) => !before[name] && now[name];
  const wentOff = (name: keyof ExtrusionSettings) => before[name] && !now[name];
  if (now.useSideExtrusion && (wentOn('useVertexNormals') || wentOn('isCreateMesh')))
    return { useSideExtrusion: false };
  if (wentOn('useSideExtrusion')) {
    const plain = { isDuplicated: false, useVertexNormals: false, isIndividual: false, isJoined: false };
    return { ...plain, ...(now.isCreateMesh && BOTH_CAPS), isCutIntersection: true, isCreateMesh: false };
  }
  if (wentOff('isIndividual')) return { isJoined: false };
  if (wentOff('isCreateMesh')) return BOTH_CAPS;
  if (wentOn('isCutIntersection')) return { isDuplicated: false };
  return wentOn('isDuplicated') ? { isCutIntersection: false } : {};
}

export function nameDuplicateMode(isInset: boolean): string {
  if (isInset) return text('extrusion/separate');
  const byPolygons = Services.regionSelectionService.getActiveMaterialPolygonFaceMode() === 'polygon';
  return text(byPolygons ? 'extrusion/duplicatedPolygons' : 'extrusion/duplicatedFaces');
}
