/*
 * Turns X3D, given as text or as binary XML, into placed meshes with materials. Both entry points
 * hand the same kind of element tree to a reader made for that one file. The reader first records
 * the named elements of the whole tree, then walks down from the root with a matrix and an
 * inherited name, and adds a mesh for each shape it can read. Face sets become vertices shared by
 * corners with equal ids, while solids are built by three. Shapes that give neither are skipped
 * and lead to one common warning.
 */
import { BoxGeometry, type BufferGeometry, CylinderGeometry, SphereGeometry } from 'three';
import type { Bytes } from '../../../native/messages';
import { type Companions, decodePath } from '../companions';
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
  type Rgb,
  scaling,
  sequence,
} from '../model';
import { readText } from '../textForm';
import { descend, findChildren, parseXml, type XmlElement } from '../xml';
import { parseBinaryXml } from './binaryXml';
import { triangulate } from './polygons';
import { readPicture } from './readMtl';
import { X3D_VOCABULARY } from './x3dVocabulary';

/**
 * Commas part numbers as blanks do, and a missing attribute gives an empty list, so callers can
 * set defaults while destructuring.
 */
const readNumbers = (text: string | undefined): number[] =>
  (text ?? '')
    .split(/[\s,]+/)
    .filter(Boolean)
    .map(Number);

const readRgb = (text: string | undefined, otherwise: Rgb): Rgb => {
  const [r, g, b] = readNumbers(text);
  return b === undefined ? otherwise : [r, g, b];
};

/** Turning by an angle about an axis; four numbers, axis first. */
function rotation([x = 0, y = 0, z = 1, angle = 0]: number[]): Matrix {
  // An axis without length is divided by one, so that "0 0 0 0" gives the identity and not NaN.
  const length = Math.hypot(x, y, z) || 1;
  const [a, b, c] = [x / length, y / length, z / length];
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const t = 1 - cos;
  // Each row is the image of one axis: a quarter turn about Z makes the first row 0, 1, 0, so X
  // goes to Y.
  return [
    [t * a * a + cos, t * a * b + sin * c, t * a * c - sin * b, 0],
    [t * a * b - sin * c, t * b * b + cos, t * b * c + sin * a, 0],
    [t * a * c + sin * b, t * b * c - sin * a, t * c * c + cos, 0],
    [0, 0, 0, 1],
  ].flat();
}

/**
 * The shift sits in places 12 to 14 of the flat matrix; a sign of -1 gives the way back.
 */
const moving = ([x = 0, y = 0, z = 0]: number[], sign = 1): Matrix => [
  ...IDENTITY.slice(0, 12),
  sign * x,
  sign * y,
  sign * z,
  1,
];

function readTransform({ attributes }: XmlElement): Matrix {
  const center = readNumbers(attributes['center']);
  const [x = 1, y = 1, z = 1] = readNumbers(attributes['scale']);
  const orientation = readNumbers(attributes['scaleOrientation']);
  const back = [...orientation.slice(0, 3), -(orientation[3] ?? 0)];
  // A point passes through these from last to first: scaling and turning happen around the center,
  // and the translation comes at the end. Center "1 0 0" with scale "2 2 2" keeps (1, 0, 0) in
  // place and sends (2, 0, 0) to (3, 0, 0).
  return [
    moving(readNumbers(attributes['translation'])),
    moving(center),
    rotation(readNumbers(attributes['rotation'])),
    rotation(orientation),
    scaling(x, y, z),
    rotation(back),
    moving(center, -1),
  ].reduce(multiply);
}

/** Outlines parted by -1, each as the places of its corners in the list. */
function readOutlines(ids: readonly number[]): number[][] {
  // Places are kept instead of ids because the lists for texture points and colours run parallel
  // to this one, with the -1 entries included. The ids 5 6 7 -1 8 9 -1 give [0, 1, 2], [4, 5] and
  // an empty outline, of which only the first has enough corners.
  const outlines: number[][] = [[]];
  for (const [place, id] of ids.entries()) {
    if (id < 0) outlines.push([]);
    else outlines.at(-1)?.push(place);
  }
  return outlines.filter(({ length }) => length >= 3);
}

/** The corners of every triangle, as places in the list of position ids. */
function readCorners({ name, attributes }: XmlElement, ids: readonly number[], points: readonly number[]): number[] {
  const isClockwise = attributes['ccw'] === 'false';
  // Reversing the whole list turns every triangle round: 0 1 2 3 4 5 becomes 5 4 3 2 1 0.
  const orient = (corners: number[]) => (isClockwise ? corners.reverse() : corners);
  // The other sets have three ids for each triangle and no outlines; of eight ids the last two are
  // dropped.
  if (name !== 'IndexedFaceSet') return orient([...ids.keys()].slice(0, ids.length - (ids.length % 3)));
  return orient(
    readOutlines(ids).flatMap((outline) =>
      triangulate(
        points,
        outline.map((place) => ids[place]),
      ).map((corner) => outline[corner]),
    ),
  );
}

/** The colour of every place in the list of position ids. */
function readColorIds({ name, attributes }: XmlElement, positionIds: readonly number[]): readonly number[] {
  const named = attributes['colorIndex'] ? readNumbers(attributes['colorIndex']) : undefined;
  if (name !== 'IndexedFaceSet' || attributes['colorPerVertex'] !== 'false') return named ?? positionIds;
  let face = 0;
  // Each -1 begins the next face. With ids 0 1 2 -1 2 1 3 -1 and colorIndex "4 7", places 0 to 2
  // get colour 4 and places 4 to 6 get colour 7. Without a colorIndex the number of the face is
  // its colour.
  return positionIds.map((id) => {
    if (id < 0) face++;
    return named?.[face] ?? face;
  });
}

const SEGMENTS = 32;

/** The solids that a file gives by their measures alone. */
const SOLIDS: Record<string, (measures: XmlElement['attributes']) => BufferGeometry> = {
  Box: ({ size = '2 2 2' }) => new BoxGeometry(...readNumbers(size).slice(0, 3)),
  Sphere: ({ radius = '1' }) => new SphereGeometry(Number(radius), SEGMENTS, SEGMENTS / 2),
  Cone: ({ bottomRadius = '1', height = '2' }) =>
    new CylinderGeometry(0, Number(bottomRadius), Number(height), SEGMENTS),
  Cylinder: ({ radius = '1', height = '2' }) =>
    new CylinderGeometry(Number(radius), Number(radius), Number(height), SEGMENTS),
};

/** Files that state no unit were made for programs that take their numbers as they are. */
function readUnit(elements: Iterable<XmlElement>): number {
  // The factor is in metres and the result in millimetres: an inch, 0.0254, gives 25.4. A factor
  // that is zero or no number counts as 1.
  for (const { name, attributes } of elements) {
    if (name === 'unit' && attributes['category'] === 'length')
      return 1000 * Number(attributes['conversionFactor']) || 1;
  }
  return 1;
}

type Surface = Pick<ModelMesh, 'positions' | 'uvs' | 'colors' | 'index'>;

/** Of alternatives only one is seen: the chosen one, or the finest. */
function listShown({ name, attributes, children }: XmlElement): XmlElement[] {
  if (name !== 'Switch' && name !== 'LOD') return children;
  // A Switch without a choice has -1, which no child matches, so nothing of it is shown.
  const chosen = children[name === 'LOD' ? 0 : Number(attributes['whichChoice'] ?? -1)];
  return chosen ? [chosen] : [];
}

class X3dReader {
  readonly #placed = new PlacedMeshes();
  readonly #named = new Map<string, XmlElement>();
  readonly #companions: Companions;
  readonly #fallbackName: string;
  #hasUnreadShapes = false;

  constructor(companions: Companions, fallbackName: string) {
    this.#companions = companions;
    this.#fallbackName = fallbackName;
  }

  read(root: XmlElement): Model {
    // The walk below passes over hidden branches, so the names have to be complete before it
    // starts. A name given twice stands for the last element that bears it.
    for (const element of descend(root)) {
      const { DEF } = element.attributes;
      if (DEF) this.#named.set(DEF, element);
    }
    // The unit is the outermost matrix, so it scales the translations within the file too.
    this.#visit(root, scaling(readUnit(descend(root))), '');
    const warning = `Shapes of a kind that cannot be read were left out of "${this.#fallbackName}".`;
    return { meshes: this.#placed.meshes, warnings: this.#hasUnreadShapes ? [warning] : [] };
  }

  /** Elements may stand for others that bear a name, also for those that are not seen themselves. */
  #resolve(element: XmlElement): XmlElement {
    const { USE } = element.attributes;
    return (USE && this.#named.get(USE)) || element;
  }

  /**
   * Takes a missing parent, so that lookups can be chained. The kind is checked before USE is
   * followed: the element returned may be of another kind.
   */
  #find(parent: XmlElement | undefined, name: string): XmlElement | undefined {
    const child = parent && findChildren(parent, name)[0];
    return child && this.#resolve(child);
  }

  #visit(element: XmlElement, matrix: Matrix, name: string, depth = 0): void {
    // A USE may name an element that encloses it, and the walk would then never end.
    if (depth > 256) throw new Error('The parts of the X3D file contain themselves.');
    for (const child of listShown(element).map((one) => this.#resolve(one))) {
      // A shape without a name of its own takes that of the nearest named element above it.
      const childName = child.attributes['DEF'] || name;
      if (child.name === 'Shape') this.#addShape(child, matrix, childName);
      else {
        const isTransform = child.name === 'Transform';
        this.#visit(child, isTransform ? multiply(matrix, readTransform(child)) : matrix, childName, depth + 1);
      }
    }
  }

  #addShape(shape: XmlElement, matrix: Matrix, name: string): void {
    const surface = this.#readFaces(shape) ?? this.#readSolid(shape);
    this.#hasUnreadShapes ||= !surface;
    if (!surface) return;
    const look = this.#readMaterial(this.#find(shape, 'Appearance'));
    // Colours of faces stand in place of the material's; elsewhere they are multiplied by it.
    const material: ModelMaterial | undefined = look && surface.colors ? { ...look, color: [1, 1, 1] } : look;
    this.#placed.add({ ...surface, name: name || this.#fallbackName, material }, matrix);
  }

  #readSolid(shape: XmlElement): Surface | undefined {
    // An element reached through USE may have a kind that the table lacks, and the call below
    // needs an entry for it.
    const solid = Object.keys(SOLIDS)
      .map((kind) => this.#find(shape, kind))
      .find((found) => found && Object.hasOwn(SOLIDS, found.name));
    if (!solid) return undefined;
    const { attributes, index } = SOLIDS[solid.name](solid.attributes);
    return {
      positions: Float32Array.from(attributes['position'].array),
      uvs: flipV(Float32Array.from(attributes['uv'].array)),
      index: Uint32Array.from(index?.array ?? []),
    };
  }

  #readFaces(shape: XmlElement): Surface | undefined {
    const kinds = ['IndexedFaceSet', 'IndexedTriangleSet', 'TriangleSet'];
    const set = kinds.map((kind) => this.#find(shape, kind)).find(Boolean);
    const points = readNumbers(this.#find(set, 'Coordinate')?.attributes['point']);
    if (!set || points.length === 0) return undefined;
    const pointCount = points.length / 3;
    const ids = set.attributes['coordIndex'] ?? set.attributes['index'];
    // A TriangleSet has no index: its points are taken in order, three for each triangle.
    const positionIds = set.name === 'TriangleSet' ? [...sequence(pointCount)] : readNumbers(ids);
    // The points are read by these ids further down. Negative ones pass, as -1 parts the outlines.
    if (positionIds.some((id) => id >= pointCount)) throw new Error('The X3D file names points that it does not hold.');
    const uvs = readNumbers(this.#find(set, 'TextureCoordinate')?.attributes['point']);
    const uvIds = set.attributes['texCoordIndex'] ? readNumbers(set.attributes['texCoordIndex']) : positionIds;
    const colors = readNumbers(this.#find(set, 'Color')?.attributes['color']);
    const colorIds = colors.length > 0 ? readColorIds(set, positionIds) : [];
    // Corners with the same position, texture and colour ids share one vertex. The colour takes
    // the place that the table has for normals, hence `normalIds` below; -1 stands for a missing
    // id.
    const table = new CornerTable(new Int32Array(pointCount));
    const corners = readCorners(set, positionIds, points);
    const index = Uint32Array.from(corners, (place) =>
      table.add(positionIds[place], uvs.length ? uvIds[place] : -1, colorIds[place] ?? -1),
    );
    return {
      positions: gather(points, table.positionIds.view(), 3),
      uvs: uvs.length > 0 ? flipV(gather(uvs, table.uvIds.view(), 2)) : undefined,
      colors: colors.length > 0 ? gather(colors, table.normalIds.view(), 3) : undefined,
      index,
    };
  }

  #readMaterial(appearance: XmlElement | undefined): ModelMaterial | undefined {
    const material = this.#find(appearance, 'Material');
    const url = this.#find(appearance, 'ImageTexture')?.attributes['url'];
    if (!material && !url) return undefined;
    const { diffuseColor, emissiveColor, transparency } = material?.attributes ?? {};
    // The url may be a list of quoted addresses, of which the first is taken; one without quotes
    // is taken whole.
    const path = /"([^"]+)"/.exec(url ?? '')?.[1] ?? url;
    return {
      name: material?.attributes['DEF'] ?? '',
      color: readRgb(diffuseColor, GREY),
      emissive: emissiveColor ? readRgb(emissiveColor, [0, 0, 0]) : undefined,
      opacity: transparency ? 1 - Number(transparency) : undefined,
      map: path ? readPicture(this.#companions, decodePath(path)) : undefined,
    };
  }
}

/**
 * X3D and three count v from the bottom, the model from the top: 0.25 becomes 0.75. The change is
 * made in a copy, at the odd places only.
 */
function flipV(uvs: Float32Array): Float32Array {
  const flipped = uvs.slice();
  for (let at = 1; at < flipped.length; at += 2) flipped[at] = 1 - flipped[at];
  return flipped;
}

export const readX3d = (bytes: Bytes, companions: Companions, name: string): Model =>
  new X3dReader(companions, name).read(parseXml(readText(bytes)));

export const readBinaryX3d = (bytes: Bytes, companions: Companions, name: string): Model =>
  new X3dReader(companions, name).read(parseBinaryXml(bytes, X3D_VOCABULARY));
