/*
 * Answers two kinds of request, told apart by message type. Each handler decodes its message,
 * reads the packed byte fields as typed arrays, passes them to `subdivide` or `orient`, and packs
 * the results into bytes under the matching output type. The handlers share no state.
 */
import { bytesOf, readArray } from '../native/messages';
import { serveModule } from '../native/moduleWorker';
import { OrientInputMessage, OrientOutputMessage, SubdivisionInputMessage, SubdivisionOutputMessage } from './messages';
import { orient } from './orient';
import { subdivide } from './subdivide';

void serveModule({
  'proto.SubdivisionInput'(message) {
    const { mesh, selected, ...options } = SubdivisionInputMessage.decode(message);
    const result = subdivide({
      ...options,
      vertices: readArray(Float64Array, mesh.vertices),
      quads: readArray(Int32Array, mesh.quads),
      selected: readArray(Uint32Array, selected),
    });
    const reply = {
      mesh: { vertices: bytesOf(result.vertices), quads: bytesOf(result.quads), tris: bytesOf(result.tris) },
      material: bytesOf(result.material),
    };
    return { type: 'proto.SubdivisionOutput', data: SubdivisionOutputMessage.encode(reply) };
  },
  'proto.OrientInput'(message) {
    const { mesh } = OrientInputMessage.decode(message);
    const { quads, flipped } = orient(readArray(Float64Array, mesh.vertices), readArray(Int32Array, mesh.quads));
    // The vertices go back as the bytes that came in, since `orient` answers only quads and flips;
    // `tris` stays empty.
    const reply = {
      mesh: { vertices: mesh.vertices, quads: bytesOf(quads), tris: new Uint8Array(0) },
      flipped: bytesOf(flipped),
    };
    return { type: 'proto.OrientOutput', data: OrientOutputMessage.encode(reply) };
  },
});
