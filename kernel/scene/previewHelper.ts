import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  Object3D,
  type ShaderMaterial,
  type Vector3,
} from 'three';
import { LineMaterial } from 'three/addons/lines/LineMaterial.js';
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js';
import { THREEkv } from '../base/namespace';
import type { SceneObject } from '../geometry/contracts';
import { BufferProfileGeometry, ProfileGeometry } from '../geometry/sketch/profileGeometry';
import { MaterialUtils } from '../materials/materialUtils';
import './sceneMaterials';
import { findGuideLines } from './guideLines';
import { helperSizeFactor, markerScale } from './markerScale';
import type { ViewCamera } from './viewCamera';

declare module '../base/namespace' {
  interface KernelMembers {
    PreviewHelper: typeof PreviewHelper;
    /** The one preview helper of the scene. */
    VISUALIZATION_HELPER: PreviewHelper;
  }
}

type ThinLine = LineSegments<BufferGeometry, LineBasicMaterial>;
type Marker = Mesh<BoxGeometry, MeshBasicMaterial>;

const makeThinLine = (): ThinLine =>
  new LineSegments(new BufferGeometry(), new LineBasicMaterial({ transparent: true }));

const makeMarker = (): Marker =>
  new Mesh(new BoxGeometry(), new MeshBasicMaterial({ transparent: true, depthTest: false }));

/** Wide lines around a sketch's kind of geometry. */
export class WideLine extends LineSegments2 {
  declare geometry: ProfileGeometry;
  declare material: LineMaterial;
}

const makeWideLine = (geometry: ProfileGeometry, depthTest: boolean, vertexColors: boolean): WideLine =>
  new WideLine(geometry, new LineMaterial({ transparent: true, depthTest, vertexColors }));

/** Two triangles, for a tool to lay over what the pointer is on. */
function makePatch(): Mesh<BufferGeometry, ShaderMaterial> {
  const geometry = new BufferGeometry();
  const up = new Float32Array(18).map((_, index) => (index % 3 === 1 ? 1 : 0));
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(18), 3));
  geometry.setAttribute('normal', new BufferAttribute(up, 3));
  const material = MaterialUtils.shaderMaterial();
  material.transparent = true;
  material.depthTest = false;
  material.uniforms.opacity.value = 0.7;
  return new Mesh(geometry, material);
}

/** Puts a borrowed object back to where it is when nobody uses it. */
export function resetPlacement(object: Object3D): void {
  object.position.set(0, 0, 0);
  object.rotation.set(0, 0, 0);
  object.scale.set(1, 1, 1);
  object.updateMatrix();
  object.visible = true;
}

/** Ready-made lines and markers that tools borrow while the user works, and hand back. */
export class PreviewHelper extends Object3D {
  /** Distance at which a marker has its plain size; each tool sets it before use. */
  scaleFactor = 0;
  /** The first marker's scale, at most 1: tools size their own markers by it. */
  _scaleValue = 1;
  _size = 'medium';
  _camera: ViewCamera | undefined;
  readonly _previewLine = makeThinLine();
  readonly _previewLine2 = makeThinLine();
  readonly _previewLine3 = makeThinLine();
  readonly _previewLine4 = makeThinLine();
  readonly _previewLine5 = makeThinLine();
  readonly _previewLine6 = makeThinLine();
  readonly _previewCube = makeMarker();
  readonly _previewCube2 = makeMarker();
  readonly _previewCube3 = makeMarker();
  readonly _previewCube4 = makeMarker();
  readonly _previewCube5 = makeMarker();
  readonly _previewLineSegments = makeWideLine(new ProfileGeometry(), false, false);
  readonly _previewLineSegments2 = makeWideLine(new ProfileGeometry(), false, false);
  readonly _previewLineSegments3 = makeWideLine(new BufferProfileGeometry(), false, true);
  readonly _previewLineSegments4 = makeWideLine(new BufferProfileGeometry(), true, true);
  readonly _previewMesh = makePatch();
  readonly #thinLines = [
    this._previewLine,
    this._previewLine2,
    this._previewLine3,
    this._previewLine4,
    this._previewLine5,
    this._previewLine6,
  ];
  readonly #markers = [
    this._previewCube,
    this._previewCube2,
    this._previewCube3,
    this._previewCube4,
    this._previewCube5,
  ];
  readonly #wideLines = [
    this._previewLineSegments,
    this._previewLineSegments2,
    this._previewLineSegments3,
    this._previewLineSegments4,
  ];

  setSize(size: string): void {
    this._size = size;
  }

  updateToCamera(camera = this._camera): void {
    if (!camera) return;
    const factor = helperSizeFactor(this._size);
    for (const marker of this.#markers) {
      marker.scale.setScalar(markerScale(camera, marker, this.scaleFactor) * factor);
    }
    this._scaleValue = Math.min(1, this._previewCube.scale.x);
  }

  reset(): void {
    for (const line of this.#thinLines) {
      resetPlacement(line);
      Object.assign(line.material, { depthTest: true, vertexColors: false, needsUpdate: true });
      line.material.color.set(0xffffff);
      line.geometry.deleteAttribute('position');
      line.geometry.deleteAttribute('color');
    }
    for (const marker of this.#markers) {
      resetPlacement(marker);
      Object.assign(marker.material, { vertexColors: false, wireframe: false, needsUpdate: true });
      marker.material.color.set(0xffffff);
    }
    for (const line of this.#wideLines) {
      resetPlacement(line);
      line.material.color.set(0xffffff);
      line.material.linewidth = 1;
      line.material.resolution.set(1, 1);
    }
  }

  /** Shows guide lines from the point, or from a vertex of the object, to the walls of the workspace. */
  setIntersectLines(
    object: SceneObject | undefined,
    previous: Vector3 | undefined,
    point: Vector3,
    vertex: number,
    gridSize: number,
  ): void {
    const { positions, colors } = findGuideLines(object, previous, point, vertex, gridSize);
    const lines = this._previewLineSegments3;
    lines.geometry.setPositions(positions);
    lines.geometry.setColors(colors);
    lines.geometry.setSelection(new Uint8Array(positions.length / 3));
    const drawn = lines.geometry;
    lines.geometry = drawn.quickClone();
    drawn.dispose();
    lines.visible = true;
  }
}

THREEkv.PreviewHelper = PreviewHelper;
