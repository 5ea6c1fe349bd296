import { THREEkv } from '../../base/namespace';
import { PairTable } from '../../base/pairTable';
import { publish } from '../../base/utilities';
import { PointTable } from '../../base/weld';
import type { Group, ProfileGeometry } from '../../geometry/contracts';
import { ProfileEdge, ProfileVertex } from '../../geometry/sketch/profileElements';
import { ProfileGeometry as NewProfileGeometry } from '../../geometry/sketch/profileGeometry';
import { type Curve, renumber } from '../profileBuilder';
import '../utilities';

const curveKey = (vertexIds: readonly number[]) => [...vertexIds].sort((a, b) => a - b).join(';');

/** Appends the source's vertices to the target's; answers where each one went. */
function appendVertices(target: ProfileGeometry, source: ProfileGeometry, weld: boolean): number[] {
  const points = new PointTable(target.getVertexAmount() + source.getVertexAmount());
  const vertexOfPoint: number[] = [];
  const vertices = target.getVertices().map(({ x, y, z }) => new ProfileVertex(x, y, z));
  const pointOf = ({ x, y, z }: ProfileVertex) =>
    points.add(...([x, y, z].map((value) => Math.round(value * target.upscale)) as [number, number, number]));
  if (weld) for (const [id, vertex] of vertices.entries()) vertexOfPoint[pointOf(vertex)] = id;
  const sourceToTarget = source.getVertices().map(({ x, y, z }) => {
    const vertex = new ProfileVertex(x, y, z);
    const point = weld ? pointOf(vertex) : -1;
    const known = vertexOfPoint[point];
    if (known !== undefined) return known;
    if (weld) vertexOfPoint[point] = vertices.length;
    return vertices.push(vertex) - 1;
  });
  target.setVertices(renumber(vertices));
  return sourceToTarget;
}

function appendCurves<C extends Curve>(own: C[], added: C[], mapCurve: (curve: C) => void): C[] {
  const known = new Set(own.map(({ vertexIds }) => curveKey(vertexIds)));
  const copies = added.map((curve) => {
    const copy = curve.clone() as C;
    copy._selected = false;
    mapCurve(copy);
    return copy;
  });
  const isNew = ({ vertexIds }: C) => !known.has(curveKey(vertexIds)) && known.add(curveKey(vertexIds));
  return renumber([...own, ...copies.filter(isNew)]);
}

const highestGroup = (profile: ProfileGeometry): number =>
  [...profile.getEdges(), ...profile.getSplines(), ...profile.getArcs()].reduce(
    (highest, { _groupID }) => Math.max(highest, _groupID),
    0,
  );

/** Adds a sketch to another, as a part of its own, or welded into it where points and lines coincide. */
export async function mergeProfiles(target: ProfileGeometry, source: ProfileGeometry, weld = false): Promise<void> {
  const shift = target._groupIndex + 1;
  const hasParts = target._groupObject._children.length > 0;
  const weldedGroup = hasParts ? (target._groupObject.getAllLeaves()[0]?._groupId ?? 0) : 0;
  const groupOf = (group: number) => (weld ? weldedGroup : group + shift);
  const sourceToTarget = appendVertices(target, source, weld);

  const pairs = new PairTable(target.getEdgeAmount() + source.getEdgeAmount());
  const edges: ProfileEdge[] = [];
  const addEdge = (a: number, b: number, group: number) => {
    const edge = new ProfileEdge(a, b);
    edge._groupID = group;
    edges.push(edge);
  };
  for (const { a, b, _groupID } of target.getEdges()) {
    pairs.add(a, b);
    addEdge(a, b, weld && !hasParts ? 0 : _groupID);
  }
  for (const edge of source.getEdges()) {
    const [a, b] = [sourceToTarget[edge.a], sourceToTarget[edge.b]];
    if (a === b || pairs.find(a, b) >= 0) continue;
    pairs.add(a, b);
    addEdge(a, b, groupOf(edge._groupID));
  }
  target.setEdges(renumber(edges));

  const mapCurve = (curve: Curve) => {
    curve.vertexIds = curve.vertexIds.map((vertex) => sourceToTarget[vertex]);
    curve._groupID = groupOf(curve._groupID);
  };
  target.setArcs(appendCurves(target.getArcs(), source.getArcs(), mapCurve));
  target.setSplines(appendCurves(target.getSplines(), source.getSplines(), mapCurve));

  if (weld) {
    if (!hasParts) for (const curve of [...target.getArcs(), ...target.getSplines()]) curve._groupID = 0;
    target._groupIndex = highestGroup(target);
    return;
  }
  const tree = source._groupObject;
  tree.addIncrement(shift);
  tree._parent = target._groupObject;
  target._groupObject._children.push(tree);
  target._groupIndex += source._groupIndex + 1;
}

/** Collects the elements of one part, with vertices and groups numbered anew. */
class PartBuilder {
  readonly geometry = new NewProfileGeometry();
  readonly #vertices = new Map<number, number>();
  readonly #groups = new Map<number, number>();

  constructor(private readonly source: ProfileGeometry) {
    this.geometry._color.copy(source.getColor());
  }

  addEdge({ a, b, _groupID }: { a: number; b: number; _groupID: number }): void {
    const edge = new ProfileEdge(this.#vertexOf(a), this.#vertexOf(b));
    edge._groupID = this.#groupOf(_groupID);
    this.geometry.getEdges().push(edge);
  }

  addCurve<C extends Curve>(curve: C, curves: C[]): void {
    const copy = curve.clone() as C;
    copy.vertexIds = curve.vertexIds.map((vertex) => this.#vertexOf(vertex));
    copy._groupID = this.#groupOf(curve._groupID);
    curves.push(copy);
  }

  finish(tree: Group): ProfileGeometry {
    const { geometry } = this;
    tree._parent = null;
    tree.reindexFromMap(this.#groups);
    tree.cleanUpTree();
    geometry._groupObject = tree as typeof geometry._groupObject;
    geometry._groupIndex = this.#groups.size - 1;
    renumber(geometry.getEdges());
    renumber(geometry.getArcs());
    renumber(geometry.getSplines());
    return geometry;
  }

  #vertexOf(id: number): number {
    const known = this.#vertices.get(id);
    if (known !== undefined) return known;
    const { x, y, z } = this.source.getVertices()[id];
    const vertex = new ProfileVertex(x, y, z);
    vertex._ID = this.geometry.getVertexAmount();
    this.geometry.getVertices().push(vertex);
    this.#vertices.set(id, vertex._ID);
    return vertex._ID;
  }

  #groupOf(group: number): number {
    const known = this.#groups.get(group) ?? this.#groups.size;
    this.#groups.set(group, known);
    return known;
  }
}

/**
 * A sketch for every part at the top of the part tree. Elements that no part names go to the first; a sketch without
 * parts comes back as one.
 */
export async function separateProfileGroups(profile: { geometry: ProfileGeometry }): Promise<ProfileGeometry[]> {
  const { geometry } = profile;
  const root = geometry._groupObject;
  const trees = root._children.length > 0 ? [...root._children] : [root.clone()];
  const parts = trees.map(() => new PartBuilder(geometry));
  const placeOfGroup = new Map<number, number>();
  for (const [place, child] of root._children.entries()) {
    for (const group of child.getAllGroupIds()) if (!placeOfGroup.has(group)) placeOfGroup.set(group, place);
  }
  const partOf = (group: number) => parts[placeOfGroup.get(group) ?? 0];
  for (const edge of geometry.getEdges()) partOf(edge._groupID).addEdge(edge);
  for (const arc of geometry.getArcs()) {
    const part = partOf(arc._groupID);
    part.addCurve(arc, part.geometry.getArcs());
  }
  for (const spline of geometry.getSplines()) {
    const part = partOf(spline._groupID);
    part.addCurve(spline, part.geometry.getSplines());
  }
  return parts.map((part, index) => part.finish(trees[index]));
}

const functions = { mergeProfiles, separateProfileGroups };

declare module '../utilities' {
  interface ProfileGeometryUtilsMembers extends Readonly<typeof functions> {}
}

publish(THREEkv.ProfileGeometryUtils, functions);
