import { type BufferGeometry, SphereGeometry } from 'three';

export const MODEL_SIZES = [10_000, 100_000, 1_000_000];

/** Aims hold for the largest model; the smaller ones show how the time grows. */
export const aimAtMillion = (triangles: number, aim: number): number | undefined =>
  triangles === 1_000_000 ? aim : undefined;

/** A closed sphere of about that many triangles, as positions with three corners each. */
export function makeTriangleSoup(triangles: number): BufferGeometry {
  const segments = Math.round(Math.sqrt(triangles));
  return new SphereGeometry(20, segments, Math.round(segments / 2) + 1).toNonIndexed();
}

/** The same with every place a little off and a colour of its own, as a scanner leaves it. */
export function makeRoughScan(triangles: number): BufferGeometry {
  const scan = makeTriangleSoup(triangles);
  const { position } = scan.attributes;
  for (let corner = 0; corner < position.count; corner++) {
    const [x, y, z] = [position.getX(corner), position.getY(corner), position.getZ(corner)];
    const wave = 1 + 0.05 * Math.sin(x * 917 + y * 573 + z * 771);
    position.setXYZ(corner, x * wave, y * wave, z * wave);
  }
  scan.deleteAttribute('uv');
  return scan.setAttribute('color', position.clone());
}
