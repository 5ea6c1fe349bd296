import type { Color, MeshPhongMaterial, ShaderMaterial } from 'three';
import type { RenderingMode } from '../base/constants';
import type { Geometry, Mesh } from '../geometry/contracts';

/** The shader material of one slot. */
export interface KernelMaterial extends ShaderMaterial {
  setColor(color: Color): void;
  setRenderingMode(mode: RenderingMode): void;
  toggleColoringMode(on: boolean): void;
  updateSelectionColors(): void;
  convertToThreeMaterial(): MeshPhongMaterial;
}

export interface MaterialSlots {
  getMaterialCount(): number;
  /** Six picture ids per slot: texture, bump, normal, roughness, matcap, environment. */
  getMaterialMaps(): Uint8Array;
  setMaterialMaps(maps: Uint8Array): void;
  /** Nine numbers per slot: colour, emissive and specular. */
  getMaterialColors(): Float32Array;
  setMaterialColors(colors: Float32Array): void;
  /** Twenty numbers per slot, see MaterialData. */
  getMaterialParameters(): Float32Array;
  setMaterialParameters(parameters: Float32Array): void;
  enableGroupColorRendering(): void;
  disableGroupColorRendering(): void;
  enableVertexColorRendering(): void;
  disableVertexColorRendering(): void;
  enablePartRendering(allDeselected?: boolean): void;
  disablePartRendering(): void;
  /** A part id moves all render groups of that part. */
  selectPart(part: number): void;
  deselectPart(part: number): void;
  showPart(part: number): void;
  hidePart(part: number): void;
  /**
   * Draws the parts as the tree has them, with the picked ones lit; without a list, those picked last. Call it after the
   * materials, the render groups or the tree have changed.
   */
  drawParts(picked?: readonly number[]): void;
  /** For a geometry that is shown in the place of the mesh's own, with the same materials. */
  arrangeParts(geometry: Geometry): void;
}

/**
 * The materials of one mesh as plain numbers. Parameters per slot: type, opacity, shininess, roughness, metalness,
 * bump scale, normal scale x and y, reflectivity, refraction on, refraction ratio, wireframe on, wireframe r, g, b,
 * wireframe thickness, smooth shading, three spare.
 */
export interface MaterialData extends MaterialSlots {
  _mesh: Mesh;
  _materialMaps: Uint8Array;
  _materialColors: Float32Array;
  _materialParameters: Float32Array;
  _partRendering: boolean;
  _materialType: string;
  _environmentMapUsed: boolean;
  _environmentMapName: string | undefined;
  clone(owner: Mesh): MaterialData;
  setMaterialType(type: string): void;
  getGroupColors(): Color[];
}
