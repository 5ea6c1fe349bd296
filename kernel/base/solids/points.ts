export type Point = [x: number, y: number, z: number];

export const pointAt = (places: Float64Array, vertex: number): Point => [
  places[vertex * 3],
  places[vertex * 3 + 1],
  places[vertex * 3 + 2],
];

export const subtract = ([x, y, z]: Point, [fromX, fromY, fromZ]: Point): Point => [x - fromX, y - fromY, z - fromZ];

export const dot = ([x, y, z]: Point, [otherX, otherY, otherZ]: Point): number => x * otherX + y * otherY + z * otherZ;

export const cross = ([x, y, z]: Point, [otherX, otherY, otherZ]: Point): Point => [
  y * otherZ - z * otherY,
  z * otherX - x * otherZ,
  x * otherY - y * otherX,
];

export const moveBy = ([x, y, z]: Point, way: Point, share: number): Point => [
  x + way[0] * share,
  y + way[1] * share,
  z + way[2] * share,
];

export const lengthOf = (way: Point): number => Math.sqrt(dot(way, way));
