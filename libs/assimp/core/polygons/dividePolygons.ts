import type { Bytes } from '../../../native/messages';
import { divideAcPolygons } from './acPolygons';
import { divideColladaPolygons } from './colladaPolygons';
import { divideDirectXPolygons } from './directXPolygons';
import { divideFbxPolygons } from './fbxPolygons';
import { divideLwoPolygons } from './lwoPolygons';

const DIVISIONS: Record<string, ((bytes: Bytes) => Bytes) | undefined> = {
  '.ac': divideAcPolygons,
  '.ac3d': divideAcPolygons,
  '.acc': divideAcPolygons,
  '.dae': divideColladaPolygons,
  '.fbx': divideFbxPolygons,
  '.lwo': divideLwoPolygons,
  '.lxo': divideLwoPolygons,
  '.x': divideDirectXPolygons,
};

/**
 * The file with triangles in place of polygons of more than four corners: of those with a slit, or with corners in line,
 * the foreign module loses parts.
 */
export function dividePolygons(bytes: Bytes, ending: string): Bytes {
  try {
    return DIVISIONS[ending]?.(bytes) ?? bytes;
  } catch {
    // The module knows more versions of these formats, and has the last word on what is damaged.
    return bytes;
  }
}
