import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  Mesh as LibraryMesh,
  type Material,
  Matrix4 as Matrix,
  type Matrix4,
  MeshBasicMaterial,
  MeshPhongMaterial,
  type Texture,
  Vector3,
} from 'three';
import { mergeGeometries } from 'three/examples/jsm/utils/BufferGeometryUtils.js';
import { splitIntoBlobs } from '../../kernel/base/arrays';
import type { Mesh, Profile, SceneObject } from '../../kernel/geometry/contracts';
import { shareShownShape } from '../../kernel/geometry/drawn/shownShape';
import { listWholeGroups } from '../../kernel/geometry/drawn/wholeSolids';
import { isMesh } from '../../kernel/geometry/isMesh';
import type { KernelMaterial } from '../../kernel/materials/contracts';
import { createRawProfileGeometry } from '../../kernel/profile/rawProfile';
import { convertProfileToSvg, openSvg } from '../../kernel/profile/svg/profileSvg';
import { sanitizeFileName } from '../../libs/assimp/formats';
import { writeStlOf } from '../../libs/assimp/meshes';
import { Services } from '../core/services';
import { drawPicture, hasClearAreas } from '../materials/pictureCanvas';
import type { ExportFormat } from './exportFormats';
import { UPRIGHT_TURN } from './importPlacement';
import { toFileName } from './saveFile';

export type WrittenFiles = Map<string, Blob>;

function takePicture(objects: readonly SceneObject[]): Promise<Blob> {
  return new Promise((resolve, reject) => {
    const looks = { thumbnail: false, useTripleSize: true, transparent: true, cameraReposition: false } as const;
    const options = { ...looks, async: true, type: 'blob', withDimensions: true, keepWireframe: true } as const;
    Services.objectSnapshotService.takeSnapShot(objects, options, (picture) => {
      if (picture) resolve(picture);
      else reject(new Error(Services.localizationService.tryResolveString('download/noPicture')));
    });
  });
}

/** In millimetres: sides below it are none. */
const FLAT = 0.01;
const FROM_ABOVE = new Matrix();
const FROM_FRONT = new Matrix().makeBasis(new Vector3(1, 0, 0), new Vector3(0, 0, -1), new Vector3(0, 1, 0));
const FROM_RIGHT = new Matrix().makeBasis(new Vector3(0, 1, 0), new Vector3(0, 0, -1), new Vector3(-1, 0, 0));

/** From above, what stands upright would be no more than a line. */
function chooseView(box: Box3): Matrix4 {
  const { x, y, z } = box.getSize(new Vector3());
  if (y < FLAT || Math.min(x, z) >= FLAT) return FROM_ABOVE;
  return z < FLAT ? FROM_FRONT : FROM_RIGHT;
}

/** The lines of the sketches, seen from above unless all stand in one upright plane. */
function drawOutlines(objects: readonly SceneObject[]): Blob {
  const box = new Box3();
  const profiles = objects.filter((object): object is Profile => !isMesh(object));
  for (const profile of profiles) {
    profile.geometry.computeWorldBoundingBox(profile.matrixWorld);
    box.union(profile.geometry._worldBoundingBox);
  }
  const view = chooseView(box);
  box.applyMatrix4(view);
  const paths = profiles.map((profile) => {
    const raw = createRawProfileGeometry(profile.geometry);
    raw.applyMatrixTopology(new Matrix().multiplyMatrices(view, profile.matrixWorld));
    return convertProfileToSvg(raw, box);
  });
  return new Blob([openSvg(box), ...paths, '</svg>'], { type: 'image/svg+xml' });
}

/** The parts of a solid share their pictures. */
const knownPictures = new WeakMap<Texture['source'], boolean>();

function isPartlyClear(texture: Texture): boolean {
  const isClear = knownPictures.get(texture.source) ?? hasClearAreas(drawPicture(texture));
  knownPictures.set(texture.source, isClear);
  return isClear;
}

function toLibraryMaterial(material: KernelMaterial): Material {
  const converted = material.convertToThreeMaterial();
  const { opacity, map } = converted;
  converted.transparent = opacity < 1 || (map !== null && isPartlyClear(map));
  return converted;
}

/** Turns the whole group so that the workspace's height becomes that of the file. */
function turnAbout(center: Vector3): Matrix4 {
  const turn = new Matrix().makeRotationFromEuler(UPRIGHT_TURN);
  return turn.setPosition(center.clone().sub(center.clone().applyMatrix4(turn)));
}

/** For a format that knows no materials: the parts of a solid stay one surface, whose corners carry their colours. */
function joinParts(name: string, parts: readonly LibraryMesh[]): readonly LibraryMesh[] {
  const looks = parts.map(({ material }) => material as MeshPhongMaterial);
  if (parts.length < 2 || looks.some(({ map }) => map)) return parts;
  const painted = parts.map(({ geometry }, part) => {
    const positions = geometry.getAttribute('position');
    const color = looks[part].color.toArray();
    const colors = new Float32Array(positions.count * 3).map((_, at) => color[at % 3]);
    return new BufferGeometry()
      .setAttribute('position', positions)
      .setAttribute('color', new BufferAttribute(colors, 3));
  });
  const whole = new LibraryMesh(mergeGeometries(painted), new MeshPhongMaterial({ vertexColors: true }));
  return [Object.assign(whole, { name })];
}

const makePlainMesh = (object: Mesh): LibraryMesh =>
  Object.assign(new LibraryMesh(shareShownShape(object, listWholeGroups(object)), new MeshBasicMaterial()), {
    name: object.name,
  });

/** One for each part or material, without the solids that are hidden. */
function makeColoredMeshes(object: Mesh): LibraryMesh[] {
  const whole = new Set(listWholeGroups(object));
  return object.convertIntoSimpleMeshes().flatMap(({ name, geometry, material }, index) => {
    const [look] = [material].flat() as KernelMaterial[];
    const isLeftOut = !whole.has(object.geometry.groups[index]);
    return isLeftOut ? [] : Object.assign(new LibraryMesh(geometry, toLibraryMaterial(look)), { name });
  });
}

/** Plain meshes that share the geometry of the objects and stand where they stand. */
function prepareMeshes(objects: readonly Mesh[], ending: string): LibraryMesh[] {
  const box = new Box3();
  const meshes = objects.flatMap((object) => {
    object.updateMatrixWorld();
    object.geometry.computeWorldBoundingBox(object.matrixWorld);
    box.union(object.geometry._worldBoundingBox);
    const parts = ending === 'stl' ? [makePlainMesh(object)] : makeColoredMeshes(object);
    const solids = ending === 'ply' ? joinParts(object.name, parts) : parts;
    for (const mesh of solids) {
      mesh.matrix.copy(object.matrixWorld);
      mesh.matrixAutoUpdate = false;
    }
    return solids;
  });
  const turn = turnAbout(box.getCenter(new Vector3()));
  const isTurned = Services.mainService.getOrientation() === 'XYZ';
  for (const [number, mesh] of meshes.entries()) {
    (mesh.material as Material).name = `Material_${number}`;
    if (isTurned) mesh.matrix.premultiply(turn);
  }
  return meshes;
}

/** Whether the format can hold any of the objects. */
export const canWrite = ({ id }: ExportFormat, objects: readonly SceneObject[]): boolean =>
  ['png', 'svg', 'corvane'].includes(id) ? objects.length > 0 : objects.some(isMesh);

export async function writeObjects(
  { id, ext }: ExportFormat,
  objects: readonly SceneObject[],
  baseName: string,
): Promise<WrittenFiles> {
  const fileName = `${toFileName(baseName)}.${ext}`;
  if (id === 'png') return new Map([[fileName, await takePicture(objects)]]);
  if (id === 'svg') return new Map([[fileName, drawOutlines(objects)]]);
  if (id === 'corvane') {
    return new Map([[fileName, new Blob([await Services.corvaneFileFormatService.getMeshesPackage(objects)])]]);
  }
  const meshes = prepareMeshes(objects.filter(isMesh), ext);
  if (id === 'stlb' && meshes.length === 1) {
    return new Map([[`${sanitizeFileName(baseName)}.${ext}`, await writeStlOf(meshes[0])]]);
  }
  const files = await Services.assimpService.export(meshes, id, baseName);
  const written: WrittenFiles = new Map();
  for (const [name, bytes] of Object.entries(files)) written.set(name, new Blob(await splitIntoBlobs(bytes)));
  return written;
}
