export type AxisPlane = 'XY' | 'XZ' | 'YZ';

/** The axis plane that a normal is closest to perpendicular to; between equals Y comes first, then X. */
export function axisPlaneOf(x: number, y: number, z: number): AxisPlane {
  const [ax, ay, az] = [Math.abs(x), Math.abs(y), Math.abs(z)];
  if (ay >= ax && ay >= az) return 'XZ';
  return ax >= az ? 'YZ' : 'XY';
}
