import { workerScope } from '../../kernel/base/workerScope';
import { meshPasses, type PassName, type PassResult, type PassSource } from '../../kernel/geometry/passes/passes';

export interface PassRequest<Name extends PassName> {
  name: Name;
  source: PassSource<Name>;
}

const scope = workerScope<PassRequest<PassName>, PassResult<PassName>>();

const buffersOf = (result: object = {}) => [
  ...new Set(Object.values(result).flatMap((value) => (ArrayBuffer.isView(value) ? value.buffer : []))),
];

async function run<Name extends PassName>({ name, source }: PassRequest<Name>): Promise<void> {
  const result = await meshPasses[name](source);
  scope.postMessage(result, buffersOf(result) as ArrayBuffer[]);
}

// A rejection would stay inside the worker; an error reaches the page.
scope.onmessage = ({ data }) => run(data).catch(reportError);
