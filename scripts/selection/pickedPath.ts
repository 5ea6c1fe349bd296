import type { Vector3 } from 'three';
import { readVertex } from '../../kernel/geometry/meshElements';
import { listPaths, straightenLines } from '../../kernel/region/extrusion/lineExtrusion';
import type { PathPick } from '../tutorials/record/toolUse';
import { findChain, type PickedLine } from './linePicking';

export interface PickedPath {
  name: string;
  /** The chain's points in the scene; a closed one lists each point once. */
  initPoints: Vector3[];
  closedPath: boolean;
  pick: PathPick;
}

export function buildPathObject(line: PickedLine): PickedPath {
  const { profile, kind, id } = line;
  const raw = straightenLines(profile.geometry, findChain(line));
  const { ids, closed: closedPath } = listPaths(raw)[0] ?? { ids: [], closed: false };
  const initPoints = ids.map((vertex) => readVertex(raw, vertex).applyMatrix4(profile.matrix));
  const pick = { uuid: profile.uuid, edgeId: -1, splineId: -1, arcId: -1, [`${kind}Id`]: id };
  return { name: profile.name, initPoints, closedPath, pick };
}
