// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { Services } from '../core/services';
import './localStorageService';

const { localStorageService: storage } = Services;

test('states are kept as copies, by their own kind', () => {
  const state = { open: true };
  storage.setPopoverState('tour', state);
  state.open = false;
  storage.setComponentState('list', { page: 2 });
  expect(storage.getPopoverState('tour')).toEqual({ open: true });
  expect(storage.getComponentState('list')).toEqual({ page: 2 });
  expect(storage.getItem('tour')).toBeUndefined();
  expect(storage.getPopoverInfoKeys()).toEqual(['corvane_popoverstate_db_tour']);
  storage.removeItemByDbName('corvane_popoverstate_db', 'tour');
  expect(storage.getPopoverState('tour')).toBeUndefined();
  expect(storage.getPopoverInfoKeys()).toEqual([]);
});

test('a failed write changes nothing and tells the caller', () => {
  storage.setItem('name', 'before');
  const failed = vi.fn();
  const unwritable = 1n;
  storage.setItem('name', unwritable, undefined, failed);
  expect(failed).toHaveBeenCalledExactlyOnceWith(expect.any(TypeError), 'name', unwritable);
  expect(storage.getItem('name')).toBe('before');
});
