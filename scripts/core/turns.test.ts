import { beforeEach, expect, test, vi } from 'vitest';
import { makeRandom } from '../../tests/kernel/random';
import { delay } from './delay';
import { type ServiceName, Services } from './services';
import {
  changeScene,
  inTurn,
  isAnythingAhead,
  isAnythingWaiting,
  leaveOutWaiting,
  makeLine,
  whenAtRest,
} from './turns';

const warning = vi.fn();
for (const [name, service] of Object.entries({
  notificationsManager: { warning },
  localizationService: { tryResolveTemplateString: (key: string) => key },
})) {
  Services.addConstant(name as ServiceName, service as never);
}

let made: string[];
const make = (name: string) => made.push(name);
/** Changes the scene over several turns of the page. */
const change = (name: string, time = 10) =>
  changeScene(async () => {
    await delay(time);
    make(name);
  });

beforeEach(async () => {
  await whenAtRest();
  made = [];
  warning.mockClear();
});

test('with nothing ahead the work runs in the same call, and its answer and its error come at once', () => {
  expect(inTurn(() => 'answer')).toBe('answer');
  const fail = () => {
    throw new Error('refused');
  };
  expect(() => inTurn(fail)).toThrow('refused');
  expect(isAnythingAhead()).toBe(false);
});

test('what is asked for meanwhile comes in its order, each after the changes of the one before', async () => {
  const undo = change('undo');
  const answers = [
    inTurn(() => change('copy').then(() => 'copied')),
    inTurn(() => Promise.reject(new Error('refused'))),
    inTurn(() => make('hide')),
  ];
  expect(made).toEqual([]);
  await undo;
  // The history has its step, but not everybody has heard of it.
  const late = inTurn(() => make('lock'));
  expect(await Promise.allSettled(answers)).toMatchObject([
    { value: 'copied' },
    { reason: new Error('refused') },
    { value: 3 },
  ]);
  await late;
  expect(made).toEqual(['undo', 'copy', 'hide', 'lock']);
  expect(isAnythingAhead()).toBe(false);
});

test.each([false, true])(
  'what work calls before its first wait passes with it; right after an undo: %s',
  async (isLate) => {
    if (isLate) void change('undo');
    const button = inTurn(() =>
      changeScene(async () => {
        await inTurn(() => make('row'));
        make('button');
      }),
    );
    const other = inTurn(() => make('other'));
    await Promise.all([button, other]);
    expect(made.filter((name) => name !== 'undo')).toEqual(['row', 'button', 'other']);
  },
);

test('a question holds up nobody, and what waits behind it is left out and told once', async () => {
  const undo = change('undo');
  const question = inTurn(() => {
    leaveOutWaiting();
    return new Promise(() => {});
  });
  const rest = [inTurn(() => make('first')), inTurn(() => make('second'))];
  const saved = whenAtRest().then(() => make('saved'));
  expect(await Promise.all(rest)).toEqual([undefined, undefined]);
  await Promise.all([undo, saved]);
  expect(made).toEqual(['undo', 'saved']);
  expect(warning.mock.calls).toEqual([['messages/longWork/restLeftOut']]);
  expect(question).toBeInstanceOf(Promise);
  expect(inTurn(() => 'at once')).toBe('at once');
});

test('a save takes in what was asked for before it, and counts for nobody as a request', async () => {
  void change('undo');
  const saved = whenAtRest().then(() => make('saved'));
  expect(isAnythingWaiting()).toBe(false);
  void inTurn(() => change('late'));
  await saved;
  expect(made).toEqual(['undo', 'saved']);
});

test('in a line each begins when the caller of the one before has finished, also after a failure and within a change', async () => {
  const line = makeLine();
  const run = (name: string, work = () => delay(5)) =>
    line
      .run(async () => {
        make(`${name} begins`);
        await work();
      })
      .then(
        () => make(`${name} told`),
        () => make(`${name} failed`),
      );
  const all = changeScene(() => Promise.all([run('one', () => Promise.reject(new Error())), run('two'), run('three')]));
  expect([made, line.isBusy()]).toEqual([['one begins'], true]);
  await line.whenFree();
  await all;
  expect(made).toEqual(['one begins', 'one failed', 'two begins', 'two told', 'three begins', 'three told']);
  await run('four', async () => {});
  expect(line.isBusy()).toBe(false);
});

/** Each act depends on what those before it leave. */
const ACTS: ((scene: number[]) => unknown)[] = [
  (scene) => scene.push(scene.length),
  (scene) => scene.reverse(),
  (scene) => changeScene(() => delay(1).then(() => scene.push(scene.length, 0))),
  (scene) => changeScene(() => delay(2).then(() => scene.splice(0, 1))),
  (scene) => Promise.resolve().then(() => changeScene(() => delay(0).then(() => scene.unshift(scene.length)))),
  (scene) => inTurn(() => scene.push(-1)),
];

test.each([1, 2, 3])('whoever is quick gets the same scene as whoever waits: seed %i', async (seed) => {
  const random = makeRandom(seed);
  const [slow, quick]: number[][] = [[], []];
  const acts = Array.from({ length: 25 }, () => ACTS[Math.floor(random() * ACTS.length)] ?? ACTS[0]);
  for (const act of acts) {
    inTurn(() => act?.(slow));
    await whenAtRest();
    await delay(3);
    await whenAtRest();
  }
  for (const act of acts) {
    inTurn(() => act?.(quick));
    await delay(random() < 0.3 ? random() * 4 : 0);
  }
  await whenAtRest();
  expect(quick).toEqual(slow);
});
