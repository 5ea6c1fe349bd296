/*
 * Sends line profiles to a worker as encoded messages and turns the replies back into typed
 * arrays. An operation first fills in its options with `complete`, then encodes them in its own
 * input message and hands that to `#run`. There the call inherited from `NativeClient` is made,
 * and one output message serves for decoding whatever the operation was. Nothing is kept between
 * calls here.
 */
import { NativeClient } from '../native/client';
import { type Bytes, bytesOf, readArray } from '../native/messages';
import {
  ChamferInputMessage,
  FilletInputMessage,
  OutputMessage,
  SimplifyInputMessage,
  SubdivisionInputMessage,
} from './messages';

export interface ProfileRequest {
  vertices?: Float32Array;
  edges?: Uint32Array;
  /** The points that may change. */
  selected?: Uint32Array;
}

export interface ProfileResult {
  vertices: Float32Array;
  edges: Uint32Array;
  map: Int32Array;
  /** Per edge: the one of the request that it stems from. */
  edge_map: Int32Array;
  /** How many points a simplification was to remove, and how many it has. */
  asked: number;
  removed: number;
}

/** Options that the request lacks are filled in. */
function complete<Options extends object>(request: ProfileRequest & Partial<Options>, defaults: Options) {
  // Absent arrays become empty ones, so `bytesOf` gets an array for each field even if the request
  // names none.
  const lines = { vertices: new Float32Array(0), edges: new Uint32Array(0), selected: new Uint32Array(0) };
  // The request is spread last, so what it holds wins over the defaults, a 0 included: a `target`
  // of 0 is not replaced by 0.5. The outcome is assigned to the request itself, so the caller's
  // object carries the defaults afterwards.
  const options = Object.assign(request, { ...lines, ...defaults, ...request });
  const profile = { vertices: bytesOf(options.vertices), edges: bytesOf(options.edges) };
  return { options, fields: { profile, selected: bytesOf(options.selected) } };
}

/** Changes the corners of straight lines, in a worker. */
export class Profiles_cpp extends NativeClient {
  /** `largest_move` is a share of the size; 0 sets no limit. */
  simplify(request: ProfileRequest & { target?: number; largest_move?: number }): Promise<ProfileResult> {
    const { options, fields } = complete(request, { target: 0.5, largest_move: 0 });
    // Options have underscores for callers, while the message fields are in camel case; a name
    // left untranslated would not reach its field.
    const { target, largest_move: largestMove } = options;
    return this.#run('Simplify', SimplifyInputMessage.encode({ ...fields, target, largestMove }));
  }

  chamfer(request: ProfileRequest & { intensity?: number }): Promise<ProfileResult> {
    const { options, fields } = complete(request, { intensity: 1 });
    return this.#run('Chamfer', ChamferInputMessage.encode({ ...fields, intensity: options.intensity }));
  }

  fillet(request: ProfileRequest & { intensity?: number; l2_k?: number; a2_k?: number; tf?: number }) {
    const { options, fields } = complete(request, { intensity: 1, l2_k: 0.5, a2_k: 0, tf: 10 });
    const { intensity, l2_k: l2K, a2_k: a2K, tf } = options;
    return this.#run('Fillet', FilletInputMessage.encode({ ...fields, intensity, l2K, a2K, tf }));
  }

  subdivision(request: ProfileRequest & { steps?: number }): Promise<ProfileResult> {
    const { options, fields } = complete(request, { steps: 1 });
    return this.#run('Subdivision', SubdivisionInputMessage.encode({ ...fields, steps: options.steps }));
  }

  async #run(operation: string, buffer: Bytes): Promise<ProfileResult> {
    // Both type names are built from the operation, 'Chamfer' giving `proto.ChamferInput` and
    // `proto.ChamferOutput`, so it has to be spelled as in the messages. A rejected call rejects
    // the caller's promise too.
    const reply = await this.call({ typeName: `proto.${operation}Input`, buffer }, `proto.${operation}Output`);
    const { profile, map, edgeMap, asked, removed } = OutputMessage.decode(reply);
    return {
      vertices: readArray(Float32Array, profile.vertices),
      edges: readArray(Uint32Array, profile.edges),
      map: readArray(Int32Array, map),
      edge_map: readArray(Int32Array, edgeMap),
      asked,
      removed,
    };
  }
}
