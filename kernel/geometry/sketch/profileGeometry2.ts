/*
 * Draws straight edges from flat arrays and can hand the result on as a plain geometry. Two
 * neighbouring entries of the edge array form an edge, each being the number of a vertex whose
 * coordinates start at three times that number. The setters swap arrays without drawing, so
 * drawGeometry has to run before new data is shown or converted.
 */
import { BufferAttribute, BufferGeometry, type Color } from 'three';
import { THREEkv } from '../../base/namespace';
import { LineBuffers } from './lineBuffers';

declare module '../../base/namespace' {
  interface KernelMembers {
    ProfileGeometry2: typeof ProfileGeometry2;
    ProfileVertexData: typeof ProfileVertexData;
    ProfileEdgeData: typeof ProfileEdgeData;
  }
}

export class ProfileVertexData {
  /** x, y, z per vertex. */
  vertices = new Float32Array();
  /** 1 for a corner that is to be rounded off. */
  selectionFlags = new Uint8Array();
}

export class ProfileEdgeData {
  /** Two vertices per edge. */
  edges = new Uint32Array();
}

/** The straight edges of a profile in flat arrays, as chamfer and fillet work on them. */
export class ProfileGeometry2 extends LineBuffers {
  _vertexData = new ProfileVertexData();
  _edgeData = new ProfileEdgeData();
  _color: Color = THREEkv.DEFAULT_PROFILE_COLOR.clone();
  _isMesh = false;
  upscale = 1e4;

  isMesh(): false {
    return false;
  }
  getVertices(): Float32Array {
    return this._vertexData.vertices;
  }
  setVertices(vertices: Float32Array<ArrayBuffer>): void {
    this._vertexData.vertices = vertices;
  }
  getVertexSelectionFlags(): Uint8Array {
    return this._vertexData.selectionFlags;
  }
  setVertexSelectionFlags(flags: Uint8Array<ArrayBuffer>): void {
    this._vertexData.selectionFlags = flags;
  }
  getEdges(): Uint32Array {
    return this._edgeData.edges;
  }
  setEdges(edges: Uint32Array<ArrayBuffer>): void {
    this._edgeData.edges = edges;
  }
  getEdgeAmount(): number {
    return this._edgeData.edges.length / 2;
  }

  drawGeometry(): void {
    const ends = this.getEdges();
    const vertices = this.getVertices();
    // Each end gets its own copy of its vertex: 4 edges have 8 ends, hence 24 position numbers and
    // 8 states.
    const positions = new Float32Array(ends.length * 3);
    const colors = new Float32Array(ends.length * 3);
    const states = new Uint8Array(ends.length);
    for (const [end, vertex] of ends.entries()) {
      // If end 3 names vertex 2, the numbers 6 to 8 of the vertices go to places 9 to 11.
      positions.set(vertices.subarray(vertex * 3, vertex * 3 + 3), end * 3);
      this._color.toArray(colors, end * 3);
      // A vertex beyond the end of the flags counts as 0, so the flags may stay empty.
      states[end] = this._vertexData.selectionFlags[vertex] ?? 0;
    }
    this.fillBuffers(positions, colors, states);
  }

  /** The lines as a plain geometry. */
  convertIntoBufferGeometry(selection?: Uint8Array): BufferGeometry {
    const geometry = new BufferGeometry();
    // Sliced so that later changes to the buffers do not reach the converted geometry.
    geometry.setAttribute('position', new BufferAttribute(this.getPositions().slice(), 3));
    geometry.setAttribute('color', new BufferAttribute(this.getColors().slice(), 3));
    // Needs one value per segment end, in the order of the positions, not one per vertex.
    if (selection) geometry.setAttribute('selection', new BufferAttribute(selection.slice(), 1));
    geometry.computeBoundingBox();
    geometry.computeBoundingSphere();
    return geometry;
  }
}

Object.assign(THREEkv, { ProfileGeometry2, ProfileVertexData, ProfileEdgeData });
