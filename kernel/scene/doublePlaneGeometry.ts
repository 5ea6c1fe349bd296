import { BufferGeometry, Float32BufferAttribute } from 'three';
import { THREEkv } from '../base/namespace';

declare module '../base/namespace' {
  interface KernelMembers {
    DoublePlaneGeometry: typeof DoublePlaneGeometry;
  }
}

/** Two grids back to back, a little apart, each seen from its own side. */
export class DoublePlaneGeometry extends BufferGeometry {
  readonly parameters: {
    width: number;
    height: number;
    widthSegments: number;
    heightSegments: number;
    offset: number;
  };

  constructor(width: number, height: number, widthSegments = 1, heightSegments = 1, offset = 0) {
    super();
    this.parameters = { width, height, widthSegments, heightSegments, offset };
    const positions: number[] = [];
    const uvs: number[] = [];
    const triangles: number[] = [];
    const columns = widthSegments + 1;
    for (const side of [1, -1]) {
      const start = positions.length / 3;
      for (let row = 0; row <= heightSegments; row++) {
        for (let column = 0; column < columns; column++) {
          const [u, v] = [column / widthSegments, 1 - row / heightSegments];
          positions.push((u - 0.5) * width, (v - 0.5) * height, (side * offset) / 2);
          uvs.push(u, v);
        }
      }
      for (let row = 0; row < heightSegments; row++) {
        for (let column = 0; column < widthSegments; column++) {
          const upperLeft = start + row * columns + column;
          const [a, b, c, d] = [upperLeft, upperLeft + columns, upperLeft + columns + 1, upperLeft + 1];
          triangles.push(...(side > 0 ? [a, b, d, b, c, d] : [a, d, b, b, d, c]));
        }
      }
    }
    this.setIndex(triangles);
    this.setAttribute('position', new Float32BufferAttribute(positions, 3));
    this.setAttribute('uv', new Float32BufferAttribute(uvs, 2));
    this.computeVertexNormals();
  }
}

THREEkv.DoublePlaneGeometry = DoublePlaneGeometry;
