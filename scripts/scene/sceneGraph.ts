import { Color, Group, Object3D, Scene, Vector3 } from 'three';
import { THREEkv } from '../../kernel/base/namespace';
import { HiddenObject3D } from '../../kernel/geometry/hiddenObject3D';
import { TransformationGeometry } from '../../kernel/gizmos/transformationGeometry';
import { Transformations } from '../../kernel/gizmos/transformations';
import { GridXYZ3 } from '../../kernel/scene/gridXYZ3';
import { LightUtils, type SceneAmbientLight } from '../../kernel/scene/lightUtils';
import { PreviewHelper } from '../../kernel/scene/previewHelper';
import { ReferenceImages } from '../../kernel/scene/referenceImages';
import { SelectedObject } from '../../kernel/scene/selectedObject';
import { SurroundingBox } from '../../kernel/scene/surroundingBox';
import { TutorialPreviewHelper } from '../../kernel/scene/tutorialPreviewHelper';
import { Viewport } from '../../kernel/scene/viewport';
import type { EnvironmentSettings } from './look/environment';

declare module '../../kernel/base/namespace' {
  interface KernelMembers {
    SceneHelpers: SceneHelpers;
  }
}

/** The root of the helpers, with what it knows about how the scene is drawn. */
export class SceneHelpers extends Object3D {
  /** False: the lights follow the camera of each view. */
  sceneLightsDocked = false;
  environmentMapEnabled = false;
  /** Parallel projection has no environment; new views start in perspective. */
  environmentMapVisible = true;
  currentEnvironmentMapName = 'pillars';
  vignettePassUsed = false;
  smaaPassUsed = false;
  /** As the project keeps it; what is being tried out in the panel is not in it. */
  appliedEnvironment: Partial<EnvironmentSettings> = {};
  selectionColor = new Color();
  highlightColor = new Color();
  wireframeColor = new Color();
  backFaceColor = new Color();
}

/** Placed about the group that turns to the camera; none casts shadows. */
const DEFAULT_LIGHTS = [
  { name: 'Camera Light', position: [200, -30, 450], intensity: 0.35, color: 0xdcdcdc },
  { name: 'Key Light', position: [-330, 600, -270], intensity: 0.15, color: 0xdcdcdc },
  { name: 'Fill Light', position: [500, 315, 435], intensity: 0.1, color: 0xbbbbbb },
  { name: 'Back Light', position: [-600, -250, -100], intensity: 0.15, color: 0x999999 },
] as const;

function named<Node extends Object3D>(node: Node, name: string): Node {
  node.name = name;
  return node;
}

function createDefaultLights(helperParent: Object3D): Group {
  const group = named(new Group(), 'sceneDefaultLights');
  for (const { name, position, intensity, color } of DEFAULT_LIGHTS) {
    group.add(LightUtils.createDirectionaLight(new Vector3(...position), false, intensity, color, name, helperParent));
  }
  return group;
}

/** Everything that stands in the scene for the life of the page. */
export interface SceneGraph {
  readonly main: Scene;
  /** The root of the user's objects. */
  readonly scene: Object3D;
  readonly helpers: SceneHelpers;
  readonly unwrappingPreviews: Object3D;
  readonly viewport: Viewport;
  readonly previewHelper: PreviewHelper;
  readonly tutorialPreviewHelper: TutorialPreviewHelper;
  readonly extrasObject: HiddenObject3D;
  readonly selectionBox: SurroundingBox;
  readonly selectedObject: SelectedObject;
  readonly transformations: Transformations;
  readonly referenceImages: ReferenceImages;
  readonly ambientLight: SceneAmbientLight;
  readonly defaultLights: Group;
  grid: GridXYZ3;
}

export function createSceneGraph(): SceneGraph {
  TransformationGeometry.init();
  const main = new Scene();
  main.background = new Color(0xffffff);
  const scene = named(new Object3D(), 'scene');
  const helpers = named(new SceneHelpers(), 'sceneHelpers');
  const unwrappingPreviews = new Object3D();
  const grid = named(new GridXYZ3(700, 10), 'grid');
  const ambientLight = LightUtils.createAmbientLight(0xdcdcdc, 0.55);
  const viewport = new Viewport();
  const previewHelper = new PreviewHelper();
  const tutorialPreviewHelper = new TutorialPreviewHelper();
  const extrasObject = named(new HiddenObject3D(), 'extrasObject');
  Object.assign(extrasObject, { uuid: 'extrasObject' });
  THREEkv.SceneHelpers = helpers;
  THREEkv.VISUALIZATION_HELPER = previewHelper;
  THREEkv.TUTORIAL_VISUALIZATION_HELPER = tutorialPreviewHelper;
  main.add(scene, helpers, unwrappingPreviews, ambientLight);
  helpers.add(grid, previewHelper, tutorialPreviewHelper, extrasObject);

  const defaultLights = createDefaultLights(scene);
  main.add(defaultLights);

  const selectionBox = named(new SurroundingBox(), 'selectionBox');
  const selectedObject = new SelectedObject();
  const transformations = named(new Transformations(selectedObject, selectionBox, viewport), 'transformations');
  const referenceImages = named(new ReferenceImages(), 'referenceImages');
  helpers.add(selectionBox, transformations, referenceImages);
  return {
    main,
    scene,
    helpers,
    unwrappingPreviews,
    viewport,
    previewHelper,
    tutorialPreviewHelper,
    extrasObject,
    selectionBox,
    selectedObject,
    transformations,
    referenceImages,
    ambientLight,
    defaultLights,
    grid,
  };
}
