import { BufferAttribute, BufferGeometry, SphereGeometry } from 'three';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { solidFacts } from '../../tests/exchangeFiles';
import { QEEC } from '../qeec/client';
import { InputMessage, MeshMessage, ProgressMessage } from '../qeec/messages';
import { simplify, startSimplifier } from '../qeec/simplify';
import type { ReplyEnvelope, RequestEnvelope } from './client';
import { packTriangles } from './geometry';

/** A worker whose answers the test gives. */
class FakeWorker {
  static all: FakeWorker[] = [];
  readonly requests: RequestEnvelope[] = [];
  onmessage: ((event: { data: ReplyEnvelope }) => void) | null = null;
  onerror: ((event: { message: string; preventDefault(): void }) => void) | null = null;
  isTerminated = false;

  constructor(readonly address: string) {
    FakeWorker.all.push(this);
  }

  postMessage(request: RequestEnvelope): void {
    this.requests.push(request);
  }

  terminate(): void {
    this.isTerminated = true;
  }

  answer(type: string, data?: unknown): void {
    this.onmessage?.({ data: { type, data } });
  }
}

const latest = () => FakeWorker.all[FakeWorker.all.length - 1];
const turn = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(() => {
  FakeWorker.all = [];
  vi.stubGlobal('Worker', FakeWorker);
  QEEC.WORKER_PATH = 'libs/qeec';
});
afterEach(() => vi.unstubAllGlobals());

test('a request waits for the module, sends the part of the buffer that is meant, and tells progress', async () => {
  const client = new QEEC();
  const whole = new SphereGeometry(1, 4, 3);
  const { array } = whole.attributes['position'];
  const shifted = new Float32Array(array.length + 6);
  shifted.set(array, 3);
  whole.setAttribute('position', new BufferAttribute(shifted.subarray(3, 3 + array.length), 3));
  const progress: number[] = [];
  client.onprogress = (simplices) => progress.push(simplices);
  const request = { geometry: whole, target_simplices: 7, optimal_placement: undefined };
  const run = client.run(request);
  await turn();
  expect(latest().requests).toEqual([]);
  latest().answer('ready');
  await turn();
  const [sent] = latest().requests;
  if (!('op' in sent)) throw new Error('The request has the wrong form.');
  const input = InputMessage.decode(sent.op);
  expect(input).toMatchObject({
    targetSimplices: 7,
    normalThrRad: Math.PI / 2,
    useArea: true,
    optimalPlacement: false,
  });
  expect(input.mesh.bytesPerIndex).toBe(2);
  expect(input.mesh.vertices.length).toBe(array.byteLength);
  latest().answer('proto.Progress', ProgressMessage.encode({ simplices: 9 }));
  latest().answer('proto.Mesh', MeshMessage.encode({ vertices: input.mesh.vertices }));
  const result = await run;
  expect(progress).toEqual([9]);
  expect(result.index).toBeNull();
  expect([...result.attributes['position'].array]).toEqual([...array]);
});

test('after an error of any kind the next call works on a new worker', async () => {
  const client = new QEEC();
  const geometry = new BufferGeometry().copy(new SphereGeometry(1, 4, 3));
  const failing = client.run({ geometry });
  latest().onerror?.({ message: 'lost in space', preventDefault: () => {} });
  await expect(failing).rejects.toThrow('lost in space');
  expect(FakeWorker.all.map(({ isTerminated }) => isTerminated)).toEqual([true, false]);

  expect(() => latest().answer('error', 'no memory')).toThrow('no memory');
  await expect(client.run({ geometry })).rejects.toThrow('no memory');

  const run = client.run({ geometry });
  latest().answer('ready');
  await turn();
  latest().answer('proto.Mesh', MeshMessage.encode({ vertices: new Uint8Array(36) }));
  expect((await run).attributes['position'].count).toBe(3);
});

test.each([true, false])('a sphere of loose triangles becomes a smaller, closed one: %s', async (optimalPlacement) => {
  await startSimplifier();
  const sphere = new SphereGeometry(50, 128, 64).toNonIndexed();
  const mesh = packTriangles(sphere);
  const reports: number[] = [];
  const input = InputMessage.decode(InputMessage.encode({ mesh, targetSimplices: 2000, optimalPlacement }));
  const { faces, volume, isClosed } = solidFacts(simplify(input, (triangles) => reports.push(triangles)));
  expect(faces).toBeLessThanOrEqual(2000);
  expect(volume).toBeGreaterThan(518_000);
  expect(isClosed).toBe(true);
  expect(reports.length).toBeGreaterThan(0);
});
