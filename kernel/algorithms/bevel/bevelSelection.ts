import type { Geometry } from '../../geometry/contracts';
import { cornersOfFace, endsOfEdge } from '../../geometry/meshElements';
import type { FlatPatches } from './flatPatches';

/** The ids of what is picked of a mesh. */
export interface PickedElements {
  polygons?: readonly number[];
  faces?: readonly number[];
  edges?: readonly number[];
  vertices?: readonly number[];
}

interface BevelSelection {
  /** Per edge of the surface: 1 when it is to be bevelled. */
  isBevelled: Uint8Array;
  /** The vertices whose corner is cut off. */
  cutVertices: Set<number>;
  isEmpty: boolean;
}

/** Edges that bend by more are sharp: 30 degrees, and what rounding adds, or some edges of a body with twelve sides are. */
const SHARP = Math.cos(Math.PI / 6) - 1e-4;

/** Flat edges never count, nor those with more than two faces; open borders only on request. */
function findBendingEdges(surface: FlatPatches, withBorders: boolean, sharpest: number): Uint8Array {
  const isBending = new Uint8Array(surface.edgeTable.size);
  for (let side = 0; side < surface.edges.length; side++) {
    const edge = surface.edges[side];
    if (edge < 0 || surface.isTangled[edge]) continue;
    const isOpen = surface.twins[side] < 0;
    if (isOpen ? withBorders : !surface.isFlat(side) && surface.bendOf(side) < sharpest) isBending[edge] = 1;
  }
  return isBending;
}

/** The edges to bevel: those picked, or the sharp ones of the whole surface. */
export function chooseEdges(
  geometry: Geometry,
  surface: FlatPatches,
  picked: PickedElements | undefined,
  withBorders: boolean,
): BevelSelection {
  const isBending = findBendingEdges(surface, withBorders, 1);
  const isSet = (flags: Uint8Array) => flags.includes(1);
  if (!picked) {
    const isSharp = findBendingEdges(surface, withBorders, SHARP);
    const isBevelled = isSet(isSharp) ? isSharp : isBending;
    return { isBevelled, cutVertices: new Set(), isEmpty: !isSet(isBevelled) };
  }
  const isBevelled = new Uint8Array(isBending.length);
  const pick = (a: number, b: number) => {
    const edge = surface.edgeTable.find(surface.standInOf(a), surface.standInOf(b));
    if (edge >= 0) isBevelled[edge] = isBending[edge];
  };
  for (const edge of picked.edges ?? []) pick(...endsOfEdge(geometry, edge));
  for (const face of [...geometry.facesFromPolygons(picked.polygons ?? []), ...(picked.faces ?? [])]) {
    const corners = cornersOfFace(geometry, face);
    for (const [at, vertex] of corners.entries()) pick(vertex, corners[(at + 1) % corners.length]);
  }
  const vertices = new Set(picked.vertices?.map(surface.standInOf));
  for (let edge = 0; edge < isBending.length && vertices.size > 0; edge++) {
    if (!isBending[edge] || !vertices.has(surface.edgeTable.low(edge))) continue;
    if (vertices.has(surface.edgeTable.high(edge))) isBevelled[edge] = 1;
  }
  const cutVertices = new Set(vertices);
  for (let edge = 0; edge < isBevelled.length; edge++) {
    if (!isBevelled[edge]) continue;
    cutVertices.delete(surface.edgeTable.low(edge));
    cutVertices.delete(surface.edgeTable.high(edge));
  }
  return { isBevelled, cutVertices, isEmpty: !isSet(isBevelled) && cutVertices.size === 0 };
}
