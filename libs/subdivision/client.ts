import { NativeClient } from '../native/client';
import { bytesOf, readArray } from '../native/messages';
import {
  MODES,
  OrientInputMessage,
  OrientOutputMessage,
  SubdivisionInputMessage,
  type SubdivisionMode,
  SubdivisionOutputMessage,
} from './messages';

interface FaceMesh {
  vertices: Float64Array;
  /** Four ids per face, the fourth -1 for a triangle. */
  quads: Int32Array;
}

const makeDefaults = () => ({
  quads: new Int32Array(0) as Int32Array,
  steps: 1,
  mode: MODES.CATMULL_CLARK as SubdivisionMode,
  /** The faces to subdivide; none stands for all. */
  selected: new Uint32Array(0) as Uint32Array,
  triangulate: false,
  /** Divides the faces and leaves the surface where it is. */
  linear: false,
});

type SubdivisionRequest = { vertices: Float64Array } & Partial<ReturnType<typeof makeDefaults>>;

export interface SubdivisionResult extends FaceMesh {
  tris?: Uint32Array;
  /** Per face, counted from 1: the face that it stems from. */
  material: Int32Array;
}

/** Subdivides surfaces and winds their faces alike, in a worker. */
export class Subdivision_cpp extends NativeClient {
  static readonly MODE = MODES;

  /** Options that the request lacks are filled in. */
  async subdivision(request: SubdivisionRequest): Promise<SubdivisionResult> {
    const options = Object.assign(request, { ...makeDefaults(), ...request });
    const buffer = SubdivisionInputMessage.encode({
      mesh: { vertices: bytesOf(options.vertices), quads: bytesOf(options.quads), tris: new Uint8Array(0) },
      steps: options.steps,
      mode: options.mode,
      selected: bytesOf(options.selected),
      triangulate: options.triangulate,
      linear: options.linear,
    });
    const reply = await this.call({ typeName: 'proto.SubdivisionInput', buffer }, 'proto.SubdivisionOutput');
    const { mesh, material } = SubdivisionOutputMessage.decode(reply);
    return {
      vertices: readArray(Float64Array, mesh.vertices),
      quads: readArray(Int32Array, mesh.quads),
      material: readArray(Int32Array, material),
      ...(mesh.tris.length > 0 && { tris: readArray(Uint32Array, mesh.tris) }),
    };
  }

  /** Winds neighbouring faces alike; `flipped` lists those that were turned round. */
  async orient(request: { vertices: Float64Array } & Partial<FaceMesh>): Promise<FaceMesh & { flipped: Uint32Array }> {
    const { vertices, quads } = Object.assign(request, { quads: new Int32Array(0), ...request });
    const buffer = OrientInputMessage.encode({
      mesh: { vertices: bytesOf(vertices), quads: bytesOf(quads), tris: new Uint8Array(0) },
    });
    const reply = await this.call({ typeName: 'proto.OrientInput', buffer }, 'proto.OrientOutput');
    const { mesh, flipped } = OrientOutputMessage.decode(reply);
    return {
      vertices: readArray(Float64Array, mesh.vertices),
      quads: readArray(Int32Array, mesh.quads),
      flipped: readArray(Uint32Array, flipped),
    };
  }
}
