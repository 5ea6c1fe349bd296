declare module 'cdt2d' {
  interface TriangulationOptions {
    /** Adds the triangles between the constraints and the hull. */
    exterior?: boolean;
    interior?: boolean;
    delaunay?: boolean;
    infinity?: boolean;
  }
  export default function triangulate(
    points: readonly (readonly [number, number])[],
    edges?: readonly (readonly [number, number])[],
    options?: TriangulationOptions,
  ): [number, number, number][];
}
