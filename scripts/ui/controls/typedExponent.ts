/** The number before an "e" that no digit has followed yet: most often the hot key of Extrusion, pressed in the field. */
let number = '';

document.addEventListener('beforeinput', ({ data, target }) => {
  if (!(target instanceof HTMLInputElement) || target.type !== 'number' || !target.value) return;
  number = data?.toLowerCase() === 'e' ? target.value : '';
});

/** 7.25e is no number for the browser, and the 7.25 would be lost with it. */
function dropLetter({ target }: Event): void {
  const typed = number;
  number = '';
  if (!typed || !(target instanceof HTMLInputElement) || !target.validity.badInput) return;
  target.value = typed;
  target.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

for (const name of ['change', 'blur'] as const) document.addEventListener(name, dropLetter, true);
document.addEventListener('keydown', (event) => event.key === 'Enter' && dropLetter(event), true);
