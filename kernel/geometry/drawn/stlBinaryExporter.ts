import { type BufferGeometry, type Color, Matrix3, type Matrix4, Vector3 } from 'three';
import { DEFAULT_COLOR } from '../../base/constants';
import { THREEkv } from '../../base/namespace';

const HEADER_BYTES = 84;
const FACET_BYTES = 50;
const COLOR_OFFSET = 24;
const COUNT_OFFSET = 80;

const normalMatrix = new Matrix3();
const point = new Vector3();

const toByte = (channel: number) => Math.min(Math.max(Math.floor(255 * channel), 0), 255);
const toFiveBits = (channel: number) => Math.min(Math.max(Math.round(31 * channel), 0), 31);

/** Writes what is drawn of a mesh as a binary STL file with colours. */
export class STLBinaryExporter {
  createDataView(geometry: BufferGeometry, matrixWorld: Matrix4, opacity: number): DataView {
    const positions = geometry.getAttribute('position');
    const normals = geometry.getAttribute('normal');
    const colors = geometry.getAttribute('color');
    const count = Math.floor(positions.count / 3);
    const view = new DataView(new ArrayBuffer(HEADER_BYTES + FACET_BYTES * count));
    view.setUint32(COUNT_OFFSET, count, true);
    this.createHeader(view, DEFAULT_COLOR, opacity);
    normalMatrix.getNormalMatrix(matrixWorld);
    for (let triangle = 0; triangle < count; triangle++) {
      const corner = triangle * 3;
      let offset = HEADER_BYTES + FACET_BYTES * triangle;
      point.fromBufferAttribute(normals, corner).applyMatrix3(normalMatrix).normalize();
      offset = this.writeVector(view, offset, point.x, point.y, point.z);
      for (let place = corner; place < corner + 3; place++) {
        point.fromBufferAttribute(positions, place).applyMatrix4(matrixWorld);
        offset = this.writeVector(view, offset, point.x, point.y, point.z);
      }
      this.writeColor(view, offset, colors.getX(corner), colors.getY(corner), colors.getZ(corner));
    }
    return view;
  }

  createHeader(view: DataView, color: Color, opacity: number): void {
    new TextEncoder().encodeInto('COLOR=', new Uint8Array(view.buffer, COLOR_OFFSET, 6));
    for (const [place, channel] of [color.r, color.g, color.b, opacity].entries()) {
      view.setUint8(COLOR_OFFSET + 6 + place, toByte(channel));
    }
  }

  /** Answers the offset behind the vector. */
  writeVector(view: DataView, offset: number, x: number, y: number, z: number): number {
    view.setFloat32(offset, x, true);
    view.setFloat32(offset + 4, y, true);
    view.setFloat32(offset + 8, z, true);
    return offset + 12;
  }

  /** Five bits per channel, red lowest; the top bit stays clear: the facet has a colour of its own. */
  writeColor(view: DataView, offset: number, r: number, g: number, b: number): void {
    view.setUint16(offset, toFiveBits(r) | (toFiveBits(g) << 5) | (toFiveBits(b) << 10), true);
  }
}

declare module '../../base/namespace' {
  interface KernelMembers {
    STLBinaryExporter: typeof STLBinaryExporter;
  }
}

THREEkv.STLBinaryExporter = STLBinaryExporter;
