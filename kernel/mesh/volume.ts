import { enclosedVolume, volumeOf } from '../base/solids/enclosed';
import { watchChanges } from '../geometry/changeWatch';
import type { Geometry } from '../geometry/contracts';

const trianglesOf = (geometry: Geometry) => ({
  positions: geometry.getVertices(),
  triangles: geometry._faceData.computeTrianglesFromFaces(),
});

/** Below 0 where the faces look inwards. Of an open surface it says nothing. */
export const measureVolume = (geometry: Geometry): number => volumeOf(trianglesOf(geometry));

interface KeptVolume {
  volume: number;
  hasChanged(): boolean;
}

const kept = new WeakMap<Geometry, KeptVolume>();

/** The same, and 0 of an open surface. It is kept until the geometry is drawn anew: the steps of a tool all ask for it. */
export function measureEnclosedVolume(geometry: Geometry): number {
  const known = kept.get(geometry);
  if (known && !known.hasChanged()) return known.volume;
  const [vertices, faces, isRedrawn] = [geometry.getVertices(), geometry.getFaces(), watchChanges(geometry)];
  const hasChanged = () => vertices !== geometry.getVertices() || faces !== geometry.getFaces() || isRedrawn();
  const volume = enclosedVolume(trianglesOf(geometry));
  kept.set(geometry, { volume, hasChanged });
  return volume;
}
