// @vitest-environment happy-dom

import { Mesh } from 'three';
import { beforeEach, expect, test, vi } from 'vitest';
import { EventsLog } from './localEventsLog';

// The log passes everything on to the console it found.
vi.hoisted(() => {
  for (const level of ['log', 'info', 'debug', 'warn', 'error'] as const) console[level] = () => {};
});

beforeEach(() => localStorage.clear());
const messagesOf = (log: EventsLog) => log.peekForCurrentEvents().events.map(({ message, rep }) => [message, rep]);

test('takes the console over, folds repetitions and brings warnings back after a restart', () => {
  const log = new EventsLog();
  console.warn('%s of %d', 'one', 2, { message: 'and why' });
  console.warn('%s of %d', 'one', 2, { message: 'and why' });
  console.info('not kept');
  log.writeEvent({ type: 'error', parameter: 'a\r\n"text"', target: 'line\nbreak', projectName: 'Ünï' });
  expect(messagesOf(log).slice(1)).toEqual([
    ['one of 2 {"message":"and why"} and why', 1],
    ['not kept', 0],
    ['', 0],
  ]);

  const [earlier] = new EventsLog().enumerateOldUsageSessions();
  expect(
    earlier
      ?.peekEvents()
      .map(({ type }) => type)
      .sort(),
  ).toEqual(['error', 'warn']);
  expect(earlier?.peekEvents().find(({ type }) => type === 'error')).toMatchObject({
    parameter: 'a\r\n"text"',
    target: 'line break',
    projectName: 'Ünï',
  });
});

test('hands events over in bundles that stay until they are discarded', () => {
  const log = new EventsLog();
  for (let count = 0; count < 250; count++) log.writeEvent({ type: 'error', parameter: count });
  const [session, bundle] = log.peekOldestEventsOfCurrentSession(0);
  expect(bundle.events).toHaveLength(100);
  expect(session.peekEvents()).toHaveLength(251);
  bundle.discard();
  bundle.discard();
  expect(session.peekEvents()).toHaveLength(151);
  expect(log.peekForCurrentEvents('latest')).toMatchObject({ pageIndex: 1, events: { length: 51 } });
});

test('an event repeated while its record is on the way is a new one', () => {
  const log = new EventsLog();
  const repeat = () => log.writeEvent({ category: 'menu', type: 'save' });
  repeat();
  const [session, bundle] = log.peekOldestEventsOfCurrentSession();
  repeat();
  bundle.discard();
  expect(session.peekEvents()).toMatchObject([{ type: 'save', rep: 0 }]);
});

test('keeps five earlier sessions, and drops records that nobody can read', () => {
  const ids = Array.from({ length: 8 }, () => new EventsLog().getCurrentSessionId());
  localStorage.setItem(`corvane_evt_${ids[7]}__x`, 'abc\r\nseq');
  const log = new EventsLog();
  expect(log.getSessionsIds()).toEqual([...ids.slice(3), log.getCurrentSessionId()]);
  expect(localStorage.getItem(`corvane_evt_${ids[7]}__x`)).toBeNull();
});

test('removes what windows have left that are no longer listed', () => {
  const log = new EventsLog();
  const listed = localStorage.getItem('corvane_evt_sessions_ids') ?? '';
  new EventsLog().error('lost');
  const lost = localStorage.length;
  localStorage.setItem('corvane_evt_sessions_ids', listed);
  const next = new EventsLog();
  expect(next.getSessionsIds()).toEqual([log.getCurrentSessionId(), next.getCurrentSessionId()]);
  expect(localStorage.length).toBe(lost - 1);
});

test('names scene objects instead of walking them', () => {
  const log = new EventsLog();
  const mesh = new Mesh();
  Object.defineProperty(mesh, 'geometry', {
    enumerable: true,
    get: () => expect.unreachable('the log walked a mesh'),
  });
  console.log([mesh], { mesh });
  expect(messagesOf(log).at(-1)).toEqual(['["[Mesh]"] {"mesh":"[Mesh]"}', 0]);
});
