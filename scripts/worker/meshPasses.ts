import { workerScope } from '../../kernel/base/workerScope';
import { meshPasses, type PassName, type PassResult, type PassSource } from '../../kernel/geometry/passes/passes';

export interface PassRequest<Name extends PassName> {
  name: Name;
  source: PassSource<Name>;
}

export type PassAnswer<Name extends PassName> = { result: PassResult<Name> } | { error: string };

const scope = workerScope<PassRequest<PassName>, PassAnswer<PassName>>();

const buffersOf = (result: object = {}) => [
  ...new Set(Object.values(result).flatMap((value) => (ArrayBuffer.isView(value) ? value.buffer : []))),
];

async function run<Name extends PassName>({ name, source }: PassRequest<Name>): Promise<void> {
  try {
    const result = await meshPasses[name](source);
    scope.postMessage({ result }, buffersOf(result) as ArrayBuffer[]);
  } catch (error) {
    scope.postMessage({ error: String(error) });
  }
}

scope.onmessage = ({ data }) => void run(data);
