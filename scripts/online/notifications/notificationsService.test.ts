// @vitest-environment happy-dom
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Services } from '../../core/services';
import './notificationsService';

const add = (name: string, service: unknown) => Services.addConstant(name as 'console', service as Console);
/**
 * Keeps what the service subscribes, so that a test can fire "start" and "stop" by hand.
 */
const listeners = new Map<string, () => void>();
const signal = (name: string) => ({ subscribe: (_: string, run: () => void) => listeners.set(name, run) });
const getJSON = vi.fn(async (_address: string): Promise<unknown> => []);
const postJSON = vi.fn(async (_address: string) => ({}));
const showNotification = vi.fn();
const open = vi.fn();

vi.stubGlobal('reportAppError', () => {});
vi.stubGlobal('open', open);
vi.stubGlobal('siteLoaderScenario', { deploymentManifest: { deploymentId: '2' } });
add('eventManagerService', {
  Central: { StartNotificationCheck: signal('start'), StopNotificationCheck: signal('stop') },
});
add('siteLoader', {
  isNewUpdateAvailable: () => true,
  // The first eight digits are the date, which the first test expects as 2026-03-26.
  tryGetPostponedUpdateInfo: () => ({ deploymentId: '20260326051921394', updateSeverity: 'critical' }),
});
// Gives keys back as texts, so the labels can be compared with keys.
add('localizationService', { tryResolveTemplateString: (key: string) => key });
add('referencesManager', { resolvePrefixedUrl: (address: string) => address });
add('authClient', {});
add('HttpService', { getJSON, postJSON });
add('notificationsManager', { showNotification });

const service = Services.notificationsService;
/**
 * The id is also the day in January, so a higher id is a later message; it has to be a single
 * digit to make a valid date.
 */
const message = (id: number, more: object = {}) => ({
  id,
  created: `2026-01-0${id}T00:00:00Z`,
  message: `${id}`,
  ...more,
});
const listShown = () =>
  service
    .getNotificationsPackage()
    .filter(({ isVisible }) => isVisible)
    .map(({ label }) => label);

// The clock stands at 1 June 2026, well after the messages, so a "since" in January can only come
// from a message.
beforeAll(() => void vi.useFakeTimers({ now: Date.UTC(2026, 5, 1) }));
// Clears the recorded calls only. The service and its entries live on, so the tests build on each
// other and need their order.
beforeEach(() => void vi.clearAllMocks());

test('a waiting update is told with its date', () => {
  expect(service.getNotificationsPackage()).toMatchObject([
    { type: 'update', date: '2026-03-26', label: 'notifications/update/critical' },
  ]);
});

test('news are asked for every minute, told once, and keep their order', async () => {
  document.body.innerHTML = '<i id="displayBadge" class="hidden"></i>';
  const asText = { jsonData: JSON.stringify(message(2, { blogLink: 'javascript:alert(1)' })) };
  // Of these four only two are usable: a plain message and one wrapped as JSON text. The broken
  // JSON and the null must be dropped without harm to the others.
  getJSON.mockResolvedValueOnce([message(1, { blogLink: 'https://example.com/' }), asText, { jsonData: '{' }, null]);
  listeners.get('start')?.();
  // A second start must neither ask again at once nor leave a second timer running.
  listeners.get('start')?.();
  await vi.advanceTimersByTimeAsync(0);
  // The update notice was added first and so stands third, outside this slice.
  expect(listShown().slice(0, 2)).toEqual(['2', '1']);
  expect([getJSON.mock.calls.length, showNotification.mock.calls.length]).toEqual([1, 1]);
  expect(document.querySelector('#displayBadge')?.className).toBe('');

  // Message 2 comes again and must be recognised by its id: the list stays at three entries, and
  // no second notification is shown.
  getJSON.mockResolvedValueOnce([message(2)]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(getJSON.mock.calls.map(([address]) => address)).toEqual([
    '~api/notification/user',
    `~api/notification/user?since=${Date.UTC(2026, 0, 2)}`,
  ]);
  expect([listShown().length, showNotification.mock.calls.length]).toEqual([3, 1]);
  listeners.get('stop')?.();
  // Long enough for three more polls, had the timer survived.
  await vi.advanceTimersByTimeAsync(200_000);
  expect(getJSON).toHaveBeenCalledTimes(2);
});

test('a click hides the entry, marks it as seen and opens a web address only', async () => {
  const [second, first] = service.getNotificationsPackage();
  // The click on a button of the row reaches the row as well.
  const button = document.createElement('button');
  button.addEventListener('click', (event) => first.actionDiv?.(event));
  button.click();
  // Without an event the click counts as one on the row. The click on the button before it must
  // leave no trace, so message 1 is marked just once.
  first.actionDiv?.();
  second.actionDiv?.();
  // Lets the pending promises settle, as the mark is sent only after an await.
  await vi.advanceTimersByTimeAsync(0);
  expect(postJSON.mock.calls.map(([address]) => address)).toEqual([
    '~api/notification-seen/1',
    '~api/notification-seen/2',
  ]);
  // Both messages are marked as seen, but the script address of the second is not opened.
  expect(open.mock.calls.map(([address]) => address)).toEqual(['https://example.com/']);
  expect(listShown()).toEqual(['notifications/update/critical']);
});
