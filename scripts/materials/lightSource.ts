import { Object3D, SpotLight } from 'three';
import type { Mesh, ObjectData, SceneObject } from '../../kernel/geometry/contracts';
import { isMesh } from '../../kernel/geometry/isMesh';
import { Services } from '../core/services';

export const ORIGIN = 'origin';
const SHADOW_MAP_SIZE = 1024;
const SHADOW_CAMERA = { near: 50, far: 2000, fov: 30, left: -500, right: 500, top: 500, bottom: -500 };
/** Millimetres; keeps a lit face from shadowing itself in stripes. */
const SHADOW_OFFSET = 1;

/** What an object says about its lamp and its shadows. */
export type LightState = Omit<ObjectData, 'renderOrder'>;

function makeOrigin(): Object3D {
  const origin = new Object3D();
  origin.name = 'Scene origin';
  return origin;
}

/** Points at the origin while its target is deleted, and finds the target again when undo has brought it back. */
class Lamp extends SpotLight {
  targetUUID = ORIGIN;
  readonly #origin = makeOrigin();

  aimAt(uuid: string, target?: Object3D | null): void {
    this.targetUUID = uuid;
    this.target = target ?? this.#origin;
  }

  override updateMatrixWorld(force?: boolean): void {
    super.updateMatrixWorld(force);
    if (this.target.parent || this.targetUUID === ORIGIN) return;
    this.aimAt(this.targetUUID, Services.threejsService.getObjectByUUID(this.targetUUID));
  }
}

function castShadows(light: SpotLight): void {
  light.castShadow = true;
  light.shadow.mapSize.set(SHADOW_MAP_SIZE, SHADOW_MAP_SIZE);
  light.shadow.normalBias = SHADOW_OFFSET;
  Object.assign(light.shadow.camera, SHADOW_CAMERA);
}

/** Dimensions are children as well. */
const findLamp = (mesh: Mesh): Lamp | undefined => mesh.children.find((child) => child instanceof Lamp);

/** Gives the object its lamp or takes it away. Answers the target that a new lamp came with. */
export function toggleObjectAsLightSource(mesh: Mesh, on: boolean, target?: Object3D | null): Object3D | undefined {
  mesh.lightSource = on;
  mesh.lightSourceActive = on;
  findLamp(mesh)?.removeFromParent().dispose();
  if (!on) return undefined;
  const { intensity, angle, penumbra } = mesh.lightParameters;
  // Without decay: over distances in millimetres nothing would be left of the light.
  const lamp = new Lamp(mesh.lightSourceColor, intensity, 0, angle, penumbra, 0);
  castShadows(lamp);
  const ownTarget = lamp.target;
  lamp.aimAt(mesh.lightTargetUUID, target);
  mesh.add(lamp);
  return ownTarget;
}

/** After the object's light fields were written: its surface and its lamp follow them. */
export function showLightSettings(mesh: Mesh): void {
  for (const material of mesh.material) material.visible = mesh.lightSourceVisible;
  mesh.drawParts();
  const lamp = findLamp(mesh);
  if (!lamp) return;
  Object.assign(lamp, mesh.lightParameters, { visible: mesh.lightSourceActive });
  lamp.color.set(mesh.lightSourceColor);
  if (lamp.targetUUID !== mesh.lightTargetUUID) lamp.aimAt(mesh.lightTargetUUID);
}

/** By the ids that the objects had where they come from, which their lamps still aim at. */
export function keepLightTargets(arrived: ReadonlyMap<string, SceneObject>): void {
  for (const object of arrived.values()) {
    const target = isMesh(object) && arrived.get(object.lightTargetUUID);
    if (target) object.lightTargetUUID = target.uuid;
  }
}

export function readLightState(mesh: Mesh): LightState {
  const { renderOrder: _, lightParameters, ...state } = mesh.getObjectData();
  const { intensity, angle, penumbra } = lightParameters;
  return { ...state, lightParameters: { intensity, angle, penumbra } };
}

export const isSameLight = (one?: LightState, other?: LightState): boolean =>
  JSON.stringify(one) === JSON.stringify(other);

export function writeLightState(mesh: Mesh, state: LightState): void {
  if (isSameLight(readLightState(mesh), state)) return;
  if (mesh.lightSource !== state.lightSource) toggleObjectAsLightSource(mesh, state.lightSource);
  Object.assign(mesh, structuredClone(state));
  showLightSettings(mesh);
  Services.eventManagerService.refreshSceneGraph('lightToggle');
}
