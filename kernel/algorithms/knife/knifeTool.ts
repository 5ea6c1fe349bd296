import { THREEkv } from '../../base/namespace';
import type { LongOperation } from '../../base/slices';
import type { Geometry as GeometryContract, Mesh as MeshContract } from '../../geometry/contracts';
import { RenderAttribute } from '../../geometry/drawn/renderAttribute';
import { Geometry } from '../../geometry/geometry';
import { HiddenObject3D } from '../../geometry/hiddenObject3D';
import type { IntersectionPlane } from '../../geometry/intersectionPlane';
import { polygonsAndGroupsOf } from '../../geometry/layout';
import { Mesh } from '../../geometry/mesh';
import '../../materials/materialCopies';
import { MaterialUtils } from '../../materials/materialUtils';
import type { CutSource, CutState } from '../../mesh/cutting/knifeSupport';
import { type ChosenFaces, Midpoints, splitLongSides, subdivideEvenly } from '../../mesh/subdivision/evenSubdivision';
import { BEHIND } from './cutTable';
import { cutDrawnTriangles } from './drawnCut';
import { FaceCutter } from './faceCutter';
import { classifyVertices, readSource, runPlanePass } from './planePass';

const SEE_THROUGH = 0.6;
const RENDER_ORDER = 0.5;
const INSIDE_COLOR = [0.9, 0.82, 0.17];
const INSIDE_TRIANGLE = Float32Array.of(...INSIDE_COLOR, ...INSIDE_COLOR, ...INSIDE_COLOR);

/** Writes the pieces of one face into a mesh whose arrays have the room. */
type CutFace = (
  mesh: MeshContract,
  face: number,
  source: CutSource,
  plane: IntersectionPlane,
  flags: number[],
  isFlagged: boolean,
  tolerance?: number,
) => CutState;

/** Per face 1 when a corner lies behind one of the planes. */
function markOutsideFaces(geometry: GeometryContract, planes: readonly IntersectionPlane[]): Uint8Array {
  const faces = geometry.getFaces();
  const outside = new Uint8Array(geometry.getFaceAmount());
  for (const plane of planes) {
    const sides = classifyVertices(geometry, plane);
    for (let at = 0; at < outside.length * 4; at++) {
      if (faces[at] >= 0 && sides[faces[at]] === BEHIND) outside[at >> 2] = 1;
    }
  }
  return outside;
}

function listUnmarked(marks: Uint8Array): number[] {
  const ids: number[] = [];
  for (let id = 0; id < marks.length; id++) if (marks[id] === 0) ids.push(id);
  return ids;
}

/** Cuts the faces of a mesh with planes, and shows a copy in the mesh's place meanwhile. */
export class KnifeTool extends HiddenObject3D {
  _mesh: MeshContract | null = new Mesh();
  readonly _knifeMesh: MeshContract = new Mesh(new Geometry());
  /** After `cut` a flag per face, 1 in front of all planes; after a search the ids that were found. */
  _toSelect: number[] = [];
  /** Keys are two vertex ids, the smaller first, joined by ";". */
  _edgesOnPlaneMap: Record<string, boolean> = {};
  _keyMap = new Midpoints();
  _transparency = false;
  #insideTriangles: Uint8Array | undefined;

  override clear(dropMesh = false): this {
    for (const child of this.children.toReversed()) this.remove(child);
    if (!dropMesh) return this;
    this._mesh = null;
    this.#freeKnifeMesh();
    return this;
  }

  /** Hides the source and shows a copy of it; the caller shows the source again. */
  initMesh(source: MeshContract): void {
    const copy = this._knifeMesh;
    this.#freeKnifeMesh();
    this._mesh = source;
    copy.position.copy(source.position);
    copy.rotation.copy(source.rotation);
    copy.scale.copy(source.scale);
    copy.updateMatrixWorld();
    copy.setMaterialMaps(source.getMaterialMaps().slice());
    copy.setMaterialColors(source.getMaterialColors().slice());
    copy.setMaterialParameters(source.getMaterialParameters().slice());
    copy.material = MaterialUtils.createCopy(source.material);
    copy.geometry = source.geometry.topologyClone();
    if (!copy.geometry.areVertexColorsUsed()) copy.enableGroupColorRendering();
    this.clear();
    this.#forgetResults();
    MaterialUtils.updateWireframe(copy.material, 0);
    copy.renderOrder = RENDER_ORDER;
    this._transparency = false;
    source.visible = false;
    this.add(copy);
  }

  /** Draws the copy as the source is drawn; its topology stays. */
  resetTopology(): void {
    const { geometry } = this._knifeMesh;
    const source = this._mesh?.geometry;
    if (!source) return;
    geometry.dispose();
    geometry.groups = source.groups.map((group) => ({ ...group }));
    for (const [name, { array, itemSize }] of Object.entries(source.attributes)) {
      geometry.setAttribute(name, new RenderAttribute(array.slice(), itemSize));
    }
    this.updateOpacity(this._transparency);
    this.#forgetResults();
  }

  updateOpacity(transparent: boolean): void {
    this._transparency = transparent;
    this._knifeMesh.setOpacity(transparent ? SEE_THROUGH : 1, true);
  }

  cutFace(vertexCount: number): CutFace {
    const cutter = new FaceCutter(vertexCount, this._edgesOnPlaneMap);
    return ({ geometry }, face, source, plane, flags, isFlagged, tolerance) => {
      cutter.cut({ geometry, source, plane, tolerance, flags, separates: false }, face, isFlagged);
      return cutter.state;
    };
  }

  /**
   * Cuts the topology with each plane whose value is not 0; with `force` with all, and a face that lies in a plane is
   * then flagged only when it looks against the normal. What is drawn is the caller's to renew. An aborted operation
   * ends the cut after its last whole plane.
   */
  async cut(
    { geometry }: MeshContract,
    planes: readonly IntersectionPlane[],
    values: ArrayLike<number>,
    force = false,
    tolerance?: number,
    operation?: LongOperation,
  ): Promise<void> {
    for (const plane of planes.filter((_, index) => force || values[index] !== 0)) {
      const source = readSource(geometry, this._toSelect);
      const edges: Record<string, boolean> = {};
      const flags: number[] = [];
      const cutter = new FaceCutter(geometry.getVertexAmount(), edges);
      if (!(await runPlanePass({ geometry, source, plane, tolerance, flags, separates: force }, cutter, operation)))
        return;
      this._toSelect = flags;
      Object.assign(this._edgesOnPlaneMap, edges);
    }
    // Without a plane nothing lies outside.
    if (this._toSelect.length === 0) this._toSelect = new Array(geometry.getFaceAmount()).fill(1);
  }

  /** Cuts only what is drawn; after the last plane of a series what lies in front of all is painted. */
  async cutBufferBased(geometry: GeometryContract, plane: IntersectionPlane, isLast: boolean): Promise<void> {
    const inside = await cutDrawnTriangles(geometry, plane, this.#insideTriangles);
    this.#insideTriangles = isLast ? undefined : inside;
    if (!isLast) return;
    const colors = geometry.getColors();
    for (let triangle = 0; triangle < inside.length; triangle++) {
      if (inside[triangle] === 1) colors.set(INSIDE_TRIANGLE, triangle * 9);
    }
    geometry.attributes.color.needsUpdate = true;
  }

  findInsideFaces(geometry: GeometryContract, planes: readonly IntersectionPlane[], highlight = false): void {
    this._toSelect = listUnmarked(markOutsideFaces(geometry, planes));
    if (highlight) this.#paint(geometry, this._toSelect);
  }

  findInsidePolygons(geometry: GeometryContract, planes: readonly IntersectionPlane[], highlight = false): void {
    const outsideFaces = markOutsideFaces(geometry, planes);
    const polygons = polygonsAndGroupsOf(geometry);
    const outside = new Uint8Array(geometry.getPolygonAmount());
    for (let face = 0; face < outsideFaces.length; face++) outside[polygons[face * 2]] |= outsideFaces[face];
    this._toSelect = listUnmarked(outside);
    if (highlight) this.#paint(geometry, geometry.facesFromPolygons(this._toSelect));
  }

  /** Cuts until no side reaches the length; answers what became of the chosen faces. */
  tessellate(
    geometry: GeometryContract,
    squaredLength: number,
    chosen: ChosenFaces | null,
    keepSelection = false,
  ): Promise<ChosenFaces | null> {
    this._keyMap = new Midpoints();
    return subdivideEvenly(geometry, squaredLength, chosen, keepSelection);
  }

  /** One pass of `tessellate`; later passes find its midpoints again. */
  cutEven(
    geometry: GeometryContract,
    squaredLength: number,
    chosen: ChosenFaces | null,
  ): ReturnType<typeof splitLongSides> {
    return splitLongSides(geometry, squaredLength, chosen, this._keyMap);
  }

  #paint(geometry: GeometryContract, faces: readonly number[]): void {
    const triangles = geometry.getFaceTriangles();
    const drawn = this._knifeMesh.geometry;
    const colors = drawn.getColors();
    for (const face of faces) {
      colors.set(INSIDE_TRIANGLE, triangles[face * 2] * 9);
      if (triangles[face * 2 + 1] >= 0) colors.set(INSIDE_TRIANGLE, triangles[face * 2 + 1] * 9);
    }
    drawn.attributes.color.needsUpdate = true;
  }

  #forgetResults(): void {
    this._toSelect = [];
    this._edgesOnPlaneMap = {};
    this.#insideTriangles = undefined;
  }

  /** Frees what the graphics card holds; a geometry that was handed on is uploaded again when it is drawn. */
  #freeKnifeMesh(): void {
    this._knifeMesh.geometry.dispose();
    for (const material of this._knifeMesh.material) material.dispose();
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    KnifeTool: typeof KnifeTool;
  }
}

THREEkv.KnifeTool = KnifeTool;
