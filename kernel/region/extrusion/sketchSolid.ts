import { Box2, ShapeUtils, Vector2, Vector3 } from 'three';
import { THREEkv } from '../../base/namespace';
import { publish } from '../../base/utilities';
import type { ProfileGeometry } from '../../geometry/contracts';
import { readVertex } from '../../geometry/meshElements';
import type { PlaneGroup } from '../../profile/coplanarPaths';
import { facesOfRegion, nameCorners } from '../../profile/fill/regionFaces';
import { type IndexTriple, type Point2, triangulateRegion } from '../../profile/fill/triangulate';
import { faceArrow } from './lineExtrusion';
import { MeshDraft, type MovingMesh } from './meshDraft';

export interface SketchSolidOptions {
  isFillTop: boolean;
  isFillBottom: boolean;
  isFillHoles: boolean;
  /** The filled holes are as high as the top, so that nothing is left of them. */
  areHolesLevel?: boolean;
  /** What the arrow shows. */
  normal?: Vector3;
}

interface Outline {
  /** Counter-clockwise seen from the normal's tip, and the same in the plane. */
  points: Vector3[];
  flat: Vector2[];
  box: Box2;
  area: number;
  children: Outline[];
}

/** An outline and its vertices on the sketch's side and on the far one. */
type Ring = Outline & { lower: number[]; upper: number[] };

function surrounds({ box, flat }: Outline, inner: Outline): boolean {
  if (!box.containsBox(inner.box)) return false;
  const { x, y } = inner.flat[0].clone().lerp(inner.flat[1], 0.5);
  let isInside = false;
  for (const [at, a] of flat.entries()) {
    const b = flat[(at + 1) % flat.length];
    if (a.y > y !== b.y > y && x < a.x + ((y - a.y) * (b.x - a.x)) / (b.y - a.y)) isInside = !isInside;
  }
  return isInside;
}

/** The outermost ones, each with those inside it. */
function nestOutlines(loops: Vector3[][], normal: Vector3, across: Vector3): Outline[] {
  const up = new Vector3().crossVectors(normal, across);
  const outlines = loops.map((points): Outline => {
    const flat = points.map((point) => new Vector2(point.dot(across), point.dot(up)));
    const area = ShapeUtils.area(flat);
    if (area < 0) for (const list of [points, flat]) list.reverse();
    return { points, flat, box: new Box2().setFromPoints(flat), area: Math.abs(area), children: [] };
  });
  const roots: Outline[] = [];
  const nest = (outline: Outline, siblings: Outline[]): void => {
    const parent = siblings.find((one) => surrounds(one, outline));
    if (parent) nest(outline, parent.children);
    else siblings.push(outline);
  };
  for (const outline of outlines.sort((one, other) => other.area - one.area)) nest(outline, roots);
  return roots;
}

class PlaneExtruder {
  constructor(
    private readonly draft: MeshDraft,
    private readonly normal: Vector3,
    private readonly options: SketchSolidOptions,
  ) {}

  addWall(points: Vector3[]): void {
    const lower = points.map((point) => this.draft.addVertex(point));
    const upper = points.map((point) => this.draft.addVertex(point, this.normal));
    for (let at = 1; at < points.length; at++) this.#add([[lower[at - 1], lower[at], upper[at], upper[at - 1]]]);
  }

  /** Solid and hole take turns with the depth. */
  addOutline(outline: Outline, depth = 0): Ring {
    const { isFillTop, isFillBottom, isFillHoles, areHolesLevel } = this.options;
    const ring = this.#raise(outline, depth);
    const children = isFillHoles && areHolesLevel ? [] : outline.children;
    const rings = [ring, ...children.map((child) => this.addOutline(child, depth + 1))];
    if (depth % 2 === 1) {
      if (isFillHoles) this.#add(triangulate(rings, 'lower'));
      return ring;
    }
    if (isFillTop) this.#add(triangulate(rings, 'upper'));
    if (isFillBottom && (depth === 0 || !isFillHoles)) {
      this.#add(triangulate(isFillHoles ? [ring] : rings, 'lower').map((corners) => corners.reverse()));
    }
    return ring;
  }

  #raise(outline: Outline, depth: number): Ring {
    const { draft, normal } = this;
    const followsHoles = depth > 0 && this.options.isFillHoles;
    const lower = outline.points.map((point) =>
      draft.addVertex(point, followsHoles ? normal : undefined, { followsHoles }),
    );
    const upper = outline.points.map((point) => draft.addVertex(point, normal));
    for (const at of lower.keys()) {
      const next = (at + 1) % lower.length;
      const quad = [lower[at], lower[next], upper[next], upper[at]];
      this.#add([depth % 2 === 0 ? quad : quad.reverse()]);
    }
    return { ...outline, lower, upper };
  }

  #add(faces: number[][]): void {
    const polygon = this.draft.newPolygon();
    for (const corners of faces) this.draft.turningFaces.push(this.draft.addMovingFace(corners, polygon));
  }
}

/** Faces that look along the normal, for a ring and its holes. */
function triangulate(rings: Ring[], side: 'lower' | 'upper'): number[][] {
  const triangles = triangulateRegion(rings.map(({ flat }) => flat.map(({ x, y }): Point2 => [x, y])));
  const named = nameCorners(
    triangles,
    rings.map((ring) => ring[side]),
  );
  const [outer] = rings;
  return facesOfRegion(
    named.map(([a, b, c]): IndexTriple => [c, b, a]),
    (id) => outer.points[outer[side].indexOf(id)],
  );
}

/** Outlines become bodies and open paths walls, each along the normal of its plane. */
export function extrudeSortedProfilePartsUsingRelations(
  profile: ProfileGeometry,
  groups: readonly PlaneGroup[],
  options: SketchSolidOptions,
): MovingMesh {
  const draft = new MeshDraft();
  for (const { paths, plane } of groups) {
    const normal = faceArrow(plane._normal, options.normal);
    const extruder = new PlaneExtruder(draft, normal, options);
    const loops: Vector3[][] = [];
    for (const { ids, closed } of paths) {
      const points = ids.map((id) => readVertex(profile, id));
      if (closed && points.length > 2) loops.push(points);
      else extruder.addWall(points);
    }
    for (const outline of nestOutlines(loops, normal, plane._dx)) extruder.addOutline(outline);
  }
  return draft.finish();
}

const functions = { extrudeSortedProfilePartsUsingRelations };

declare module '../../base/utilities' {
  interface GeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.GeometryUtils, functions);
