// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { createNetworkMonitor } from './networkMonitor';

test('tells every listener once, whatever the others do', () => {
  vi.stubGlobal('reportAppError', vi.fn());
  const monitor = createNetworkMonitor();
  const listener = vi.fn();
  const clumsy = () => {
    throw new Error('oops');
  };
  expect(monitor.addOnlineStateChangeListener('a', clumsy)).toBe(true);
  expect(monitor.addOnlineStateChangeListener('b', listener)).toBe(true);
  expect(monitor.addOnlineStateChangeListener('b', listener)).toBe(false);
  dispatchEvent(new Event('offline'));
  expect(listener.mock.calls).toEqual([[false]]);
  expect(reportAppError).toHaveBeenCalledTimes(1);
  expect([monitor.isOnline(), monitor.isOffline()]).toEqual([false, true]);

  expect(monitor.removeOnlineStateChangeListener('b')).toBe(true);
  expect(monitor.removeOnlineStateChangeListener('b', listener)).toBeUndefined();
  dispatchEvent(new Event('online'));
  expect(listener).toHaveBeenCalledTimes(1);
  vi.stubGlobal('pageContext', { security: { user: { id: 'dev', role: 'dev-local' } } });
  expect([monitor.isOnline(), monitor.isOffline()]).toEqual([false, true]);
});
