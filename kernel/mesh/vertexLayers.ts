import { Vector3 } from 'three';
import { THREEkv } from '../base/namespace';
import { publish } from '../base/utilities';
import type { Geometry } from '../geometry/contracts';
import type { IntersectionPlane } from '../geometry/intersectionPlane';

const AXES = { x: 0, y: 1, z: 2 };
const vertex = new Vector3();

/** Vertices whose keys are equal, as lists in rising order of the keys. */
function groupByKey(keys: Float64Array): number[][] {
  const layers = new Map<number, number[]>();
  for (let index = 0; index < keys.length; index++) {
    const layer = layers.get(keys[index]);
    if (layer) layer.push(index);
    else layers.set(keys[index], [index]);
  }
  return [...layers].sort(([one], [other]) => one - other).map(([, layer]) => layer);
}

/** The vertices in layers along an axis, lowest first. */
export function findVertexSegments(geometry: Geometry, axis: 'x' | 'y' | 'z'): number[][] {
  const vertices = geometry.getVertices();
  const keys = new Float64Array(geometry.getVertexAmount());
  for (let index = 0; index < keys.length; index++) {
    keys[index] = Math.round(vertices[index * 3 + AXES[axis]] * geometry.upscale) + 0;
  }
  return groupByKey(keys);
}

/** The vertices in layers by their distance from a plane, whichever side they are on; nearest first. */
export function findVertexSegmentsBasedOnPlane(geometry: Geometry, plane: IntersectionPlane): number[][] {
  const vertices = geometry.getVertices();
  const keys = new Float64Array(geometry.getVertexAmount());
  for (let index = 0; index < keys.length; index++) {
    keys[index] = Math.round(plane.distanceToVector(vertex.fromArray(vertices, index * 3)) * geometry.upscale);
  }
  return groupByKey(keys);
}

export function linearInterpolation(a: number, b: number, share: number): number {
  return a + (b - a) * share;
}

const functions = { findVertexSegments, findVertexSegmentsBasedOnPlane, linearInterpolation };

declare module '../base/utilities' {
  interface VertexUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.VertexUtils, functions);
