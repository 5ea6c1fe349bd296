import { Color, type ColorRepresentation, Mesh } from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { Services } from '../../core/services';
import { type GridSettings, mergeSettings } from '../grid/gridSettings';
import type { MainService } from '../mainService';
import type { SceneGraph } from '../sceneGraph';
import type { SceneState } from '../sceneState';
import {
  readLightSettings,
  setLightsColor,
  setLightsCoordinate,
  setLightsDocked,
  setLightsIntensity,
  setLightsPosition,
} from './sceneLights';
import type { ScenePasses } from './scenePasses';
import { initSelectionColors, setSelectionColor } from './selectionColors';

export function lightAndColor(graph: SceneGraph) {
  const setIntensity = (intensity: number, name?: string) => setLightsIntensity(graph, intensity, name);
  const setColor = (color: ColorRepresentation, name?: string) => setLightsColor(graph, color, name);
  return {
    getLightSettings: () => readLightSettings(graph),
    getEnvironmentSettings: () => ({ ...readLightSettings(graph) }),
    setSceneLightsDocked: (docked) => setLightsDocked(graph, docked),
    setSceneDefaultLightsIntensity: setIntensity,
    setSceneDefaultLightsColor: setColor,
    setSceneDefaultLightsPosition: (value, name, axis) => setLightsCoordinate(graph, value, name, axis),
    updateSceneDefaultLightsPosition: (x, y, z) => setLightsPosition(graph, x, y, z),
    updateSceneDefaultLights(intensity, color) {
      if (intensity !== undefined) setIntensity(intensity);
      if (color !== undefined) setColor(color);
    },
    initSelectionColors: (preferences) => initSelectionColors(graph, preferences),
    setSelectionColor: (color) => setSelectionColor(graph, 'selectionColor', color),
    setHighlightColor: (color) => setSelectionColor(graph, 'highlightColor', color),
    setWireframeColor: (color) => setSelectionColor(graph, 'wireframeColor', color),
    setBackFaceColor: (color) => setSelectionColor(graph, 'backFaceColor', color),
    getSelectionColor: () => graph.helpers.selectionColor,
    getHighlightColor: () => graph.helpers.highlightColor,
    getWireframeColor: () => graph.helpers.wireframeColor,
    getBackFaceColor: () => graph.helpers.backFaceColor,
    updateProfileMaterialResolutions(width, height) {
      for (const child of graph.scene.children) {
        if (!(child instanceof Mesh) || !(child.material instanceof LineMaterial)) continue;
        child.material.resolution.set(width, height);
        child.material.needsUpdate = true;
      }
    },
    updateGridCenterLinesMaterialResolutions: (width, height) =>
      graph.grid.updateCenterLinesMaterialResolutions(width, height),
  } satisfies Partial<MainService>;
}

export function postProcess(
  graph: SceneGraph,
  state: SceneState,
  passes: ScenePasses,
  readDefaults: () => GridSettings,
) {
  const rebuildComposer = () => {
    if (state.complete) Services.viewportService.init();
  };
  return {
    getVignettePass: () => passes.vignette,
    getEffectFXAA: () => passes.fxaa,
    getEffectSMAA: () => passes.smaa,
    getEffectCopy: () => passes.copy,
    initVignettePass(settings) {
      const { intensity, envColor } = mergeSettings(readDefaults(), settings);
      passes.vignette.uniforms.lightIntensity.value = intensity / 100;
      passes.vignette.uniforms.lightColor.value = new Color(envColor);
    },
    toggleVignettePass({ vignettePassUsed }) {
      graph.helpers.vignettePassUsed = vignettePassUsed;
      rebuildComposer();
    },
    toggleSmaaPass({ smaaPassUsed }) {
      graph.helpers.smaaPassUsed = smaaPassUsed;
      rebuildComposer();
    },
  } satisfies Partial<MainService>;
}
