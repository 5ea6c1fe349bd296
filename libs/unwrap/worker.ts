// @address libs/unwrap/unwrap
import { workerScope } from '../../kernel/base/workerScope';
import type { UnwrapReply, UnwrapRequest } from './messages';
import { packIslandsOf } from './packing';
import { unwrapText } from './unwrap';

const scope = workerScope<UnwrapRequest, UnwrapReply>();

// What is thrown here reaches the page as the worker's error event.
scope.onmessage = ({ data: request }) => {
  if (request.type === 'main') scope.postMessage({ output: unwrapText(request.input, request.selection) });
  if (request.type === 'pack') scope.postMessage({ output: packIslandsOf(request.input) });
};
scope.postMessage({});
