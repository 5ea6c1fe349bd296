import { serveModule } from '../native/moduleWorker';
import { contour } from './core';
import { InputMessage, OutputMessage } from './messages';

void serveModule({
  'proto.Input': (message) => ({
    type: 'proto.Output',
    data: OutputMessage.encode(contour(InputMessage.decode(message))),
  }),
});
