import { GrowingNumbers } from '../../../../kernel/base/growingNumbers';
import type { Bytes } from '../../../native/messages';
import { CornerTable, gather } from '../cornerTable';
import {
  GREY,
  IDENTITY,
  type Matrix,
  type Model,
  type ModelMaterial,
  type ModelMesh,
  multiply,
  PlacedMeshes,
  scaling,
} from '../model';
import { findChildren, parseXml, type XmlElement } from '../xml';
import { DEEPEST_NESTING, MILLIMETRES } from './printUnits';

const NO_COLOR = [Number.NaN, Number.NaN, Number.NaN];

type Shape = Omit<ModelMesh, 'name'>;

/** An object, or a constellation of others. */
interface Entry {
  pieces: ModelMesh[];
  instances: { id: string; matrix: Matrix }[];
}

const find = (element: XmlElement | undefined, name: string) => element?.children.find((child) => child.name === name);
const textOf = (element: XmlElement | undefined, name: string) => find(element, name)?.text ?? '';

function readName(element: XmlElement): string {
  const isName = ({ attributes }: XmlElement) => attributes['type']?.toLowerCase() === 'name';
  return findChildren(element, 'metadata').find(isName)?.text.trim() ?? '';
}

/** Nothing for colours that the file would have computed from their places. */
function readLook(element: XmlElement): ModelMaterial | undefined {
  const color = find(element, 'color');
  const [red, green, blue] = ['r', 'g', 'b'].map((part) => Number.parseFloat(textOf(color, part)));
  if (!Number.isFinite(red + green + blue)) return undefined;
  const opacity = Number.parseFloat(textOf(color, 'a'));
  return { name: readName(element), color: [red, green, blue], opacity: opacity < 1 ? opacity : undefined };
}

/** Numbers by threes, with colours for a few of them. */
class Triples<Values extends Float32Array | Int32Array> {
  /** r, g, b for each, not numbers where it has none. */
  readonly colors = new GrowingNumbers(new Float32Array(64));
  hasColors = false;

  constructor(readonly values: GrowingNumbers<Values>) {}

  add(element: XmlElement, numbers: readonly number[]): void {
    for (const number of numbers) this.values.push(number);
    const color = readLook(element)?.color;
    this.hasColors ||= color !== undefined;
    for (const part of color ?? NO_COLOR) this.colors.push(part);
  }
}

const makePoints = () => new Triples(new GrowingNumbers(new Float32Array(64)));
const makeTriangles = () => new Triples(new GrowingNumbers(new Int32Array(64)));

/** Points and triangles are taken as they pass, so that they never lie about as elements. */
class MeshCollector {
  /** Of each mesh with the elements of its volumes. */
  readonly points = new Map<XmlElement, ReturnType<typeof makePoints>>();
  readonly triangles = new Map<XmlElement, ReturnType<typeof makeTriangles>>();
  unreadable = 0;
  #points = makePoints();
  #triangles = makeTriangles();

  take = (element: XmlElement): boolean => {
    if (element.name === 'vertex') {
      const place = find(element, 'coordinates');
      this.#points.add(
        element,
        ['x', 'y', 'z'].map((axis) => this.#read(textOf(place, axis))),
      );
      return true;
    }
    if (element.name === 'triangle') {
      this.#triangles.add(
        element,
        ['v1', 'v2', 'v3'].map((corner) => (/\d/.test(textOf(element, corner)) ? Number(textOf(element, corner)) : -1)),
      );
      return true;
    }
    if (element.name === 'volume') {
      this.triangles.set(element, this.#triangles);
      this.#triangles = makeTriangles();
    }
    if (element.name === 'mesh') {
      this.points.set(element, this.#points);
      this.#points = makePoints();
    }
    return false;
  };

  #read(text: string): number {
    const value = Number.parseFloat(text);
    if (Number.isFinite(value)) return value;
    this.unreadable++;
    return 0;
  }
}

function shapeVolume(
  points: ReturnType<typeof makePoints>,
  triangles: ReturnType<typeof makeTriangles>,
  look: ModelMaterial | undefined,
): Shape {
  const positions = points.values.view();
  const corners = triangles.values.view();
  if (!points.hasColors && !triangles.hasColors) {
    const table = new CornerTable(new Int32Array(positions.length / 3));
    const index = Uint32Array.from(corners, (point) => table.add(point, -1, -1));
    return { positions: gather(positions, table.positionIds.view(), 3), index, material: look };
  }
  const plain = look?.color ?? GREY;
  const colors = Float32Array.from({ length: corners.length * 3 }, (_, at) => {
    const [triangle, point] = [Math.floor(at / 9), corners[Math.floor(at / 3)]];
    const own = triangles.colors.at(triangle * 3 + (at % 3));
    const ofPoint = points.colors.at(point * 3 + (at % 3));
    return Number.isNaN(own) ? (Number.isNaN(ofPoint) ? plain[at % 3] : ofPoint) : own;
  });
  return { positions: gather(positions, corners, 3), colors, material: { name: '', color: [1, 1, 1] } };
}

/** Turned about x, then y, then z, and moved. Slicers also write how it is scaled and mirrored. */
function readPlace(instance: XmlElement): Matrix {
  const read = (name: string, fallback = 0) => Number.parseFloat(textOf(instance, name)) || fallback;
  const turn = (angle: number, from: number, to: number): Matrix => {
    const [cosine, sine] = [Math.cos((angle * Math.PI) / 180), Math.sin((angle * Math.PI) / 180)];
    const matrix = [...IDENTITY];
    matrix[from * 5] = matrix[to * 5] = cosine;
    matrix[from * 4 + to] = sine;
    matrix[to * 4 + from] = -sine;
    return matrix;
  };
  const sizes = ['x', 'y', 'z'].map((axis) => read(`scale${axis}`, read('scale', 1)) * read(`mirror${axis}`, 1));
  const turns = [turn(read('rz'), 0, 1), turn(read('ry'), 2, 0), turn(read('rx'), 1, 2)];
  const turned = turns.reduceRight((placed, next) => multiply(next, placed), scaling(sizes[0], sizes[1], sizes[2]));
  return [...turned.slice(0, 12), read('deltax'), read('deltay'), read('deltaz'), 1];
}

/** Each volume is a solid of its own, in the colour of whatever stands closest to it. */
function readObject(object: XmlElement, collector: MeshCollector, materials: ReadonlyMap<string, ModelMaterial>) {
  const pieces: ModelMesh[] = [];
  for (const mesh of findChildren(object, 'mesh')) {
    const points = collector.points.get(mesh);
    for (const volume of findChildren(mesh, 'volume')) {
      const triangles = collector.triangles.get(volume);
      if (!points || !triangles) continue;
      if (triangles.values.view().some((point) => !(point >= 0 && point * 3 < points.values.length)))
        throw new Error('The triangles of the file name points that it does not hold.');
      const look = readLook(volume) ?? readLook(object) ?? materials.get(volume.attributes['materialid']);
      pieces.push({ name: readName(volume) || readName(object), ...shapeVolume(points, triangles, look) });
    }
  }
  return pieces;
}

function readEntries(root: XmlElement, collector: MeshCollector): Map<string, Entry> {
  const materials = new Map<string, ModelMaterial>();
  const entries = new Map<string, Entry>();
  for (const material of findChildren(root, 'material')) {
    const look = readLook(material);
    if (look) materials.set(material.attributes['id'], look);
  }
  for (const [at, element] of root.children.entries()) {
    const stated = element.attributes['id'];
    // Nothing can place a thing without a number of its own, which still belongs to the file.
    const id = stated === undefined || entries.has(stated) ? `unnamed ${at}` : stated;
    if (element.name === 'object')
      entries.set(id, { pieces: readObject(element, collector, materials), instances: [] });
    if (element.name !== 'constellation') continue;
    const instances = findChildren(element, 'instance');
    entries.set(id, {
      pieces: [],
      instances: instances.map((one) => ({ id: one.attributes['objectid'], matrix: readPlace(one) })),
    });
  }
  return entries;
}

export function readAmf(bytes: Bytes, name: string): Model {
  const collector = new MeshCollector();
  const root = find(parseXml(new TextDecoder().decode(bytes), collector.take), 'amf');
  if (!root) throw new Error('The file holds no AMF document.');
  const entries = readEntries(root, collector);
  const placed = new PlacedMeshes();
  const place = (id: string, world: Matrix, depth: number) => {
    const entry = entries.get(id);
    if (!entry || depth > DEEPEST_NESTING) return;
    for (const piece of entry.pieces) placed.add({ ...piece, name: piece.name || name }, world);
    for (const { id: part, matrix } of entry.instances) place(part, multiply(world, matrix), depth + 1);
  };
  const unit = MILLIMETRES[root.attributes['unit']?.toLowerCase()] ?? 1;
  const inner = new Set([...entries.values()].flatMap(({ instances }) => instances.map(({ id }) => id)));
  for (const id of entries.keys()) if (!inner.has(id)) place(id, scaling(unit), 0);
  const warning = `Coordinates of the file that are no numbers count as 0: ${collector.unreadable}`;
  return { meshes: placed.meshes, warnings: collector.unreadable > 0 ? [warning] : [] };
}
