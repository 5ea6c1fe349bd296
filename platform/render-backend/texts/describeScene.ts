import { SCREEN_GAMMA } from '../core/colors';
import { type Elements, Properties, parseElements, type Triple } from './properties';
import type {
  CameraDescription,
  LampDescription,
  MapLightDescription,
  MaterialDescription,
  SceneDescription,
  SunDescription,
  TextureUse,
} from './sceneDescription';

const IDENTITY = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1];
const BLACK: Triple = [0, 0, 0];
const GREY: Triple = [0.5, 0.5, 0.5];
const WHITE: Triple = [1, 1, 1];
const METALS = ['silver', 'aluminium', 'copper', 'gold', 'amorphous carbon'] as const;

const toRadians = (degrees: number) => (degrees * Math.PI) / 180;
const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));
const mapTriple = ([r, g, b]: Triple, change: (value: number, channel: number) => number): Triple => [
  change(r, 0),
  change(g, 1),
  change(b, 2),
];
const readLight = (element: Properties, key: string, fallback = WHITE) =>
  mapTriple(element.triple(key, fallback), (value) => Math.max(0, value));
const readColor = (element: Properties, key: string) =>
  mapTriple(element.triple(key, GREY), (value) => clamp(value, 0, 1));
const readScreenColor = (element: Properties, key: string) =>
  mapTriple(readColor(element, key), (value) => value ** SCREEN_GAMMA);

function find(elements: Elements, kind: string, name: string): Properties {
  const element = elements.get(`scene.${kind}.${name}`);
  if (!element) throw new Error(`The scene names "${name}", but has none of that name among its ${kind}.`);
  return element;
}

/** The element that a property names, where it names one. */
function follow(elements: Elements, from: Properties, key: string, kind: string): Properties | undefined {
  const name = from.word(key);
  return name === undefined ? undefined : find(elements, kind, name);
}

const listKind = (elements: Elements, kind: string) =>
  [...elements].filter(([name]) => name.startsWith(`scene.${kind}.`)).map(([, element]) => element);

function describeCamera(camera: Properties): CameraDescription {
  camera.choice('type', ['perspective']);
  return {
    origin: camera.triple('lookat.orig', [0, -10, 0]),
    target: camera.triple('lookat.target', [0, 0, 0]),
    up: camera.triple('up', [0, 0, 1]),
    fieldOfView: toRadians(clamp(camera.number('fieldofview', 45), 0.01, 179)),
    lensRadius: Math.max(0, camera.number('lensradius', 0)),
    focalDistance: camera.number('focaldistance', 10),
    screenWindow: camera.words('screenwindow') && camera.numbers('screenwindow', [-1, 1, -1, 1]),
  };
}

function describeMapLight(light: Properties): MapLightDescription {
  return {
    file: light.requiredWord('file'),
    matrix: light.numbers('transformation', IDENTITY),
    gamma: Math.max(0.01, light.number('gamma', 1)),
    gain: readLight(light, 'gain'),
    isUpperHalfOnly: light.flag('sampleupperhemisphereonly'),
  };
}

function describeSun(light: Properties): SunDescription {
  const direction = light.triple('dir', [0, 0, 1]);
  return { direction, turbidity: light.number('turbidity', 2.2), gain: readLight(light, 'gain') };
}

function describeSpot(light: Properties): LampDescription['spot'] {
  const angle = clamp(light.number('coneangle', 30), 0, 180);
  const fullAngle = clamp(angle - light.number('conedeltaangle', 5), 0, angle);
  return {
    target: light.triple('target', [0, 0, -1]),
    fullCosine: Math.cos(toRadians(fullAngle)),
    darkCosine: Math.cos(toRadians(angle)),
  };
}

function addLight(scene: SceneDescription, light: Properties): void {
  const type = light.choice('type', ['point', 'sphere', 'spot', 'infinite', 'sun', 'sky2']);
  if (type === 'infinite') scene.map = describeMapLight(light);
  else if (type === 'sun') scene.sun = describeSun(light);
  else if (type === 'sky2') {
    const ground = light.flag('ground.enable') ? readLight(light, 'ground.color', BLACK) : undefined;
    scene.sky = { ...describeSun(light), ground };
  } else {
    scene.lamps.push({
      position: light.triple('position', [0, 0, 0]),
      gain: readLight(light, 'gain'),
      radius: type === 'sphere' ? Math.max(0, light.number('radius', 1)) : 0,
      spot: type === 'spot' ? describeSpot(light) : undefined,
    });
  }
}

const describeTexture = (texture: Properties | undefined): TextureUse | undefined =>
  texture && { file: texture.requiredWord('file'), repeat: texture.numbers('mapping.uvscale', [1, 1]) };

type Coloring = Pick<MaterialDescription, 'color' | 'colorMap' | 'wireframe'>;

function describeColoring(elements: Elements, material: Properties): Coloring {
  const plain = { color: WHITE, colorMap: undefined, wireframe: undefined };
  if (material.word('type') === 'carpaint') return { ...plain, color: readColor(material, 'kd') };
  const texture = follow(elements, material, 'kd', 'textures');
  if (!texture) return { ...plain, color: readScreenColor(material, 'kd') };
  if (texture.choice('type', ['imagemap', 'wireframe']) === 'imagemap') {
    return { ...plain, colorMap: describeTexture(texture) };
  }
  const wireframe = { width: texture.number('width', 1), color: readScreenColor(texture, 'border') };
  return { ...plain, color: readScreenColor(texture, 'inside'), wireframe };
}

function describeMaterial(elements: Elements, material: Properties): MaterialDescription {
  const emissionGain = readLight(material, 'emission.gain');
  return {
    type: material.choice('type', ['matte', 'glossy2', 'metal2', 'glass', 'carpaint', 'mirror']),
    ...describeColoring(elements, material),
    coat: {
      color: readScreenColor(material, 'ks'),
      roughnessU: material.number('uroughness', 0.1),
      roughnessV: material.number('vroughness', 0.1),
      absorption: Math.max(0, material.number('ka', 0) * material.number('d', 0)),
      multibounce: material.flag('multibounce'),
    },
    metal: follow(elements, material, 'fresnel', 'textures')?.choice('name', METALS) ?? 'silver',
    ior: Math.max(1, follow(elements, material, 'volume.interior', 'volumes')?.number('ior', 1.5) ?? 1.5),
    cauchy: material.number('cauchyc', 0),
    paintLobes: [1, 2, 3].map((layer) => ({
      color: readLight(material, `ks${layer}`, BLACK),
      reflectance: clamp(material.number(`r${layer}`, 1), 0, 1),
      roughness: material.number(`m${layer}`, 0.1),
    })),
    normalMap: describeTexture(follow(elements, material, 'normaltex', 'textures')),
    bumpMap: describeTexture(follow(elements, material, 'bumptex', 'textures')),
    opacity: clamp(material.number('transparency', 1), 0, 1),
    catchesShadows: material.flag('shadowcatcher.enable'),
    emission: mapTriple(readLight(material, 'emission', BLACK), (value, channel) => value * emissionGain[channel]),
    emissionCosine: Math.cos(toRadians(clamp(material.number('emission.theta', 90), 0, 90))),
  };
}

/** An object names its file, or a shape that leads to it. Edges are found for whatever needs them. */
function findMeshFile(elements: Elements, object: Properties): string {
  let name = object.requiredWord('ply');
  for (let step = 0; step < elements.size; step++) {
    const shape = elements.get(`scene.shapes.${name}`);
    if (!shape) return name;
    name = shape.requiredWord(shape.choice('type', ['mesh', 'edgedetectoraov']) === 'mesh' ? 'ply' : 'source');
  }
  return object.refuse('ply', 'leads round in a circle');
}

export function describeScene(elements: Elements): SceneDescription {
  const objects = listKind(elements, 'objects');
  const scene: SceneDescription = {
    camera: describeCamera(elements.get('scene.camera') ?? new Properties('scene.camera')),
    map: undefined,
    sun: undefined,
    sky: undefined,
    lamps: [],
    objects: objects.map((object) => ({
      file: findMeshFile(elements, object),
      matrix: object.numbers('transformation', IDENTITY),
    })),
    materials: objects.map((object) =>
      describeMaterial(elements, find(elements, 'materials', object.requiredWord('material'))),
    ),
  };
  for (const light of listKind(elements, 'lights')) addLight(scene, light);
  return scene;
}

/** The elements after a list of actions that came from outside. "Parse" replaces each element that it names whole. */
export function applyActions(before: Elements, actions: unknown): Elements {
  if (!Array.isArray(actions)) throw new Error('A scene update is a list of actions.');
  const elements = new Map(before);
  for (const entry of actions) {
    const { action, config, name } = entry ?? {};
    if (action === 'Parse' && typeof config === 'string') {
      for (const [key, element] of parseElements(config)) elements.set(key, element);
    } else if (action === 'DeleteLight') elements.delete(`scene.lights.${name}`);
    else if (action === 'DeleteObject') elements.delete(`scene.objects.${name}`);
    else throw new Error(`The scene action "${action}" is unknown or incomplete.`);
  }
  return elements;
}
