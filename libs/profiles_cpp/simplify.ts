import { Line3, Vector3 } from 'three';
import { PairHeap } from '../../kernel/base/pairHeap';
import { boxOf, largestExtent } from '../../kernel/base/solids/triangles';
import { type LineInput, LineNetwork, type LineOutput, type Place } from './lineNetwork';

export interface SimplifiedLines extends LineOutput {
  /** How many points the share took away. */
  removed: number;
  /** How many it would have taken, had the lines been free to move. */
  asked: number;
}

/**
 * How far a lean outline may give way, in areas for each unit of its length, and for the root of the wanted share: its
 * length says little about what it can spare.
 */
const GIVE_OF_LEAN = 1.7;

const [origin, one, other] = [new Vector3(), new Vector3(), new Vector3()];
const chord = new Line3();

function doubleAreaVector(a: Place, b: Place, c: Place): Vector3 {
  origin.fromArray(a);
  return one.fromArray(b).sub(origin).cross(other.fromArray(c).sub(origin));
}

function distanceToChord(place: Place, from: Place, to: Place): number {
  chord.start.fromArray(from);
  chord.end.fromArray(to);
  return chord.closestPointToPoint(origin.fromArray(place), true, one).distanceTo(origin);
}

/** Closed paths that nothing branches off. */
function findLoops(network: LineNetwork, around: readonly number[][]): number[][] {
  const loops: number[][] = [];
  const isSeen = new Uint8Array(around.length);
  for (const start of around.keys()) {
    const path: number[] = [];
    let at = start;
    for (let line = around[at][0]; around[at].length === 2 && isSeen[at] === 0; ) {
      isSeen[at] = 1;
      path.push(at);
      at = network.farEnd(line, at);
      line = around[at][around[at][0] === line ? 1 : 0];
    }
    if (path.length > 2 && at === start) loops.push(path);
  }
  return loops;
}

/** Per point how far its lines may move, in the units of the drawing. */
function findLargestMoves(network: LineNetwork, around: readonly number[][], size: number, share: number) {
  const moves = new Float64Array(around.length).fill(share > 0 ? share * size : Number.POSITIVE_INFINITY);
  if (share === 0) return moves;
  const area = new Vector3();
  for (const loop of findLoops(network, around)) {
    const places = loop.map((point) => network.places[point]);
    let girth = 0;
    area.set(0, 0, 0);
    for (const [at, place] of places.entries()) {
      const next = places[(at + 1) % places.length];
      area.add(doubleAreaVector(places[0], place, next));
      girth += one.fromArray(place).distanceTo(other.fromArray(next));
    }
    const give = (GIVE_OF_LEAN * Math.sqrt(share) * area.length()) / 2 / girth;
    if (give > 0) for (const point of loop) moves[point] = Math.min(moves[point], give);
  }
  return moves;
}

/**
 * Keeps that share of the corners; the flattest go first, and a loop keeps three points. No line moves further than by
 * `largestMove`, a share of the drawing's size; 0 sets no limit.
 */
export function simplify(input: LineInput, share: number, largestMove: number): SimplifiedLines {
  const network = LineNetwork.read(input);
  const { places, isCorner, lines } = network;
  const around = network.listLinesAtPoints();
  const largestMoves = findLargestMoves(network, around, largestExtent(boxOf(input.vertices)), largestMove);
  /** Per line how far it lies at most from those that it stands for. */
  const moved = new Float64Array(lines.length);
  const versions = new Uint32Array(places.length);
  const heap = new PairHeap();
  const neighboursOf = (point: number) => around[point].map((line) => network.farEnd(line, point));
  const rate = (point: number) => {
    const [from, to] = neighboursOf(point);
    heap.push(doubleAreaVector(places[from], places[point], places[to]).length(), point, 0, versions[point]);
  };
  let corners = 0;
  for (const [point, may] of isCorner.entries()) {
    if (!may) continue;
    corners++;
    rate(point);
  }
  const asked = corners - Math.round(corners * Math.min(1, Math.max(0, share)));
  const isGone = new Uint8Array(lines.length);
  let [removed, isHeld] = [0, false];
  while (removed < asked && heap.pop()) {
    const [point, , version] = heap.top;
    if (version !== versions[point]) continue;
    const [from, to] = neighboursOf(point);
    // A triangle or less would fall into one line.
    if (from === to || neighboursOf(from).includes(to)) continue;
    const [kept, gone] = around[point];
    const move = distanceToChord(places[point], places[from], places[to]) + Math.max(moved[kept], moved[gone]);
    if (move > largestMoves[point]) {
      isHeld = true;
      continue;
    }
    moved[kept] = move;
    const line = lines[kept];
    if (line.a === point) line.a = to;
    else line.b = to;
    around[to][around[to].indexOf(gone)] = kept;
    isGone[gone] = 1;
    versions[point]++;
    removed++;
    for (const neighbour of [from, to]) {
      if (!isCorner[neighbour]) continue;
      versions[neighbour]++;
      rate(neighbour);
    }
  }
  network.lines = lines.filter((_, line) => !isGone[line]);
  return { ...network.write(), removed, asked: isHeld ? asked : removed };
}
