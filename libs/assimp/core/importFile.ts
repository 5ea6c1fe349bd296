/*
 * Turns one of the given files into a single GLB, except for STEP files, whose reader answers
 * finished files itself. The ending of the name picks a reader; what no reader here takes goes to
 * the foreign module, after its polygons are divided. The model then passes through steps that
 * change it in place: meshes without a triangle go, pictures that can't be shown are dropped,
 * clear areas are covered and missing normals computed. Dropping comes before covering, so the
 * host need not make a picture opaque that it can't show.
 */
import type { FileMap } from '../contracts';
import { unpackIfZipped } from './archive';
import { type Companions, fileNameOf } from './companions';
import { findOtherContents } from './contents';
import type { Model, ModelMaterial, ModelMesh, Picture } from './model';
import { dividePolygons } from './polygons/dividePolygons';
import { checkCollada, listColladaScenes } from './readers/checkCollada';
import { read3mf } from './readers/read3mf';
import { readAmf } from './readers/readAmf';
import { type ForeignModule, readForeign } from './readers/readForeign';
import { isFirstVersion, readGltf } from './readers/readGltf';
import { readIrrMesh, readIrrScene } from './readers/readIrr';
import { readM3d } from './readers/readM3d';
import { readObj } from './readers/readObj';
import { readOff } from './readers/readOff';
import { readPly } from './readers/readPly';
import { readRaw } from './readers/readRaw';
import { readStep, type StepModule } from './readers/readStep';
import { describeMissing, readStl, runThrough } from './readers/readStl';
import { readTerrain } from './readers/readTerrain';
import { readBinaryX3d, readX3d } from './readers/readX3d';
import { narrowText } from './textForm';
import { writeGlb } from './writers/writeGltf';

/** What the conversion needs of the place where it runs. */
export interface ConversionHost {
  openForeignModule(): Promise<ForeignModule>;
  openStepModule(): Promise<StepModule>;
  /** Whether the browser can show the picture. */
  canShow(picture: Picture): Promise<boolean>;
  /** The same picture without clear areas: there it shows the colours that these hide. */
  makeOpaque(picture: Picture): Promise<Picture>;
  log(line: string): void;
}

interface ConvertedFiles {
  files: FileMap;
  /** What was left out, for the user to read. */
  warnings: string[];
}

/**
 * Being async, it turns even an error that a reader throws at once into a rejection, which the
 * `catch` in importFile relies on. A case that ends without a return leads to the foreign module
 * at the bottom.
 */
async function readModel(name: string, files: FileMap, companions: Companions, host: ConversionHost): Promise<Model> {
  const bytes = /\.stl$/i.test(name) ? files[name] : narrowText(files[name]);
  const title = fileNameOf(name).replace(/\.[^.]*$/, '');
  // A name without a dot gives '', which matches no case and so goes to the foreign module.
  const ending = /\.[^.]*$/.exec(name.toLowerCase())?.[0] ?? '';
  switch (ending) {
    case '.stl': {
      const positions = runThrough(readStl(bytes));
      // Nine numbers make a triangle, so 36 positions count as 4 triangles.
      return { meshes: [{ name: title, positions }], warnings: describeMissing(bytes, name, positions.length / 9) };
    }
    case '.amf':
      return readAmf(unpackIfZipped(bytes), title);
    case '.obj':
      return readObj(bytes, companions, title);
    case '.off': {
      const model = readOff(bytes, title);
      if (model) return model;
      break;
    }
    case '.ply':
      return readPly(bytes, companions, title);
    case '.3mf':
      return read3mf(bytes, title);
    case '.x3d':
      return readX3d(bytes, companions, title);
    case '.x3db':
      return readBinaryX3d(bytes, companions, title);
    case '.m3d':
    case '.a3d':
      return readM3d(bytes, companions, title);
    case '.raw':
      return readRaw(bytes, title);
    case '.ter':
      return readTerrain(bytes, title);
    case '.irrmesh':
      return readIrrMesh(bytes, companions, title);
    case '.irr':
      return readIrrScene(bytes, companions, (part) => readPart(part, files, companions, host));
    case '.dae':
    case '.zae':
      // Only an error thrown here matters: the answer is unused, and the foreign module then reads
      // the whole file.
      for (const scene of listColladaScenes(bytes, name)) checkCollada(scene);
      break;
    case '.gltf':
    case '.glb':
      // A first version file falls out of the switch and is left to the foreign module.
      if (!isFirstVersion(bytes)) return readGltf(bytes, companions, title);
  }
  return readForeign(dividePolygons(bytes, ending), companions, fileNameOf(name), await host.openForeignModule());
}

/** A scene that names another scene could name itself. */
function readPart(name: string, files: FileMap, companions: Companions, host: ConversionHost): Promise<Model> {
  // Scenes read their parts through readModel again, so without this a scene that names itself
  // would never come to an end.
  if (/\.irr$/i.test(name)) throw new Error(`The scene names another scene, "${name}".`);
  return readModel(name, files, companions, host);
}

/** A reader that stumbles over a file throws the engine's own errors, which would pass for a lack of memory. */
function explainDamage(error: unknown): unknown {
  // Of the range errors only those about bounds count as damage; others, such as one for an
  // invalid array length, pass unchanged, as do the messages that readers write themselves.
  const hasStumbled =
    error instanceof TypeError ||
    error instanceof SyntaxError ||
    (error instanceof RangeError && /bounds/.test(error.message));
  return hasStumbled ? new Error('The file is damaged or breaks off in the middle.', { cause: error }) : error;
}

const PICTURE_NAMES = ['map', 'bumpMap', 'normalMap', 'emissiveMap'] as const;

/** Takes pictures out that no browser shows; answers their names. */
async function dropUnshownPictures({ meshes }: Model, host: ConversionHost): Promise<string[]> {
  // Meshes can share a material, and materials a picture. The set and the map see to it that the
  // host is asked once for each picture and its name is reported once.
  const materials = new Set(meshes.flatMap(({ material }) => material ?? []));
  const shown = new Map<Picture, boolean>();
  for (const material of materials) {
    for (const name of PICTURE_NAMES) {
      const picture = material[name];
      if (!picture) continue;
      // Without a known type the host isn't asked at all.
      if (!shown.has(picture)) shown.set(picture, picture.mimeType !== undefined && (await host.canShow(picture)));
      if (!shown.get(picture)) delete (material as Partial<ModelMaterial>)[name];
    }
  }
  return [...shown].filter(([, isShown]) => !isShown).map(([picture]) => picture.name);
}

async function coverClearAreas({ meshes }: Model, host: ConversionHost): Promise<void> {
  const covered = new Map<Picture, Picture>();
  for (const material of new Set(meshes.flatMap(({ material }) => material ?? []))) {
    const { map, ignoresAlpha } = material;
    // A JPEG has no alpha, so there is nothing to cover.
    if (!map || !ignoresAlpha || map.mimeType === 'image/jpeg') continue;
    // Materials that shared a picture share its opaque copy too. One that respects alpha keeps the
    // original, since only the field of this material changes.
    material.map = covered.get(map) ?? (await host.makeOpaque(map));
    covered.set(map, material.map);
  }
}

/**
 * Scratch space for the triangle at hand. Sharing it works because completeNormals runs through
 * without awaiting.
 */
const cross = new Float64Array(3);

/** Normals where the file has none, or the mesh would be drawn black. */
function completeNormals(mesh: ModelMesh): void {
  if (mesh.normals) return;
  const { positions: p, index } = mesh;
  // One normal for each vertex, starting at zero. Triangles that share vertices through the index
  // are smoothed into each other; without an index each triangle stays flat.
  const normals = new Float32Array(p.length);
  const corners = index?.length ?? p.length / 3;
  // An incomplete triangle at the end is left out: of 7 corners, 0 to 5 are used.
  for (let corner = 0; corner + 2 < corners; corner += 3) {
    const a = (index ? index[corner] : corner) * 3;
    const b = (index ? index[corner + 1] : corner + 1) * 3;
    const c = (index ? index[corner + 2] : corner + 2) * 3;
    const [ux, uy, uz] = [p[b] - p[a], p[b + 1] - p[a + 1], p[b + 2] - p[a + 2]];
    const [vx, vy, vz] = [p[c] - p[a], p[c + 1] - p[a + 1], p[c + 2] - p[a + 2]];
    // For edges (1, 0, 0) and (0, 1, 0) this gives (0, 0, 1), so a triangle faces the side from
    // which its corners run anticlockwise.
    cross[0] = uy * vz - uz * vy;
    cross[1] = uz * vx - ux * vz;
    cross[2] = ux * vy - uy * vx;
    for (let axis = 0; axis < 3; axis++) {
      // The cross product is as long as twice the area of the triangle, so large triangles weigh
      // more in the sum.
      normals[a + axis] += cross[axis];
      normals[b + axis] += cross[axis];
      normals[c + axis] += cross[axis];
    }
  }
  for (let at = 0; at < normals.length; at += 3) {
    // A vertex that no triangle uses, or only ones without area, has length 0; dividing by 1 keeps
    // its normal at zero instead of NaN.
    const length = Math.hypot(normals[at], normals[at + 1], normals[at + 2]) || 1;
    for (let axis = 0; axis < 3; axis++) normals[at + axis] /= length;
  }
  mesh.normals = normals;
}

/** Converts one of the files; `companions` afterwards tells which others it asked for. */
export async function importFile(
  name: string,
  files: FileMap,
  companions: Companions,
  host: ConversionHost,
): Promise<ConvertedFiles> {
  if (files[name].length === 0) throw new Error('The file is empty. Get it again from where it came.');
  if (/\.(stp|step)$/i.test(name)) {
    return { files: readStep(files[name], await host.openStepModule()), warnings: [] };
  }
  // A file with the wrong ending makes its reader stumble, so what findOtherContents says of the
  // bytes takes precedence over the reader's error.
  const model = await readModel(name, files, companions, host).catch((error) => {
    throw findOtherContents(name, files[name]) ?? explainDamage(error);
  });
  // Corners are counted by the index if there is one, otherwise by vertices: 6 positions are 2
  // vertices, too few for a triangle.
  const meshes = model.meshes.filter(({ positions, index }) => (index?.length ?? positions.length / 3) >= 3);
  // A reader may also find nothing without failing, so the contents are looked at here as well.
  const others = meshes.length === 0 && findOtherContents(name, files[name]);
  if (others) throw others;
  const unshown = await dropUnshownPictures({ meshes }, host);
  await coverClearAreas({ meshes }, host);
  for (const mesh of meshes) completeNormals(mesh);
  const warnings = unshown.map((picture) => `The picture "${picture}" cannot be shown and was left out.`);
  warnings.push(...(model.warnings ?? []));
  for (const warning of warnings) host.log(warning);
  return { files: { 'assimp.glb': writeGlb({ meshes }, 'stored') }, warnings };
}
