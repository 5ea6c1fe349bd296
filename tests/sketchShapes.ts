/*
 * Builds sketches as plain data for `addSketches`: circles from two half arcs, and closed polygons
 * from points in order.
 */
import type { Sketch, WorldPoint } from './pickingHands';

/** Lying on the ground or above it, drawn from any angle on. */
export function circleSketch(name: string, radius: number, height: number, start = 0): Sketch {
  const at = (degrees: number): WorldPoint => {
    const angle = ((degrees + start) * Math.PI) / 180;
    return [radius * Math.cos(angle), height, radius * Math.sin(angle)];
  };
  return {
    name,
    points: [at(0), at(90), at(180), at(270)],
    arcs: [
      [0, 1, 2],
      [2, 3, 0],
    ],
  };
}

/**
 * The remainder closes the outline: four points give the edges 0-1, 1-2, 2-3 and 3-0.
 */
export const polygonSketch = (name: string, points: readonly WorldPoint[]): Sketch => ({
  name,
  points: [...points],
  edges: points.map((_, at): [number, number] => [at, (at + 1) % points.length]),
});

/** A regular polygon above the ground. */
export const ringSketch = (name: string, corners: number, radius: number, height: number): Sketch =>
  polygonSketch(
    name,
    Array.from({ length: corners }, (_, at): WorldPoint => {
      // Half a step of turn sets the sides of a square along the axes, with corners at 45, 135,
      // 225 and 315 degrees.
      const angle = (2 * Math.PI * (at + 0.5)) / corners;
      return [radius * Math.cos(angle), height, radius * Math.sin(angle)];
    }),
  );
