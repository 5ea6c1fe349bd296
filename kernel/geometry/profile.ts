/*
 * Puts a sketch into the scene as line segments and finds the segment that a ray meets. Before
 * drawing, the material receives the size of the view and the geometry may switch to drawing its
 * segments together, which is undone right after drawing. A ray is tested in the sketch's own
 * space, the best segment is chosen by its miss relative to the reach, and its slot in the
 * position buffer is then traced back to an edge, spline or arc.
 */
import {
  type BufferGeometry,
  type Color,
  type Intersection,
  type Material,
  Matrix4,
  type Object3D,
  Ray,
  type Raycaster,
  type ShaderMaterial,
  Vector3,
  Vector4,
} from 'three';
import type { RenderingMode } from '../base/constants';
import { THREEkv } from '../base/namespace';
import type {
  KernelHit,
  ObjectData,
  Profile as ProfileContract,
  ProfileGeometry as ProfileGeometryContract,
  SceneObject,
} from './contracts';
import { PointerRay } from './pointerRay';
import { SceneObjectBase } from './sceneObjectBase';
import { LineBuffers } from './sketch/lineBuffers';
import { ProfileGeometry } from './sketch/profileGeometry';

declare module '../base/namespace' {
  interface KernelMembers {
    Profile: typeof Profile;
  }
}

/**
 * These scratch objects are shared by all profiles and overwritten by each draw or ray test, so a
 * result that outlives the call has to be cloned.
 */
const viewport = new Vector4();
const toLocal = new Matrix4();
const localRay = new Ray();
const from = new Vector3();
const to = new Vector3();
const onRay = new Vector3();
const onLine = new Vector3();

interface LineMaterialMembers {
  updateSelectionColors?(): void;
  setRenderingMode?(mode: RenderingMode): void;
}

/** What a drawn segment belongs to. */
function ownerOfSegment(geometry: ProfileGeometryContract, slot: number): Partial<KernelHit> {
  // An edge counts only if its own buffer index confirms the slot; otherwise the splines and then
  // the arcs are searched.
  if (geometry.getEdges()[slot]?._bufferIndex === slot) return { type: 'edge', edgeId: slot };
  const splineId = geometry.getSplines().findIndex(({ _bufferIndexes }) => _bufferIndexes.includes(slot));
  if (splineId >= 0) return { type: 'spline', splineId };
  const arcId = geometry.getArcs().findIndex(({ _bufferIndexes }) => _bufferIndexes.includes(slot));
  return arcId >= 0 ? { type: 'arc', arcId } : { type: 'buffer' };
}

/** A sketch in the scene. */
export class Profile extends SceneObjectBase<ProfileGeometryContract, ShaderMaterial> implements ProfileContract {
  constructor(geometry: BufferGeometry = new ProfileGeometry(), material?: Material) {
    super(geometry as ProfileGeometryContract, material as ShaderMaterial);
  }

  /**
   * Children are not copied, whatever the argument says. The world matrix is updated at once
   * because ray tests read it.
   */
  override clone(_recursive?: boolean): this {
    const cloned = new Profile(this.geometry.topologyClone(), this.material.clone());
    cloned.name = this.name;
    cloned.selected = this.selected;
    cloned.locked = this.locked;
    cloned.open = this.open;
    cloned.position.copy(this.position);
    cloned.quaternion.copy(this.quaternion);
    cloned.scale.copy(this.scale);
    cloned.updateMatrixWorld();
    return cloned as this;
  }

  /** The width of the lines is in pixels of the view that is being drawn. */
  override onBeforeRender: Object3D['onBeforeRender'] = (renderer, _scene, _camera, geometry) => {
    renderer.getViewport(viewport);
    const { resolution, segments } = this.material.uniforms;
    resolution?.value.set(viewport.z, viewport.w);
    // Only line buffers with a material that has this uniform are switched, and the callback after
    // drawing tests the same two conditions to switch them back.
    if (segments && geometry instanceof LineBuffers) segments.value = geometry.drawTogether();
  };

  override onAfterRender: Object3D['onAfterRender'] = (_renderer, _scene, _camera, geometry) => {
    if (this.material.uniforms.segments && geometry instanceof LineBuffers) geometry.drawOneByOne();
  };

  /** Finds the line that lies closest to the ray, within the reach of the ray caster. */
  override raycast(raycaster: Raycaster, hits: Intersection[]): void {
    const positions = this.geometry.getPositions();
    toLocal.copy(this.matrixWorld).invert();
    localRay.copy(raycaster.ray).applyMatrix4(toLocal);
    // Misses are measured in local units but the reach in world units: at scale 2 a reach of 4
    // becomes 2. Uneven scales are averaged, and a mean of zero counts as 1.
    const scale = (this.scale.x + this.scale.y + this.scale.z) / 3 || 1;
    const { threshold } = raycaster.params.Line;
    let nearest = 1;
    let hit: { slot: number; point: Vector3; distance: number } | null = null;
    for (let at = 0; at < positions.length; at += 6) {
      from.fromArray(positions, at);
      to.fromArray(positions, at + 3);
      if (from.equals(to)) continue;
      const apart = localRay.distanceSqToSegment(from, to, onRay, onLine);
      // This moves the point on the ray into world space in place, since near, far and the reach
      // all work with world distances.
      const distance = raycaster.ray.origin.distanceTo(onRay.applyMatrix4(this.matrixWorld));
      if (distance < raycaster.near || distance > raycaster.far) continue;
      const reach = (raycaster instanceof PointerRay ? raycaster.lineReachAt(distance) : threshold) / scale;
      const miss = apart / (reach * reach);
      // Written as a negation so that NaN, as from 0 / 0 at a reach of zero, is skipped too. On a
      // tie the earlier segment stays.
      if (!(miss < nearest)) continue;
      nearest = miss;
      hit = { slot: at / 6, point: onLine.clone().applyMatrix4(this.matrixWorld), distance };
    }
    if (!hit) return;
    // A profile adds at most one hit, however many of its lines are within reach.
    const found: Intersection & Partial<KernelHit> = {
      ...ownerOfSegment(this.geometry, hit.slot),
      bufferIndex: hit.slot,
      distance: hit.distance,
      point: hit.point,
      object: this,
      color: this.geometry.getColor().getHexString(),
    };
    hits.push(found);
  }

  getObjectData(): ObjectData {
    // The light values are fixed; just the render order and the shadow flags are read from the
    // object.
    return {
      lightSource: false,
      lightSourceVisible: true,
      lightSourceActive: false,
      lightSourceColor: '#ffffff',
      lightTargetUUID: 'origin',
      lightParameters: { intensity: 1, angle: 0.9, penumbra: 0 },
      renderOrder: this.renderOrder,
      castShadow: this.castShadow,
      receiveShadow: this.receiveShadow,
    };
  }

  ensureRoundedPosition(): void {
    this.roundPosition(this.geometry.upscale * 100, this.geometry.upscaleValue);
  }

  updateSelectionColors(): void {
    const material: ShaderMaterial & LineMaterialMembers = this.material;
    material.updateSelectionColors?.();
  }

  setRenderingMode(mode: RenderingMode, _force?: boolean): void {
    const material: ShaderMaterial & LineMaterialMembers = this.material;
    // A material without this method keeps its look, and no error is raised.
    material.setRenderingMode?.(mode);
  }

  restoreRenderingMode(): void {
    this.setRenderingMode(THREEkv.RENDERING_MODE);
  }

  getOpacity(): number {
    return this.material.opacity;
  }

  setOpacity(opacity: number, _allMaterials?: boolean): void {
    this.material.opacity = opacity;
  }

  changeMaterialColors(color: Color): void {
    // The colour goes into the vertices of the geometry; the material is not touched.
    this.geometry.computeVertexColors(color);
  }

  protected asSceneObject(): SceneObject {
    return this;
  }
}

THREEkv.Profile = Profile;
