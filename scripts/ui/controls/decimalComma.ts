const ONE_COMMA = /^[^.,]*,[^.,]*$/;

/** A browser whose language writes numbers with a point drops typed commas: 20,5 would become 205. */
const dropsCommas = !new Intl.NumberFormat(navigator.language).format(0.5).includes(',');

function writePoint(event: InputEvent): void {
  const { data, target } = event;
  if (!data || !ONE_COMMA.test(data) || !(target instanceof HTMLInputElement) || target.type !== 'number') return;
  event.preventDefault();
  // Number fields don't tell where their cursor stands, so only the browser itself can insert there.
  document.execCommand('insertText', false, data.replace(',', '.'));
}

if (dropsCommas) document.addEventListener('beforeinput', writePoint);
