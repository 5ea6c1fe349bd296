const NAMED = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['nbsp', '\u00a0'],
  ['copy', '©'],
  ['reg', '®'],
  ['trade', '™'],
  ['euro', '€'],
  ['pound', '£'],
  ['yen', '¥'],
  ['cent', '¢'],
  ['sect', '§'],
  ['laquo', '«'],
  ['raquo', '»'],
  ['deg', '°'],
  ['plusmn', '±'],
  ['sup2', '²'],
  ['sup3', '³'],
  ['micro', 'µ'],
  ['para', '¶'],
  ['middot', '·'],
  ['frac14', '¼'],
  ['frac12', '½'],
  ['frac34', '¾'],
]);

let decoder: HTMLTextAreaElement | undefined;

/** The characters that an entity's name, without "&" and ";", stands for. */
export function decodeEntity(name: string): string {
  const known = NAMED.get(name);
  if (known) return known;
  const [, hexadecimal, decimal] = /^#(?:[xX]([0-9a-fA-F]+)|(\d+))$/.exec(name) ?? [];
  if (hexadecimal) return String.fromCodePoint(Number.parseInt(hexadecimal, 16));
  if (decimal) return String.fromCodePoint(Number.parseInt(decimal, 10));
  decoder ??= document.createElement('textarea');
  decoder.innerHTML = `&${name};`;
  return decoder.value;
}
