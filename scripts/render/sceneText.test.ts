import { BufferAttribute, BufferGeometry, PlaneGeometry, Texture } from 'three';
import { expect, test } from 'vitest';
import '../../kernel/threekv';
import { PhongMaterial } from '../../kernel/materials/meshMaterials';
import { ViewCamera } from '../../kernel/scene/viewCamera';
import { applyActions, describeScene } from '../../platform/render-backend/texts/describeScene';
import { parseElements } from '../../platform/render-backend/texts/properties';
import type { RenderLightEntry, RenderMaterialProps, RenderObjectEntry, RenderSceneInput } from './contracts';
import { buildMaterialProps } from './materialProps';
import { writePly } from './plyExporter';
import { chooseFinalSize, makeDefaults } from './renderSettings';
import { countSmoothingLevels, makePlate } from './sceneCollection';
import { SceneTextWriter } from './sceneText';
import { layOutAtlas } from './textureBaker';

const camera = new ViewCamera(4, 3, 35, { near: 1, far: 10, orthographicNear: 1, orthographicFar: 10 });
camera.position.set(1, 2, 3);
const lampValues = {
  color: { r: 1, g: 0.5, b: 0 },
  gain: 0.5,
  sphere_radius: 7,
  spot_coneangle: 40,
  spot_conedeltaangle: 5,
};
const lamp: RenderLightEntry = {
  uuid: 'lamp',
  name: '',
  type: 'point',
  position: { x: 0, y: 9, z: 0 },
  spot_target: { x: 1, y: 0, z: 0 },
  ...lampValues,
  defaults: lampValues,
};

function makeObject(
  uuid: string,
  stored: Partial<RenderMaterialProps> = {},
  map?: Texture,
  size = 256,
): RenderObjectEntry {
  const mesh = Object.assign(makePlate(1), {
    uuid,
    material: new PhongMaterial({ color: 0xff0000, wireframe: 0, map }),
  });
  const materialProps = buildMaterialProps(mesh.material, stored, `mat-${uuid}`);
  return {
    uuid,
    baking_width: size,
    baking_height: size,
    meshes: [{ mesh, slot: 0, material_uuid: materialProps.uuid, materialProps }],
  };
}

const [{ mesh: plate, materialProps: plate_material_props }] = makeObject('plate').meshes;
const input: RenderSceneInput = {
  ...makeDefaults(camera.cameraP),
  camera,
  preview_width: 800,
  preview_height: 600,
  screenwindow: { x: 0, y: 0, width: 1, height: 1 },
  world_lighting: 'sun',
  sun_altitude: 0,
  sun_azimuth: 0,
  hdri_id: '',
  lights: [lamp],
  objects: [makeObject('cube')],
  enable_plate: true,
  plate,
  plate_material_props,
};

test('a whole scene, line by line', () => {
  const material = (name: string) => [
    `materials.${name}.type = "matte"`,
    `materials.${name}.kd = 1 0 0`,
    `materials.${name}.transparency = 1`,
    `materials.${name}.photongi.enable = 1`,
  ];
  const object = (name: string) => [
    `objects.${name}.material = "mat-${name}"`,
    `objects.${name}.ply = "${name}.ply"`,
    `objects.${name}.transformation = 1 0 0 0 0 1 0 0 0 0 1 0 0 0 -5 1`,
  ];
  const lines = [
    'camera.type = "perspective"',
    'camera.lookat.orig = 1 -3 2',
    'camera.lookat.target = 0 0 0',
    'camera.up = 0 0 1',
    'camera.fieldofview = 35',
    'camera.screenwindow = -1.3333333333333333 1.3333333333333333 -1 1',
    'lights.sun.type = "sun"',
    'lights.sun.turbidity = 2.2',
    'lights.sun.dir = 0 1 0',
    'lights.sun.gain = 1 1 1',
    'lights.sky.type = "sky2"',
    'lights.sky.turbidity = 2.2',
    'lights.sky.dir = 0 1 0',
    'lights.sky.gain = 1 1 1',
    'lights.sky.ground.enable = 0',
    'lights.sky.ground.color = 0 0 0',
    'lights.lamp.type = "point"',
    'lights.lamp.position = 0 0 9',
    'lights.lamp.gain = 0.00390625 0.001953125 0',
    ...material('mat-cube'),
    ...material('mat-plate'),
    ...object('cube'),
    ...object('plate'),
  ];
  expect(new SceneTextWriter().sceneSDL(input)).toBe(lines.map((line) => `scene.${line}\n`).join(''));
});

test('differences delete what is gone, send objects once, and lead the backend to the same scene', () => {
  const writer = new SceneTextWriter();
  let elements = parseElements(writer.sceneSDL(input));
  const steps: [Partial<RenderSceneInput>, string][] = [
    [{}, 'Parse'],
    [{ world_lighting: 'hdri', hdri_id: 'a_1k' }, 'Parse sun sky Parse'],
    [{ world_lighting: 'hdri', lights: [], enable_plate: false }, 'Parse hdri lamp Parse plate'],
    [{ lights: [{ ...lamp, type: 'spot' }] }, 'Parse+objects'],
  ];
  for (const [change, expected] of steps) {
    const actions = writer.sceneSDL_diff({ ...input, ...change });
    const names = actions.map((one) =>
      one.action !== 'Parse' ? one.name : one.config.includes('objects') ? 'Parse+objects' : 'Parse',
    );
    expect(names.join(' ')).toBe(expected);
    elements = applyActions(elements, actions);
    expect(describeScene(elements)).toEqual(
      describeScene(parseElements(new SceneTextWriter().sceneSDL({ ...input, ...change }))),
    );
  }
});

const texture = new Texture();
texture.repeat.set(2, 3);
test.each<[Partial<RenderMaterialProps>, Texture | undefined, object]>([
  [
    { type: 'glossy', wireframe_enable: true },
    undefined,
    { type: 'glossy2', wireframe: { width: 1 }, coat: { roughnessU: 0.1 } },
  ],
  [
    { wireframe_enable: true },
    texture,
    { wireframe: undefined, colorMap: { file: `${texture.uuid}.png`, repeat: [2, 3] } },
  ],
  [{ type: 'metal', metal_type: 'amorphous carbon' }, undefined, { type: 'metal2', metal: 'amorphous carbon' }],
  [{ type: 'glass', glass_enable_cauchyc: true }, undefined, { ior: 1.45, cauchy: 0.001 }],
  [{ type: 'carpaint', shadow_catcher: true }, undefined, { color: [0.055, 0.063, 0.071], catchesShadows: true }],
  [
    { emission_enable: true, emission_color: { r: 1, g: 0, b: 0 }, emission_gain: 0.5 },
    undefined,
    { emission: [1 / 256, 0, 0] },
  ],
])('the backend reads %j as meant, whatever the uuid holds', (stored, map, expected) => {
  const objects = [makeObject('a.b"\nscene.x = ../ä', stored, map)];
  const scene = describeScene(
    parseElements(new SceneTextWriter().sceneSDL({ ...input, objects, enable_plate: false })),
  );
  expect(scene.materials).toMatchObject([expected]);
  expect(scene.objects[0].file).toBe('a%2Eb%22%0Ascene%2Ex%20%3D%20%2E%2E%2F%C3%A4.ply');
});

test('a PLY holds what the geometry has, and no more', () => {
  const triangle = new BufferGeometry().setAttribute('position', new BufferAttribute(new Float32Array(9), 3));
  expect(writePly(triangle)).toHaveLength(218);
  triangle.setAttribute('uv2', new BufferAttribute(new Float32Array(6), 2));
  const bytes = writePly(triangle.setAttribute('color', new BufferAttribute(new Float32Array(9).fill(0.5), 3)));
  expect(new TextDecoder().decode(bytes)).toContain(
    'float z\nproperty float s1\nproperty float t1\nproperty uchar red\n',
  );
  expect([...bytes.slice(-14)]).toEqual([127, 3, 0, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0]);
});

test('the atlas has a region for each slot, and coordinates stay inside theirs', () => {
  const [small, large] = [makeObject('small'), makeObject('large', {}, undefined, 512)];
  const { geometry } = small.meshes[0].mesh;
  geometry.getAttribute('uv').setXY(0, 7, -1);
  large.meshes.push(...makeObject('same slot').meshes);
  expect(layOutAtlas([small, large])).toMatchObject({
    width: 768,
    height: 512,
    regions: [{ x_offset: 0 }, { x_offset: 256 }],
  });
  expect([...geometry.getAttribute('uv2').array.slice(0, 6)]).toEqual([
    Math.fround(1 / 3),
    0,
    Math.fround(1 / 3),
    0.5,
    0,
    0,
  ]);
});

test('the first size follows the view, and smoothing the count of triangles', () => {
  expect([299, 300, 1000, 2000].map((height) => chooseFinalSize(height).final_size)).toEqual([
    '320x240',
    '640x480',
    '1280x960',
    '1600x1200',
  ]);
  const levels = [6, 50, 500, 5000, 50_000, 125_000].map((quads) =>
    countSmoothingLevels(new PlaneGeometry(1, 1, quads)),
  );
  expect(levels).toEqual([6, 5, 4, 2, 1, 0]);
});
