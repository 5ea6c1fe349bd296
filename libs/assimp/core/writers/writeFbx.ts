/*
 * Builds the node tree of an FBX file and hands it to encodeFbx. FbxScene gathers two flat lists
 * while writeFbx feeds it the meshes: objects, each with an id of its own, and connections, which
 * tie a child's id to its parent's. Geometry, materials and pictures therefore meet through ids
 * and not through nesting. The Definitions node counts the finished objects, so it can be made
 * only after the last mesh was added. Pictures are embedded, which leaves a single file as the
 * result.
 */
import type { FileMap } from '../../contracts';
import { GREY, type Model, type ModelMaterial, type ModelMesh, type Picture } from '../model';
import { encodeFbx, type FbxNode, type FbxValue, Long, node, Real } from './fbxNodes';
import { PictureNames } from './pictureNames';
import { type SharedValues, shareCorners } from './sharedCorners';

/** Marks of a file without a date of its own: readers check that both belong together. */
const FILE_ID = [0x28, 0xb3, 0x2a, 0xeb, 0xb6, 0x24, 0xcc, 0xc2, 0xbf, 0xc8, 0xb0, 0x2a, 0xa9, 0x2b, 0xfc, 0xf1];
const CREATION_TIME = '1970-01-01 10:00:00:000';

/** The format counts in centimetres. */
const MILLIMETRE = new Real(0.1);

/** Objects carry their name and class in one text. */
const named = (name: string, kind: string) => `${name}\0\x01${kind}`;
const leaf = (name: string, ...values: FbxValue[]) => node(name, values);

/**
 * The order within a P entry is fixed: name, type, label and flags come first, the values last.
 */
const property = (name: string, type: string, label: string, flags: string, ...values: FbxValue[]) =>
  leaf('P', name, type, label, flags, ...values);
const whole = (name: string, value: number) => property(name, 'int', 'Integer', '', value);
/**
 * JavaScript does not tell 1 from 1.0, so Real marks each part as a fraction even when it happens
 * to be whole.
 */
const color = (name: string, [r, g, b]: readonly number[]) =>
  property(name, 'Color', '', 'A', new Real(r), new Real(g), new Real(b));
const number = (name: string, value: number) => property(name, 'Number', '', 'A', new Real(value));
const properties = (...entries: FbxNode[]) => node('Properties70', [], entries);

function globalSettings(): FbxNode {
  // Axes are counted 0, 1, 2 for x, y, z: y points up, z to the front and x to the side.
  const axes = { UpAxis: 1, UpAxisSign: 1, FrontAxis: 2, FrontAxisSign: 1, CoordAxis: 0, CoordAxisSign: 1 };
  return node(
    'GlobalSettings',
    [],
    [
      leaf('Version', 1000),
      properties(
        ...Object.entries(axes).map(([name, value]) => whole(name, value)),
        property('UnitScaleFactor', 'double', 'Number', '', MILLIMETRE),
        property('OriginalUnitScaleFactor', 'double', 'Number', '', MILLIMETRE),
      ),
    ],
  );
}

function head(): FbxNode[] {
  // The stamp holds local time, so two runs over the same model can differ in these bytes.
  // getMonth counts from 0, hence the 1 that is added: January comes as 0 and is written as 1.
  const now = new Date();
  const time = {
    Version: 1000,
    Year: now.getFullYear(),
    Month: now.getMonth() + 1,
    Day: now.getDate(),
    Hour: now.getHours(),
    Minute: now.getMinutes(),
    Second: now.getSeconds(),
    Millisecond: 0,
  };
  // The document has the id 1 and names 0 as its root node. Models are later connected to that
  // same 0, so the two places must agree.
  return [
    node(
      'FBXHeaderExtension',
      [],
      [
        leaf('FBXHeaderVersion', 1003),
        leaf('FBXVersion', 7400),
        leaf('EncryptionType', 0),
        node(
          'CreationTimeStamp',
          [],
          Object.entries(time).map(([name, value]) => leaf(name, value)),
        ),
        leaf('Creator', 'Corvane'),
      ],
    ),
    leaf('FileId', Uint8Array.from(FILE_ID)),
    leaf('CreationTime', CREATION_TIME),
    leaf('Creator', 'Corvane'),
    globalSettings(),
    node(
      'Documents',
      [],
      [leaf('Count', 1), node('Document', [new Long(1), '', 'Scene'], [properties(), leaf('RootNode', new Long(0))])],
    ),
    node('References'),
  ];
}

/** A layer whose values are listed once and named by every corner. */
function layer(kind: string, valueName: string, { ids }: SharedValues, values: Float64Array): FbxNode {
  // The index list of normals follows the plural of its value list, while the others follow the
  // kind: NormalsIndex, but UVIndex and ColorIndex.
  const indexName = kind === 'Normal' ? 'NormalsIndex' : `${kind}Index`;
  // The 0 is the number of this layer element, which the entries under Layer refer to as
  // TypedIndex. The name UVMap has to match the UVSet property of the textures.
  return node(
    `LayerElement${kind}`,
    [0],
    [
      leaf('Version', 101),
      leaf('Name', valueName === 'UV' ? 'UVMap' : ''),
      leaf('MappingInformationType', 'ByPolygonVertex'),
      leaf('ReferenceInformationType', 'IndexToDirect'),
      leaf(valueName, values),
      leaf(indexName, Int32Array.from(ids)),
    ],
  );
}

/** Two numbers of every three, with v upwards. */
function toTexturePoints({ values }: SharedValues): Float64Array {
  // Shared values come in threes even for texture points, and the third number is dropped. Two
  // entries 0.25 0.75 0 and 1 0 0 become 0.25 0.25 and 1 1.
  const points = new Float64Array((values.length / 3) * 2);
  for (let at = 0; at * 3 < values.length; at++) {
    points[at * 2] = values[at * 3];
    points[at * 2 + 1] = 1 - values[at * 3 + 1];
  }
  return points;
}

/**
 * Widens three numbers to four with an alpha of 1. Subtracting at >> 2 takes off one for each
 * alpha already passed: place 4 reads value 3, place 5 reads value 4, and place 7 is an alpha
 * again.
 */
const withAlpha = ({ values }: SharedValues) =>
  Float64Array.from({ length: (values.length / 3) * 4 }, (_, at) => (at % 4 === 3 ? 1 : values[at - (at >> 2)]));

/** The last corner of every face is marked by its complement. */
function toFaces({ ids }: SharedValues): Int32Array {
  // Works on a copy, so the shared ids stay as they are. Faces are taken to be triangles: 0, 1, 2
  // becomes 0, 1, -3. The complement can mark even corner 0, as -1, which a mere minus sign could
  // not.
  const faces = Int32Array.from(ids);
  for (let at = 2; at < faces.length; at += 3) faces[at] = ~faces[at];
  return faces;
}

function geometry(id: Long, mesh: ModelMesh): FbxNode {
  // Points are expected for every mesh. Normals, texture points and colours may be undefined, and
  // their layers then drop out in the filter below.
  const { points, normals, uvs, colors } = shareCorners(mesh);
  // The material layer is present for every mesh: one index of 0 for all faces, which picks the
  // single material connected to the model.
  const layers = [
    normals && layer('Normal', 'Normals', normals, normals.values),
    uvs && layer('UV', 'UV', uvs, toTexturePoints(uvs)),
    colors && layer('Color', 'Colors', colors, withAlpha(colors)),
    node(
      'LayerElementMaterial',
      [0],
      [
        leaf('Version', 101),
        leaf('Name', ''),
        leaf('MappingInformationType', 'AllSame'),
        leaf('ReferenceInformationType', 'IndexToDirect'),
        leaf('Materials', new Int32Array(1)),
      ],
    ),
  ].filter((one) => one !== undefined);
  // Each layer is announced once more by its node name, so this list must be made from the
  // filtered layers. Otherwise it would name a layer that was not written.
  const elements = layers.map(({ name }) => node('LayerElement', [], [leaf('Type', name), leaf('TypedIndex', 0)]));
  return node(
    'Geometry',
    [id, named(mesh.name, 'Geometry'), 'Mesh'],
    [
      leaf('GeometryVersion', 124),
      leaf('Vertices', points.values),
      leaf('PolygonVertexIndex', toFaces(points)),
      ...layers,
      node('Layer', [0], [leaf('Version', 100), ...elements]),
    ],
  );
}

/**
 * No translation, rotation or scale is written, so the points of the geometry have to be in their
 * final place already.
 */
function model(id: Long, name: string): FbxNode {
  return node(
    'Model',
    [id, named(name, 'Model'), 'Mesh'],
    [
      leaf('Version', 232),
      properties(property('DefaultAttributeIndex', 'int', 'Integer', '', 0)),
      leaf('Shading', true),
      leaf('Culling', 'CullingOff'),
    ],
  );
}

/**
 * Opacity is written in two opposite forms: 0.25 gives an Opacity of 0.25 and a TransparencyFactor
 * of 0.75 on a white TransparentColor. Without values of its own a material is opaque and does not
 * glow.
 */
function material(id: Long, { name, color: diffuse, emissive = [0, 0, 0], opacity = 1 }: ModelMaterial): FbxNode {
  return node(
    'Material',
    [id, named(name, 'Material'), ''],
    [
      leaf('Version', 102),
      leaf('ShadingModel', 'phong'),
      leaf('MultiLayer', 0),
      properties(
        color('DiffuseColor', diffuse),
        number('DiffuseFactor', 1),
        color('EmissiveColor', emissive),
        number('EmissiveFactor', 1),
        color('TransparentColor', [1, 1, 1]),
        number('TransparencyFactor', 1 - opacity),
        number('Opacity', opacity),
      ),
    ],
  );
}

/**
 * Media repeats the full name that video gives its object, so both must be built from the same
 * file name.
 */
function texture(id: Long, fileName: string): FbxNode {
  return node(
    'Texture',
    [id, named(fileName, 'Texture'), ''],
    [
      leaf('Type', 'TextureVideoClip'),
      leaf('Version', 202),
      leaf('TextureName', named(fileName, 'Texture')),
      leaf('Media', named(fileName, 'Video')),
      leaf('FileName', fileName),
      leaf('RelativeFilename', fileName),
      properties(property('UVSet', 'KString', '', '', 'UVMap'), property('UseMaterial', 'bool', '', '', 1)),
    ],
  );
}

/**
 * Content carries the bytes of the picture itself. The paths are bare file names without a folder.
 */
function video(id: Long, fileName: string, { bytes }: Picture): FbxNode {
  return node(
    'Video',
    [id, named(fileName, 'Video'), 'Clip'],
    [
      leaf('Type', 'Clip'),
      properties(property('Path', 'KString', 'XRefUrl', '', fileName)),
      leaf('UseMipMap', 0),
      leaf('Filename', fileName),
      leaf('RelativeFilename', fileName),
      leaf('Content', bytes),
    ],
  );
}

/**
 * Every object gets its id before it is pushed, and connections use nothing but these ids.
 */
class FbxScene {
  readonly objects: FbxNode[] = [];
  readonly connections: FbxNode[] = [];
  readonly #pictures: PictureNames;
  /**
   * Both maps compare by identity: one material or picture used in many places is written once,
   * while two separate objects with equal values are written twice.
   */
  readonly #materials = new Map<ModelMaterial, Long>();
  readonly #textures = new Map<Picture, Long>();
  /**
   * The first id handed out is 1001, which keeps clear of the root 0 and the document 1.
   */
  #lastId = 1000;

  constructor(baseName: string) {
    this.#pictures = new PictureNames(baseName);
  }

  #makeId(): Long {
    return new Long(++this.#lastId);
  }

  /**
   * Without a target the child belongs to the parent as an object (OO). With one it feeds the
   * named property of the parent (OP), as a texture does for DiffuseColor.
   */
  #connect(child: Long, parent: Long, ...target: string[]): void {
    this.connections.push(leaf('C', target.length > 0 ? 'OP' : 'OO', child, parent, ...target));
  }

  addMesh(mesh: ModelMesh, fallback: ModelMaterial): void {
    // Geometry and model are made anew for each mesh. The chain runs from the root to the model,
    // and from there to its geometry and its material.
    const [geometryId, modelId] = [this.#makeId(), this.#makeId()];
    this.objects.push(geometry(geometryId, mesh), model(modelId, mesh.name));
    this.#connect(modelId, new Long(0));
    this.#connect(geometryId, modelId);
    this.#connect(this.#addMaterial(mesh.material ?? fallback), modelId);
  }

  /**
   * Answers the id of a material, and writes it with its pictures at the first request only.
   */
  #addMaterial(source: ModelMaterial): Long {
    const known = this.#materials.get(source);
    if (known) return known;
    const id = this.#makeId();
    this.#materials.set(source, id);
    this.objects.push(material(id, source));
    for (const [picture, target] of [
      [source.map, 'DiffuseColor'],
      [source.bumpMap, 'Bump'],
      [source.normalMap, 'NormalMap'],
    ] as const) {
      if (picture) this.#connect(this.#addTexture(picture), id, target);
    }
    return id;
  }

  /**
   * A picture needs two objects: the video holds the bytes, the texture uses them. The texture's
   * id is the one answered, because that is what a material connects to.
   */
  #addTexture(picture: Picture): Long {
    const known = this.#textures.get(picture);
    if (known) return known;
    const [textureId, videoId] = [this.#makeId(), this.#makeId()];
    const fileName = this.#pictures.nameOf(picture);
    this.#textures.set(picture, textureId);
    this.objects.push(texture(textureId, fileName), video(videoId, fileName, picture));
    this.#connect(videoId, textureId);
    return textureId;
  }
}

/**
 * The total includes GlobalSettings, which is not among the objects. One mesh with a plain
 * material gives Geometry, Model and Material, so Count is 4.
 */
function definitions(objects: readonly FbxNode[]): FbxNode {
  const names = [...new Set(objects.map(({ name }) => name))];
  const count = (name: string) => objects.filter((one) => one.name === name).length;
  return node(
    'Definitions',
    [],
    [
      leaf('Version', 100),
      leaf('Count', objects.length + 1),
      node('ObjectType', ['GlobalSettings'], [leaf('Count', 1)]),
      ...names.map((name) => node('ObjectType', [name], [leaf('Count', count(name))])),
    ],
  );
}

export function writeFbx({ meshes }: Model, baseName: string): FileMap {
  const scene = new FbxScene(baseName);
  // Made once outside the loop: as materials are recognised by identity, all meshes without one
  // share this single object.
  const fallback: ModelMaterial = { name: 'Material', color: GREY };
  for (const mesh of meshes) scene.addMesh(mesh, fallback);
  const file = encodeFbx([
    ...head(),
    definitions(scene.objects),
    node('Objects', [], scene.objects),
    node('Connections', [], scene.connections),
    node('Takes', [], [leaf('Current', '')]),
  ]);
  return { [`${baseName}.fbx`]: file };
}
