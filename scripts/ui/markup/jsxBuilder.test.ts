// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { Services } from '../../core/services';
import './jsxBuilder';

const { jsx } = Services.jsxBuilder;
const Box = ({ size, children }: { size?: string; children?: string }) => `[${size}${children ?? ''}]`;

test.each([
  [
    'an element',
    jsx`<p class="wide">Hello&nbsp;&#x41;&#65; & more</p>`,
    '<p class="wide">Hello\u00a0AA &amp; more</p>',
  ],
  ['values', jsx`<a href=${'x.html'} title="${'Home'}">${5} boxes</a>`, '<a href="x.html" title="Home">5 boxes</a>'],
  ['a bag of properties', jsx`<p ${{ class: 'a', id: undefined }} id="b"/>`, '<p id="b" class="a"></p>'],
  ['a component', jsx`<${Box} size=10>!</${Box}>`, '[10!]'],
  ['a style', jsx`<b style="text-decoration: underline"></b>`, '<b style="text-decoration:underline"></b>'],
  ['several elements', jsx`<i></i><b></b>`, '<i></i><b></b>'],
  ['nothing', jsx``, ''],
])('builds %s', (_, built, expected) => {
  expect(renderToStaticMarkup(built)).toBe(expected);
});

test('a place in the code is parsed once and built with new values', () => {
  const make = (name: string) => renderToStaticMarkup(jsx`<p>${name}</p>`);
  expect([make('a'), make('b')]).toEqual(['<p>a</p>', '<p>b</p>']);
});

test.each([
  [() => jsx`<p></b>`, 'Unexpected tag name b at begin of closing tag name'],
  [() => jsx`<${Box}></${'p'}>`, 'Closing tag name or function does not match closing tag inside <Fragment />'],
  [() => jsx`<p style="a: b;"></p>`, `The text "a: b;" can't be used as CSS`],
  [() => jsx`<p></p></p>`, 'Unexpected tag name p'],
])('refuses broken markup: %s', (make, message) => {
  expect(make).toThrow(message);
});
