import { writeMinus } from '../../../shared/typedNumbers';

/** The number before an "e" or a sign that no digit has followed yet: most often a hot key, pressed in the field. */
let number = '';

document.addEventListener('beforeinput', ({ data, target }) => {
  if (!(target instanceof HTMLInputElement) || target.type !== 'number') return;
  if (!data || /\d/.test(data)) number = '';
  else if (/^[e+-]$/i.test(writeMinus(data))) number = target.value || number;
});

/** 7.25e and 7.25- are no numbers for the browser, and the 7.25 would be lost with them; 1e00 would be 1, not 100. */
function dropHotKey({ target }: Event): void {
  const typed = number;
  number = '';
  if (!typed || !(target instanceof HTMLInputElement)) return;
  if (!target.validity.badInput && !/e/i.test(target.value)) return;
  target.value = typed;
  target.dispatchEvent(new InputEvent('input', { bubbles: true }));
  // After a save the field is still there, and a key would be added to the number.
  if (target.matches(':focus')) target.select();
}

for (const name of ['change', 'blur'] as const) document.addEventListener(name, dropHotKey, true);
document.addEventListener('keydown', (event) => event.key === 'Enter' && dropHotKey(event), true);
