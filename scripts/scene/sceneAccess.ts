import type { ViewCamera } from '../../kernel/scene/viewCamera';
import type { MainService } from './mainService';
import { addInOrder } from './objects/sceneOrder';
import type { SceneGraph } from './sceneGraph';

export function accessScene(graph: SceneGraph) {
  const { main, scene, helpers, unwrappingPreviews } = graph;
  return {
    getMainScene: () => main,
    getScene: () => scene,
    getContext: () => scene,
    getSceneHelpers: () => helpers,
    getUnwrappingPreviewHelpers: () => unwrappingPreviews,
    addToScene: (object) => addInOrder(scene, object),
    addToSceneHelpers: (object) => void helpers.add(object),
    removeFromSceneHelpers: (object) => void helpers.remove(object),
    addToUnwrappingPreviewHelpers: (object) => void unwrappingPreviews.add(object),
    removeFromUnwrappingPreviewHelpers: (object) => void unwrappingPreviews.remove(object),
    getGrid: () => graph.grid,
    setGrid: (grid) => {
      graph.grid = grid;
    },
    getViewport: () => graph.viewport,
    getTransformations: () => graph.transformations,
    getSurroundingBox: () => graph.selectionBox,
    getPreviewHelper: () => graph.previewHelper,
    getTutorialPreviewHelper: () => graph.tutorialPreviewHelper,
    getReferenceImages: () => graph.referenceImages,
    getExtrasObject: () => graph.extrasObject,
    getAmbientLight: () => graph.ambientLight,
    getSceneDefaultLights: () => graph.defaultLights,
    removeReferenceImages() {
      const { images } = graph.referenceImages;
      for (const image of [...images.children].reverse()) {
        images.remove(image);
        image.dispose();
      }
    },
  } satisfies Partial<MainService>;
}

export function followCameraAndSelection(graph: SceneGraph) {
  const { transformations, selectedObject, selectionBox, previewHelper, tutorialPreviewHelper, viewport } = graph;
  const updatePreviewHelperCamera = (camera: ViewCamera) => {
    previewHelper.updateToCamera(camera);
    tutorialPreviewHelper.updateToCamera(camera);
  };
  const isRegionSelectionModeOn = () => transformations.getSelectionMode() === 'region';
  return {
    updatePreviewHelperCamera,
    isRegionSelectionModeOn,
    isObjectSelectionModeOn: () => transformations.getSelectionMode() === 'object',
    initCameraForTransformations(camera) {
      transformations._camera = camera;
      previewHelper._camera = camera;
      tutorialPreviewHelper._camera = camera;
    },
    updateCamera() {
      transformations.updateCamera();
      graph.grid.updateToCamera(viewport.getActiveCamera());
      updatePreviewHelperCamera(viewport.getActiveCamera());
    },
    selectedObject: {
      getObjects: () => selectedObject.objects,
      setObjects: (objects) => {
        selectedObject.objects = objects;
      },
      addToObjects: (object) => void selectedObject.objects.push(object),
      updateSelectedObject(object) {
        const index = selectedObject.objects.indexOf(object);
        if (index >= 0) selectedObject.objects.splice(index, 1);
      },
      update: (objects) => selectedObject.update(objects),
    },
    updateHolder(keepPivot, forceObjectMode, showBoxOfProfiles) {
      const isRegion = forceObjectMode !== true && isRegionSelectionModeOn();
      const items = isRegion ? transformations._regionParameters : selectedObject.objects;
      selectionBox.update(items, isRegion, showBoxOfProfiles || transformations._mode === 'cubeSelection');
      if (keepPivot !== true) transformations.updatePivotPosition();
      transformations.updateDimensions();
    },
  } satisfies Partial<MainService>;
}
