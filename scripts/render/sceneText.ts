import { MathUtils, Matrix4, type Texture, Vector3 } from 'three';
import type { RenderSceneAction } from '../../libs/backendRenderer/contracts';
import { Services } from '../core/services';
import { encodeName, hdriFileName, textureFileName } from './backendNames';
import {
  type RenderFilmInput,
  type RenderLightEntry,
  type RenderObjectEntry,
  type RenderSceneInput,
  TEXTURE_SLOTS,
} from './contracts';
import { writeMaterial, writeObject } from './materialLines';
import { quoted, writeColor, writeGain, writeLines, writeTurned } from './propertyLines';

declare module '../core/services' {
  interface ServiceMap {
    backendRenderer_sdl: SceneTextWriter;
  }
}

const { degToRad } = MathUtils;

/** Lines to parse, or a deletion. */
type Step = string | RenderSceneAction;

const deleteLight = (name: string): Step => ({ action: 'DeleteLight', name });

/** Each once, in the order in which the meshes name them. */
export function listTextures(objects: readonly RenderObjectEntry[]): Texture[] {
  const materials = objects.flatMap(({ meshes }) => meshes.map(({ mesh }) => mesh.material));
  return [...new Set(materials.flatMap((material) => TEXTURE_SLOTS.flatMap((slot) => material[slot] ?? [])))];
}

/** Seen from straight above, the camera's `up` says nothing of how the picture is turned; its pose does. */
function findUp({ cameraP, _lookAt }: RenderSceneInput['camera']): Vector3 {
  const sine = _lookAt.clone().sub(cameraP.position).normalize().cross(cameraP.up).length();
  return sine > 0.01 ? cameraP.up : new Vector3(0, 1, 0).applyQuaternion(cameraP.quaternion);
}

function writeCamera(input: RenderSceneInput): string {
  const { camera, screenwindow: window } = input;
  // Baking has no preview, and no use for the window.
  const aspect = input.preview_width / input.preview_height || 1;
  const [halfWidth, halfHeight] = aspect > 1 ? [aspect, 1] : [1, 1 / aspect];
  const left = 2 * halfWidth * window.x - halfWidth;
  const bottom = 2 * halfHeight * window.y - halfHeight;
  return writeLines('scene.camera', {
    type: '"perspective"',
    'lookat.orig': writeTurned(camera.cameraP.position),
    'lookat.target': writeTurned(camera._lookAt),
    up: writeTurned(findUp(camera)),
    fieldofview: input.camera_fov,
    lensradius: input.camera_optic_blur && input.camera_lensradius,
    focaldistance: input.camera_optic_blur && input.camera_focaldistance,
    screenwindow: [left, left + 2 * halfWidth * window.width, bottom, bottom + 2 * halfHeight * window.height].join(
      ' ',
    ),
  });
}

function writeHdri(input: RenderSceneInput): string {
  return writeLines('scene.lights.hdri', {
    type: '"infinite"',
    file: quoted(hdriFileName(input.hdri_id)),
    transformation: new Matrix4().makeRotationZ(degToRad(input.hdri_rotation)).elements.join(' '),
    gamma: input.hdri_gamma_correction,
    gain: writeGain(input.hdri_gain),
    sampleupperhemisphereonly: Number(input.hdri_upper_hemisphere_only),
  });
}

function writeDaylight(input: RenderSceneInput): string {
  const [height, turn] = [input.sun_altitude, input.sun_azimuth].map(degToRad);
  const dir = [Math.cos(height) * Math.sin(turn), Math.cos(height) * Math.cos(turn), Math.sin(height)].join(' ');
  const gain = writeGain(input.sun_gain);
  return (
    writeLines('scene.lights.sun', { type: '"sun"', turbidity: input.sun_turbidity, dir, gain }) +
    writeLines('scene.lights.sky', {
      type: '"sky2"',
      turbidity: input.sky_turbidity,
      dir,
      gain,
      'ground.enable': Number(input.sun_ground_enable),
      'ground.color': writeColor(input.sun_ground_color),
    })
  );
}

function writeLamp(light: RenderLightEntry): string {
  const isSpot = light.type === 'spot';
  return writeLines(`scene.lights.${encodeName(light.uuid)}`, {
    type: quoted(light.type),
    position: writeTurned(light.position),
    radius: light.type === 'sphere' && light.sphere_radius,
    target: isSpot && writeTurned(light.spot_target),
    coneangle: isSpot && light.spot_coneangle,
    conedeltaangle: isSpot && light.spot_conedeltaangle,
    gain: writeGain(light.gain, light.color),
  });
}

function writeTexture({ uuid, repeat }: Texture): string {
  return writeLines(`scene.textures.${encodeName(uuid)}`, {
    type: '"imagemap"',
    file: quoted(textureFileName(uuid)),
    'mapping.uvscale': (repeat.x !== 1 || repeat.y !== 1) && `${repeat.x} ${repeat.y}`,
  });
}

/** Lines that follow one another become one action. */
function merge(steps: readonly Step[]): RenderSceneAction[] {
  const actions: RenderSceneAction[] = [];
  for (const step of steps) {
    const last = actions.at(-1);
    if (typeof step !== 'string') actions.push(step);
    else if (last?.action === 'Parse') last.config += step;
    else actions.push({ action: 'Parse', config: step });
  }
  return actions;
}

const rememberNothing = () => ({
  hdri: false,
  sun: false,
  plate: false,
  lamps: new Set<string>(),
  textures: new Set<string>(),
  meshes: new Set<string>(),
});

function isNewTo(sent: Set<string>, uuid: string): boolean {
  return !sent.has(uuid) && Boolean(sent.add(uuid));
}

/** Writes the texts that the backend parses, and remembers what it has sent. */
export class SceneTextWriter {
  _current = rememberNothing();

  /** The whole scene. */
  sceneSDL(input: RenderSceneInput): string {
    this._current = rememberNothing();
    const [only, ...others] = this.sceneSDL_diff(input);
    if (only.action !== 'Parse' || others.length > 0) throw new Error('A whole scene has nothing to delete.');
    return only.config;
  }

  /** What brings the backend's scene from what was sent to this one. */
  sceneSDL_diff(input: RenderSceneInput): RenderSceneAction[] {
    return merge([
      writeCamera(input),
      ...this.#listWorldLights(input),
      ...this.#listLamps(input),
      ...this.#listObjects(input),
    ]);
  }

  filmSDL(input: RenderFilmInput): string {
    return writeLines('film', {
      width: input.film_width,
      height: input.film_height,
      halt: input.halt,
      mode: input.state4 === 'baking' ? '"bake"' : '"camera"',
      pipelines: '"raw" "denoised"',
      brightness: input.brightness,
      gamma: input.gamma_correction,
      vignetting: input.vignetting,
      background: quoted(input.transparent_background),
      backgroundcolor: writeColor(input.background_color),
      usegpu: Number(input.use_gpu),
      lampdistance: input.grid_size / 3,
    });
  }

  #listWorldLights(input: RenderSceneInput): Step[] {
    const hdri = input.world_lighting === 'hdri' && Boolean(input.hdri_id);
    const sun = input.world_lighting === 'sun';
    const steps: Step[] = [];
    if (this._current.hdri && !hdri) steps.push(deleteLight('hdri'));
    if (this._current.sun && !sun) steps.push(deleteLight('sun'), deleteLight('sky'));
    if (hdri) steps.push(writeHdri(input));
    if (sun) steps.push(writeDaylight(input));
    Object.assign(this._current, { hdri, sun });
    return steps;
  }

  #listLamps({ lights }: RenderSceneInput): Step[] {
    const lamps = new Set(lights.map(({ uuid }) => encodeName(uuid)));
    const gone = [...this._current.lamps].filter((name) => !lamps.has(name));
    this._current.lamps = lamps;
    return [...gone.map(deleteLight), ...lights.map(writeLamp)];
  }

  #listObjects({ objects, plate, enable_plate, plate_material_props }: RenderSceneInput): Step[] {
    const sent = this._current;
    const meshes = objects.flatMap((object) => object.meshes);
    const steps: Step[] = listTextures(objects)
      .filter(({ uuid }) => isNewTo(sent.textures, uuid))
      .map(writeTexture);
    for (const { mesh, materialProps } of meshes) steps.push(writeMaterial(materialProps, mesh));
    if (enable_plate) steps.push(writeMaterial(plate_material_props, plate));
    for (const { mesh, materialProps } of meshes) {
      if (isNewTo(sent.meshes, mesh.uuid)) steps.push(writeObject(materialProps, mesh));
    }
    if (sent.plate && !enable_plate) steps.push({ action: 'DeleteObject', name: encodeName(plate.uuid) });
    if (!sent.plate && enable_plate) steps.push(writeObject(plate_material_props, plate));
    sent.plate = enable_plate;
    return steps;
  }
}

Services.addFactory('backendRenderer_sdl', () => new SceneTextWriter());
