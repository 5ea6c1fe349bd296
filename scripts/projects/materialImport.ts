import type { Color, Material, Texture } from 'three';
import type { Mesh } from '../../kernel/geometry/mesh';
import { ImageMaps } from '../../kernel/materials/imageMaps';
import { Services } from '../core/services';
import { warn } from '../core/texts';
import { drawPicture, hasClearAreas } from '../materials/pictureCanvas';

/** The standard material of a file, as foreign formats bring it. */
interface ForeignMaterial extends Material {
  map?: Texture | null;
  bumpMap?: Texture | null;
  normalMap?: Texture | null;
  color?: Color;
  emissive?: Color;
  specular?: Color;
  shininess?: number;
  bumpScale?: number;
}

const SWATCH = 0xf2f2f2;

/** A JPEG takes less room, but knows no clear areas. */
function packPicture(texture: Texture): string {
  const canvas = drawPicture(texture);
  return canvas.toDataURL(hasClearAreas(canvas) ? 'image/png' : 'image/jpeg');
}

/** Makes a picture part of the project. It has its place in the catalogues at once. */
export async function addProjectPicture(id: string, picture: string): Promise<void> {
  // Materials name textures by their place: a project loads them in the order of this number.
  const customIndex = Object.keys(ImageMaps.customTextures).length;
  await ImageMaps.addCustomTexture(id, picture, customIndex, SWATCH);
  const { defaultStorageService, sceneService } = Services;
  const token = sceneService.getCurrentSceneToken();
  defaultStorageService.updateSceneMaterialSettings(token, ImageMaps.getCustomData());
  defaultStorageService.saveProjectTexture(token, id, id, {}, picture);
}

/** The picture's place in the catalogue; a new one becomes a texture of the project. */
async function registerPicture(texture: Texture, kind: 'texture' | 'bump' | 'normal'): Promise<number> {
  const places = ImageMaps[`${kind}Map`];
  const known = places[texture.uuid];
  if (known !== undefined) return known;
  if (!ImageMaps.hasRoomFor('texture')) {
    warn('material/full');
    return 0;
  }
  const added = addProjectPicture(texture.uuid, packPicture(texture));
  const index = ImageMaps[`${kind}Data`].length - 1;
  await added;
  return index;
}

export async function handleMaterialImporting(mesh: Mesh): Promise<void> {
  const [material] = [mesh.material].flat() as ForeignMaterial[];
  if (!material) return;
  const maps = mesh.getMaterialMaps();
  const pictures = [material.map, material.bumpMap, material.normalMap] as const;
  const kinds = ['texture', 'bump', 'normal'] as const;
  const registered = kinds.map(async (kind, position) => {
    const picture = pictures[position];
    if (picture) maps[position] = await registerPicture(picture, kind);
  });
  for (const [position, color] of [material.color, material.emissive, material.specular].entries()) {
    color?.toArray(mesh.getMaterialColors(), position * 3);
  }
  const parameters = mesh.getMaterialParameters();
  parameters[1] = material.opacity;
  parameters[2] = material.shininess ?? parameters[2] ?? 0;
  parameters[5] = material.bumpScale ?? parameters[5] ?? 0;
  await Promise.all(registered);
  material.dispose();
  mesh.material = [];
  Services.materialService.populateMaterialsFromMaterialData(mesh);
}
