import type { Mesh } from '../../kernel/geometry/contracts';

/** The colours of materials reach the corners of the triangles only when something asks for them there. */
export function drawMaterialColors(mesh: Mesh): void {
  if (!mesh.areVertexColorsUsed()) mesh.geometry.initColorAttribs(mesh._materialData.getGroupColors());
}
