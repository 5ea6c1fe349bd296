import { expect, test, vi } from 'vitest';
import { equipWithRpc, type MessageEndpoint } from './RPC';

function connect() {
  const make = (other: () => MessageEndpoint): MessageEndpoint => ({
    postMessage: (data) => other().onmessage?.({ data: structuredClone(data) } as MessageEvent),
    onmessage: null,
    onerror: null,
  });
  const ends: [MessageEndpoint, MessageEndpoint] = [make(() => ends[1]), make(() => ends[0])];
  return [equipWithRpc(ends[0]), equipWithRpc(ends[1])] as const;
}

test('both ends serve each other; the latest handler answers first', () => {
  const [page, worker] = connect();
  worker.api({ double: (data, reply) => reply?.(Number(data) * 2) });
  const remove = worker.api({ double: (_, reply) => reply?.('first') });
  const answer = vi.fn();
  page.call('double', 4, [], answer);
  expect(answer.mock.calls).toEqual([[null, 'first']]);
  remove();
  page.call('double', 4, [], answer);
  expect(answer).toHaveBeenLastCalledWith(null, 8);
  page.call('unknown', 4, [], answer);
  expect(answer).toHaveBeenCalledTimes(2);
});

test('a persistent call takes answers until it is released', () => {
  const [page, worker] = connect();
  const released = vi.fn();
  let send: ((answer: unknown) => void) | undefined;
  worker.api({
    watch(_, reply) {
      send = reply;
      return released;
    },
  });
  const answer = vi.fn();
  const release = page.call('watch', null, undefined, answer, true);
  for (const value of [1, 2, 3]) send?.(value);
  release();
  send?.(4);
  expect(answer.mock.calls.map(([, value]) => value)).toEqual([1, 2, 3]);
  expect(released).toHaveBeenCalledTimes(1);
});

test.each([
  ['that it tells', { message: 'Boom', filename: 'worker.js', lineno: 7 }, 'Boom (worker.js:7)'],
  ['before its script arrived', {}, expect.stringContaining('could not be loaded')],
])('an error of the other end fails every waiting call: %s', (_, event, told) => {
  const [page] = connect();
  const answers = [vi.fn(), vi.fn()];
  for (const answer of answers) page.call('lost', null, [], answer);
  (page.onerror as (event: unknown) => void)(event);
  for (const answer of answers) expect(answer.mock.calls).toEqual([[told]]);
});
