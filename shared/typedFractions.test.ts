// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { refuseFractions } from './typedFractions';

afterEach(() => vi.useRealTimers());

test('what is slowly typed behind a slash belongs to the fraction, and what follows the hint does not', () => {
  vi.useFakeTimers();
  const tell = vi.fn();
  refuseFractions(document, tell);
  document.body.innerHTML = '<input type="number">';
  const isDropped = (data: string, pause: number) => {
    vi.advanceTimersByTime(pause);
    const event = new InputEvent('beforeinput', { data, inputType: 'insertText', bubbles: true, cancelable: true });
    document.querySelector('input')?.dispatchEvent(event);
    return event.defaultPrevented;
  };
  const typed = [
    isDropped('/', 0),
    isDropped('1', 1900),
    isDropped('6', 1100),
    isDropped('0', 1500),
    isDropped('5', 0),
  ];
  expect(typed).toEqual([true, true, true, false, false]);
  expect(tell).toHaveBeenCalledOnce();
});
