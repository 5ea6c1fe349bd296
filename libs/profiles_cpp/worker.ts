/*
 * Serves four operations on line drawings to callers outside the worker. A shared wrapper decodes
 * the request, reads its bytes as typed arrays, runs the operation and encodes the answer, so each
 * entry only picks its arguments from the decoded fields.
 */
import { bytesOf, readArray } from '../native/messages';
import { type RequestHandler, serveModule } from '../native/moduleWorker';
import { chamfer, fillet, subdivide } from './corners';
import type { LineInput, LineOutput } from './lineNetwork';
import {
  ChamferInputMessage,
  FilletInputMessage,
  OutputMessage,
  SimplifyInputMessage,
  SubdivisionInputMessage,
} from './messages';
import { type SimplifiedLines, simplify } from './simplify';

interface Fields {
  profile: { vertices: Uint8Array; edges: Uint8Array };
  selected: Uint8Array;
}

/**
 * The operation's name forms both message types: Chamfer takes proto.ChamferInput and answers with
 * proto.ChamferOutput.
 */
function serve<Input extends Fields>(
  operation: string,
  schema: { decode(data: Uint8Array): Input },
  run: (lines: LineInput, input: Input) => LineOutput | SimplifiedLines,
): Record<string, RequestHandler> {
  return {
    [`proto.${operation}Input`](message) {
      const input = schema.decode(message);
      const lines = {
        vertices: readArray(Float32Array, input.profile.vertices),
        edges: readArray(Uint32Array, input.profile.edges),
        selected: readArray(Uint32Array, input.selected),
      };
      // The counts exist only after simplifying; for the others the rest is empty and adds no
      // fields.
      const { vertices, edges, map, edgeMap, ...counts } = run(lines, input);
      const profile = { vertices: bytesOf(vertices), edges: bytesOf(edges) };
      const data = OutputMessage.encode({ profile, map: bytesOf(map), edgeMap: bytesOf(edgeMap), ...counts });
      return { type: `proto.${operation}Output`, data };
    },
  };
}

// For a fillet, an l2K of 0.5 gives a bulge of 1, which keeps the arc's height, and 1 gives 0,
// which flattens it.
void serveModule({
  ...serve('Simplify', SimplifyInputMessage, (lines, { target, largestMove }) => simplify(lines, target, largestMove)),
  ...serve('Chamfer', ChamferInputMessage, (lines, { intensity }) => chamfer(lines, intensity)),
  ...serve('Fillet', FilletInputMessage, (lines, { intensity, l2K, tf }) =>
    fillet(lines, intensity, 2 * (1 - l2K), tf),
  ),
  ...serve('Subdivision', SubdivisionInputMessage, (lines, { steps }) => subdivide(lines, Math.floor(steps))),
});
