import { type Matrix4, Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { ProfileEdge, ProfileGeometry } from '../../geometry/contracts';
import { append, appendEdge, appendVertex, cellsPerUnit, ProfileBuilder } from '../profileBuilder';
import '../utilities';

/** Sides of one length must get as many pieces each, whatever rounding has done to them. */
const ROUNDING = 1e-4;

const point = new Vector3();
const other = new Vector3();

/** Welds line segments of six numbers each into a sketch. Drawing and rings are the caller's to renew. */
export async function addEdgesFromBufferArray(profile: ProfileGeometry, segments: ArrayLike<number>): Promise<void> {
  const builder = new ProfileBuilder(cellsPerUnit(profile.upscale), profile);
  for (let at = 0; at + 5 < segments.length; at += 6) {
    const start = builder.weld(point.fromArray(segments, at));
    builder.join(start, builder.weld(point.fromArray(segments, at + 3)));
  }
}

/**
 * Divides the edges that are longer than the sketch's largest extent halved `level` times. Drawing and rings are the
 * caller's to renew.
 */
export function cutEdges(profile: ProfileGeometry, matrixWorld: Matrix4, level: number, selectedOnly = false): void {
  const extent = profile.boundingBox?.getSize(point).toArray() ?? [0];
  const target = Math.max(...extent) / 2 ** level;
  if (!(target > 0)) return;
  const vertices = [...profile.getVertices()];
  const edges: ProfileEdge[] = [];
  for (const edge of profile.getEdges()) {
    const [from, to] = [vertices[edge.a], vertices[edge.b]];
    const length = point.copy(from).applyMatrix4(matrixWorld).distanceTo(other.copy(to).applyMatrix4(matrixWorld));
    const ratio = length / target;
    if (ratio <= 1 + ROUNDING || (selectedOnly && !edge._selected)) {
      append(edges, edge);
      continue;
    }
    const pieces = Math.floor(ratio + ROUNDING) + 1;
    for (let piece = 1, start = edge.a; piece <= pieces; piece++) {
      const end = piece === pieces ? edge.b : appendVertex(vertices, point.lerpVectors(from, to, piece / pieces));
      appendEdge(edges, start, end, edge._groupID)._selected = edge._selected;
      start = end;
    }
  }
  profile.setVertices(vertices);
  profile.setEdges(edges);
}

const functions = { addEdgesFromBufferArray, cutEdges };

declare module '../utilities' {
  interface EdgeUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.EdgeUtils, functions);
