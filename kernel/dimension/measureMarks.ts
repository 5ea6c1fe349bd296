import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  type ColorRepresentation,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
} from 'three';

export type MeasureLines = LineSegments<BufferGeometry, LineBasicMaterial>;

/** Lines that show through everything; their ends are still to be placed. */
export function makeMeasureLines(points: number, color: ColorRepresentation): MeasureLines {
  const geometry = new BufferGeometry().setAttribute('position', new BufferAttribute(new Float32Array(points * 3), 3));
  const lines = new LineSegments(geometry, new LineBasicMaterial({ color, transparent: true, depthTest: false }));
  lines.renderOrder = 1;
  return lines;
}

/** The cube on a measured point. */
export function makePointCube(size: number, color: ColorRepresentation): Mesh {
  const material = new MeshBasicMaterial({ color, wireframe: true, transparent: true, depthTest: false });
  const cube = new Mesh(new BoxGeometry(size, size, size), material);
  cube.renderOrder = 0.6;
  return Object.assign(cube, { isCube: true, isSprite: false });
}
