/*
 * Turns baked canvases into project textures and puts each on the material slot it was baked for.
 * `saveBakedTextures` wraps the whole batch in one undo step and runs `storeAndApply` for one map
 * after another; the first failure ends the loop.
 */
import type { Mesh } from '../../kernel/geometry/contracts';
import { ImageMaps } from '../../kernel/materials/imageMaps';
import { findFreeName } from '../core/freeName';
import { Services } from '../core/services';
import { reasonOf, text } from '../core/texts';

export interface BakedMap {
  object: Mesh;
  material_index: number;
  canvas: HTMLCanvasElement;
}

const SWATCH = 0xf2f2f2;

/** The slot shows the texture only once the project has it. */
async function storeAndApply({ object, material_index, canvas }: BakedMap): Promise<void> {
  const { defaultStorageService, materialService, sceneService } = Services;
  if (!ImageMaps.hasRoomFor('texture')) throw new Error(text('render/baking/tooManyTextures'));
  const name = findFreeName(object.name, (candidate) => candidate in ImageMaps.textureMap);
  const picture = canvas.toDataURL('image/png');
  // Taken before the wait below, so both saves go to the same scene even if another becomes
  // current meanwhile.
  const token = sceneService.getCurrentSceneToken();
  defaultStorageService.saveProjectTexture(token, name, name, {}, picture);
  await ImageMaps.addCustomTexture(name, picture, Object.keys(ImageMaps.customTextures).length, SWATCH);
  defaultStorageService.updateSceneMaterialSettings(token, ImageMaps.getCustomData());
  materialService.applyTextureMap(object, material_index, name);
  // A material's colour multiplies its texture, so white leaves the baked colours as they are.
  materialService.applyColor(object, material_index, 0xffffff);
}

/** One undo step. After a failure the user is told, and the step holds what was applied until then. */
export async function saveBakedTextures(maps: readonly BakedMap[]): Promise<void> {
  const { undoRedoLogService, notificationsManager, eventManagerService } = Services;
  const usage = undoRedoLogService.beginCurrentToolUsageForUndo('material');
  // A mesh with several baked slots occurs in several maps; the set names it once.
  usage.objectsUpdated([...new Set(maps.map(({ object }) => object))]);
  try {
    for (const map of maps) await storeAndApply(map);
  } catch (error) {
    notificationsManager.error(text('render/baking/notSaved', { reason: reasonOf(error) }));
  }
  // Reached after a caught failure too, so the undo step does not stay open.
  usage.operationCompleted();
  eventManagerService.objectTransformationCompleted();
}
