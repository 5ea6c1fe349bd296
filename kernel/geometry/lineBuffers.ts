/*
 * Holds the numbers behind wide, instanced line segments. Positions and colours go through
 * three.js first, then a plain attribute is laid over the same array, which the getters hand out
 * live. Subclasses fill, copy or overwrite segments through the protected methods. Positions must
 * be in place before the line distances are computed from them.
 */
import {
  BufferAttribute,
  InstancedInterleavedBuffer,
  type InterleavedBuffer,
  InterleavedBufferAttribute,
  type Vector3,
} from 'three';
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js';

const PER_SEGMENT = 6;

/**
 * Wide lines, segment by segment: two ends, a colour and a selection state at each. The plain attributes "position2"
 * and "color2" are the same numbers as the ones that are drawn.
 */
export class LineBuffers extends LineSegmentsGeometry {
  constructor() {
    super();
    // Empty buffers let the getters work before any segment has been set.
    this.fillBuffers(new Float32Array(), new Float32Array(), new Uint8Array());
  }

  getPositions(): Float32Array {
    return this.getAttribute('position2').array as Float32Array;
  }
  getColors(): Float32Array {
    return this.getAttribute('color2').array as Float32Array;
  }
  getSelectionStates(): InterleavedBuffer {
    return this.#instanced('selection').data;
  }
  getInstanceStart(): InterleavedBufferAttribute {
    return this.#instanced('instanceStart');
  }
  getInstanceEnd(): InterleavedBufferAttribute {
    return this.#instanced('instanceEnd');
  }
  getInstanceColorStart(): InterleavedBufferAttribute {
    return this.#instanced('instanceColorStart');
  }
  getInstanceColorEnd(): InterleavedBufferAttribute {
    return this.#instanced('instanceColorEnd');
  }
  getInstanceDistanceStart(): InterleavedBufferAttribute {
    return this.#instanced('instanceDistanceStart');
  }
  getInstanceDistanceEnd(): InterleavedBufferAttribute {
    return this.#instanced('instanceDistanceEnd');
  }

  override setPositions(positions: Float32Array | number[]): this {
    super.setPositions(positions);
    // The call above has made a new interleaved buffer, so the plain attribute must be made anew
    // over its array; otherwise getPositions() would return the old numbers.
    this.setAttribute('position2', new BufferAttribute(this.getInstanceStart().data.array, 3));
    return this;
  }

  override setColors(colors: Float32Array | number[]): this {
    super.setColors(colors);
    this.setAttribute('color2', new BufferAttribute(this.getInstanceColorStart().data.array, 3));
    return this;
  }

  /** Two states per segment; the first is drawn. */
  setSelection(states: Uint8Array): void {
    const current = this.attributes.selection as InterleavedBufferAttribute | undefined;
    if (current && current.data.array.length === states.length) {
      // An uploaded buffer cannot change its size in three.js, so only an array of equal length
      // takes the place of the old one; another length gets a new buffer. The given array is kept,
      // not copied.
      current.data.array = states;
      current.data.needsUpdate = true;
      return;
    }
    const buffer = new InstancedInterleavedBuffer(states, 2, 1);
    this.setAttribute('selection', new InterleavedBufferAttribute(buffer, 1, 0));
  }

  computeLineDistances(): void {
    const positions = this.getPositions();
    const distances = new Float32Array(positions.length / 3);
    // The distance runs on from segment to segment, even across gaps: lengths 3 and 4 give the
    // pairs 0, 3 and 3, 7.
    let travelled = 0;
    for (let segment = 0; segment * PER_SEGMENT < positions.length; segment++) {
      const at = segment * PER_SEGMENT;
      const [x, y, z] = [0, 1, 2].map((axis) => positions[at + 3 + axis] - positions[at + axis]);
      distances[segment * 2] = travelled;
      travelled += Math.hypot(x, y, z);
      distances[segment * 2 + 1] = travelled;
    }
    const buffer = new InstancedInterleavedBuffer(distances, 2, 1);
    this.setAttribute('instanceDistanceStart', new InterleavedBufferAttribute(buffer, 1, 0));
    this.setAttribute('instanceDistanceEnd', new InterleavedBufferAttribute(buffer, 1, 1));
  }

  /** Puts new buffers in the place of the old ones. */
  protected fillBuffers(positions: Float32Array, colors: Float32Array, states: Uint8Array): void {
    // Positions go first, because computeLineDistances() reads them back.
    this.setPositions(positions);
    this.setColors(colors);
    this.setSelection(states);
    this.computeLineDistances();
  }

  protected copyBuffersFrom(source: LineBuffers, states: Uint8Array): void {
    // setPositions() keeps a Float32Array as it is, so without slice() both objects would draw
    // from the same numbers. The states are not copied: the caller gives them away.
    this.fillBuffers(source.getPositions().slice(), source.getColors().slice(), states);
  }

  protected writeSegment(slot: number, from: Vector3, to: Vector3): void {
    // Slot 2 fills places 12 to 17. Only the numbers change: bounds, line distances and the upload
    // flag stay as they were.
    const positions = this.getPositions();
    from.toArray(positions, slot * PER_SEGMENT);
    to.toArray(positions, slot * PER_SEGMENT + 3);
  }

  #instanced(name: string): InterleavedBufferAttribute {
    return this.getAttribute(name) as InterleavedBufferAttribute;
  }
}
