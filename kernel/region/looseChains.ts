import type { ProfileGeometry } from '../geometry/contracts';
import { LINE_KINDS, type LineIds, linesOf, verticesOfLine } from './elements';

interface ChainLink {
  kind: number;
  id: number;
  start: number;
  end: number;
  /** Lines of others end between its own ends. */
  isJoinedInside: boolean;
}

/** The lines at each vertex that they end at. */
function linkLines(profile: ProfileGeometry): Map<number, ChainLink[]> {
  const linksAt = new Map<number, ChainLink[]>();
  const inner: [ChainLink, readonly number[]][] = [];
  for (const [kind, name] of LINE_KINDS.entries()) {
    for (const [id, line] of linesOf(profile, name).entries()) {
      const vertices = verticesOfLine(line);
      const [start, end] = [vertices[0], vertices[vertices.length - 1]];
      const link = { kind, id, start, end, isJoinedInside: false };
      for (const vertex of [start, end]) linksAt.set(vertex, [...(linksAt.get(vertex) ?? []), link]);
      inner.push([link, vertices.slice(1, -1)]);
    }
  }
  for (const [link, vertices] of inner) link.isJoinedInside = vertices.some((vertex) => linksAt.has(vertex));
  return linksAt;
}

/** From a loose end up to where the chain branches; nothing when it is a line of its own with two loose ends. */
function walkFrom(end: number, linksAt: ReadonlyMap<number, readonly ChainLink[]>): ChainLink[] {
  const chain: ChainLink[] = [];
  let vertex = end;
  let link = linksAt.get(end)?.at(0);
  while (link && !link.isJoinedInside) {
    const taken: ChainLink = link;
    chain.push(taken);
    vertex = taken.start === vertex ? taken.end : taken.start;
    const links = linksAt.get(vertex) ?? [];
    if (links.length === 1) return [];
    link = links.length === 2 ? links.find((one) => one !== taken) : undefined;
  }
  return chain;
}

/** The lines that hang on others with one end loose. */
export function findLooseChains(profile: ProfileGeometry): LineIds {
  const linksAt = linkLines(profile);
  const loose = [new Set<number>(), new Set<number>(), new Set<number>()];
  for (const [vertex, links] of linksAt) {
    if (links.length === 1) for (const { kind, id } of walkFrom(vertex, linksAt)) loose[kind].add(id);
  }
  return [[...loose[0]], [...loose[1]], [...loose[2]]];
}
