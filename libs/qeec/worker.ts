/*
 * Serves `proto.Input` messages with a simplified mesh as `proto.Mesh`, and sends the counts that
 * `simplify` reports on the way as `proto.Progress`.
 */
import { serveModule } from '../native/moduleWorker';
import { InputMessage, MeshMessage, ProgressMessage } from './messages';
import { simplify, startSimplifier } from './simplify';

void serveModule(
  {
    'proto.Input'(message, report) {
      const mesh = simplify(InputMessage.decode(message), (simplices) =>
        report({ type: 'proto.Progress', data: ProgressMessage.encode({ simplices }) }),
      );
      return { type: 'proto.Mesh', data: MeshMessage.encode(mesh) };
    },
  },
  startSimplifier,
);
