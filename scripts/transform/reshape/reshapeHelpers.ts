import { Color, type Matrix4, type Object3D, Vector3 } from 'three';
import type { ProfileGeometry, SceneObject } from '../../../kernel/geometry/contracts';
import { HiddenObject3D } from '../../../kernel/geometry/hiddenObject3D';
import { readVertex } from '../../../kernel/geometry/meshElements';
import { Profile } from '../../../kernel/geometry/profile';
import { ProfileMaterial } from '../../../kernel/materials/profileMaterial';
import { changeSegmentsColor } from '../../../kernel/profile/editing/segmentHighlight';
import { Services } from '../../core/services';
import type { PointerLike } from '../../scene/pointer/interactionService';
import { CONTROL_COLOR, type PathTransform, ReshapeControlPoint } from './pathTransforms';
import { kindOf, type ReshapePath } from './reshapePaths';

export const PATH_COLORS = { closed: 0x0000ff, open: 0xffff00, unresolved: 0xff0000 };
const SELECTED_COLOR = 0x00ff00;
const HOVER_COLOR = 0x44ff44;
const LINE_WIDTH = 4;

const place = new Vector3();

function standLike(helper: Object3D, object: SceneObject): void {
  helper.position.copy(object.position);
  helper.quaternion.copy(object.quaternion);
  helper.scale.copy(object.scale);
  helper.updateMatrixWorld(true);
}

/** The paths as lines over the object. */
export class PathLines {
  readonly holder = new HiddenObject3D();
  readonly #material = Object.assign(new ProfileMaterial(), { linewidth: LINE_WIDTH });
  #drawn: Profile | undefined;
  #paths: readonly ReshapePath[] = [];
  readonly #segments = new Map<ReshapePath, number[]>();

  show(profile: ProfileGeometry, paths: readonly ReshapePath[], object: SceneObject): void {
    this.remove();
    if (paths.length === 0) return;
    this.#paths = paths;
    this.#drawn = new Profile(profile, this.#material);
    this.#drawn.renderOrder = 0.7;
    this.holder.add(this.#drawn);
    standLike(this.#drawn, object);
    for (const path of paths) this.#segments.set(path, []);
    for (const edge of profile.getEdges()) this.#segments.get(paths[edge._referenceID])?.push(edge._bufferIndex);
    for (const path of paths) this.paint(path, false);
  }

  remove(): void {
    this.#drawn?.geometry.dispose();
    this.#drawn = undefined;
    this.holder.clear();
    this.#segments.clear();
  }

  paint(path: ReshapePath, isHighlighted: boolean): void {
    const color = new Color(isHighlighted ? SELECTED_COLOR : PATH_COLORS[kindOf(path)]);
    if (this.#drawn) changeSegmentsColor(this.#drawn, this.#segments.get(path) ?? [], color);
  }

  syncPathsProfile(object: SceneObject): void {
    if (!this.#drawn) return;
    const { geometry } = this.#drawn;
    for (const vertex of geometry.getVertices()) readVertex(object.geometry, vertex._referenceID, vertex);
    geometry.updateRenderingBuffers();
    geometry.computeBoundingBox();
    geometry.computeBoundingSphere();
    standLike(this.#drawn, object);
  }

  pick(event: PointerLike): ReshapePath | undefined {
    const [hit] = Services.threejsService.getIntersects(event, this.holder, true);
    const edge = hit && 'edgeId' in hit ? this.#drawn?.geometry.getEdges()[Number(hit.edgeId)] : undefined;
    return edge && this.#paths[edge._referenceID];
  }
}

/** The handles of the shapes in use. */
export class ControlPoints {
  readonly holder = new HiddenObject3D();
  transforms: readonly PathTransform[] = [];
  #hovered: readonly ReshapeControlPoint[] = [];

  get #all(): ReshapeControlPoint[] {
    return this.transforms.flatMap(({ points }) => points);
  }

  show(transforms: readonly PathTransform[], object: SceneObject): void {
    this.clearControlPoints();
    this.transforms = transforms;
    for (const point of this.#all) this.holder.add(point);
    this.follow(object);
  }

  clearControlPoints(): void {
    for (const point of this.#all) point.material.dispose();
    this.holder.clear();
    this.transforms = [];
    this.#hovered = [];
  }

  follow(object: SceneObject): void {
    standLike(this.holder, object);
    this.rescaleControlPoints();
  }

  /** The object's coordinates have changed by this matrix. */
  carry(oldToNew: Matrix4): void {
    for (const point of this.#all) point.position.applyMatrix4(oldToNew);
  }

  /** Control points keep their size on the screen, up to a limit. */
  rescaleControlPoints(): void {
    const camera = Services.cameraService.getCamera();
    const largest = camera._workspaceSize / 100 + 3;
    const inParallelView = ((camera._workspaceSize / 700) * 500) / (camera.zoom * 80);
    for (const point of this.#all) {
      const size = camera.inPerspectiveMode
        ? point.getWorldPosition(place).distanceTo(camera.position) / 220
        : inParallelView;
      point.scale.setScalar(Math.min(largest, size));
    }
    this.holder.updateMatrixWorld(true);
  }

  pick(event: PointerLike): ReshapeControlPoint | undefined {
    const [hit] = Services.threejsService.getIntersects(event, this.holder, true);
    return hit?.object instanceof ReshapeControlPoint ? hit.object : undefined;
  }

  hover(points: readonly ReshapeControlPoint[]): void {
    for (const { material } of this.#hovered) material.color.setHex(CONTROL_COLOR);
    for (const { material } of points) material.color.setHex(HOVER_COLOR);
    this.#hovered = points;
  }
}
