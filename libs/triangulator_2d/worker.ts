/*
 * Answers each input message by decoding, triangulating and encoding it, keeping nothing between
 * messages.
 */
import { serveModule } from '../native/moduleWorker';
import { InputMessage, OutputMessage } from './messages';
import { triangulate } from './triangulate';

void serveModule({
  'proto.Input': (message) => ({
    type: 'proto.Output',
    data: OutputMessage.encode(triangulate(InputMessage.decode(message))),
  }),
});
