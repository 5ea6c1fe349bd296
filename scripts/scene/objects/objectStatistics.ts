import type { SceneObject } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';

/** One object as a binary STL file. */
export interface StlBinaryEntry {
  fakeUUID: string;
  filename: string;
  bytes: number;
  binaryString: Blob;
}

export interface SelectedObjectData {
  binary: Record<string, Blob>;
  files: { filename: string; bytes: number }[];
}

type Counts = [vertices: number, edges: number, polygons: number, faces: number, materials: number];

function countOwn(object: SceneObject, edgeTypes = false): Counts {
  const { geometry } = object;
  if (!geometry.isMesh()) return [geometry.getVertexAmount(), geometry.getEdgeAmount(), 0, 0, 1];
  const materials = 'getMaterialCount' in object ? object.getMaterialCount() : 1;
  return [
    geometry.getVertexAmount(),
    edgeTypes ? geometry.getEdgeTypes().length : geometry.getEdgeAmount(),
    geometry.getPolygonAmount(),
    geometry.getFaceAmount(),
    materials,
  ];
}

/** For the object, usually a preview, and for the scene as it would be with it. */
export function countDetails(
  object: SceneObject,
  sceneObjects: readonly SceneObject[],
  edgeTypes = false,
  exclude = false,
): number[] {
  if (edgeTypes && !exclude && object.geometry.isMesh()) object.geometry.initEdgeTypes();
  const own: Counts = exclude ? [0, 0, 0, 0, 1] : countOwn(object, edgeTypes);
  const others: Counts = [0, 0, 0, 0, 0];
  for (const other of sceneObjects) {
    if (other.uuid === object.uuid) continue;
    for (const [index, count] of countOwn(other).entries()) others[index] += count;
  }
  return own.flatMap((count, index) => [count, count + others[index]]);
}

export async function generateSTLBinary(object: SceneObject, index: number): Promise<StlBinaryEntry> {
  const files = await Services.assimpService.export([object], 'stlb', 'file');
  const binaryString = new Blob([files['file.stl']], { type: 'text/plain' });
  const fakeUUID = `${object.name.replace(' ', '')}-${index}`;
  return { fakeUUID, filename: `${fakeUUID}.stl`, bytes: binaryString.size, binaryString };
}

export async function exportSelection(objects: readonly SceneObject[]): Promise<SelectedObjectData> {
  const entries = await Promise.all(objects.map(generateSTLBinary));
  return {
    binary: Object.fromEntries(entries.map(({ fakeUUID, binaryString }) => [fakeUUID, binaryString])),
    files: entries.map(({ filename, bytes }) => ({ filename, bytes })),
  };
}
