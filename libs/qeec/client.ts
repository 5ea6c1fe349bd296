import type { BufferGeometry } from 'three';
import { NativeClient } from '../native/client';
import { packTriangles, unpackTriangles } from '../native/geometry';
import { InputMessage, MeshMessage, ProgressMessage } from './messages';

const DEFAULTS = {
  /** The number of triangles to reach. */
  target_simplices: 0,
  boundary_quadric_weight: 0.5,
  fast_preserve_boundary: false,
  area_check: false,
  hard_quality_check: false,
  hard_quality_thr: 0.1,
  hard_normal_check: false,
  normal_check: false,
  normal_thr_rad: Math.PI / 2,
  cosine_thr: 0,
  /** Moves the remaining vertices where they follow the surface best. */
  optimal_placement: true,
  svd_placement: true,
  preserve_topology: false,
  preserve_boundary: false,
  quadric_epsilon: 1e-15,
  quality_check: true,
  quality_thr: 0.3,
  quality_quadric: true,
  quality_quadric_weight: 0.001,
  quality_weight: false,
  quality_weight_factor: 100,
  scale_factor: 1,
  scale_independent: true,
  use_area: true,
  use_vertex_weight: false,
  /**
   * How far the surface may move, as a share of the solid's size; triangles whose loss would move it farther stay,
   * however many that are. At 0 only their number counts.
   */
  largest_move: 0,
};

type SimplifierOptions = typeof DEFAULTS;
type SimplifierRequest = { geometry: BufferGeometry } & Partial<SimplifierOptions>;

const toCamelCase = (name: string) => name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase());

/** Simplifies meshes by collapsing edges, in a worker. */
export class QEEC extends NativeClient {
  /** Gets the number of triangles left while a call runs. */
  onprogress: ((simplices: number) => void) | null = null;

  /** Options that the request lacks are filled in. */
  async run(request: SimplifierRequest): Promise<BufferGeometry> {
    const options = Object.assign(request, { ...DEFAULTS, ...request });
    const fields = Object.keys(DEFAULTS) as (keyof SimplifierOptions)[];
    const op = InputMessage.encode({
      mesh: packTriangles(options.geometry),
      ...Object.fromEntries(fields.map((name) => [toCamelCase(name), options[name]])),
    });
    this.resp['proto.Progress'] = (data) => this.onprogress?.(ProgressMessage.decode(data as Uint8Array).simplices);
    return unpackTriangles(MeshMessage.decode(await this.call({ type: 'run', op }, 'proto.Mesh')));
  }
}
