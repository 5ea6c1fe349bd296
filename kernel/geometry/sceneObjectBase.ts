/*
 * Extends a three.js mesh with editor flags and the dimensions attached to it. A dimension is held
 * twice, as a child in the scene graph and as an entry of `dimensions`, so adding and removing
 * have to change both together. The measured geometry is fetched anew through `asSceneObject()`
 * for creation and updates, so a replaced geometry reaches the dimensions at the next
 * `updateDimensions()`.
 */
import { Box3, type BufferGeometry, type Material, type Object3D, Mesh as ThreeMesh } from 'three';
import { roundFloat } from '../base/numbers';
import type { Units } from '../base/units';
import type { Dimension, DimensionType } from '../dimension/contracts';
import { Dimension as MeasuredDimension } from '../dimension/dimension';
import type { Group, Ids, SceneObject } from './contracts';

interface KernelGeometry extends BufferGeometry {
  _groupObject: Group;
  upscale: number;
}

/** What a mesh and a sketch have in common: the editor's flags, the part tree and the attached dimensions. */
export abstract class SceneObjectBase<G extends KernelGeometry, M extends Material | Material[]> extends ThreeMesh<
  G,
  M
> {
  selected = false;
  locked = false;
  open = false;
  img: string | null = null;
  dimensions: Dimension[] = [];
  /**
   * Three.js sorts by this before depth: 0.5 comes after objects at the default 0 and before those
   * at 1.
   */
  override renderOrder = 0.5;

  traverseParts(visit: (part: Group) => void): void {
    this.geometry._groupObject?.traverse(visit);
  }

  getDimensions(): Dimension[] {
    return this.dimensions;
  }

  hasDimensions(): boolean {
    return this.dimensions.length > 0;
  }

  getDimensionBoundingBox(): Box3 {
    // Starts empty, with min at +Infinity and max at -Infinity, and stays so without dimensions.
    const box = new Box3();
    for (const dimension of this.dimensions) box.union(dimension.getBoundingBox());
    return box;
  }

  createAndAddDimension(
    type: DimensionType,
    vertexIds: Ids,
    value: number,
    units: Units,
    ...colors: [pointColor: string, lineColor: string, textColor: string, arcColor: string]
  ): Dimension {
    const ids = Array.from(vertexIds);
    const dimension = new MeasuredDimension(type, this.uuid, this.measuredGeometry(), ids, value, units, ...colors);
    this.attachDimension(dimension);
    return dimension;
  }

  removeDimension(uuid: string): void {
    const index = this.dimensions.findIndex((dimension) => dimension.uuid === uuid);
    // An unknown uuid changes nothing.
    if (index < 0) return;
    const [dimension] = this.dimensions.splice(index, 1);
    this.remove(dimension);
    releaseDimension(dimension);
  }

  removeAllDimensions(): void {
    // Loops over a copy because each removal splices the list. On the live list [a, b, c],
    // removing a would move b to index 0 and the loop would go on with c.
    for (const { uuid } of [...this.dimensions]) this.removeDimension(uuid);
  }

  updateDimensions(): void {
    for (const dimension of this.dimensions) dimension.updateFromVertices(this.measuredGeometry());
  }

  updateDimensionsUnits(units: Units): void {
    for (const dimension of this.dimensions) dimension.updateUnits(units);
  }

  temporarilyHideDimensions(): void {
    for (const dimension of this.dimensions) dimension.visible = false;
  }

  restoreTemporarilyHidenDimensions(): void {
    // Hiding leaves `_isVisible` alone, so a dimension that was switched off before stays off
    // here.
    for (const dimension of this.dimensions) dimension.visible = dimension._isVisible;
  }

  cloneDimensionsFromMesh(source: SceneObject): void {
    for (const dimension of source.getDimensions()) this.attachDimension(dimension.clone(this.asSceneObject()));
  }

  updateDimensionReferenceObjectUUID(): void {
    // Dimensions store the owner's uuid when created, so they need this after that uuid changes.
    for (const dimension of this.dimensions) dimension._relatedObjectUUID = this.uuid;
  }

  protected roundPosition(scale: number, digits: number): void {
    const { x, y, z } = this.position;
    this.position.set(roundFloat(x, scale, digits), roundFloat(y, scale, digits), roundFloat(z, scale, digits));
  }

  protected abstract asSceneObject(): SceneObject;

  private measuredGeometry(): SceneObject['geometry'] {
    return this.asSceneObject().geometry;
  }

  private attachDimension(dimension: Dimension): void {
    this.add(dimension);
    this.dimensions.push(dimension);
  }
}

function releaseDimension(dimension: Dimension): void {
  dimension.removeDimension();
  dimension.traverse((part: Object3D) => {
    // Removal from the scene frees no GPU memory; geometries and materials must be disposed of
    // explicitly.
    if (!(part instanceof ThreeMesh)) return;
    part.geometry.dispose();
    part.material.dispose();
  });
}
