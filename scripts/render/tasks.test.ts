import { afterEach, expect, test, vi } from 'vitest';
import { AsyncTask, AsyncTasksRunner, Executor, Timer } from './tasks';

vi.useFakeTimers();
afterEach(() => void vi.unstubAllGlobals());

test('tasks run in turn, also after one that fails; clearing spares the running one', async () => {
  vi.stubGlobal('reportAppError', vi.fn());
  const executor = new Executor();
  const done: string[] = [];
  const step = (name: string) =>
    executor.execute(() =>
      Timer(10)
        .async_value()
        .then(() => done.push(name)),
    );
  executor.execute(() => Promise.reject(new Error('broken')));
  for (const name of ['first', 'second', 'third']) step(name);
  await vi.advanceTimersByTimeAsync(15);
  executor.clear();
  step('later');
  await vi.runAllTimersAsync();
  expect(done).toEqual(['first', 'second', 'later']);
});

test('a cleanup runs once, also when the task ends while it starts', () => {
  const cleanup = vi.fn();
  const task = new AsyncTask<number>((resolve) => {
    resolve(1);
    resolve(2);
    return cleanup;
  });
  task.cancel();
  expect([task.value(), cleanup.mock.calls]).toEqual([1, [[true]]]);
});

test('of waits under one name only the latest goes on, and none that is cancelled just as it ends', async () => {
  const runner = new AsyncTasksRunner();
  const goneOn: string[] = [];
  const wait = (name: string, task: AsyncTask) => runner.waitFor(task, 'scene').then(() => goneOn.push(name));
  void wait('first', Timer(100));
  await vi.advanceTimersByTimeAsync(50);
  void wait('second', Timer(100));
  await vi.runAllTimersAsync();
  const ended = new AsyncTask((resolve) => {
    resolve();
    return () => {};
  });
  void wait('third', ended);
  runner.cancelAll();
  await vi.runAllTimersAsync();
  expect([goneOn, runner.isWaiting('scene')]).toEqual([['second'], false]);
});
