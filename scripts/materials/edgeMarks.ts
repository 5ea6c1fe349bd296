import type { Geometry, Ids, Profile } from '../../kernel/geometry/contracts';
import { RenderAttribute } from '../../kernel/geometry/drawn/renderAttribute';
import { IN_EDGE, NUMBERS_PER_EDGE } from '../../kernel/geometry/layout';

/** The edges that the tutorial asks for. */
type MarkedEdges = ReadonlyMap<number, boolean> | Readonly<Record<number, boolean>>;

/** How the shaders of solids draw an edge. */
const EDGE = { outer: 1, inner: 2, selected: 3, highlighted: 4, toSelect: 5, toDeselect: 6 } as const;
/** How the shader of sketches draws a segment. */
const SEGMENT = { plain: 0, selected: 1, highlighted: 2, toSelect: 3, toDeselect: 4 } as const;

const STATES_PER_TRIANGLE = 9;

const isMarked = (marks: MarkedEdges, edge: number): boolean =>
  marks instanceof Map ? marks.get(edge) === true : (marks as Readonly<Record<number, boolean>>)[edge] === true;

/** A mark of the tutorial shows only until the user has done what it asks for. */
function edgeCode(selected: boolean, highlighted: boolean, marked: boolean, toDeselect: boolean): number {
  if (highlighted) return EDGE.highlighted;
  if (marked && selected === toDeselect) return toDeselect ? EDGE.toDeselect : EDGE.toSelect;
  return selected ? EDGE.selected : EDGE.outer;
}

/** Each side's state lies at one component of its triangle's three corners. */
function writeSide(states: Uint8Array, place: number, code: number): void {
  if (place < 0) return;
  states[place] = code;
  states[place + 3] = code;
  states[place + 6] = code;
}

export function changeEdgeColors(
  mesh: { geometry: Geometry },
  edgeIds: Ids,
  selected: boolean,
  highlighted: boolean,
  marks: MarkedEdges = {},
  toDeselect = false,
): void {
  if (edgeIds.length === 0) return;
  const { geometry } = mesh;
  const triangles = new Int32Array(edgeIds.length * 2);
  const [edges, inner, states] = [geometry.getEdges(), geometry.getEdgeInnerFlags(), geometry.getEdgeStates()];
  for (let index = 0; index < edgeIds.length; index++) {
    const edge = edgeIds[index];
    const code = edgeCode(Boolean(selected), Boolean(highlighted), isMarked(marks, edge), Boolean(toDeselect));
    const shown = code === EDGE.outer && inner[edge] ? EDGE.inner : code;
    for (let side = 0; side < 2; side++) {
      const place = edges[edge * NUMBERS_PER_EDGE + IN_EDGE.firstState + side];
      writeSide(states, place, shown);
      triangles[index * 2 + side] = Math.floor(place / STATES_PER_TRIANGLE);
    }
  }
  const attribute = geometry.getAttribute('edgestates');
  if (attribute instanceof RenderAttribute) attribute.markTriangles(triangles, STATES_PER_TRIANGLE);
  else if (attribute) attribute.needsUpdate = true;
}

export function changeProfileEdgeColors(
  profile: Profile,
  segments: Ids,
  selected: boolean,
  highlighted = false,
  marked = false,
  toDeselect = false,
): void {
  const { geometry } = profile;
  const states = geometry.getSelectionStates().array as Uint8Array;
  let state: number = selected ? SEGMENT.selected : SEGMENT.plain;
  if (highlighted) state = SEGMENT.highlighted;
  if (marked) state = toDeselect ? SEGMENT.toDeselect : SEGMENT.toSelect;
  for (let index = 0; index < segments.length; index++) {
    states[2 * segments[index]] = state;
    states[2 * segments[index] + 1] = state;
  }
  geometry.setSelection(states);
}
