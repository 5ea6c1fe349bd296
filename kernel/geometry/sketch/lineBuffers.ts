import {
  BufferAttribute,
  InstancedInterleavedBuffer,
  type InterleavedBuffer,
  InterleavedBufferAttribute,
  type Texture,
  type Vector3,
} from 'three';
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js';
import { SegmentTexture } from './segmentTexture';

const PER_SEGMENT = 6;
/** Of the two triangles that a segment is drawn as. */
const CORNERS = 6;

export function writeSegment(positions: Float32Array, slot: number, from: Vector3, to: Vector3): void {
  from.toArray(positions, slot * PER_SEGMENT);
  to.toArray(positions, slot * PER_SEGMENT + 3);
}

/**
 * Wide lines, segment by segment: two ends, a colour and a selection state at each. The plain attributes "position2"
 * and "color2" are the same numbers as the ones that are drawn.
 */
export class LineBuffers extends LineSegmentsGeometry {
  readonly #strip = { index: this.index, position: this.getAttribute('position') };
  readonly #drawn = new SegmentTexture();

  constructor() {
    super();
    this.fillBuffers(new Float32Array(), new Float32Array(), new Uint8Array());
  }

  getPositions(): Float32Array {
    return this.getAttribute('position2').array as Float32Array;
  }
  getColors(): Float32Array {
    return this.getAttribute('color2').array as Float32Array;
  }
  getSelectionStates(): InterleavedBuffer {
    return this.#bufferOf('selection');
  }
  getInstanceStart(): InterleavedBuffer {
    return this.#bufferOf('instanceStart');
  }
  getInstanceEnd(): InterleavedBuffer {
    return this.#bufferOf('instanceEnd');
  }
  getInstanceColorStart(): InterleavedBuffer {
    return this.#bufferOf('instanceColorStart');
  }
  getInstanceColorEnd(): InterleavedBuffer {
    return this.#bufferOf('instanceColorEnd');
  }
  getInstanceDistanceStart(): InterleavedBuffer {
    return this.#bufferOf('instanceDistanceStart');
  }
  getInstanceDistanceEnd(): InterleavedBuffer {
    return this.#bufferOf('instanceDistanceEnd');
  }

  override setPositions(positions: Float32Array | number[]): this {
    super.setPositions(positions);
    this.setAttribute('position2', new BufferAttribute(this.getInstanceStart().array, 3));
    return this;
  }

  override setColors(colors: Float32Array | number[]): this {
    super.setColors(colors);
    this.setAttribute('color2', new BufferAttribute(this.getInstanceColorStart().array, 3));
    return this;
  }

  /** Two states per segment; the first is drawn. */
  setSelection(states: Uint8Array): void {
    const current = this.attributes.selection as InterleavedBufferAttribute | undefined;
    if (current && current.data.array.length === states.length) {
      current.data.array = states;
      current.data.needsUpdate = true;
      return;
    }
    const buffer = new InstancedInterleavedBuffer(states, 2, 1);
    this.setAttribute('selection', new InterleavedBufferAttribute(buffer, 1, 0));
  }

  computeLineDistances(): void {
    const positions = this.getPositions();
    const known = this.hasAttribute('instanceDistanceStart') ? this.getInstanceDistanceStart() : null;
    const isKept = known?.array.length === positions.length / 3;
    const buffer = isKept ? known : new InstancedInterleavedBuffer(new Float32Array(positions.length / 3), 2, 1);
    let travelled = 0;
    for (let at = 0; at < positions.length; at += PER_SEGMENT) {
      const [x, y, z] = [
        positions[at + 3] - positions[at],
        positions[at + 4] - positions[at + 1],
        positions[at + 5] - positions[at + 2],
      ];
      buffer.array[at / 3] = travelled;
      travelled += Math.sqrt(x * x + y * y + z * z);
      buffer.array[at / 3 + 1] = travelled;
    }
    if (isKept) {
      buffer.needsUpdate = true;
      return;
    }
    this.setAttribute('instanceDistanceStart', new InterleavedBufferAttribute(buffer, 1, 0));
    this.setAttribute('instanceDistanceEnd', new InterleavedBufferAttribute(buffer, 1, 1));
  }

  /**
   * Until `drawOneByOne`, a single call draws all segments, with a program that finds them in the answered texture. Usually
   * each is an instance of a strip, and where the system draws in software ten thousands of those take a second.
   */
  drawTogether(): Texture {
    this.index = null;
    this.deleteAttribute('position');
    this.setDrawRange(0, (this.getPositions().length / PER_SEGMENT) * CORNERS);
    this.instanceCount = 1;
    return this.#drawn.update({
      positions: this.getInstanceStart(),
      colors: this.getInstanceColorStart(),
      states: this.getSelectionStates(),
    });
  }

  drawOneByOne(): void {
    this.index = this.#strip.index;
    this.setAttribute('position', this.#strip.position);
    this.setDrawRange(0, Number.POSITIVE_INFINITY);
    this.instanceCount = this.getPositions().length / PER_SEGMENT;
  }

  override dispose(): void {
    this.#drawn.dispose();
    super.dispose();
  }

  /** Puts new buffers in the place of the old ones. */
  protected fillBuffers(positions: Float32Array, colors: Float32Array, states: Uint8Array): void {
    this.setPositions(positions);
    this.setColors(colors);
    this.setSelection(states);
    this.computeLineDistances();
  }

  protected copyBuffersFrom(source: LineBuffers, states: Uint8Array): void {
    this.fillBuffers(source.getPositions().slice(), source.getColors().slice(), states);
  }

  #bufferOf(name: string): InterleavedBuffer {
    return (this.getAttribute(name) as InterleavedBufferAttribute).data;
  }
}
