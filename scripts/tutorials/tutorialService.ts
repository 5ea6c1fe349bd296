import { THREEkv } from '../../kernel/base/namespace';
import type { SceneObject } from '../../kernel/geometry/contracts';
import { ImageMaps } from '../../kernel/materials/imageMaps';
import { Services } from '../core/services';
import { loadImage, readAsDataUrl } from '../ui/dialogs/imageFiles';
import { closeActiveToolsAndPanels, type RenderingToggle, type RenderingToggles } from './cleanUp';
import { base64ToBlob } from './dataUrls';
import { listFollowPathObjects, listInTutorialOrder, prepareRegionSelection } from './tutorialOrder';

/** What tools, the recorder and the player share. */
interface TutorialService {
  /** In an order that is the same for author and learner, however they clicked; outside tutorials as selected. */
  getSortedForTutorialSelectedObjects(): SceneObject[];
  getSortedForTutorialSelectedObjectUUIDs(): string[];
  getSortedForFollowPathSelectedObjects(): SceneObject[];
  /** Picks the regions of a loft or a bridge in the order in which the author did. */
  prepareRegionSelectionForTutorial(): void;
  /** Brings the editor into the state in which every tutorial begins. */
  closeActiveToolsAndPanels(clearCustomMedia: boolean): Promise<void>;
  /** Answers a data URL. */
  loadTutorialImage(fileName: string): Promise<string>;
  loadObjectForTutorial(fileName: string): Promise<Blob>;
  /** Answers a data URL. */
  packObjetForTutorial(object: SceneObject): Promise<string>;
  base64ToBlob(dataUrl: string): Blob;
  blobToBase64(blob: Blob): Promise<string>;
  /** Of the catalogues of pictures. */
  clearTutorialHighlight(): void;
  populateRenderingModesTogglers(smooth: RenderingToggle, culling: RenderingToggle, coloring: RenderingToggle): void;
  smoothToggle(): void;
  cullingToggle(): void;
  coloringToggle(): void;
}

declare module '../core/services' {
  interface ServiceMap {
    tutorialService: TutorialService;
  }
}

const CATALOGUES = ['textureData', 'bumpData', 'normalData', 'roughnessData', 'matcapData', 'environmentData'] as const;

function download(folder: string, fileName: string): Promise<Blob> {
  const { HttpService, authClient, referencesManager } = Services;
  const path = `~api/shared-items/tutorials/${folder}/${encodeURIComponent(fileName)}`;
  return HttpService.downloadBlob(referencesManager.resolvePrefixedUrl(path), { auth: authClient, useRetry: true });
}

/** A browser recognises other pictures by their bytes, but a drawing only by its type. */
async function loadTutorialImage(fileName: string): Promise<string> {
  const dataUrl = await readAsDataUrl(await download('reference-image', fileName));
  return loadImage(dataUrl).then(
    () => dataUrl,
    () => dataUrl.replace('application/octet-stream', 'image/svg+xml'),
  );
}

async function packObject(object: SceneObject): Promise<string> {
  const data = await THREEkv.GeometryUtils.extractGeometryData(object);
  return readAsDataUrl(await Services.objectSerializer.serializeObjectPackage(data));
}

Services.addFactory('tutorialService', (): TutorialService => {
  let toggles: RenderingToggles | undefined;
  return {
    getSortedForTutorialSelectedObjects: listInTutorialOrder,
    getSortedForTutorialSelectedObjectUUIDs: () => listInTutorialOrder().map(({ uuid }) => uuid),
    getSortedForFollowPathSelectedObjects: listFollowPathObjects,
    prepareRegionSelectionForTutorial: prepareRegionSelection,
    closeActiveToolsAndPanels: (clearCustomMedia) =>
      closeActiveToolsAndPanels(toggles).then(() => {
        if (clearCustomMedia) ImageMaps.clearCustomData();
      }),
    loadTutorialImage,
    loadObjectForTutorial: (fileName) => download('objects', fileName),
    packObjetForTutorial: packObject,
    base64ToBlob,
    blobToBase64: readAsDataUrl,
    clearTutorialHighlight() {
      for (const entry of CATALOGUES.flatMap((name) => ImageMaps[name])) entry.highlightedByTutorial = false;
    },
    populateRenderingModesTogglers(smooth, culling, coloring) {
      toggles = { smooth, culling, coloring };
    },
    smoothToggle: () => void toggles?.smooth(),
    cullingToggle: () => void toggles?.culling(),
    coloringToggle: () => void toggles?.coloring(),
  };
});
