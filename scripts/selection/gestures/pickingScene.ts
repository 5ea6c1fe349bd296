import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  FrontSide,
  LineBasicMaterial,
  LineSegments,
  type Material,
  MeshBasicMaterial,
  type MeshBasicMaterialParameters,
  NoBlending,
  type Object3D,
  Points,
  PointsMaterial,
  Scene,
  Mesh as ThreeMesh,
} from 'three';
import { THREEkv } from '../../../kernel/base/namespace';
import type { Mesh } from '../../../kernel/geometry/contracts';
import { Services } from '../../core/services';
import type { Corners } from '../frustumSelectionService';

/**
 * A colour must reach the pixel unchanged, or it would read back as another id. Blending, tone
 * mapping and fog would each alter it.
 */
const PLAIN = { blending: NoBlending, toneMapped: false, fog: false } as const;

/**
 * Both border pixels count: from 10 to 12 is 3 pixels wide. The corners must be ordered, or the
 * size comes out zero or negative.
 */
export const measureRectangle = (...[x1, y1, x2, y2]: Corners) => ({
  width: Math.floor(x2 - x1 + 1),
  height: Math.floor(y2 - y1 + 1),
});

/** Stand-ins for objects, in colours that are ids. The scene of the user is never touched. */
export class PickingScene {
  readonly #scene = new Scene();
  /**
   * Only geometries made here are listed. A solid drawn with the mesh's own geometry is not, so
   * disposing leaves it alone.
   */
  readonly #geometries: BufferGeometry[] = [];
  readonly #materials: Material[] = [];

  /** Draws what `fill` adds over the whole canvas and reads the ordered rectangle, rows from the bottom up. */
  static read(corners: Corners, fill: (scene: PickingScene) => void): Uint8Array<ArrayBuffer> {
    const { renderer } = Services.rendererService;
    const scene = new PickingScene();
    const clearAlpha = renderer.getClearAlpha();
    try {
      fill(scene);
      // Empty background gets alpha 0, which tells it from id 0, whose colour is black as well.
      renderer.setClearAlpha(0);
      return scene.#draw(corners);
    } finally {
      scene.#dispose();
      renderer.setClearAlpha(clearAlpha);
      // The ids were drawn over the visible canvas, so the view has to be rendered again, also
      // after a failure.
      Services.viewportService.renderSingleScreen();
    }
  }

  addSolid(mesh: Mesh, id: number, look: MeshBasicMaterialParameters = {}): Object3D {
    return this.#place(new ThreeMesh(mesh.geometry, this.#surfaceOf(mesh, { color: id, ...look })), mesh);
  }

  addFaces(mesh: Mesh, colors: Float32Array): void {
    const geometry = this.#geometryOf(colors).setAttribute('position', mesh.geometry.getAttribute('position'));
    // When some parts are hidden the surface is a list of materials, and three assigns those by
    // the groups.
    geometry.groups = mesh.geometry.groups;
    // Known bounds spare the renderer a pass over all corners.
    geometry.boundingSphere = mesh.geometry.boundingSphere;
    // The borrowed positions may hold more than is in use. Three colour values make one vertex, so
    // 18 values draw 6 vertices, which is two triangles.
    geometry.setDrawRange(0, colors.length / 3);
    this.#place(new ThreeMesh(geometry, this.#surfaceOf(mesh, { vertexColors: true })), mesh);
  }

  addLines(owner: Object3D, ends: Float32Array, colors: Float32Array): void {
    const material = this.#own(new LineBasicMaterial({ ...PLAIN, vertexColors: true }));
    this.#place(new LineSegments(this.#ownGeometryOf(ends, colors), material), owner);
  }

  addPoints(owner: Object3D, points: Float32Array, colors: Float32Array, size: number): void {
    const material = this.#own(new PointsMaterial({ ...PLAIN, vertexColors: true, size, sizeAttenuation: false }));
    this.#place(new Points(this.#ownGeometryOf(points, colors), material), owner);
  }

  #draw(corners: Corners): Uint8Array<ArrayBuffer> {
    const { renderer } = Services.rendererService;
    const viewport = Services.mainService.getViewport();
    renderer.setRenderTarget(null);
    renderer.setViewport(0, 0, viewport.width, viewport.height);
    renderer.setScissor(0, 0, viewport.width, viewport.height);
    renderer.clear();
    renderer.render(this.#scene, viewport.getActiveCamera());
    const { width, height } = measureRectangle(...corners);
    const pixels = new Uint8Array(width * height * 4);
    const gl = renderer.getContext();
    // WebGL counts rows from the bottom. In a buffer 600 high, a rectangle 50 high whose top is at
    // 100 starts at row 600 - 100 - 50 = 450.
    const bottom = gl.drawingBufferHeight - Math.trunc(corners[1]) - height;
    // Must follow the rendering in the same turn, as the browser may discard the drawing buffer
    // once it has shown it.
    gl.readPixels(Math.trunc(corners[0]), bottom, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
    return pixels;
  }

  /** Parts that the user has hidden are left out. */
  #surfaceOf(mesh: Mesh, look: MeshBasicMaterialParameters): Material | Material[] {
    const side = THREEkv.BACK_FACE_CULLING ? FrontSide : DoubleSide;
    const surface = this.#own(new MeshBasicMaterial({ ...PLAIN, side, ...look }));
    const materials = [mesh.material].flat();
    if (materials.every(({ visible }) => visible)) return surface;
    // The list keeps its order, because groups refer to materials by place. A hidden material
    // stands for itself: three skips it, and it is not registered for disposal.
    return materials.map((material) => (material.visible ? surface : material));
  }

  #geometryOf(colors: Float32Array): BufferGeometry {
    const geometry = new BufferGeometry().setAttribute('color', new BufferAttribute(colors, 3));
    this.#geometries.push(geometry);
    return geometry;
  }

  #ownGeometryOf(positions: Float32Array, colors: Float32Array): BufferGeometry {
    const geometry = this.#geometryOf(colors).setAttribute('position', new BufferAttribute(positions, 3));
    // Tells #dispose that this position attribute was made here and can go with the geometry.
    geometry.userData.ownsPositions = true;
    return geometry;
  }

  #own<Kind extends Material>(material: Kind): Kind {
    this.#materials.push(material);
    return material;
  }

  #place(standIn: Object3D, owner: Object3D): Object3D {
    owner.updateWorldMatrix(true, false);
    owner.matrixWorld.decompose(standIn.position, standIn.quaternion, standIn.scale);
    // Drawn whatever its bounds say, so no bounds have to be right for it to show.
    standIn.frustumCulled = false;
    this.#scene.add(standIn);
    return standIn;
  }

  #dispose(): void {
    for (const geometry of this.#geometries) {
      // Positions that were only borrowed stay on the graphics card.
      if (!geometry.userData.ownsPositions) geometry.deleteAttribute('position');
      geometry.dispose();
    }
    for (const material of this.#materials) material.dispose();
  }
}
