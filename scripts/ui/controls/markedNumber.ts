/** By itself a double click leaves out the minus, which what is typed next would then join. */
document.addEventListener('dblclick', ({ target }) => {
  if (target instanceof HTMLInputElement && target.type === 'number') target.select();
});
